/**
 * What travels over "/v1/live/stream". Sound goes up as blocks of plain samples, 16 bits at 16 kHz, the microphone and the computer
 * frame by frame where both are sent. Everything else is JSON. Server and client agree on one place alone: the frames received.
 */
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { parseRecord, type UnknownRecord } from '@/domain/unknown-value';

export const LIVE_SAMPLE_RATE = 16_000;

/** Joins channels to PCM sound, frame by frame, as long as the shortest one. */
export function interleavePcm16(channels: readonly Float32Array[]): ArrayBuffer {
  const length = Math.min(...channels.map((samples) => samples.length));
  const frames = new Float32Array(length * channels.length);
  for (const [channel, samples] of channels.entries()) {
    for (let at = 0; at < length; at += 1) frames[at * channels.length + channel] = samples[at] ?? 0;
  }
  return floatToPcm16(frames);
}

// Why a line closed

const APP_CLOSES = {
  app_wake: [4000, 'wake'],
  app_stalled: [4001, 'stalled'],
  app_capture_unavailable: [4003, 'capture-unavailable'],
  app_send_failed: [1000, 'send-failed'],
  app_audio_hole: [1000, 'audio-hole'],
} as const;

export type AppCloseCause = keyof typeof APP_CLOSES;
export type CloseCause = AppCloseCause | 'server_reconnect' | 'network' | 'server' | 'person_stop' | 'person_pause';

export interface Closing {
  readonly code?: number | undefined;
  readonly reason?: string | undefined;
  /** Where the app closed the line itself. */
  readonly cause?: AppCloseCause;
}

export function closingFor(cause: AppCloseCause): Closing {
  const [code, reason] = APP_CLOSES[cause];
  return { code, reason, cause };
}

const NETWORK_CODES = new Set<number | undefined>([undefined, 1001, 1005, 1006]);

export function closeCauseOf(code: number | undefined, wasAnnounced: boolean): CloseCause {
  if (wasAnnounced || code === 1012) return 'server_reconnect';
  return NETWORK_CODES.has(code) ? 'network' : 'server';
}

// Messages

/** Undefined for what is none. */
export function readServerMessage(data: unknown): UnknownRecord | undefined {
  return typeof data === 'string' ? parseRecord(data) : undefined;
}

export function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

const ANSWERS = { pause: 'paused', stop: 'stopped' } as const;

/** Ends the sound on this line; rejects unless the server confirms it in time. */
export function requestEnd(socket: WebSocket, mode: 'pause' | 'stop', timeoutMs: number): Promise<void> {
  const awaited = ANSWERS[mode];
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      clearTimeout(timer);
      socket.removeEventListener('message', read);
      socket.removeEventListener('close', lose);
      settle();
    };
    const fail = (message: string) => end(() => reject(new Error(message)));
    const read = ({ data }: MessageEvent<unknown>) => {
      if (readServerMessage(data)?.['type'] === awaited) end(resolve);
    };
    const lose = () => fail(`WebSocket closed before ${awaited}`);
    const timer = setTimeout(() => fail(`Timed out waiting for ${awaited}`), timeoutMs);
    socket.addEventListener('message', read);
    socket.addEventListener('close', lose);
    try {
      socket.send(JSON.stringify({ type: mode }));
    } catch (failure) {
      end(() => reject(failure instanceof Error ? failure : new Error('Unable to close live stream')));
    }
  });
}

const MOST_RETRY_MS = 30_000;
const RETRY_MS = 1000;

/** How long the server asks to wait before the next line. */
export function retryAfterOf(value: unknown): number | undefined {
  return typeof value === 'number' && value > 0 ? Math.min(value, MOST_RETRY_MS) : undefined;
}

export function retryAfterReconnect(value: unknown): number {
  return retryAfterOf(value) ?? RETRY_MS;
}

// What the client tells

/** Why nothing is sent: another device records, nobody speaks, or nobody answers. */
export type TransmissionPause = 'presence' | 'silence' | 'absent';

/** Times are on the timeline of the whole capture. */
export interface LiveTranscriptSegment {
  readonly text: string;
  readonly startMs: number | undefined;
  readonly endMs: number | undefined;
  readonly speaker: number | undefined;
  readonly segmentId: string | undefined;
}

export interface LiveTranscript extends LiveTranscriptSegment {
  readonly type: 'transcript';
  readonly isFinal: boolean;
  readonly speechFinal: boolean;
  readonly channel: number | undefined;
  readonly turnOrder: number | undefined;
  /** Where the server translates. */
  readonly translatedText?: string;
  readonly translationLanguage?: string;
  readonly sourceLanguage?: string;
}

export interface LiveSpeakerRevision {
  readonly type: 'speaker_revision';
  readonly turnOrder: number;
  readonly channel: number | undefined;
  readonly segments: readonly LiveTranscriptSegment[];
}

export type LiveStreamEvent =
  | { readonly type: 'open'; readonly resumed?: true }
  | LiveTranscript
  | {
      readonly type: 'transcript_translation';
      readonly segmentId: string | undefined;
      readonly translatedText: string;
      readonly translationLanguage: string | undefined;
    }
  | LiveSpeakerRevision
  | { readonly type: 'utterance_end'; readonly channel: number | undefined }
  | { readonly type: 'error'; readonly message: string; readonly code: string; readonly transient?: true }
  | { readonly type: 'reconnect_attempt'; readonly attempt: number; readonly cause: CloseCause }
  /** No other line follows. */
  | { readonly type: 'close' }
  /** Nobody speaks, so nothing is sent. `sound` tells that something is heard all the same, `again` that this was told before. */
  | { readonly type: 'text_paused'; readonly sound: boolean; readonly again?: true };
