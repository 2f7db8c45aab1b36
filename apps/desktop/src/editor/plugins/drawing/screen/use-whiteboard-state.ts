/** What the tools of the drawing screen show: a value of the whiteboard's own state. */
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types';
import { useCallback, useSyncExternalStore } from 'react';

/** `initial` holds until the whiteboard is there. */
export function useWhiteboardState<Value extends string | number | boolean>(
  api: ExcalidrawImperativeAPI | null,
  select: (state: AppState) => Value,
  initial: Value,
): Value {
  const subscribe = useCallback((update: () => void) => api?.onChange(update) ?? (() => undefined), [api]);
  return useSyncExternalStore(subscribe, () => (api ? select(api.getAppState()) : initial));
}
