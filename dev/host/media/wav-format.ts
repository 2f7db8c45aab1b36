/** Where the sound lies in a WAV file, found without reading all of it. */
import { open } from 'node:fs/promises';

export interface WavFormat {
  /** Everything before the sound; its last four bytes say how long that is. */
  readonly head: Uint8Array;
  readonly start: number;
  readonly length: number;
  readonly bytesPerSecond: number;
}

const HEAD_BYTES = 65_536;

/** Undefined for what is no WAV file, or isn't there. */
export async function wavFormatOf(path: string): Promise<WavFormat | undefined> {
  const file = await open(path, 'r').catch(() => undefined);
  if (!file) return undefined;
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    const { size } = await file.stat();
    return formatIn(buffer.subarray(0, bytesRead), size);
  } finally {
    await file.close();
  }
}

function formatIn(bytes: Buffer, size: number): WavFormat | undefined {
  const nameAt = (at: number) => bytes.toString('latin1', at, at + 4);
  if (nameAt(0) !== 'RIFF' || nameAt(8) !== 'WAVE') return undefined;
  let bytesPerSecond = 0;
  for (let at = 12; at + 8 <= bytes.length;) {
    const said = bytes.readUInt32LE(at + 4);
    if (nameAt(at) === 'fmt ' && at + 20 <= bytes.length) bytesPerSecond = bytes.readUInt32LE(at + 16);
    if (nameAt(at) === 'data') {
      const start = at + 8;
      // A recording that was broken off says 0, or more than there is.
      const length = Math.min(said || Infinity, size - start);
      return bytesPerSecond > 0 ? { head: bytes.subarray(0, start), start, length, bytesPerSecond } : undefined;
    }
    at += 8 + said + (said % 2);
  }
  return undefined;
}
