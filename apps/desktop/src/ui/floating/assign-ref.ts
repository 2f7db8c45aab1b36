/** For an element that a piece of the kit needs itself and its caller asks for, too. */
import { type Ref, type RefObject, useCallback, useRef } from 'react';

/** The piece's own reference, and what it puts on the element in its place. */
export function useSharedRef<Element>(
  given: Ref<Element> | undefined,
): [own: RefObject<Element | null>, attach: (element: Element | null) => void] {
  const own = useRef<Element>(null);
  const attach = useCallback(
    (element: Element | null) => {
      own.current = element;
      assignRef(given, element);
    },
    [given],
  );
  return [own, attach];
}

export function assignRef<Element>(ref: Ref<Element> | undefined, element: Element | null): void {
  if (typeof ref === 'function') ref(element);
  else if (ref) ref.current = element;
}
