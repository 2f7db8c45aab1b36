/**
 * Whether the person can see the window. One that waits in the tray still counts as visible for the browser, so the host is asked, too:
 *
 *   nobody watches
 *     │ the first subscription <──> the last one ends
 *   shown ── the host reports ──> hidden
 *     ^                             │ a press, a key or the focus comes all the same: the host is asked again
 *     └─────────────────────────────┘
 *
 * What the host reports by itself holds over each answer that was asked for before.
 */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from './desktop-bridge';

const listeners = new Set<() => void>();
let isShownByHost = true;
let endWatch: (() => void) | undefined;

export function windowIsShown(): boolean {
  return isShownByHost && document.visibilityState !== 'hidden';
}

/** Gives the function that ends the subscription. */
export function subscribeWindowVisibility(listener: () => void): () => void {
  listeners.add(listener);
  endWatch ??= watchWindowVisibility();
  return () => {
    if (!listeners.delete(listener) || listeners.size > 0) return;
    endWatch?.();
    endWatch = undefined;
    isShownByHost = true;
  };
}

function watchWindowVisibility(): () => void {
  const life = new AbortController();
  const { signal } = life;
  const host = getDesktopBridge();
  let reports = 0;
  let isAsking = false;

  const show = (isShown: boolean) => {
    isShownByHost = isShown;
    tell();
  };
  const ask = async () => {
    if (!host?.isWindowVisible || isAsking) return;
    isAsking = true;
    const before = reports;
    const answer = await isVisibleFor(host.isWindowVisible);
    isAsking = false;
    if (!signal.aborted && reports === before) show(answer);
  };
  const stopListening = host?.onWindowVisible?.((isVisible) => {
    reports += 1;
    show(isVisible !== false);
  });
  void ask();
  document.addEventListener('visibilitychange', tell, { signal });
  for (const type of ['pointerdown', 'keydown', 'focusin']) {
    const askAgain = () => void (!isShownByHost && ask());
    window.addEventListener(type, askAgain, { capture: true, signal });
  }
  return () => {
    life.abort();
    stopListening?.();
  };
}

function tell(): void {
  for (const listener of listeners) listener();
}

async function isVisibleFor(ask: () => unknown): Promise<boolean> {
  try {
    return (await ask()) !== false;
  } catch (failure) {
    appendErrorLog('window', 'window visibility unknown', logText(failure));
    return true;
  }
}
