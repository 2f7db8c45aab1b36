/**
 * Enter presses a button once, however long it is held. The browser would press again and again, and not only that button: the
 * next one, or the note, has the focus by then, and would be pressed or written in, too.
 */
let pressedAt: EventTarget | null = null;

window.addEventListener(
  'keydown',
  (event) => {
    if (event.key !== 'Enter') return;
    if (!event.repeat) pressedAt = event.target;
    else if (event.target !== pressedAt || !isWrittenIn(event.target)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  },
  true,
);

const isWrittenIn = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
