/** Tells once, soon after the start, that nobody has been heard. */
import { translateNow } from '@/recordings/translate';
import type { LiveRun } from '../live-run';
import type { LivePorts } from '../live-state';

const QUIET_MS = 15_000;

export function warnWhenQuiet({ get, set }: LivePorts, run: LiveRun, signal: AbortSignal): void {
  const timer = setTimeout(() => {
    const { status, segments, interims } = get();
    // Text counts even if it left no segment: run.textAt moves with each one. After a resume,
    // earlier segments keep this false.
    const isQuiet = segments.length === 0 && interims.length === 0 && performance.now() - run.textAt >= QUIET_MS;
    if (isQuiet && status === 'recording') set({ error: translateNow('liveGuard.quietWarning') });
  }, QUIET_MS);
  // A pause or an end within the 15 seconds takes the warning back.
  signal.addEventListener('abort', () => clearTimeout(timer), { once: true });
}
