/**
 * A text that changes many times while somebody writes in the note. It is written by hand: whenever React changes anything, it goes through
 * all of the note to find the caret.
 */
import { type RefCallback, useCallback } from 'react';
import type { LiveState } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';

const SECOND_MS = 1000;

/** Gives the reference of the element that shows it. It is looked at with each change of the recording, and every second. */
export function useWrittenText(textOf: (live: LiveState) => string): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      if (!element) return undefined;
      const write = () => {
        const text = textOf(useLiveStore.getState());
        if (element.textContent !== text) element.textContent = text;
      };
      write();
      const unsubscribe = useLiveStore.subscribe(write);
      const timer = setInterval(write, SECOND_MS);
      return () => {
        unsubscribe();
        clearInterval(timer);
      };
    },
    [textOf],
  );
}
