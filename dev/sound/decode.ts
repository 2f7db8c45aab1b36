/** Reads a recording piece by piece, so that hours of it need little memory: WAV, Opus in Ogg, and Opus in WebM. */
import { OggOpusDecoder } from 'ogg-opus-decoder';
import { OpusDecoder } from 'opus-decoder';

export interface SoundPiece {
  readonly rate: number;
  readonly channels: readonly Float32Array[];
}

/** Throws where the bytes are none of the three, or hold no sound. */
export function soundIn(bytes: Uint8Array): AsyncGenerator<SoundPiece> | Generator<SoundPiece> {
  const start = Buffer.from(bytes.subarray(0, 4)).toString('latin1');
  if (start === 'RIFF') return wavSound(bytes);
  if (start === 'OggS') return oggSound(bytes);
  if (start === '\x1a\x45\xdf\xa3') return webmSound(bytes);
  throw new Error('This is no recording that can be read.');
}

const PIECE_SECONDS = 10;

function* wavSound(bytes: Uint8Array): Generator<SoundPiece> {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let at = 12;
  let format = { channels: 1, rate: 16_000, bits: 16 };
  while (at + 8 <= file.length) {
    const name = file.toString('latin1', at, at + 4);
    // A recording that was broken off says 0, or more than there is.
    const said = file.readUInt32LE(at + 4);
    at += 8;
    if (name === 'fmt ') {
      format = {
        channels: file.readUInt16LE(at + 2),
        rate: file.readUInt32LE(at + 4),
        bits: file.readUInt16LE(at + 14),
      };
    }
    if (name === 'data') return yield* samplesFrom(file.subarray(at, at + (said || file.length)), format);
    at += said + (said % 2);
  }
  throw new Error('The recording holds no sound.');
}

function* samplesFrom(data: Buffer, { channels, rate, bits }: { channels: number; rate: number; bits: number }) {
  if (bits !== 16) throw new Error(`Samples of ${bits} bits can't be read.`);
  const piece = PIECE_SECONDS * rate * channels * 2;
  for (let from = 0; from < data.length; from += piece) {
    yield { rate, channels: channelsOf(data.subarray(from, from + piece), channels) };
  }
}

/** Of samples of 16 bits that come frame by frame. A rest that fills no frame is left out. */
export function channelsOf(data: Buffer, channels: number): Float32Array[] {
  const length = Math.floor(data.length / (channels * 2));
  const read = (channel: number) =>
    Float32Array.from({ length }, (_, i) => data.readInt16LE((i * channels + channel) * 2) / 32_768);
  return Array.from({ length: channels }, (_, channel) => read(channel));
}

const PIECE_BYTES = 64 * 1024;

async function* oggSound(bytes: Uint8Array): AsyncGenerator<SoundPiece> {
  const decoder = new OggOpusDecoder();
  await decoder.ready;
  try {
    for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
      // The package's types leave out that it answers later.
      const piece = await Promise.resolve(decoder.decode(bytes.subarray(at, at + PIECE_BYTES)));
      if (piece.samplesDecoded > 0) yield { rate: piece.sampleRate, channels: piece.channelData };
    }
    const end = await decoder.flush();
    if (end.samplesDecoded > 0) yield { rate: end.sampleRate, channels: end.channelData };
  } finally {
    decoder.free();
  }
}

// WebM

const CODEC_PRIVATE = 0x63a2;
const BLOCKS = new Set([0xa3, 0xa1]);
/** Segment, Tracks, TrackEntry, Cluster, BlockGroup: what is sought lies inside them. */
const PARENTS = new Set([0x18538067, 0x1654ae6b, 0xae, 0x1f43b675, 0xa0]);

const CLUSTER_TIME = 0xe7;
/** Half a second, as recorders of browsers write them. */
const FRAMES_AT_ONCE = 8;
const WEBM_RATE = 16_000;

/** A recorder on a busy machine leaves out what it didn't get in time. There the sound is silent, so that all later words keep their time. */
async function* webmSound(bytes: Uint8Array): AsyncGenerator<SoundPiece> {
  let decoder: OpusDecoder<typeof WEBM_RATE> | undefined;
  let frames: Uint8Array[] = [];
  let clusterMs = 0;
  let firstMs = 0;
  let samples = 0;
  const decode = (): SoundPiece[] => {
    if (!decoder) throw new Error('The recording names no sound.');
    const { channelData, samplesDecoded } = decoder.decodeFrames(frames);
    frames = [];
    const missing = Math.max(0, Math.round((firstMs / 1000) * WEBM_RATE) - samples);
    samples += missing + samplesDecoded;
    const silence = channelData.map(() => new Float32Array(missing));
    return [silence, channelData].map((channels) => ({ rate: WEBM_RATE, channels }));
  };
  try {
    for (const { id, data } of elementsOf(bytes)) {
      if (id === CODEC_PRIVATE) {
        decoder = new OpusDecoder({ sampleRate: WEBM_RATE, channels: data[9] ?? 1 });
        await decoder.ready;
      }
      if (id === CLUSTER_TIME) clusterMs = numberAt(data, 0, data.length);
      if (BLOCKS.has(id)) {
        // Before the sound stand the track's number, the time and the flags.
        if (frames.length === 0) firstMs = clusterMs + new DataView(data.buffer, data.byteOffset).getInt16(1);
        frames.push(data.subarray(4));
      }
      if (frames.length >= FRAMES_AT_ONCE) yield* decode();
    }
    if (frames.length > 0) yield* decode();
  } finally {
    decoder?.free();
  }
}

/** The elements that hold no others, one after the other. A recorder that streams doesn't say how long their parents are. */
function* elementsOf(bytes: Uint8Array): Generator<{ readonly id: number; readonly data: Uint8Array }> {
  let at = 0;
  while (at < bytes.length) {
    const idLength = Math.clz32(bytes[at] ?? 0) - 23;
    const id = numberAt(bytes, at, idLength);
    at += idLength;
    // Cut off between the two.
    if (at >= bytes.length) return;
    const sizeLength = Math.clz32(bytes[at] ?? 0) - 23;
    if (idLength > 4 || sizeLength > 8) throw new Error('The recording is damaged.');
    const size = numberAt(bytes, at, sizeLength) - 2 ** (7 * sizeLength);
    at += sizeLength;
    if (PARENTS.has(id)) continue;
    // The last one may be cut off.
    if (at + size <= bytes.length) yield { id, data: bytes.subarray(at, at + size) };
    at += size;
  }
}

function numberAt(bytes: Uint8Array, from: number, length: number): number {
  return bytes.subarray(from, from + length).reduce((sum, byte) => sum * 256 + byte, 0);
}
