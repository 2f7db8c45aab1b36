/** What the app writes down of its transcriptions: one text for each account and kind, and the ones that it couldn't read. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileNameOf } from './file-name';
import { writeWhole } from './write-whole';

export function jobLogMembers(folder: string) {
  /** Calls are answered in their order, so an older text never takes the place of a newer one. */
  let last: Promise<unknown> = Promise.resolve();
  const checkpoint = async (kind: string, owner: string, text?: string, isCorrupt = false) => {
    const path = join(folder, fileNameOf(`${kind} of ${owner}`));
    const done = last.then(async () => {
      if (text === undefined) return { ok: true, raw: await textAt(path) };
      await writeWhole(isCorrupt ? `${path}.corrupt-${Date.now()}` : path, text);
      return { ok: true, raw: text };
    });
    last = done.catch(() => undefined);
    return done.catch(() => ({ ok: false }));
  };
  return { transcriptionCheckpoint: checkpoint, transcriptionCheckpointSave: checkpoint };
}

async function textAt(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch((failure: NodeJS.ErrnoException) => {
    if (failure.code === 'ENOENT') return null;
    throw failure;
  });
}
