/** How long each step takes from the end of a dictation to its text: one line in the host's diagnostics for each take. */
import { SESSION_RENEWAL_WAIT_MS } from '@/foundation/cloud/api/session-renewal';
import { logDictationEvent } from './dictation-log';

/**
 * The order here is the order of the lines in the summary, whatever order the steps were marked
 * in.
 */
const DICTATION_LATENCY_MARKS = [
  'recorderStopped',
  'liveResult',
  'trimReady',
  'uploadStart',
  'response',
  'prepared',
  'delivered',
] as const;

type Mark = (typeof DICTATION_LATENCY_MARKS)[number];

export type DictationLatency = ReturnType<typeof createDictationLatency>;

/**
 * Offsets are counted from `start`, which must come from `performance.now()` as the marks do; a
 * `Date.now()` value would make them meaningless.
 */
export function createDictationLatency(start = performance.now()) {
  // One time for each name: marking a step again, as a second upload would, replaces the earlier
  // time.
  const marks = new Map<Mark, number>();
  let hasTokenTimedOut = false;
  let isReported = false;
  let timing = '';

  const summary = (): string => {
    const since = DICTATION_LATENCY_MARKS.flatMap((name) => {
      const at = marks.get(name);
      return at === undefined ? [] : [`${name}=+${Math.round(at - start)}ms`];
    });
    // With start 100, uploadStart 400 and response 1150, the lines say +300ms, +1050ms and
    // request=750ms. If either mark is missing, the request line is left out.
    const [sent, answered] = [marks.get('uploadStart'), marks.get('response')];
    const hasAnswer = sent !== undefined && answered !== undefined;
    return [
      ...since,
      ...(hasAnswer ? [`request=${Math.round(answered - sent)}ms`] : []),
      ...(hasTokenTimedOut ? [`token-wait=timeout ${SESSION_RENEWAL_WAIT_MS}ms`] : []),
      `server-timing=${serverTimings(timing).join(' ') || 'absent'}`,
    ].join('\n');
  };

  return {
    mark: (name: Mark) => void marks.set(name, performance.now()),
    tokenWaitTimedOut: () => void (hasTokenTimedOut = true),
    onResponseHeaders: (headers: Headers) => void (timing = headers.get('server-timing') ?? ''),
    summary,
    /** Once a take. */
    report(): void {
      // The first call fixes what is logged; marks set after it no longer reach the diagnostics.
      if (isReported) return;
      isReported = true;
      logDictationEvent('Dictation latency', summary());
    },
  };
}

/** Reads the server's timings: 'db;dur=53, app;desc="x"' gives "db=53ms" and "app". */
function serverTimings(header: string): string[] {
  return header.split(',').flatMap((entry) => {
    const [name, ...parts] = entry.split(';').map((part) => part.trim());
    if (!name) return [];
    const given = parts.find((part) => /^dur\s*=/i.test(part));
    const text = given
      ?.slice(given.indexOf('=') + 1)
      .trim()
      .replace(/^"(.*)"$/, '$1');
    // A missing, empty or non-numeric duration leaves just the name, since `Number('')` would pass
    // as 0. Quotes are already gone, so `cache;dur="2.5"` gives "cache=2.5ms". An empty header
    // yields no entries, which the summary shows as "absent".
    return text && Number.isFinite(Number(text)) ? [`${name}=${Number(text)}ms`] : [name];
  });
}
