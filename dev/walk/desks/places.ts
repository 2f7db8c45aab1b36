/** The windows of a walk, and all the places in which a text can stand. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { Page } from 'playwright-core';
import type { Database } from '../../cloud/backend/database';
import { notesOf, noteVersionsOf, removedNotesOf } from '../../cloud/backend/notes/stored-notes';
import type { Neighbour } from './neighbour';
import type { Places, Sentences } from './sentences';
import type { Desk, DeskWorld } from './world';

export interface Walk {
  readonly world: DeskWorld;
  readonly accounts: readonly { readonly name: string; readonly db: Database }[];
  readonly sentences: Sentences;
  readonly vault: string | undefined;
  readonly neighbour: Neighbour | undefined;
  readonly seats: readonly Seat[];
}

/** A window, and the desk on which it is open. */
export interface Seat {
  readonly name: string;
  readonly desk: Desk;
  page: Page;
}

/** Every text that somebody could still find, also in the trash. */
export function findable(walk: Walk): Places {
  const { accounts, vault } = walk;
  return new Map([
    ...(vault === undefined ? [] : filesIn(vault)),
    ...accounts.flatMap(({ name }) => [...notesFor(walk, name)]),
  ]);
}

export function notesFor(walk: Walk, name: string): Places {
  const db = walk.accounts.find((account) => account.name === name)?.db;
  if (!db) return new Map();
  const versions = noteVersionsOf(db).all();
  return new Map([
    ...notesThemselves(walk, name),
    ...versions.map(({ _id, entityId, content }) => [`version ${_id} of ${entityId}`, content] as const),
  ]);
}

/** Without their versions, where nobody looks before they miss something. */
export function notesThemselves({ accounts }: Walk, name: string): Places {
  const db = accounts.find((account) => account.name === name)?.db;
  if (!db) return new Map();
  return new Map([
    ...notesOf(db)
      .all()
      .map(({ _id, title, content }) => [`${name}’s “${title}” ${_id}`, content] as const),
    ...removedNotesOf(db)
      .all()
      .map(({ _id, title, content }) => [`${name}’s removed “${title}” ${_id}`, content] as const),
  ]);
}

/** By their names in the folder. */
function filesIn(folder: string): Places {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const paths = files.map(({ parentPath, name }) => join(parentPath, name));
  return new Map(paths.map((path) => [relative(folder, path), textIn(path)]));
}

/** Empty for a file that the app has just taken away. */
function textIn(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch (failure) {
    if (existsSync(path)) throw failure;
    return '';
  }
}

/** For calls that are tried again, what waits until its writer is back at the desk, and slow machines. */
const PATIENCE_MS = 120_000;

/** Throws what is still found after a long while. */
export async function untilNone(
  what: string,
  find: () => readonly string[] | Promise<readonly string[]>,
): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const found = await find();
    if (found.length === 0) return;
    if (Date.now() > end) throw new Error(`${what} ${found.join(', ')}`);
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
}
