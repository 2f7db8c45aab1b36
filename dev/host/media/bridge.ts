/**
 * The page's end of the shell's `media` and `localTranscription`: files go to its process, and what that one can't read is decoded
 * here, by the browser.
 */
import { Mp3Encoder } from '@breezystack/lamejs';
import { MEDIA_PART_BYTES } from '@/domain/size-limits';
import { fieldsOf } from '@/domain/unknown-value';
import { wavOf } from '../../sound/wav';
import type { HostProcessLine } from '../process';
import { answerForLinks } from './links';
import type { HostMember, RecordingHost } from '../recording-host';

export interface SpeechEngine {
  readonly enabled: boolean;
  readonly cloudFallback: boolean;
}

/** Gives what switches the speech engine of this computer. */
export function answerForMedia(host: RecordingHost, process: HostProcessLine, engine: SpeechEngine) {
  const { answers, calls, report } = host;
  const toProcess = (member: HostMember) => answers.set(member, (...input: unknown[]) => process.call(member, input));
  const HERE: Partial<Record<HostMember, (...input: never[]) => unknown>> = {
    // A browser doesn't say where on the disk a file lies, so files come in pieces.
    'media.registerSource': () => null,
    'media.stageSourcePart': ({ bytes, ...place }: { readonly bytes: Uint8Array }) => {
      // The list of calls would hold hours of sound.
      calls.pop();
      // The bytes travel as an argument of their own, apart from the fields that say where they
      // belong.
      return process.call('media.stageSourcePart', [place, bytes]);
    },
    'media.prepareSource': async (id: string) => {
      // An empty answer means that the process can't read the file. Then the whole file is fetched
      // and decoded here, its sound is kept as WAV under the same id, and the second request finds
      // that.
      const prepared = await process.call('media.prepareSource', [id]);
      if (prepared) return prepared;
      const samples = await decode(await wholeFile(process, id));
      report('media.onPrepareActivity', { id, fraction: 0.9 });
      await process.call('media.keepSound', [id, wavOf([samples], RATE)]);
      return process.call('media.prepareSource', [id]);
    },
    'media.extractFile': async ({ bytes }: { readonly bytes: Uint8Array<ArrayBuffer> }) => ({
      bytes: mp3Of(await decode(new Blob([bytes]))),
    }),
  };
  for (const member of ['media.stageSource', 'media.readSource', 'media.localAudioUrl'] as const) toProcess(member);
  toProcess('localTranscription.run');
  answerForLinks(host, process);
  for (const [member, answer] of Object.entries(HERE)) answers.set(member as HostMember, answer);

  // The answer is replaced before the change is reported, so a listener that asks for the status
  // at once gets the new one.
  const tellEngine = ({ enabled, cloudFallback }: SpeechEngine) => {
    const admitted = { file: enabled, dictation: enabled };
    const status = { enabled, cloudFallback, admitted, dictationLanguage: 'en', dictationBudgetMs: 60_000 };
    answers.set('localTranscription.status', status);
    report('localTranscription.onChanged', status);
  };
  tellEngine(engine);
  return tellEngine;
}

const RATE = 16_000;

async function wholeFile(process: HostProcessLine, id: string): Promise<Blob> {
  const parts: BlobPart[] = [];
  // A part shorter than asked for is the last. A file of exactly two parts therefore takes a third
  // request, which has to give an empty array.
  for (let offset = 0; ; offset += MEDIA_PART_BYTES) {
    const part = await process.call('media.readSource', [{ id, offset, length: MEDIA_PART_BYTES }]);
    if (!(part instanceof Uint8Array)) throw new Error('The process gave no bytes.');
    parts.push(part as Uint8Array<ArrayBuffer>);
    if (part.length < MEDIA_PART_BYTES) return new Blob(parts);
  }
}

/** One channel of 16,000 samples a second. */
async function decode(recording: Blob): Promise<Int16Array> {
  let sound: AudioBuffer;
  try {
    // decodeAudioData converts to the rate of its context, which is why the context is made with
    // RATE. Its length of one sample doesn't limit what is decoded.
    sound = await new OfflineAudioContext(1, 1, RATE).decodeAudioData(await recording.arrayBuffer());
  } catch (failure) {
    // Tells a film without usable sound from a file that the browser can't read at all, so that
    // the message fits.
    const key = (await isFilm(recording)) ? 'main.media.noAudio' : 'main.media.unreadable';
    // Modules of the app may only load once the host is in place.
    const { translateNow } = await import('@/foundation/i18n/translate');
    throw new Error(translateNow(key), { cause: failure });
  }
  const channels = Array.from({ length: sound.numberOfChannels }, (_, index) => sound.getChannelData(index));
  return Int16Array.from({ length: sound.length }, (_, at) => {
    // Channels are averaged: 0.5 on the left and 0.1 on the right give 0.3, stored as 9,830. The
    // limits at -1 and 1 keep louder samples from wrapping round in 16 bits.
    const sum = channels.reduce((all, channel) => all + (channel[at] ?? 0), 0);
    return Math.round(Math.max(-1, Math.min(1, sum / channels.length)) * 32_767);
  });
}

/**
 * Sound alone has a videoWidth of 0. What can't be loaded counts as no film, and the object URL is
 * released in either case.
 */
function isFilm(recording: Blob): Promise<boolean> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(recording);
  return new Promise<boolean>((resolve) => {
    video.addEventListener('loadedmetadata', () => resolve(video.videoWidth > 0));
    video.addEventListener('error', () => resolve(false));
    video.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

const FRAME = 1_152;

function mp3Of(samples: Int16Array): Uint8Array {
  const encoder = new Mp3Encoder(1, RATE, 64);
  const frames: Uint8Array<ArrayBuffer>[] = [];
  // Copies each frame into unsigned bytes; a signed -1 becomes 255, which is the same byte.
  const keep = (frame: ArrayLike<number>) => frames.push(Uint8Array.from(frame));
  // The last block may be shorter than FRAME. The encoder holds sound back between calls, so flush
  // has to come after the loop, or the end would be missing.
  for (let at = 0; at < samples.length; at += FRAME) keep(encoder.encodeBuffer(samples.subarray(at, at + FRAME)));
  keep(encoder.flush());
  const bytes = new Uint8Array(frames.reduce((length, frame) => length + frame.length, 0));
  let at = 0;
  for (const frame of frames) {
    bytes.set(frame, at);
    at += frame.length;
  }
  return bytes;
}

/**
 * Nothing but a stored `true` switches something on; 1 or "true" counts as off. Text that isn't
 * JSON throws.
 */
export function speechEngineIn(stored: string | null): SpeechEngine {
  const { enabled, cloudFallback } = fieldsOf(JSON.parse(stored ?? 'null'));
  return { enabled: enabled === true, cloudFallback: cloudFallback === true };
}
