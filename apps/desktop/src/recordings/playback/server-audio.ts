/**
 * The recordings that the server keeps with transcripts. A transcript holds the plain address of its recording; what plays
 * is a signed address, which the server gives for a few minutes and for one account.
 */
import { ApiError } from '@quenvarlis/api-client';
import { parseLocalMediaUrl } from '@host-shared/transcription-media';
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { accountApiBaseUrl, functionalBaseUrl, hostOf } from '@/foundation/cloud/api/api-routing';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';

/**
 * The address to play now. Any address but that of a kept recording comes back as it is. With `renew` the server signs
 * anew, for a player whose address has run out. Fails for good once the recording is gone.
 */
export async function resolveServerAudioUrl(url: string, { renew = false } = {}): Promise<string> {
  const audio = parseTranscriptAudioUrl(url);
  if (!audio) return url;
  const known = knownAudio();
  if (known.gone.has(audio.key)) throw audioNotFound();
  const signed = known.signed.get(audio.key);
  if (!renew && signed && signed.renewAt > Date.now()) return signed.url;

  const signing = known.signing.get(audio.key) ?? sign(url, audio, known);
  known.signing.set(audio.key, signing);
  try {
    return await signing;
  } finally {
    known.signing.delete(audio.key);
  }
}

/** Hands the address on, or tells the person why there is none. */
export async function resolveServerAudioUrlThen(
  url: string,
  consume: (playableUrl: string) => unknown,
  context: string,
): Promise<void> {
  try {
    await consume(await resolveServerAudioUrl(url));
  } catch (failure) {
    if (isTranscribeAudioNotFound(failure)) tell('borrarAudio.gone', context);
    else reportError(context, failure);
  }
}

/** Tells the person, after a transcript arrived, that its recording is kept. */
export function noteServerAudioKept(url: string): void {
  if (isServerAudioUrl(url)) tell('borrarAudio.keptHint', 'transcription.audio-kept');
}

function tell(key: TextKey, context: string): void {
  useNotificationsStore.getState().push({ message: translateNow(key), context }, 'info');
}

// Addresses

const AUDIO_PATH = '/v1/transcribe/audio/';

interface TranscriptAudio {
  /** The same for every way of writing the address. */
  readonly key: string;
  readonly host: string;
  readonly path: string;
}

/** Null for an address of another kind, or of a server that isn't ours. */
export function parseTranscriptAudioUrl(url: string): TranscriptAudio | null {
  if (!URL.canParse(url)) return null;
  const { protocol, host, pathname } = new URL(url);
  const path = pathname.startsWith(AUDIO_PATH) ? decoded(pathname.slice(AUDIO_PATH.length)) : '';
  const isOurs = /^https?:$/.test(protocol) && [functionalBaseUrl, accountApiBaseUrl].map(hostOf).includes(host);
  return path && isOurs ? { key: host + AUDIO_PATH + path, host, path } : null;
}

/** The empty text for one that can't be decoded. */
function decoded(encoded: string): string {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return '';
  }
}

export function isServerAudioUrl(url: string): boolean {
  return parseTranscriptAudioUrl(url) !== null;
}

const AUDIO_PENDING_MARKER = '#quenvarlis-audio-pending';

/** Whether the address belongs to a recording that is still being uploaded. */
export function isAudioPendingUpload(url: string): boolean {
  return url.endsWith(AUDIO_PENDING_MARKER);
}

/** The address as it is stored with a transcript: without the signature, which is a secret and runs out. */
export function storedAudioUrl(url: string | null | undefined): string | null {
  if (!url) return null;
  if (parseLocalMediaUrl(url)) return url;
  if (!/^https?:\/\//i.test(url)) return null;
  if (!URL.canParse(url)) return url;
  const address = new URL(url);
  const isSigned = address.searchParams.has('sig') || address.searchParams.has('exp');
  if (!address.pathname.startsWith(AUDIO_PATH) || !isSigned) return url;
  address.searchParams.delete('sig');
  address.searchParams.delete('exp');
  return address.href;
}

// What is known of them, for the account that is signed in

interface KnownAudio {
  readonly owner: string | null;
  readonly signed: Map<string, { readonly url: string; readonly renewAt: number }>;
  /** Requests under way, for all who ask meanwhile. */
  readonly signing: Map<string, Promise<string>>;
  readonly gone: Set<string>;
}

const newKnownAudio = (owner: string | null): KnownAudio => ({
  owner,
  signed: new Map(),
  signing: new Map(),
  gone: new Set(),
});

let known = newKnownAudio(null);

/** Begins anew for another account. A late answer for the one before goes where nobody looks any more. */
function knownAudio(): KnownAudio {
  const owner = currentApiTokenOwner();
  if (known.owner !== owner) known = newKnownAudio(owner);
  return known;
}

/** Signed addresses are given up this long before they run out. */
const RENEW_EARLY_MS = 60_000;

async function sign(url: string, { key, host, path }: TranscriptAudio, known: KnownAudio): Promise<string> {
  try {
    // Notes with transcripts open without the API's client.
    const { transcriptAudioUrlResolver } = await import('@/foundation/cloud/api/api');
    const answer = fieldsOf(await transcriptAudioUrlResolver(host)?.(path));
    if (typeof answer['url'] !== 'string') throw new Error('The server gave no address for the recording.');
    const renewAt = Date.now() + (numberFrom(answer['expires_in']) ?? 0) * 1000 - RENEW_EARLY_MS;
    known.signed.set(key, { url: answer['url'], renewAt });
    return answer['url'];
  } catch (failure) {
    if (isTranscribeAudioNotFound(failure)) setGone(url, key, known);
    // A server that signs nothing plays the address itself.
    else if (failure instanceof ApiError && failure.status === 404) return url;
    throw failure;
  }
}

const NOT_FOUND = 'TRANSCRIBE_AUDIO_NOT_FOUND';

export function isTranscribeAudioNotFound(failure: unknown): boolean {
  return failure instanceof ApiError && failure.code === NOT_FOUND;
}

function audioNotFound(): ApiError {
  return new ApiError(404, 'This recording no longer exists', NOT_FOUND);
}

type GoneListener = (url: string) => void;
const goneListeners = new Set<GoneListener>();

/** Whether the server said, since the person signed in, that it no longer has the recording. */
export function isServerAudioGone(url: string): boolean {
  const audio = parseTranscriptAudioUrl(url);
  return audio !== null && knownAudio().gone.has(audio.key);
}

/** Calls the listener once for each recording that turns out to be gone; gives the function that ends this. */
export function onServerAudioGone(listener: GoneListener): () => void {
  goneListeners.add(listener);
  return () => void goneListeners.delete(listener);
}

/** For whoever learns it from another request. */
export function markServerAudioGone(url: string): void {
  const audio = parseTranscriptAudioUrl(url);
  if (audio) setGone(url, audio.key, knownAudio());
}

function setGone(url: string, key: string, of: KnownAudio): void {
  of.signed.delete(key);
  if (of.gone.has(key) || of !== knownAudio()) return;
  of.gone.add(key);
  for (const listener of goneListeners) {
    try {
      listener(url);
    } catch (failure) {
      logErrorOnly('transcription.audio-gone', failure);
    }
  }
}
