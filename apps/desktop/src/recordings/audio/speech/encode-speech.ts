/** Makes a file of speech that is small enough to send: Opus, or plain samples where the browser can't encode. */
import { buildOggOpusFile } from '@/domain/sound/ogg-opus';
import { plainText } from '@/foundation/failures/technical-text';
import { encodeWav16kMono, floatToPcm16 } from '@host-shared/pcm-wave';
import { VOICE_MODEL_RATE } from './voice-model';

type Pieces = Iterable<Float32Array> | AsyncIterable<Float32Array>;

export interface EncodedSpeech {
  readonly blob: Blob;
  /** Why it isn't Opus. */
  readonly note?: string;
}

/** `read` gives the samples, one channel at 16 kHz, and is called again where the first try fails. */
export async function encodeSpeechForUpload(read: () => Pieces): Promise<EncodedSpeech> {
  let note = 'opus unavailable, sent wav';
  try {
    const blob = await encodeOpusOgg(read(), VOICE_MODEL_RATE);
    if (blob) return { blob };
  } catch (failure) {
    note = `opus failed, sent wav: ${plainText(failure)}`;
  }
  const pcm: ArrayBuffer[] = [];
  for await (const samples of read()) pcm.push(floatToPcm16(samples));
  return { blob: encodeWav16kMono(pcm), note };
}

const BITS_PER_SECOND = 32_000;
/** In seconds of sound. An hour would need hundreds of megabytes if all of it waited for the encoder. */
const MOST_WAITING = 20;

/** Null where the browser can't, and without any samples. */
async function encodeOpusOgg(pieces: Pieces, sampleRate: number): Promise<Blob | null> {
  if (!('AudioEncoder' in globalThis) || !('AudioData' in globalThis)) return null;
  const config = { codec: 'opus', sampleRate, numberOfChannels: 1, bitrate: BITS_PER_SECOND };
  if (!(await AudioEncoder.isConfigSupported(config)).supported) return null;

  const file = buildOggOpusFile({ channels: 1, inputSampleRate: sampleRate });
  let packets = 0;
  let fail: (failure: unknown) => void = () => undefined;
  const failed = new Promise<never>((_, reject) => (fail = reject));
  failed.catch(() => undefined);
  const encoder = new AudioEncoder({
    output(chunk) {
      const packet = new Uint8Array(chunk.byteLength);
      chunk.copyTo(packet);
      packets += 1;
      try {
        file.add(packet);
      } catch (failure) {
        fail(failure);
      }
    },
    error: fail,
  });
  let offset = 0;
  try {
    encoder.configure(config);
    for await (const samples of pieces) {
      for (let from = 0; from < samples.length; from += sampleRate) {
        const block = samples.slice(from, from + sampleRate);
        while (encoder.encodeQueueSize >= MOST_WAITING) await Promise.race([dequeued(encoder), failed]);
        encode(encoder, block, offset, sampleRate);
        offset += block.length;
      }
    }
    if (offset > 0) await Promise.race([encoder.flush(), failed]);
  } finally {
    if (encoder.state !== 'closed') encoder.close();
  }
  return packets > 0 ? file.finish(offset) : null;
}

function encode(encoder: AudioEncoder, data: Float32Array<ArrayBuffer>, offset: number, sampleRate: number): void {
  const timestamp = Math.round((offset * 1_000_000) / sampleRate);
  const format = { format: 'f32-planar', numberOfChannels: 1 } as const;
  const frame = new AudioData({ ...format, sampleRate, numberOfFrames: data.length, timestamp, data });
  encoder.encode(frame);
  frame.close();
}

function dequeued(encoder: AudioEncoder): Promise<unknown> {
  return new Promise((resolve) => encoder.addEventListener('dequeue', resolve, { once: true }));
}
