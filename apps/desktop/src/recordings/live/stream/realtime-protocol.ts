/** What travels over "/v1/live/realtime", and what of it may stand in the activity log. */
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { useNotificationsStore } from '@/foundation/failures/notifications';

export const REALTIME_SAMPLE_RATE = 24_000;

const SHORTEST_CHUNK_MS = 20;

/** Sound goes up as text: plain samples of 16 bits in base64. */
export function audioMessage(samples: Float32Array): string {
  const chunk_ms = Math.max(SHORTEST_CHUNK_MS, Math.round((samples.length * 1000) / REALTIME_SAMPLE_RATE));
  return JSON.stringify({ type: 'audio', audio: base64Pcm16(samples), chunk_ms, sample_rate: REALTIME_SAMPLE_RATE });
}

function base64Pcm16(samples: Float32Array): string {
  return btoa(String.fromCharCode(...new Uint8Array(floatToPcm16(samples))));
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
