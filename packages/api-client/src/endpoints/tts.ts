/** Reading aloud. Long texts are spoken in groups of pieces, each of which takes its time. */
import type { ApiClient, JsonOptions } from '../client';

const SHORT_TEXT = 900;
const PIECE = 450;
const PIECES_AT_ONCE = 6;

interface SpeechRequest {
  readonly text: string;
  /** Undefined: the cloud chooses. */
  readonly voice?: string | undefined;
  readonly language?: string | undefined;
}

export function createTtsApi(client: ApiClient) {
  return {
    synthesize: (body: SpeechRequest, { signal, idempotencyKey }: JsonOptions = {}) =>
      client.postJson('/v1/tts', body, { signal, idempotencyKey, timeoutMs: timeLimit(body.text.length) }),
    voices: () => client.get('/v1/tts/voices'),
  };
}

function timeLimit(length: number): number {
  if (length <= SHORT_TEXT) return 30_000;
  const groups = Math.ceil(Math.ceil(length / PIECE) / PIECES_AT_ONCE);
  return Math.max(30_000, groups * 25_000 + 10_000);
}
