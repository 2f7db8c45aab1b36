/** The layers that lie above the page, in the order in which they appeared. Keys belong to the last one alone. */
import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { keepTabInside } from './focus';

export const modalStack: ((event: KeyboardEvent) => void)[] = [];

/** Tab stays in the layer, too. Without `onEscape` it still keeps Escape from those below it. */
export function useEscapeKey(shown: boolean, layer: RefObject<HTMLElement | null>, onEscape?: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    // A word that is being composed ends with Escape, too.
    if (event.defaultPrevented || event.isComposing) return;
    if (event.key === 'Tab' && layer.current) keepTabInside(event, layer.current);
    if (event.key !== 'Escape' || !onEscape) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    onEscape();
  });
  useLayoutEffect(() => {
    if (!shown) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (modalStack.at(-1) === onKeyDown) press(event);
    };
    modalStack.push(onKeyDown);
    window.addEventListener('keydown', onKeyDown);
    return () => {
      modalStack.splice(modalStack.indexOf(onKeyDown), 1);
      window.removeEventListener('keydown', onKeyDown);
    };
  }, [shown]);
}
