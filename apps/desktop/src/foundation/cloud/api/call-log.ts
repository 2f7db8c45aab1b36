/**
 * Writes the calls that people wait for into the activity log: when each began, how it ended and how long it took. Pictures,
 * texts and secrets that a call carries are told by their length only, because the log is stored.
 */
import { ApiError, type HookedRequest } from '@quenvarlis/api-client';
import { isRecord } from '@/domain/unknown-value';
import { isCancellation } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { isTransientFailure } from '@/foundation/failures/person-facing';
import { retryAfterFromServer } from '@/foundation/failures/retry-after';
import { describeError, redactSecrets } from '@/foundation/failures/technical-text';
import { friendlyTranscriptionError } from '@/foundation/failures/transcription-failure';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';

interface CallLabel {
  /** For the log alone. */
  readonly label: string;
  readonly context: string;
  /** What people read. */
  readonly failed: TextKey;
}

const LABELS: ReadonlyMap<string, CallLabel> = new Map([
  ['/v1/dictate', { label: 'Dictation transcription', context: 'api.dictation', failed: 'errors.call.dictation' }],
  ['/v1/live/chunk', { label: 'Live audio chunk', context: 'api.live', failed: 'errors.call.live' }],
  ['/v1/translate', { label: 'Translation', context: 'api.translation', failed: 'errors.call.translation' }],
  ['/v1/tts', { label: 'Read-aloud audio generation', context: 'api.tts', failed: 'errors.call.readAloud' }],
  ['/v1/ai-edit', { label: 'AI edit', context: 'api.ai-edit', failed: 'errors.call.edit' }],
  ['/v1/ocr/screen', { label: 'Screen OCR', context: 'api.ocr', failed: 'errors.call.screen' }],
  ['/v1/reader/import-url', { label: 'Reader URL import', context: 'api.reader', failed: 'errors.call.page' }],
]);
const TRANSCRIPTION: CallLabel = {
  label: 'File/link transcription',
  context: 'api.transcription',
  failed: 'errors.transcription.generic',
};

/** The name of a call in the log; undefined for calls that aren't logged. */
export function restCallLogLabel(method: string, path: string): CallLabel | undefined {
  if (method !== 'GET' && path.startsWith('/v1/transcribe/')) return TRANSCRIPTION;
  return LABELS.get(path);
}

/** `attempt` may send more than once; the log has one beginning and one end. */
export async function logRestCall<Result>(
  { method, path, body }: Omit<HookedRequest<Result>, 'run'>,
  attempt: () => Promise<Result>,
): Promise<Result> {
  const call = restCallLogLabel(method, path);
  if (!call) return attempt();

  const { label, context } = call;
  const { pushLog } = useNotificationsStore.getState();
  const lines = [`method=${method}`, `path=${path}`, ...redactRequestBody(body)];
  const startedAt = Date.now();
  const entry = (message: string, ...more: string[]) => {
    return { message, detail: [...more, ...lines].join('\n'), context, source: 'network' };
  };
  const duration = () => `duration_ms=${Date.now() - startedAt}`;

  pushLog(entry(`${label} started`), 'info');
  try {
    const result = await attempt();
    pushLog(entry(`${label} completed`, duration()), 'success');
    return result;
  } catch (failure) {
    const error = failure instanceof Error ? `${failure.name}: ${failure.message}` : describeError(failure);
    const report = entry(failureMessage(call, failure), duration(), `error=${shortened(error)}`);
    if (isQuiet(context, failure) || TELLS_ITSELF.test(path)) pushLog(report, 'warning');
    else pushLog(report, 'error', { notify: true });
    throw failure;
  }
}

function failureMessage({ context, failed }: CallLabel, failure: unknown): string {
  if (context !== TRANSCRIPTION.context) return translateNow(failed);
  return friendlyTranscriptionError(failure, undefined, failure instanceof ApiError ? failure.status : undefined);
}

/**
 * Dictations, reading aloud and telling speakers apart get over most of their failures by trying again. What they can't get over they say
 * themselves, and what is kept.
 */
const TELLS_ITSELF = /^\/v1\/(?:dictate|tts|transcribe\/jobs\/[^/]+\/speakers)\b/;

/** Whether the person needn't hear of a failure: a cancelled call, or one that the feature tries again. */
function isQuiet(context: string, failure: unknown): boolean {
  if (isCancellation(failure)) return true;
  if (context !== TRANSCRIPTION.context) return false;
  return isTransientFailure(failure) || retryAfterFromServer(failure) !== undefined;
}

export function redactRequestBody(body: unknown): string[] {
  if (body instanceof FormData) return [...body].map(([key, value]) => redactLogField(key, value));
  return isRecord(body) ? Object.entries(body).map(([key, value]) => redactLogField(key, value)) : [];
}

const LONGEST_TEXT = 200;

function redactLogField(key: string, value: unknown): string {
  if (typeof value === 'string') return `${key}=${redactText(key, value)}`;
  if (value instanceof Blob) return `${key}=Blob(type=${value.type || 'unknown'} bytes=${value.size})`;
  if (Array.isArray(value)) return `${key}=array(${value.length})`;
  if (isRecord(value)) return `${key}=object(${Object.keys(value).length} keys)`;
  const isPlain = value === null || ['number', 'boolean', 'undefined'].includes(typeof value);
  return `${key}=${isPlain ? String(value) : typeof value}`;
}

function redactText(key: string, text: string): string {
  const length = `<redacted chars=${text.length}`;
  if (/text|content|prompt|query|instructions/i.test(key)) {
    return `${length} words=${text.split(/\s+/).filter(Boolean).length}>`;
  }
  if (/url/i.test(key)) {
    if (!URL.canParse(text)) return `${length}>`;
    const { protocol, host } = new URL(text);
    return `<${protocol}//${host}>`;
  }
  const isHidden = /image_base64|token|secret|password|api_?key/i.test(key) || text.length > LONGEST_TEXT;
  return isHidden ? `${length}>` : text;
}

/** A server that refuses a request may repeat it in its answer. */
function shortened(error: string): string {
  // Before the cut, because half a token isn't known as one.
  const safe = redactSecrets(error);
  return safe.length > LONGEST_TEXT ? `${safe.slice(0, LONGEST_TEXT)}…` : safe;
}
