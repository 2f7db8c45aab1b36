/** Knows what is being pressed. A menu event that comes while nothing is held down is no long press. */
let pressed: EventTarget | null = null;

export function watchPresses(editor: HTMLElement): void {
  editor.addEventListener('pointerdown', ({ target }) => (pressed = target), true);
  for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, () => (pressed = null), true);
}

export function isHeld(element: Element): boolean {
  return pressed instanceof Node && element.contains(pressed);
}
