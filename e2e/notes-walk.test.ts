/** Several windows write notes at random, and everything that was typed is found again. */
import { afterAll, beforeAll, test } from 'vitest';
import { notesOf, noteVersionsOf, removedNotesOf, storedText } from '../dev/cloud/backend/notes/stored-notes';
import { openWorld, type World } from '../dev/walk/pages';
import { walkedSeeds, walkedSteps } from '../dev/walk/settings';
import { type StoredKind, walk } from '../dev/walk/walk';

const notes: StoredKind = {
  calls: ['documents:update', 'documents:update', 'documents:get', 'properties:editReceipt'],
  create(db) {
    // The spread comes last, so fields that storedText returns replace the empty defaults before
    // it.
    const text = { content: '', contentHash: '', ...storedText(db, { content: '' }) };
    return notesOf(db).insert({ title: 'Plans', tags: [], folderId: null, userId: '', createdAt: 0, ...text })._id;
  },
  has: (db, id) => notesOf(db).get(id) !== undefined,
  // A typed word counts as found in a note, in a removed note or in a version, so a walk may
  // delete notes and run into conflicts without failing.
  texts: (db) =>
    [notesOf(db), removedNotesOf(db), noteVersionsOf(db)].flatMap((table) => table.all().map(({ content }) => content)),
};

let world: World;

beforeAll(async () => {
  world = await openWorld('note');
});
afterAll(() => world.close());

test.each(walkedSeeds(1, 2))(
  'whatever happens to notes, all that was typed is there in the end (seed %i)',
  async (each) => {
    // The seed is also in the test's title, so a failed walk can be repeated with the same one.
    await walk(world, notes, { seed: each, steps: walkedSteps(60) });
  },
  180_000,
);
