/*
 * Checks the store of drawing sessions, mostly through the journal that the whiteboard writes
 * with, over files in memory. `loadPage` puts a new store over the same files, so a session read
 * after it has to be rebuilt from a checkpoint or the first state and the journal's lines. Tests
 * damage or remove lines, or make `append` fail, and compare the scene and `seq` that come back.
 * The last test talks to the store directly, to choose the numbers of the steps itself.
 */
import { drawingFilesInMemory, sceneOf, stroke } from '@dev/testing/drawings';
import type { DrawingJournalEntry, DrawingQueueEntry, DrawingRequest, DrawingScene } from '@host-shared/drawing';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  callDrawingStore,
  DrawingJournal,
  findDrawingSession,
  setDrawingStoreHost,
} from '@/editor/plugins/drawing/drawing-journal';
import { drawingError } from '@/text/images/drawing-error';
import { createDrawingSessionStore } from './drawing-store';

const owner = { accountId: 'ana', kind: 'document', id: 'note', panelId: 'note' } as const;
const target = { pos: 1, source: null, document: 'digest' };
const notify = vi.fn();

let files: ReturnType<typeof drawingFilesInMemory>;
/**
 * Read through `identity` when the host is asked, so a test can change the account under an open
 * journal.
 */
let account: string | null;

/** As the page does when it is loaded: nothing but the files is left of what was before. */
function loadPage(): void {
  const bridge = createDrawingSessionStore(files);
  setDrawingStoreHost({ bridge, identity: () => account });
}

beforeEach(() => {
  files = drawingFilesInMemory();
  account = 'ana';
  notify.mockClear();
  // Comes last, since the new store takes the `files` that were just made.
  loadPage();
});

const openSession = () => callDrawingStore({ kind: 'open', owner, target, scene: sceneOf() });
/**
 * `open` answers the unfinished session if there is one, so calling this after `loadPage` takes up
 * the same drawing.
 */
const openJournal = async () => new DrawingJournal(await openSession(), notify);

/**
 * A level stroke at height `y`, with x from 0 to `length` - 1. Its id depends on `y` alone, so
 * `line(3, 40)` is `line(3, 20)` drawn on.
 */
const line = (y: number, length: number) =>
  stroke(
    `stroke ${y}`,
    Array.from({ length }, (_, x) => [x, y] as const),
  );

test('of 500 strokes each is stored as it grows, without any older point', async () => {
  const journal = await openJournal();
  const strokes: ReturnType<typeof line>[] = [];
  for (let y = 0; y < 500; y += 1) {
    for (const length of [20, 40]) {
      strokes[y] = line(y, length);
      journal.append(sceneOf(...strokes), length === 40);
    }
  }
  expect(notify).toHaveBeenLastCalledWith(true);
  await journal.flush();
  expect(notify).toHaveBeenLastCalledWith(false);

  const entries = files.journal.map((text): DrawingJournalEntry => JSON.parse(text));
  expect(entries.map(({ seq }) => seq)).toEqual(Array.from({ length: 1000 }, (_, index) => index + 1));
  const points = entries.map((entry) => {
    const { elements, segments } = 'patch' in entry ? entry.patch : { elements: [], segments: {} };
    return [...elements, ...Object.values(segments)].flatMap((part) => part.points ?? []).length;
  });
  // Each stroke is given with 20 points and then with 40, which makes two lines. The second has
  // just the 20 new points; 40 here would mean that the whole stroke was written again.
  expect(new Set(points)).toEqual(new Set([20]));

  loadPage();
  expect(await findDrawingSession(owner, null)).toMatchObject({ seq: 1000, scene: sceneOf(...strokes) });
});

test('a last line that a crash cut off costs that stroke alone, and a line that is missing is told', async () => {
  const strokes = [line(1, 3), line(2, 3), line(3, 3), line(4, 3)];
  const journal = await openJournal();
  const draw = async (count: number) => {
    journal.append(sceneOf(...strokes.slice(0, count)), true);
    await journal.flush();
  };
  await draw(1);
  await draw(2);
  await journal.checkpoint();
  await draw(3);
  await draw(4);
  // Step 4 is no longer valid JSON. Loading leaves it out and ends at `seq` 3.
  files.journal[3] = files.journal[3]?.slice(0, 40) ?? '';

  loadPage();
  const restored = await openJournal();
  expect(restored.session.scene).toEqual(sceneOf(...strokes.slice(0, 3)));
  // Takes the number 4 again, on a new line behind the broken one.
  restored.append(sceneOf(...strokes), true);
  await restored.flush();
  loadPage();
  expect((await openSession()).scene).toEqual(sceneOf(...strokes));

  // The checkpoint holds what the first lines say.
  files.journal.splice(0, 2);
  loadPage();
  expect((await openSession()).scene).toEqual(sceneOf(...strokes));
  // This removes step 3. After the checkpoint at 2 comes 4, and a gap must fail instead of giving
  // a drawing without that stroke.
  files.journal.splice(0, 1);
  loadPage();
  await expect(openSession()).rejects.toThrow('drawing_journal_sequence');
});

test('a stroke that could not be stored stops the ones behind it, and trying again brings all of them', async () => {
  const journal = await openJournal();
  const scenes = [1, 2, 3].map((count) => sceneOf(...[line(1, 3), line(2, 3), line(3, 3)].slice(0, count)));
  const [first, second, third] = scenes as [DrawingScene, DrawingScene, DrawingScene];
  journal.append(first, true);
  await journal.flush();
  // The line is stored, but its answer never comes.
  const { append } = files;
  // The store forgets its copy of the session when `append` fails, so the next request reads the
  // lines and finds this one.
  files.append = async (key, text) => {
    await append(key, text);
    throw new Error('no space left');
  };
  journal.append(second, true);
  journal.append(third, true);
  await expect(journal.flush()).rejects.toThrow('no space left');
  expect(notify).toHaveBeenLastCalledWith(false, new Error('no space left'));
  // After a failure the journal refuses further steps at once, until `retry` has succeeded.
  expect(() => journal.append(third)).toThrow('no space left');
  expect(files.journal).toHaveLength(2);

  files.append = append;
  // The second step is there already and must not be written twice; the third was never sent. That
  // gives three lines in all.
  await journal.retry(third);
  expect(journal.session).toMatchObject({ seq: 3, scene: third });
  // The scene is the same as the one stored, so it adds no line.
  journal.append(third);
  await journal.flush();
  expect(files.journal).toHaveLength(3);
});

test('another account gets nothing of the drawing, and the one that left can add nothing', async () => {
  const journal = await openJournal();
  const other = { ...owner, accountId: 'eva' };
  expect(await findDrawingSession(other, null)).toBeNull();
  // The folder is a digest of the owner, so the other account's request looks in a folder of its
  // own and finds nothing there, even with the right id.
  await expect(callDrawingStore({ kind: 'read', owner: other, id: journal.session.id })).rejects.toThrow(
    'drawing_state_missing',
  );
  account = 'eva';
  expect(() => journal.append(sceneOf(line(1, 3)), true)).toThrow(drawingError('sessionChanged'));
});

test('a drawing is opened where it was left until it is in its note', async () => {
  const { id } = await openSession();
  expect((await openSession()).id).toBe(id);
  // Each source has its own slot, so a drawing over a picture doesn't take up the note's new one.
  expect(
    (await callDrawingStore({ kind: 'open', owner, target: { ...target, source: 'a.png' }, scene: sceneOf() })).id,
  ).not.toBe(id);
  const journal = await openJournal();
  const entry: DrawingQueueEntry = { id: 'e', sceneHash: 'h', png: [1], status: 'applied' };
  await journal.queue(entry);
  // The same entry again adds no line, because the store compares it with the one it has.
  await journal.queue(entry);
  expect(files.journal).toHaveLength(1);
  expect((await openSession()).id).toBe(id);
  // Only `confirmed` ends the session; with `applied` it was still found. The next `open` then
  // puts a new id into the slot.
  await journal.queue({ ...entry, status: 'confirmed' });
  expect(await findDrawingSession(owner, null)).toBeNull();
  expect((await openSession()).id).not.toBe(id);
});

test('a step is taken once, and only in its order', async () => {
  const { id } = await openSession();
  const patch = { elements: [], segments: {}, order: [], background: '#fff', boundary: true };
  // Asked directly, so that a refusal comes as a reply and not as a thrown error.
  const bridge = createDrawingSessionStore(files);
  const append = (seq: number, background = '#fff'): DrawingRequest => {
    return { kind: 'append', owner, id, seq, patch: { ...patch, background } };
  };
  expect(await bridge(append(1))).toEqual({ ok: true, seq: 1 });
  expect(await bridge(append(2))).toEqual({ ok: true, seq: 2 });
  // A repeated step is answered with the present `seq`, 2, and nothing is written. The same number
  // with another patch is a conflict, and 4 is refused because 3 is next.
  expect(await bridge(append(1))).toEqual({ ok: true, seq: 2 });
  expect(await bridge(append(1, '#000'))).toEqual({ ok: false, error: 'drawing_step_conflict' });
  expect(await bridge(append(4))).toEqual({ ok: false, error: 'drawing_step_missing' });
  expect(files.journal).toHaveLength(2);
});
