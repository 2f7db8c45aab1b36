/** Tells files apart by what is in them: a few samples are enough, so films needn't be read whole. */
import { sha256Hex } from '@quenvarlis/api-client';
import { logErrorOnly } from '@/foundation/failures/report-error';

export interface FileIdentity {
  readonly name: string;
  readonly size: number;
  /** A hash of the samples; missing where the file can't be read. */
  readonly sample?: string;
}

const SAMPLE_BYTES = 65_536;
const known = new WeakMap<File, Promise<FileIdentity>>();

/** Reads a file once. */
export function fileIdentity(file: File): Promise<FileIdentity> {
  const identity = known.get(file) ?? identify(file);
  known.set(file, identity);
  return identity;
}

async function identify(file: File): Promise<FileIdentity> {
  const { name, size } = file;
  try {
    const sample = size > 0 ? await sampleOf(file) : undefined;
    return { name, size, ...(sample && { sample }) };
  } catch (failure) {
    logErrorOnly('transcribedFiles.identity', failure);
    return { name, size };
  }
}

async function sampleOf(file: File): Promise<string | undefined> {
  const { size } = file;
  const starts = [0, Math.floor(size / 2 - SAMPLE_BYTES / 2), size - SAMPLE_BYTES];
  const isShort = size <= 3 * SAMPLE_BYTES;
  const samples = new Blob(isShort ? [file] : starts.map((start) => file.slice(start, start + SAMPLE_BYTES)));
  // One that stands for the host's copy of a file holds no bytes.
  if (samples.size !== Math.min(size, 3 * SAMPLE_BYTES)) return undefined;
  const bytes = new Uint8Array(8 + samples.size);
  new DataView(bytes.buffer).setFloat64(0, size);
  bytes.set(new Uint8Array(await samples.arrayBuffer()), 8);
  return (await sha256Hex(bytes)).slice(0, 32);
}
