/**
 * Recordings of spoken numbers in WebM, as a browser's recorder gives them, but at once: an hour takes a second to make. For browser
 * tests and the workbench.
 */
import { buildOpusHead } from '@/domain/sound/ogg-opus';
import numbersUrl from '../../sound/numbers.wav?url';

const RATE = 16_000;
const PACKET_MS = 20;
const PACKETS_OF_A_SECOND = 1000 / PACKET_MS;

interface WebmNumbers {
  readonly seconds: number;
  /** Makes the file larger, by so many bytes in each second, with what players skip. */
  readonly fill?: number;
}

export async function webmNumbers({ seconds, fill = 0 }: WebmNumbers): Promise<Blob> {
  const round = await packetsOfRound();
  const filling = fill > 0 ? [element([0xec], new Uint8Array(fill))] : [];
  const clusters = Array.from({ length: seconds }, (_, second) => {
    const from = (second % 16) * PACKETS_OF_A_SECOND;
    const blocks = round.slice(from, from + PACKETS_OF_A_SECOND).map((packet, at) => {
      const time = at * PACKET_MS;
      return element([0xa3], Uint8Array.of(0x81, time >> 8, time & 255, 0x80), packet);
    });
    return element([0x1f, 0x43, 0xb6, 0x75], element([0xe7], bigEndian(second * 1000)), ...filling, ...blocks);
  });
  return new Blob([HEADER, ...clusters], { type: 'audio/webm;codecs=opus' });
}

/** The sixteen words, a second each. */
let packets: Promise<readonly Uint8Array<ArrayBuffer>[]> | undefined;
const packetsOfRound = () => (packets ??= encodeRound());

async function encodeRound(): Promise<readonly Uint8Array<ArrayBuffer>[]> {
  const file = await (await fetch(numbersUrl)).arrayBuffer();
  const data = (await new OfflineAudioContext(1, 1, RATE).decodeAudioData(file)).getChannelData(0);
  const encoded: Uint8Array<ArrayBuffer>[] = [];
  const encoder = new AudioEncoder({
    output(chunk) {
      const packet = new Uint8Array(chunk.byteLength);
      chunk.copyTo(packet);
      encoded.push(packet);
    },
    error: (failure) => console.error(failure),
  });
  encoder.configure({ codec: 'opus', sampleRate: RATE, numberOfChannels: 1, bitrate: 64_000 });
  const format = { format: 'f32-planar', sampleRate: RATE, numberOfChannels: 1 } as const;
  encoder.encode(new AudioData({ ...format, numberOfFrames: data.length, timestamp: 0, data }));
  await encoder.flush();
  encoder.close();
  return encoded;
}

// The format, in which each element has an id, a length and its content

type Bytes = Uint8Array<ArrayBuffer>;

function element(id: readonly number[], ...content: readonly Uint8Array[]): Bytes {
  const length = content.reduce((sum, part) => sum + part.length, 0);
  return join(Uint8Array.from(id), Uint8Array.of(0x10 | (length >>> 24), ...bigEndian(length).slice(1)), ...content);
}

function join(...parts: readonly Uint8Array[]): Bytes {
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

const bigEndian = (value: number) => Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
const ascii = (text: string) => new TextEncoder().encode(text);

const HEADER = join(
  element([0x1a, 0x45, 0xdf, 0xa3], element([0x42, 0x82], ascii('webm'))),
  // The recording goes on until the file ends.
  Uint8Array.of(0x18, 0x53, 0x80, 0x67, 0x01, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff),
  element([0x15, 0x49, 0xa9, 0x66], element([0x2a, 0xd7, 0xb1], bigEndian(1_000_000))),
  element(
    [0x16, 0x54, 0xae, 0x6b],
    element(
      [0xae],
      element([0xd7], Uint8Array.of(1)),
      element([0x73, 0xc5], Uint8Array.of(1)),
      element([0x83], Uint8Array.of(2)),
      element([0x86], ascii('A_OPUS')),
      element([0x63, 0xa2], buildOpusHead(1, RATE, 0)),
      element([0xe1], element([0xb5], Uint8Array.of(0x47, 0x3b, 0x80, 0)), element([0x9f], Uint8Array.of(1))),
    ),
  ),
);
