/**
 * What a screen should do as soon as it shows, such as applying a filter. Whoever wants it may ask before the screen is
 * there; several requests reach the screen as one.
 */
import { useEffect, useEffectEvent } from 'react';
import { create } from 'zustand';

/** Its fields are agreed between the screen and those who ask. */
export type ScreenRequest = Readonly<Record<string, unknown>>;

interface ScreenRequestsState {
  readonly pending: Readonly<Partial<Record<string, ScreenRequest>>>;
  /** Fields asked for later replace those asked for earlier. */
  readonly request: (screen: string, patch: ScreenRequest) => void;
  /** Gives the screen's request and forgets it. */
  readonly take: (screen: string) => ScreenRequest | null;
}

export const useScreenRequestsStore = create<ScreenRequestsState>()((set, get) => ({
  pending: {},
  request: (screen, patch) =>
    set(({ pending }) => ({ pending: { ...pending, [screen]: { ...pending[screen], ...patch } } })),
  take(screen) {
    const { [screen]: request, ...others } = get().pending;
    if (!request) return null;
    set({ pending: others });
    return request;
  },
}));

/** For the view of a screen: hands over each request, those included that came before it was shown. */
export function useScreenRequest(screen: string, handler: (request: ScreenRequest) => void): void {
  const pending = useScreenRequestsStore((state) => state.pending[screen]);
  const handle = useEffectEvent(handler);
  useEffect(() => {
    const request = pending && useScreenRequestsStore.getState().take(screen);
    if (request) handle(request);
  }, [screen, pending]);
}
