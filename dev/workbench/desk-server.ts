/** The desk for who tries the program: with a cloud of its own, in which somebody is signed in and has some notes. */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Account } from '../cloud/accounts.ts';
import { foldersOf } from '../cloud/backend/functions/folders.ts';
import { addNote } from '../cloud/backend/notes/stored-notes.ts';
import type { Cloud } from '../cloud/cloud.ts';
import { startCloud } from '../cloud/server.ts';
import { addressOf, serveBuilt } from './built.ts';

const PERSON = 'ana@example.org';

/** By folder. */
const NOTES: Readonly<Record<string, readonly string[]>> = {
  Garden: ['Garden meeting', 'Kick-off, garden project'],
  '': ['Notes on Walden', 'Weekly plan'],
};

export interface ServedDesk {
  /** Of the note that comes first. */
  readonly address: string;
  readonly cloud: Cloud;
  close(): Promise<void>;
}

export async function serveDesk(): Promise<ServedDesk> {
  const cloud = await startCloud();
  const person = cloud.accounts.add(PERSON);
  for (const [folder, titles] of Object.entries(NOTES)) addNotes(cloud, person, folder, titles);
  const first = addNote(cloud, person, { title: 'Begin here', content: textIn('desk/begin-here.md') });
  const server = await serveBuilt({ cloudUrl: cloud.url, email: PERSON });
  return {
    address: `${addressOf(server)}#Desk/note/${first._id}`,
    cloud,
    async close() {
      await server.close();
      await cloud.close();
    },
  };
}

function addNotes(cloud: Cloud, account: Account, folder: string, titles: readonly string[]): void {
  const place = { name: folder, parentId: null, userId: account.id, createdAt: cloud.now() };
  const folderId = folder === '' ? null : foldersOf(cloud.databaseOf(account)).insert(place)._id;
  for (const title of titles) {
    // On the phone the title stands in the text.
    const content = textIn(`../phone/sample-notes/${title}.md`).replace(/^# .*\n+/m, '');
    addNote(cloud, account, { title, folderId, content });
  }
}

const textIn = (path: string) => readFileSync(fileURLToPath(new URL(path, import.meta.url)), 'utf8');
