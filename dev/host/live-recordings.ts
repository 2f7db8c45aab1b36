/**
 * The files of live recordings, which grow while they are made. Each write says at which byte it belongs, so one that is made again
 * changes nothing. This disk takes no write that would leave a hole, none for a file that nobody began, and none once it is finished.
 */
import { copyFile, mkdir, open, rm, stat, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { fileNameOf, LIVE_PREFIX } from './file-name';

interface Slice {
  readonly sessionId: string;
  readonly bytes: Uint8Array;
  readonly offset: number;
}

/** `taken` gives what of some bytes the disk takes now. */
export function liveRecordings(folder: string, taken: (bytes: Uint8Array) => Promise<Uint8Array>) {
  const growing = new Set<string>();
  const pathOf = (sessionId: string) => join(folder, `${LIVE_PREFIX}${fileNameOf(sessionId)}.webm`);

  return {
    begin: async (sessionId: string) => {
      await mkdir(folder, { recursive: true });
      const file = await open(pathOf(sessionId), 'wx');
      await file.close();
      growing.add(sessionId);
    },
    write: async ({ sessionId, bytes, offset }: Slice) => {
      const piece = await taken(bytes);
      if (!growing.has(sessionId)) throw new Error(`No recording "${sessionId}" grows`);
      return { bytes: await writeAt(pathOf(sessionId), piece, offset) };
    },
    finish: async (sessionId: string) => {
      await taken(new Uint8Array());
      const { size } = await stat(pathOf(sessionId));
      growing.delete(sessionId);
      if (size === 0) await rm(pathOf(sessionId));
      return { bytes: size };
    },
    /** What is on the disk already, and the rest. */
    copyForQuit: async ({ sessionId, bytes, offset }: Slice) => {
      const path = pathOf(`${sessionId} at the end`);
      await copyFile(pathOf(sessionId), path);
      await truncate(path, Math.min(offset, (await stat(path)).size));
      return { bytes: await writeAt(path, bytes, offset) };
    },
    remove: async (sessionId: string) => {
      if (growing.has(sessionId)) throw new Error(`The recording "${sessionId}" still grows`);
      await rm(pathOf(sessionId), { force: true });
    },
  };
}

/** Gives the length of the whole file. */
async function writeAt(path: string, bytes: Uint8Array, offset: number): Promise<number> {
  const file = await open(path, 'r+');
  try {
    const { size } = await file.stat();
    if (offset > size) throw new Error(`Bytes from ${offset} on would leave a hole after ${size}`);
    await file.write(bytes, 0, bytes.length, offset);
    return (await file.stat()).size;
  } finally {
    await file.close();
  }
}
