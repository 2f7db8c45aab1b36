/**
 * Why work in the background failed, as one of a fixed set of kinds. What comes in is a thrown value of any sort, a code, or a
 * text in English or Spanish.
 */
import { causeChain, fieldsOf, isRecord, textOrNull, type UnknownRecord } from '../unknown-value';

/**
 * `too_large` has no code and is found by wording alone, `no_audio` by a start issue or by
 * wording. `other` is the answer when nothing matches.
 */
export type ProcessFailureKind =
  | 'network'
  | 'timeout'
  | 'stalled'
  | 'invalid_file'
  | 'auth'
  | 'rate_limit'
  | 'server'
  | 'delivery'
  | 'no_speech'
  | 'mic_permission'
  | 'mic_missing'
  | 'mic_busy'
  | 'mic_lost'
  | 'capture_refused'
  | 'capture_revoked'
  | 'voice_connect'
  | 'live_not_started'
  | 'interrupted'
  | 'no_audio'
  | 'too_large'
  | 'other';

/**
 * The keys are `unknown` so that a field of a thrown value can be looked up unchecked. A map has
 * no inherited keys either, so the code 'constructor' finds nothing.
 */
type KindTable = ReadonlyMap<unknown, ProcessFailureKind>;

/**
 * Tries the fields of the failure and its causes first, and the wording only when none of them
 * gives a kind. So status 423 with the message 'offline' is `capture_revoked`, not `network`.
 */
export function classifyProcessFailure(failure: unknown): ProcessFailureKind {
  for (const link of causeChain(failure)) {
    const kind = isRecord(link) && kindOfRecord(link);
    if (kind) return kind;
  }
  // Only the text of the failure itself is searched here. A cause counts by its fields, or by a
  // message that is nothing but a code.
  const message = typeof failure === 'string' ? failure : (textOrNull(fieldsOf(failure)['message']) ?? '');
  // Takes STALLED_UPLOADING out of '(STALLED_UPLOADING: 503)'. Without a match `code` is
  // undefined, which the table doesn't hold, so the wording decides.
  const code = /\(([A-Z][A-Z_]{2,})[:)]/.exec(message)?.[1];
  return PROCESS_FAILURE_CODES.get(code) ?? WORDING.find(([words]) => words.test(message))?.[1] ?? 'other';
}

/** Codes count for more than a status, and a status for more than a name. */
function kindOfRecord(record: UnknownRecord): ProcessFailureKind | undefined {
  const { issue, startIssue, name, capture, code, status, message } = record;
  // An `issue` text of its own hides the one in `startIssue`, even when the table doesn't know it.
  const startedWith = textOrNull(issue) ?? fieldsOf(startIssue)['issue'];
  // The order matters where several fields speak: a `CaptureLeaseDenied` with the reason
  // `taken_over` is refused, though the reason alone means revoked. A `NotReadableError` goes by
  // way of 'busy' to `mic_busy`. An `AbortError` is skipped as ambiguous, so its message may still
  // make it `network`.
  return (
    CAPTURE_ISSUES.get(startedWith) ??
    (name === 'CaptureLeaseDenied' ? 'capture_refused' : undefined) ??
    CAPTURE_REASONS.get(fieldsOf(capture)['reason']) ??
    PROCESS_FAILURE_CODES.get(code) ??
    (status === 423 ? 'capture_revoked' : undefined) ??
    (AMBIGUOUS_NAMES.has(name) ? undefined : CAPTURE_ISSUES.get(MEDIA_DEVICE_ERROR_KINDS.get(name))) ??
    PROCESS_FAILURE_CODES.get(message)
  );
}

const CODES: readonly (readonly [ProcessFailureKind, ...codes: string[]])[] = [
  ['network', 'NETWORK', 'MISSING_FRAMES', 'BACKLOG'],
  ['timeout', 'TIMEOUT', 'RESULT_TIMEOUT'],
  [
    'stalled',
    'STALLED_UPLOADING',
    'STALLED_SERVER',
    'STALLED_PREPARING',
    'STALLED_SAVING',
    'PROVIDER_STALLED',
    'LIVE_STALLED',
  ],
  ['invalid_file', 'INVALID_FILE'],
  ['auth', 'UNAUTHORIZED', 'FORBIDDEN', 'AUTH', 'AUTH_EXPIRED', 'AUTH_INVALID', 'AUTH_USER_CHANGED'],
  ['rate_limit', 'RATE_LIMIT', 'RATE_LIMITED'],
  ['server', 'SERVER', 'CAPTURE_UNAVAILABLE', 'RESULT_UNAVAILABLE', 'OPERATION_PENDING', 'DRAINING', 'CONFIG_MISSING'],
  ['delivery', 'DELIVERY_FAILED'],
  ['no_speech', 'NO_SPEECH', 'NO_VOICE'],
  ['mic_permission', 'MIC_PERMISSION'],
  ['mic_missing', 'MIC_MISSING', 'MIC_DEVICE_UNAVAILABLE'],
  ['mic_busy', 'MIC_BUSY', 'MIC_DEVICE_BUSY'],
  ['mic_lost', 'MIC_ENDED', 'MIC_LOST'],
  ['capture_refused', 'CAPTURE_CONFLICT', 'CAPTURE_ALREADY_ACTIVE', 'CAPTURE_REFUSED'],
  ['capture_revoked', 'CAPTURE_REVOKED'],
  ['voice_connect', 'PROVIDER_CONNECT_FAILED', 'PROVIDER_DISCONNECTED', 'PROVIDER_ERROR', 'VOICE_CONNECT'],
  ['live_not_started', 'NOT_READY', 'NO_LEASE', 'LIVE_NO_TEXT'],
  ['interrupted', 'CONNECTION_REPLACED'],
];

/**
 * Built while the module loads, so `CODES` has to stand above it. A code listed under two kinds
 * would go to the later one.
 */
export const PROCESS_FAILURE_CODES: KindTable = new Map(
  CODES.flatMap(([kind, ...codes]) => codes.map((code) => [code, kind])),
);

/** Why a device lost its right to record. */
const CAPTURE_REASONS: KindTable = new Map<unknown, ProcessFailureKind>([
  ['taken_over', 'capture_revoked'],
  ['released', 'capture_refused'],
  ['mismatch', 'capture_refused'],
  ['not_found', 'capture_refused'],
]);

/** Why a recording didn't begin. */
const CAPTURE_ISSUES: KindTable = new Map<unknown, ProcessFailureKind>([
  ['permission', 'mic_permission'],
  ['missing', 'mic_missing'],
  ['busy', 'mic_busy'],
  ['timeout', 'timeout'],
  ['noAudio', 'no_audio'],
  ['slow', 'timeout'],
  ['refused', 'capture_refused'],
]);

/** What each error of the browser's media devices means for a recording. */
export const MEDIA_DEVICE_ERROR_KINDS: ReadonlyMap<unknown, 'permission' | 'missing' | 'busy' | 'timeout'> = new Map([
  ['NotAllowedError', 'permission'],
  ['SecurityError', 'permission'],
  ['PermissionDeniedError', 'permission'],
  ['NotFoundError', 'missing'],
  ['OverconstrainedError', 'missing'],
  ['DevicesNotFoundError', 'missing'],
  ['NotReadableError', 'busy'],
  ['TrackStartError', 'busy'],
  ['AbortError', 'busy'],
  ['InvalidStateError', 'busy'],
  ['TimeoutError', 'timeout'],
]);

/** Much else in a browser fails under these names, too. */
const AMBIGUOUS_NAMES = new Set<unknown>(['SecurityError', 'AbortError', 'InvalidStateError', 'TimeoutError']);

/** The first that matches wins. */
const WORDING: readonly (readonly [RegExp, ProcessFailureKind])[] = [
  [/no audio captured|\b0 bytes/i, 'no_audio'],
  [/\b423\b/, 'capture_revoked'],
  [/interrupted|interrumpid/i, 'interrupted'],
  [/\b413\b|too large|payload|demasiado grande/i, 'too_large'],
  [/\b40[13]\b|unauthori[sz]ed|forbidden|sesi[oó]n/i, 'auth'],
  [/\b429\b|rate limit/i, 'rate_limit'],
  [/timed? ?out|timeout|tiempo de espera/i, 'timeout'],
  [/network|failed to fetch|econn|enotfound|offline|connection|conexi[oó]n|socket/i, 'network'],
  [/unsupported|invalid file|could not decode|no se pudo leer|formato/i, 'invalid_file'],
  [/\b5\d\d\b|server|servidor/i, 'server'],
];

/** The text of a failure without the code in brackets at its end. */
export function stripProcessErrorCode(error: string | null): string {
  // The first trim brings the code to the very end of the text, where the pattern looks for it;
  // the second takes away further blanks that stood before it.
  return (error ?? '').trim().replace(TRAILING_CODE, '').trim();
}

/**
 * A code is known by its shape: one of the fixed words, or capitals with an underscore, so '(ONE)'
 * stays. The blank in front keeps a text that is nothing but '(NETWORK)' from becoming empty. The
 * detail runs to the last bracket, so '(MIC_BUSY: device 2 (USB))' goes as a whole.
 */
const TRAILING_CODE =
  /\s\((?:NETWORK|TIMEOUT|SERVER|AUTH|UNAUTHORIZED|FORBIDDEN|CANCELLED|GENERIC|[A-Z][A-Z\d]*_[A-Z\d_]*)(?::.*)?\)$/s;
