/**
 * Turns the buffers of one tap into what the app hears: 16-bit mono at 16,000 Hz, as base64, and a level once a second.
 * The average that is being gathered carries over from buffer to buffer, else each edge would cost a sample.
 */
interface PcmBuffer {
  readonly b: string;
  readonly loud: boolean;
  /** In dBFS, once a second of the source has been summed. */
  readonly db?: number;
}

const RATE = 16_000;
const LOUD_DB = -50;
const SLICE = 8192;

export function pcmConverter(rate: number): (left: Float32Array, right: Float32Array) => PcmBuffer {
  const step = rate / RATE;
  let [position, sum, count] = [0, 0, 0];
  let [power, heard] = [0, 0];

  return (left, right) => {
    const bytes = new DataView(new ArrayBuffer(left.length * 2));
    let size = 0;
    let bufferPower = 0;
    for (let frame = 0; frame < left.length; frame += 1) {
      const value = ((left[frame] ?? 0) + (right[frame] ?? 0)) / 2;
      bufferPower += value * value;
      sum += value;
      count += 1;
      position += 1;
      if (position < step) continue;
      position -= step;
      // Written as an integer, it loses its fraction towards zero.
      bytes.setInt16(size, Math.max(-1, Math.min(1, sum / count)) * 32767, true);
      size += 2;
      [sum, count] = [0, 0];
    }
    const buffer = {
      b: base64(new Uint8Array(bytes.buffer, 0, size)),
      loud: decibels(bufferPower / left.length) > LOUD_DB,
    };
    power += bufferPower;
    heard += left.length;
    if (heard < rate) return buffer;
    const db = Math.round(decibels(power / heard) * 10) / 10;
    [power, heard] = [0, 0];
    return { ...buffer, db };
  };
}

const decibels = (power: number) => 10 * Math.log10(power + 1e-12);

/** Encodes in slices, because a call takes only so many arguments. */
function base64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += SLICE) text += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(text);
}
