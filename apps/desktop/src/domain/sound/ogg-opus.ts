/** Puts Opus packets into an Ogg file, page by page as they come (RFC 3533 and RFC 7845). */

const FIRST_PAGE = 2;
const LAST_PAGE = 4;
/** Any number will do, as long as all pages have the same. */
const SERIAL = 0x5175_656e;
/** What an encoder puts in front of the sound, in samples at 48 kHz. */
const PRE_SKIP = 312;
const OPUS_RATE = 48_000;
const MOST_PACKETS = 50;
const MOST_LACINGS = 255;

interface OpusSound {
  readonly channels: number;
  readonly inputSampleRate: number;
}

export interface OggOpusFile {
  /** Throws for one that no page can hold. */
  readonly add: (packet: Uint8Array) => void;
  /** `totalInputSamples` tells where the sound ends, for the last packet is filled up. */
  readonly finish: (totalInputSamples: number) => Blob;
}

export function buildOggOpusFile({ channels, inputSampleRate }: OpusSound): OggOpusFile {
  const pages = [
    writeOggPage([buildOpusHead(channels, inputSampleRate, PRE_SKIP)], 0n, SERIAL, 0, FIRST_PAGE),
    writeOggPage([buildOpusTags()], 0n, SERIAL, 1, 0),
  ];
  let packets: Uint8Array[] = [];
  let lacings = 0;
  /** Samples at 48 kHz up to here. */
  let granule = 0;
  const writePage = (upTo: number, flags: number) => {
    pages.push(writeOggPage(packets, BigInt(upTo), SERIAL, pages.length, flags));
    packets = [];
    lacings = 0;
  };
  return {
    add(packet) {
      const own = lacingsOf(packet);
      if (own > MOST_LACINGS) throw new Error(`Opus packet too large for an Ogg page (${packet.length} bytes).`);
      // A full page waits for the next packet: it may be the last one.
      if (packets.length === MOST_PACKETS || lacings + own > MOST_LACINGS) writePage(granule, 0);
      packets.push(packet);
      lacings += own;
      granule += opusPacketSamples(packet);
    },
    finish(totalInputSamples) {
      const end = PRE_SKIP + Math.round((totalInputSamples * OPUS_RATE) / inputSampleRate);
      if (packets.length > 0) writePage(Math.min(granule, end), LAST_PAGE);
      return new Blob(pages, { type: 'audio/ogg' });
    },
  };
}

const lacingsOf = ({ length }: Uint8Array) => Math.floor(length / 255) + 1;

/** Writes packets as one page of an Ogg file. `flags` says whether it is the first or the last one. */
export function writeOggPage(
  packets: readonly Uint8Array[],
  granule: bigint,
  serial: number,
  sequence: number,
  flags: number,
): Uint8Array<ArrayBuffer> {
  const lacings = packets.flatMap((packet) => [...Array<number>(lacingsOf(packet) - 1).fill(255), packet.length % 255]);
  const headerBytes = 27 + lacings.length;
  const page = new Uint8Array(packets.reduce((sum, { length }) => sum + length, headerBytes));
  const view = new DataView(page.buffer);
  page.set(ascii('OggS'));
  page[5] = flags;
  view.setBigInt64(6, granule, true);
  view.setUint32(14, serial, true);
  view.setUint32(18, sequence, true);
  page[26] = lacings.length;
  page.set(lacings, 27);
  let at = headerBytes;
  for (const packet of packets) {
    page.set(packet, at);
    at += packet.length;
  }
  view.setUint32(22, checksum(page), true);
  return page;
}

export function buildOpusHead(channels: number, inputSampleRate: number, preSkip: number): Uint8Array {
  const head = new Uint8Array(19);
  const view = new DataView(head.buffer);
  head.set(ascii('OpusHead'));
  head[8] = 1;
  head[9] = channels;
  view.setUint16(10, preSkip, true);
  view.setUint32(12, inputSampleRate, true);
  return head;
}

export function buildOpusTags(): Uint8Array {
  const vendor = ascii('Quenvarlis');
  const tags = new Uint8Array(16 + vendor.length);
  tags.set(ascii('OpusTags'));
  tags[8] = vendor.length;
  tags.set(vendor, 12);
  return tags;
}

const ascii = (text: string) => new TextEncoder().encode(text);

/** How long a packet sounds, in samples at 48 kHz (RFC 6716, 3.1). */
export function opusPacketSamples(packet: Uint8Array): number {
  const [head, second = 0] = packet;
  if (head === undefined) return 0;
  const frames = [1, 2, 2, second & 63][head & 3] ?? 0;
  return frames * frameSamples(head >> 3);
}

function frameSamples(configuration: number): number {
  if (configuration < 12) return [480, 960, 1920, 2880][configuration % 4] ?? 0;
  if (configuration < 16) return 480 << (configuration % 2);
  return 120 << (configuration % 4);
}

const REMAINDERS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let remainder = byte << 24;
  for (let bit = 0; bit < 8; bit += 1) remainder = (remainder << 1) ^ (remainder < 0 ? 0x04c1_1db7 : 0);
  return remainder;
});

/** The page's checksum, made while its own field still holds zeros. */
function checksum(page: Uint8Array): number {
  let sum = 0;
  for (const byte of page) sum = (sum << 8) ^ (REMAINDERS[(sum >>> 24) ^ byte] ?? 0);
  return sum >>> 0;
}
