/** The browser takes the focus from a button that can't be pressed. One that only waits for its work gets it back then. */
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { focusedElement } from './focus';

export function useKeptFocus(button: RefObject<HTMLElement | null>, isDisabled: boolean): void {
  const hadFocus = useRef(false);
  useLayoutEffect(() => {
    const focused = focusedElement();
    if (isDisabled) hadFocus.current = focused !== null && focused === button.current;
    // Whoever went elsewhere meanwhile stays there.
    else if (hadFocus.current && !focused) button.current?.focus({ preventScroll: true });
  }, [button, isDisabled]);
}
