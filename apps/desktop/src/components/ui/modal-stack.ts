/** The layers that lie above the page, in the order in which they appeared. Keys belong to the last one alone. */
import { useEffectEvent, useLayoutEffect } from 'react';

export const modalStack: ((event: KeyboardEvent) => void)[] = [];

/** Without `onEscape` a shown layer still keeps Escape from those below it. */
export function useEscapeKey(shown: boolean, onEscape?: () => void, onOtherKey?: (event: KeyboardEvent) => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    // A word that is being composed ends with Escape, too.
    if (event.defaultPrevented || event.isComposing) return;
    if (event.key !== 'Escape') {
      onOtherKey?.(event);
    } else if (onEscape) {
      event.preventDefault();
      event.stopImmediatePropagation();
      onEscape();
    }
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
