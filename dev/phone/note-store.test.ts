import type * as Fs from 'node:fs';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { type Append, type Compaction, type NoteStore, openNoteStore, type Recovery } from './note-store';

/** So many more writes succeed, the next one stops half-way, and nothing is written after it. */
const crash = vi.hoisted(() => ({ after: Infinity }));

// Only the five functions replaced below count as steps. Making folders, reading and truncating
// stay real, so a crash never falls on them. The mock also covers this file's own imports of
// `writeFileSync` and `rmSync`.
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof Fs>();
  const mortal =
    <A extends unknown[], R>(write: (...args: A) => R, writeHalf?: (...args: A) => void) =>
    (...args: A): R => {
      // The count falls even when the check fails. With `after` at 0 this call leaves -1 and
      // writes half; the next leaves -2 and writes nothing, as after a real crash. Infinity stays
      // Infinity, so normal writes never run out.
      if (crash.after-- > 0) return write(...args);
      if (crash.after === -1) writeHalf?.(...args);
      throw new Error('crashed');
    };
  const half = (text: unknown) => String(text).slice(0, String(text).length / 2);
  return {
    ...fs,
    appendFileSync: mortal(fs.appendFileSync, (file, text) => fs.appendFileSync(file, half(text))),
    writeFileSync: mortal(fs.writeFileSync, (file, text) => fs.writeFileSync(file, half(text))),
    copyFileSync: mortal(fs.copyFileSync),
    renameSync: mortal(fs.renameSync),
    rmSync: mortal(fs.rmSync),
  };
});

const folders: string[] = [];
afterEach(() => {
  // This must come first, for the `rmSync` below is the mocked one and would throw while a crash
  // is still set.
  crash.after = Infinity;
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

function newNote(text: string) {
  const folder = mkdtempSync(join(tmpdir(), 'phone-'));
  folders.push(folder);
  const file = join(folder, 'Plan.md');
  writeFileSync(file, text);
  return {
    file,
    // Each call makes a store that remembers nothing and must read the disk, which is how the
    // tests imitate a restart.
    open: () => openNoteStore('key', file, join(folder, 'own')),
    read: () => readFileSync(file, 'utf8'),
    write: (text: string | Buffer) => writeFileSync(file, text),
    /** Everything that lies anywhere in the folder. */
    allTexts: () =>
      readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'utf8'))
        .join('\n'),
  };
}

const compaction = (body: string, throughSeq: number, more: Partial<Compaction> = {}): Compaction => ({
  generation: 'g',
  throughSeq,
  arms: false,
  title: 'The plan',
  body,
  editorDocumentJson: JSON.stringify({ version: 1, document: body }),
  deliveries: [],
  undeliveries: [],
  ...more,
});

const edit = (txSeq: number, more: Partial<Append> = {}): Append => ({
  generation: 'g',
  txSeq,
  steps: [`step ${txSeq}`],
  deliveries: [],
  undeliveries: [],
  ...more,
});

/** A note that was opened, armed and edited three times. */
function editedNote() {
  const note = newNote('old');
  const store = note.open();
  store.compact(compaction('old', 0, { arms: true }));
  for (const txSeq of [1, 2, 3]) expect(store.append(edit(txSeq))).toMatchObject({ ok: true, txSeq });
  return { note, store };
}

/**
 * Undefined means that there is nothing to replay at all; an empty list means a compaction with no
 * edits after it.
 */
const numbers = ({ replay }: Recovery) => replay?.transactions.map(({ txSeq }) => txSeq);

test('what was answered comes back: the last compaction, the edits after it, and what the note holds', () => {
  // A mark, a line break of its own and half a character must not make the note look like somebody else's.
  const text = '\ufeffcafé\r\n\ud83d';
  const note = newNote('old');
  const first = note.open();
  expect(first.recovery()).toEqual({ documentId: 'key', title: 'Plan', revision: 0, delivered: [], body: 'old' });

  first.compact(compaction('old', 0, { arms: true, deliveries: ['a', 'b'] }));
  first.append(edit(1, { undeliveries: ['a'], deliveries: ['c'] }));
  first.append(edit(2, { undeliveries: ['c'] }));
  first.compact(compaction(text, 1, { deliveries: ['d'] }));

  const recovery = note.open().recovery();
  // Compaction, two edits and compaction make revisions 1 to 4. The second compaction covers edit
  // 1, so a and b become b and c, and its own report adds d. Edit 2 is still in the journal and
  // takes c away, which leaves b and d.
  expect(recovery).toMatchObject({ title: 'The plan', revision: 4, delivered: ['b', 'd'], body: text });
  expect(recovery.replay).toEqual({
    generation: expect.any(String),
    baseThroughSeq: 1,
    transactions: [{ generation: recovery.replay?.generation, txSeq: 2, steps: ['step 2'] }],
    editorDocument: { version: 1, document: text },
  });
});

test('a number is taken once, and only after a compaction that it follows', () => {
  const note = newNote('old');
  const store = note.open();
  const wrong = { ok: false, error: 'wrong_number' };
  expect(store.append(edit(1))).toEqual({ ok: false, error: 'no_compaction_yet' });

  store.compact(compaction('old', 4, { arms: true }));
  // After a compaction through 4 only 5 fits: 6 would leave a gap, and the second 5 is a repeat.
  expect(store.append(edit(6))).toEqual(wrong);
  expect(store.append(edit(5))).toMatchObject({ ok: true });
  expect(store.append(edit(5))).toEqual(wrong);

  // The editor's sixth edit was refused somewhere, so this covers a number that was never stored.
  expect(store.compact(compaction('new', 6))).toMatchObject({ ok: true, txSeq: 6 });
  expect(store.compact(compaction('late', 5))).toEqual(wrong);
  // The compaction through 6 left no edits in the journal, so the next number is counted from the
  // compaction itself.
  expect(store.append(edit(7))).toMatchObject({ ok: true });
  expect(note.read()).toBe('new');
});

test.each([false, true])('a crash at any step of a compaction loses nothing; somebody else wrote: %s', (touched) => {
  // Each round takes a fresh note and lets one more write succeed, until the compaction comes to
  // its end. That takes six writes, or seven when a foreign text must be copied aside first, and
  // the round without a crash is checked as well.
  for (let after = 0, crashed = true; crashed; after++) {
    const { note, store } = editedNote();
    if (touched) note.write('theirs');
    crash.after = after;
    crashed = fails(() => store.compact(compaction('new', 2)));
    crash.after = Infinity;

    const reopened = note.open();
    const recovery = reopened.recovery();
    expect(note.read()).toBe(recovery.body);
    if (recovery.body === 'new') expect(numbers(recovery)).toEqual([3]);
    else expect([recovery.body, numbers(recovery)]).toEqual(touched ? ['theirs', undefined] : ['old', [1, 2, 3]]);
    if (!crashed) expect(recovery.body).toBe('new');

    expect(note.allTexts()).toContain('step 3');
    if (touched) expect(note.allTexts()).toContain('theirs');
    const { generation } = recovery.replay ?? {};
    if (generation) expect(reopened.append(edit(4, { generation }))).toMatchObject({ ok: true });
  }
});

test('an edit that was cut short is forgotten, and the next one takes its number', () => {
  const { note, store } = editedNote();
  crash.after = 0;
  expect(() => store.append(edit(4))).toThrow('crashed');
  crash.after = Infinity;
  expect(numbers(note.open().recovery())).toEqual([1, 2, 3]);
  // The failed write made this store forget what it knew, so it reads the journal again and finds
  // 3 as the last number.
  expect(store.append(edit(4, { steps: ['again'] }))).toMatchObject({ ok: true });
  expect(note.open().recovery().replay?.transactions[3]).toMatchObject({ txSeq: 4, steps: ['again'] });
});

test('a text that somebody else wrote wins when the note opens, and what it replaces is put aside', () => {
  const { note } = editedNote();
  note.write('theirs');
  const store = note.open();
  expect(store.recovery()).toMatchObject({ title: 'Plan', revision: 0, body: 'theirs' });
  expect(store.recovery().replay).toBeUndefined();
  expect(note.allTexts()).toContain('step 3');

  // The last byte, 0xe9, would need two more after it in UTF-8. The store throws here rather than
  // hand out a body with replaced characters, which a later compaction would write back.
  note.write(Buffer.from([0x63, 0x61, 0x66, 0xe9]));
  expect(() => store.recovery()).toThrow('old encoding');
});

test('a text that somebody else wrote while the note is open is put aside, and the page hears where', () => {
  const { note, store } = editedNote();
  note.write('theirs');
  const answer = store.compact(compaction('ours', 3));
  const { putAside = '' } = answer.ok ? answer : {};
  expect(readFileSync(putAside, 'utf8')).toBe('theirs');
  // The file now holds what the last compaction wrote, so nothing is foreign. Covering 3 a second
  // time is allowed; only a lower number is refused.
  expect(store.compact(compaction('ours again', 3))).not.toHaveProperty('putAside');
});

test('of two pages with the same note, the one that writes first goes on alone', () => {
  const { note, store } = editedNote();
  const generationOf = (page: NoteStore) => page.recovery().replay?.generation ?? '';
  const [first, second] = [generationOf(store), generationOf(store)];
  const elsewhere = { ok: false, error: 'note_changed_elsewhere' };

  // Both offers are good until one is used. This edit raises the revision and leaves its
  // generation in the journal, so the other offer no longer matches, and neither does the original
  // `g`.
  expect(store.append(edit(4, { generation: second }))).toMatchObject({ ok: true });
  expect(store.append(edit(5, { generation: first }))).toEqual(elsewhere);
  expect(store.compact(compaction('first', 5, { generation: first }))).toEqual(elsewhere);
  expect(store.append(edit(4))).toEqual(elsewhere);
  expect(store.append(edit(5, { generation: second }))).toMatchObject({ ok: true });

  // Nor does one go on that nobody has been offered, whatever it calls itself.
  const { revision } = store.recovery();
  // The revision alone can be guessed, but an offer also contains the random key of the base.
  expect(store.append(edit(6, { generation: `phone-${revision}-mine` }))).toEqual(elsewhere);

  // One that was opened before there was anything to replay arms its journal late.
  expect(store.compact(compaction('late', 0, { generation: 'late', arms: true }))).toMatchObject({ ok: true });
  // A compaction that arms may replace a generation it doesn't continue, even with a lower number.
  // It starts with an empty journal, and the edits it replaces are copied aside.
  expect(numbers(store.recovery())).toEqual([]);
  expect(note.allTexts()).toContain('step 5');
});

function fails(write: () => unknown): boolean {
  try {
    write();
    return false;
  } catch {
    return true;
  }
}
