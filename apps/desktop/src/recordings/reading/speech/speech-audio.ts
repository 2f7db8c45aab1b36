/** Gets the sound that the cloud made: from its address, or out of an address that holds it. */
import { isMp3Bytes } from '@/domain/sound/mp3-duration';
import { abortableDelay } from '@/foundation/failures/abort';
import { describeError } from '@/foundation/failures/technical-text';

type SpeechAudio =
  | { readonly ok: true; readonly blob: Blob }
  | { readonly ok: false; readonly kind: 'network' | 'http' | 'content'; readonly message: string };

const WAITS_MS = [150, 300];
const AUDIO_DOWNLOAD_TIMEOUT_MS = 30_000;
const MOST_OF_AN_ANSWER = 200;

export async function downloadSpeechAudio(url: string, signal: AbortSignal): Promise<SpeechAudio> {
  const inline = decodeInlineAudio(url);
  if (inline) return inline;
  for (let attempt = 0; ; attempt += 1) {
    if (signal.aborted) return { ok: false, kind: 'network', message: 'Cancelled' };
    const answer = await tryDownload(url, signal);
    const waitMs = WAITS_MS[attempt];
    if (answer.ok || answer.kind === 'content' || signal.aborted || waitMs === undefined) return answer;
    await abortableDelay(signal, waitMs).catch(() => undefined);
  }
}

async function tryDownload(url: string, signal: AbortSignal): Promise<SpeechAudio> {
  const timeout = new AbortController();
  const timer = setTimeout(
    () => timeout.abort(new DOMException('Audio download timed out', 'TimeoutError')),
    AUDIO_DOWNLOAD_TIMEOUT_MS,
  );
  try {
    const response = await fetch(url, { cache: 'no-store', signal: AbortSignal.any([signal, timeout.signal]) });
    if (!response.ok) return { ok: false, kind: 'http', message: await refusalOf(response) };
    return await checkAudio(await response.blob());
  } catch (failure) {
    return { ok: false, kind: 'network', message: signal.aborted ? 'Cancelled' : describeError(failure) };
  } finally {
    clearTimeout(timer);
  }
}

async function refusalOf(response: Response): Promise<string> {
  const isReadable = /text|json/i.test(response.headers.get('content-type') ?? '');
  const said = isReadable ? (await response.text()).slice(0, MOST_OF_AN_ANSWER) : '';
  return `Audio download failed (HTTP ${response.status})${said && `: ${said}`}`;
}

/** Checks that a file is sound. Some hosts name no type, so its first bytes count, too. */
async function checkAudio(blob: Blob): Promise<SpeechAudio> {
  if (blob.size === 0) return unfit('Audio download returned empty body');
  if (blob.type.startsWith('audio/')) return { ok: true, blob };
  const start = new Uint8Array(await blob.slice(0, 3).arrayBuffer());
  if (isMp3Bytes(start)) return { ok: true, blob: new Blob([blob], { type: 'audio/mpeg' }) };
  return unfit(`Unsupported audio content-type: ${blob.type || 'unknown'}`);
}

const INLINE_AUDIO_MAX_BYTES = 8 * 1_024 * 1_024;
/** Line breaks may stand in between. */
const MOST_BLANKS = 4_096;

/** Null for an address that doesn't hold the sound itself. Its size is checked before anything is decoded. */
function decodeInlineAudio(url: string, limit = INLINE_AUDIO_MAX_BYTES): SpeechAudio | null {
  if (!url.startsWith('data:')) return null;
  const comma = url.indexOf(',');
  if (comma < 0) return unfit('Invalid audio data URL');
  const [type = '', ...others] = url.slice('data:'.length, comma).split(';');
  const contentType = type.trim().toLowerCase();
  if (contentType !== 'audio/mpeg' && contentType !== 'audio/mp3') {
    return unfit(`Unsupported audio content-type: ${contentType || 'unknown'}`);
  }
  if (!others.some((other) => other.trim().toLowerCase() === 'base64')) {
    return unfit('Audio data URL is not base64 encoded');
  }

  const mostLetters = Math.ceil(limit / 3) * 4;
  const tooLarge = unfit(`Inline audio exceeds ${limit} byte limit`);
  if (url.length - comma - 1 > mostLetters + MOST_BLANKS) return tooLarge;
  const letters = url.slice(comma + 1).replace(/\s+/g, '');
  const padding = letters.endsWith('==') ? 2 : Number(letters.endsWith('='));
  if (letters.length > mostLetters || Math.floor((letters.length * 3) / 4) - padding > limit) return tooLarge;
  try {
    const bytes = Uint8Array.from(atob(letters), (letter) => letter.charCodeAt(0));
    if (bytes.length === 0) return unfit('Audio download returned empty body');
    if (!isMp3Bytes(bytes)) return unfit('Inline audio is not MP3');
    return { ok: true, blob: new Blob([bytes], { type: contentType }) };
  } catch (failure) {
    return unfit(`Invalid base64 audio data: ${describeError(failure)}`);
  }
}

function unfit(message: string): SpeechAudio {
  return { ok: false, kind: 'content', message };
}
