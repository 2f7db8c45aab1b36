/** What travels over "/v1/live/realtime", and what of it may stand in the activity log. */
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { abortableDelay } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/recordings/translate';
import { LAST_WORDS_MS } from './last-text';

export const REALTIME_SAMPLE_RATE = 24_000;

export interface RealtimeTranscript {
  readonly type: 'transcript';
  readonly text: string;
  readonly isFinal: boolean;
  readonly speechFinal: boolean;
  /** Where the service translates. */
  readonly sourceText?: string;
  readonly translatedText?: string;
}

const SHORTEST_CHUNK_MS = 20;

/** Sound goes up as text: plain samples of 16 bits in base64. */
export function audioMessage(samples: Float32Array): string {
  const chunk_ms = Math.max(SHORTEST_CHUNK_MS, Math.round((samples.length * 1000) / REALTIME_SAMPLE_RATE));
  return JSON.stringify({ type: 'audio', audio: base64Pcm16(samples), chunk_ms, sample_rate: REALTIME_SAMPLE_RATE });
}

function base64Pcm16(samples: Float32Array): string {
  return btoa(String.fromCharCode(...new Uint8Array(floatToPcm16(samples))));
}

export const STOP = JSON.stringify({ type: 'stop' });

/** Ends the sound on this line, and closes it once the last words had a moment to come back as text. */
export async function endSound(
  socket: WebSocket,
  logFailure: (message: string, failure: unknown) => void,
): Promise<void> {
  if (socket.readyState === WebSocket.OPEN) {
    try {
      socket.send(STOP);
    } catch (failure) {
      logFailure(translateNow('captureNotice.closeStreamFailed'), failure);
    }
    await abortableDelay(undefined, LAST_WORDS_MS);
  }
  try {
    socket.close();
  } catch (failure) {
    logFailure(translateNow('captureNotice.closeConnectionFailed'), failure);
  }
}

/** One line of the activity log; with `notify` the person reads it, too. Tokens and ids of the address are left out. */
export function logRealtime(
  message: string,
  tone: 'info' | 'success' | 'warning' | 'error',
  url: string,
  detail: string,
  notify: boolean,
): void {
  const lines = [describeRealtimeUrl(url), detail].filter(Boolean).join('\n');
  const entry = { message, detail: lines, context: 'api.realtime', source: 'network' };
  useNotificationsStore.getState().pushLog(entry, tone, { notify });
}

/** The text of a message. */
export function transcriptOf(message: UnknownRecord): RealtimeTranscript {
  const sourceText = textOrNull(message['source_text']);
  const translatedText = textOrNull(message['translated_text']);
  return {
    type: 'transcript',
    text: textOrNull(message['text']) ?? '',
    isFinal: message['is_final'] === true,
    speechFinal: message['speech_final'] === true,
    ...(sourceText !== null && { sourceText }),
    ...(translatedText !== null && { translatedText }),
  };
}

const FATAL_CODES = new Set([
  'FEATURE_DISABLED',
  'CONFIG_MISSING',
  'OPENAI_QUOTA_EXCEEDED',
  'OPENAI_RATE_LIMITED',
  'OPENAI_REALTIME_ERROR',
]);

interface RealtimeError {
  readonly code: string;
  readonly said: string | null;
  /** Another device records, or the person has dictated for long enough; the token is refused; or no line will do. */
  readonly kind: 'refusal' | 'token' | 'fatal' | 'passing';
}

export function errorOf(message: UnknownRecord): RealtimeError {
  const code = (textOrNull(message['code']) ?? '').toUpperCase();
  return { code, said: textOrNull(message['message']), kind: kindOf(code) };
}

function kindOf(code: string): RealtimeError['kind'] {
  if (code.startsWith('CAPTURE_') || code === 'DICTATION_LIMIT') return 'refusal';
  if (code === 'AUTH_REQUIRED' || code === 'AUTH_INVALID') return 'token';
  return FATAL_CODES.has(code) ? 'fatal' : 'passing';
}

function describeRealtimeUrl(url: string): string {
  if (!URL.canParse(url)) return 'endpoint=/v1/live/realtime';
  const { pathname, searchParams } = new URL(url);
  const language = searchParams.get('target_language');
  return [
    `endpoint=${pathname}`,
    ...['mode', 'output_mode', 'source'].map((name) => `${name}=${searchParams.get(name) ?? 'unknown'}`),
    ...(language ? [`target_language=${language}`] : []),
  ].join('\n');
}
