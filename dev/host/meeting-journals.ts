/**
 * The journals of meetings, one file each, which only grow until they are removed. This host takes whole lines alone, and no more than a
 * mebibyte at a time unless that is one line.
 */
import { appendFile, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileNameOf } from './file-name';

const MAX_PIECE = 1_048_576;
const ENDING = '.jsonl';

/** `taken` gives what of some bytes the disk takes now. */
export function meetingJournals(folder: string, taken: (bytes: Uint8Array) => Promise<Uint8Array>) {
  const folderOf = (owner: string | null) => join(folder, fileNameOf(owner ?? 'nobody'));
  const pathOf = (owner: string | null, id: string) => {
    if (!/^[\w-]{1,200}$/.test(id)) throw new Error(`"${id}" names no journal`);
    return join(folderOf(owner), id + ENDING);
  };
  return {
    'meetingJournal.append': async (owner: string | null, id: string, text: string) => {
      const isOneLine = text.trimEnd().split('\n').length === 1;
      if (!text.endsWith('\n') || (text.length > MAX_PIECE && !isOneLine)) throw new Error('No journal takes this');
      const path = pathOf(owner, id);
      const bytes = await taken(new TextEncoder().encode(text));
      await mkdir(folderOf(owner), { recursive: true });
      await appendFile(path, bytes);
    },
    'meetingJournal.read': async (owner: string | null) => {
      const names = await readdir(folderOf(owner)).catch(() => []);
      return Promise.all(
        names.map(async (name) => ({
          id: name.slice(0, -ENDING.length),
          text: await readFile(join(folderOf(owner), name), 'utf8'),
        })),
      );
    },
    'meetingJournal.remove': async (owner: string | null, id: string) => rm(pathOf(owner, id), { force: true }),
  };
}
