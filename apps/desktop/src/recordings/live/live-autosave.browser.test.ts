/*
 * Runs autoSaveLive against a test cloud and compares the notes that the signed-in account then
 * has. `record` signs in, begins a run and keeps the live state in a plain variable behind the
 * ports, so a test adds text with `say` and reads the result with `notes`. The saves of one test
 * build on each other through the run, which remembers its note, so their order matters.
 */
import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { type LivePorts, NO_RECORDING } from './live-state';

const cloud = await connectToCloud();
/**
 * Imported only once the cloud is connected; static imports would be evaluated before that.
 */
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { useDocumentsStore } = await import('@/workspace/notes/documents-store');
const { autoSaveLive } = await import('./live-autosave');
const { beginLiveRun } = await import('./live-run');

async function record(email: string) {
  await cloud.signIn(email);
  let state = NO_RECORDING;
  const ports: LivePorts = { get: () => state, set: (change) => void (state = { ...state, ...change }) };
  const say = (text: string) => {
    ports.set({ segments: [...state.segments, { id: text, text, speaker: 'mic0' }] });
  };
  const notes = async () => {
    const listed = await documentsBackend.list();
    // Cuts the date from the title, as it changes with each run: "Meeting (auto-save) — …" becomes
    // "Meeting (auto-save)".
    return listed.map(({ id, title, content }) => ({ id, title: title.replace(/ — .*/, ''), content }));
  };
  return { run: beginLiveRun(1, 'recording'), ports, say, notes };
}

test('the text stands in one note, whatever becomes of the line, and nobody’s screen goes there', async () => {
  const { run, ports, say, notes } = await record('ana@example.org');
  await autoSaveLive(run, 'periodic', ports);
  expect(await notes()).toEqual([]);
  say('Peas');
  // A save whose answer never came.
  const lost = { title: 'Meeting', content: 'Peas', capture_request_id: `live-${run.sessionId}-0` };
  // Has the request id that the run's own first create will send, so that create gets this note
  // back. Its content is still "Peas", which makes the save go on with an update instead of
  // leaving a second note.
  await documentsBackend.create(lost);
  say('and beans');
  // Begun together, but the second waits in run.saving and finds run.note already set.
  await Promise.all([autoSaveLive(run, 'periodic', ports), autoSaveLive(run, 'periodic', ports)]);
  const [note] = await notes();
  expect(await notes()).toEqual([
    { id: note?.id, title: 'Meeting (auto-save)', content: '**Speaker 1** Peas\n**Speaker 1** and beans' },
  ]);
  expect(useDocumentsStore.getState().currentDocument).toBeNull();
  ports.set({ segments: [{ id: '1', text: 'Erbsen', source_text: 'Peas', translated_text: 'Erbsen' }] });
  await autoSaveLive(run, 'final', ports);
  expect(await notes()).toEqual([{ id: note?.id, title: 'Meeting', content: 'Erbsen\n\n_Original:_ Peas' }]);
});

test('an edit in the note is never written over, and another account gets none of it', async () => {
  const { run, ports, say, notes } = await record('ben@example.org');
  say('Peas');
  await autoSaveLive(run, 'periodic', ports);
  const [note] = await notes();
  // The run still holds "Peas" as the text it wrote last, so the next save is based on that and
  // its new line is joined to the edit.
  await documentsBackend.update(note?.id ?? '', { content: 'Leeks' });
  say('and beans');
  await autoSaveLive(run, 'periodic', ports);
  const contents = async () => (await notes()).map(({ content }) => content).toSorted();
  expect(await contents()).toEqual(['Leeks\n**Speaker 1** and beans']);
  await cloud.signIn('carla@example.org');
  say('and corn');
  // Carla is signed in, so the save goes through the backend kept for Ben. His note no longer
  // equals what the run wrote last, and nothing is joined here: the whole text goes into a second
  // note of his.
  await autoSaveLive(run, 'final', ports);
  expect(await notes()).toEqual([]);
  await cloud.signIn('ben@example.org');
  expect(await contents()).toEqual([
    '**Speaker 1** Peas\n**Speaker 1** and beans\n**Speaker 1** and corn',
    'Leeks\n**Speaker 1** and beans',
  ]);
});

test('what has no text at the end is listed in the note, which offers to make it', async () => {
  const { run, ports, say, notes } = await record('dora@example.org');
  const gap = { sessionId: 'file', fileStartMs: 1000, fileEndMs: 61_000, startedAt: 5, supersedes: [] };
  ports.set({ untranscribedGaps: [gap] });
  // A periodic save leaves gaps out, so without segments its content is empty and no note is made.
  await autoSaveLive(run, 'periodic', ports);
  expect(await notes()).toEqual([]);
  say('Peas');
  await autoSaveLive(run, 'final', ports);
  const [note] = await notes();
  expect(note?.content).toMatch(/^\*\*Speaker 1\*\* Peas\n\n<section[^]*&quot;fileEndMs&quot;:61000[^]*<\/section>$/);
});
