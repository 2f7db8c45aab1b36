/** Notices when a recording that is on its way to becoming text shows no sign of life any more. */

/** The slowest step that still succeeds, and two minutes more: a part on its way up, and the server's work on a few pieces. */
const LIMITS_MS = { uploading: 507_680, server: 1_020_000 } as const;

const CHECK_EVERY_MS = 15_000;
/** Browsers look only once a minute in windows that nobody sees. After a longer pause the computer was asleep. */
const LONGEST_PAUSE_MS = 120_000;

export interface StallWatchdog {
  /** A sign of life, and where it came from if that has changed. */
  touch(phase?: keyof typeof LIMITS_MS): void;
  stop(): void;
}

/** Watches from the first phase that it is told of. */
export function transcriptionStallWatchdog(onStall: () => void): StallWatchdog {
  let current: keyof typeof LIMITS_MS | undefined;
  let lastSign = Date.now();
  let lastCheck = lastSign;
  const timer = setInterval(() => {
    const now = Date.now();
    if (now - lastCheck > LONGEST_PAUSE_MS) lastSign = now;
    lastCheck = now;
    if (!current || now - lastSign < LIMITS_MS[current]) return;
    clearInterval(timer);
    onStall();
  }, CHECK_EVERY_MS);
  return {
    touch(phase = current) {
      current = phase;
      lastSign = Date.now();
    },
    stop: () => clearInterval(timer),
  };
}
