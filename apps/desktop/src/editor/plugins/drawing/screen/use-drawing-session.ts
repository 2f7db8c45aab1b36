/** The session of a drawing for its screen: opened with it, and flushed when it goes. */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { DrawingContext } from '../drawing-context';
import { createDrawingSession, type DrawingSession } from '../drawing-session';

export function useDrawingSession(context: DrawingContext): DrawingSession {
  const [store] = useState(() => createDrawingSession(context));
  useEffect(() => {
    const opening = new AbortController();
    void store.getState().open(opening.signal);
    return () => {
      opening.abort();
      store.getState().flush().catch(context.report);
    };
  }, [store, context]);
  return useStore(store);
}
