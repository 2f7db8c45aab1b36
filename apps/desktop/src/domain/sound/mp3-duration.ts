/** How long an MP3 file lasts, read from the headers of its frames, without decoding a sound. */
import { hasSignature } from '../file-signature';

/** Whether the bytes begin as an MP3 file does: with a tag, or with a frame. */
export function isMp3Bytes(bytes: Uint8Array): boolean {
  return hasSignature(bytes, TAG) || (bytes.length >= 2 && isFrameStart(bytes, 0));
}

/** 0 when no frame was found. */
export function mp3DurationSeconds(bytes: Uint8Array): number {
  let seconds = 0;
  let at = hasSignature(bytes, TAG) && bytes.length >= 10 ? Math.min(10 + tagSize(bytes), bytes.length) : 0;
  while (at + 4 <= bytes.length) {
    const frame = isFrameStart(bytes, at) ? frameAt(bytes, at) : undefined;
    if (!frame) {
      at += 1;
      continue;
    }
    if (frame.length <= 4 || at + frame.length > bytes.length) break;
    seconds += frame.seconds;
    at += frame.length;
  }
  return seconds;
}

const TAG = 'ID3';

/** Seven bits to a byte, so that no size looks like a frame. */
function tagSize(bytes: Uint8Array): number {
  return bytes.subarray(6, 10).reduce((size, byte) => size * 128 + (byte & 0x7f), 0);
}

function isFrameStart(bytes: Uint8Array, at: number): boolean {
  return bytes[at] === 0xff && ((bytes[at + 1] ?? 0) & 0xe0) === 0xe0;
}

const SAMPLE_RATES = [44_100, 48_000, 32_000];
const KBITS_1 = [32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const KBITS_2 = [8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];
/** By the two bits that name the version: 2.5, reserved, 2, 1. */
const RATE_DIVISORS = [4, undefined, 2, 1];
const LAYER_3 = 1;

function frameAt(bytes: Uint8Array, at: number): { readonly length: number; readonly seconds: number } | undefined {
  const [second = 0, third = 0] = bytes.subarray(at + 1, at + 3);
  const version = (second >> 3) & 3;
  const isFirstVersion = version === 3;
  const divisor = RATE_DIVISORS[version];
  const kbits = (isFirstVersion ? KBITS_1 : KBITS_2)[(third >> 4) - 1];
  const fullRate = SAMPLE_RATES[(third >> 2) & 3];
  if (!divisor || !kbits || !fullRate || ((second >> 1) & 3) !== LAYER_3) return undefined;
  const rate = fullRate / divisor;
  const padding = (third >> 1) & 1;
  const samples = isFirstVersion ? 1_152 : 576;
  return { length: Math.floor((samples * 125 * kbits) / rate) + padding, seconds: samples / rate };
}
