/** What is there after a walk: each sentence must stand where a person finds it, once, and only where its writer wants it. */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, relative } from 'node:path';
import { notesOf, noteVersionsOf, removedNotesOf } from '../../cloud/backend/notes/stored-notes';
import type { Walk } from './acts';
import { notesIn } from './neighbour';
import { changePerson, lookAgain, titlesIn } from './person';
import type { Places } from './sentences';

/** For calls that are tried again, and for what waits until its writer is back at the desk. */
const PATIENCE_MS = 60_000;
const CHANGE_EACH_MS = 5_000;

/** Waits until all is where it belongs. Throws what isn't. */
export async function settle(walk: Walk): Promise<void> {
  const { sentences, seats, vault } = walk;
  const desks = new Map(seats.toReversed().map(({ desk, page }) => [desk, page]));
  for (const desk of desks.keys()) await desk.setOnline(true);
  let nextChange = Date.now() + CHANGE_EACH_MS;
  await untilNone('This was lost:', async () => {
    if (Date.now() > nextChange) {
      for (const [desk, page] of desks) await changePerson(page, desk.hasVault);
      nextChange = Date.now() + CHANGE_EACH_MS;
    }
    return sentences.lost(findable(walk));
  });
  await untilNone('This stands twice:', () => sentences.doubled(findable(walk)));
  if (vault === undefined) await untilNone('This came to somebody else:', () => strangersIn(walk));
  const [first] = seats;
  if (vault === undefined || !first) return;
  await untilNone('The list lacks this:', async () => {
    await lookAgain(first.page);
    const titles = new Set(await titlesIn(first.page));
    return notesIn(vault).filter((name) => !titles.has(name.replace(/\.md$/, '')));
  });
}

async function untilNone(what: string, find: () => readonly string[] | Promise<readonly string[]>): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const found = await find();
    if (found.length === 0) return;
    if (Date.now() > end) throw new Error(`${what} ${found.join(', ')}`);
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
}

/** Every text that somebody could still find, also in the trash. */
export function findable(walk: Walk): Places {
  const { accounts, vault } = walk;
  const files = vault === undefined ? [] : filesIn(vault);
  return new Map([
    ...files.map((path) => [relative(vault ?? '', path), readFileSync(path, 'utf8')] as const),
    ...accounts.flatMap(({ name }) => [...notesFor(walk, name)]),
  ]);
}

function notesFor({ accounts }: Walk, name: string): Places {
  const db = accounts.find((account) => account.name === name)?.db;
  if (!db) return new Map();
  return new Map([
    ...notesOf(db)
      .all()
      .map(({ _id, title, content }) => [`${name}’s “${title}” ${_id}`, content] as const),
    ...removedNotesOf(db)
      .all()
      .map(({ _id, title, content }) => [`${name}’s removed “${title}” ${_id}`, content] as const),
    ...noteVersionsOf(db)
      .all()
      .map(({ _id, entityId, content }) => [`version ${_id} of ${entityId}`, content] as const),
  ]);
}

function strangersIn(walk: Walk): readonly string[] {
  return walk.accounts.flatMap(({ name }) => walk.sentences.notBy(name, notesFor(walk, name)));
}

function filesIn(folder: string): readonly string[] {
  return readdirSync(folder).flatMap((name) => {
    const path = join(folder, name);
    return statSync(path).isDirectory() ? filesIn(path) : [path];
  });
}
