/*
 * Presses the buttons of the card in a real browser and checks what reaches the process, the note
 * and the focus. No sound is processed: the tests start bare process records, put a block for them
 * into an open note, and then play the worker by setting status, actions and failures in the
 * stores. Those stores outlive a single test, so each test has to leave them empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { type ProcessingKind, useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { keepBlockWithoutSpeech } from '@/recordings/inline-processing/capture-controls';
import {
  hasCaptureInProgress,
  insertProcessingBlock,
  removeProcessingBlock,
  restoreBackgroundProcessingBlock,
} from '@/recordings/inline-processing/placement';
import {
  registerMediaStarter,
  setProcessingCancel,
  setProcessingPreview,
} from '@/recordings/inline-processing/registries';
import { registerMediaBatch } from '@/recordings/transcription/media-batch';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { registerProcess } from '@/workspace/processes/register-process';

/**
 * The getter itself and not its result, so that every call sees the present state.
 */
const processes = useProcessesStore.getState;
const TEXT = 'One\n\nTwo\n';

let note: OpenNote;

// The same document id is given to the processes and blocks below, which ties them to this note.
beforeEach(async () => {
  note = await openNote(TEXT, { documentId: 'n' });
});
afterEach(() => {
  note.close();
  for (const { id } of processes().localProcesses) processes().remove(id);
  useBackgroundProcessingStore.getState().reset();
});

/**
 * Starts a record without any work behind it and puts its block behind the given words. The
 * process stays as it is until a test changes it.
 */
function startIn(words: string, kind: ProcessingKind = 'transcribe', label = 'Talk'): string {
  const processId = processes().start({ type: 'transcribe_file', title: label, stageLabelKey: '', documentId: 'n' });
  note.select(words, 'after');
  insertProcessingBlock(note.view, note.view.state.selection.head, { processId, ownerId: 'n', kind, label });
  return processId;
}

/**
 * Without exact, "Cancel" would also match "Cancel all".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Counts what is drawn, not what the document holds.
 */
const blocks = () => note.view.dom.querySelectorAll('.qv-processing-block').length;

test('a process is paused, resumed, sent away, brought back and cancelled at its block', async () => {
  const id = startIn('One');
  const [pause, resume, cancel] = [vi.fn(), vi.fn(), vi.fn()];
  // Set after the block was placed: the card has to pick up actions that come late.
  processes().setProcessActions(id, { pause, resume });
  setProcessingCancel(id, cancel);
  setProcessingPreview(id, 'the first words');
  await expect.element(page.getByText('the first words')).toBeVisible();

  await button('Pause').click();
  expect(pause).toHaveBeenCalledOnce();
  // The mock changes no status, so the test does what a real pause would lead to.
  processes().setStatus(id, 'paused');
  await button('Resume').click();
  expect(resume).toHaveBeenCalledOnce();

  await button('Background').click();
  await expect.element(page.getByText('The result will be inserted here · Talk')).toBeVisible();
  expect(note.view.hasFocus()).toBe(true);
  expect(await restoreBackgroundProcessingBlock(note.view, id)).toBe(true);
  // Bringing the block back also moves the focus to it, away from the text.
  expect(document.activeElement).toHaveProperty('dataset.processId', id);
  expect(hasCaptureInProgress(note.view.state.doc)).toBe(true);

  await button('Cancel').click();
  expect(cancel).toHaveBeenCalledOnce();
  expect([blocks(), hasCaptureInProgress(note.view.state.doc), note.text()]).toEqual([0, false, TEXT]);
});

// The first case goes through the card's own removal, the second takes the block out from outside.
test.each<[when: string, (id: string) => unknown]>([
  ['the process ends', (id) => processes().setStatus(id, 'completed')],
  ['a text takes its place', (id) => removeProcessingBlock(note.view, id)],
])('who stands on a button of the block when %s is back in the note', async (_when, end) => {
  const id = startIn('One');
  await expect.element(button('Background')).toBeVisible();
  // A mouse press would not do: the card prevents its default to keep the caret, and the click
  // would send the process away.
  button('Background').element().focus();
  end(id);
  // Removal and focus both come by timers, so the two are awaited together.
  await vi.waitFor(() => expect([blocks(), note.view.hasFocus()]).toEqual([0, true]));
});

test('work that one call has registered is tried again at its block, also in a note that was opened anew', async () => {
  // The first run fails at once; the second never settles, so the process is still running when it
  // is cancelled.
  const run = vi
    .fn()
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    .mockReturnValue(new Promise(() => {}));
  const look = { type: 'transcribe_file', title: 'Talk', stageLabelKey: '' } as const;
  const { id } = registerProcess({ ...look, documentId: 'n', run });
  note.select('One', 'after');
  const place = note.view.state.selection.head;
  insertProcessingBlock(note.view, place, { processId: id, ownerId: 'n', kind: 'transcribe', label: 'Talk' });
  await expect.element(button('Try again')).toBeVisible();
  // Another note replaces this one and takes the block along; the retry must still be there after
  // the way back.
  await note.give({ documentId: 'm', content: 'Another note\n' });
  expect(blocks()).toBe(0);
  await note.give({ documentId: 'n', content: TEXT });
  await button('Try again').click();
  await button('Cancel').click();
  // Two runs: the one at registration and the one from the button.
  expect([run.mock.calls.length, blocks()]).toEqual([2, 0]);
  expect(processes().localProcesses.find((process) => process.id === id)?.status).toBe('canceled');
});

test('a recording without speech stays until it is tried again, where it was', async () => {
  const id = startIn('One');
  const start = vi.fn();
  const forget = registerMediaStarter(note.view, start);
  keepBlockWithoutSpeech(id, () => new File(['sound'], 'Talk.ogg'));
  processes().fail(id, 'Nobody speaks here. (NO_SPEECH)');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Nobody speaks here.');
  await button('Try again').click();
  // The block stood right behind the first paragraph: three letters and its two borders make
  // position 5. The paragraph lies above the block, so its size is the same after the removal.
  const place = note.view.state.doc.child(0).nodeSize;
  expect(start).toHaveBeenCalledWith(expect.any(File), place, { language: 'auto', diarization: false });
  expect(blocks()).toBe(0);
  forget();
});

test('each block of a batch says how far all of it is, and can cancel the others with it', async () => {
  const ids = ['a', 'b', 'c'].map((name) => startIn('One', 'batch', name));
  const forget = registerMediaBatch(ids);
  // One of three is done, which leaves two pending: just enough for "Cancel all" to show, as it
  // needs more than one.
  processes().complete(ids[0] ?? '');
  await expect.element(page.getByText('1 of 3 done').first()).toBeVisible();
  await expect.poll(blocks).toBe(2);
  // Both remaining cards have this button, and either one ends both.
  await button('Cancel all').first().click();
  await expect.poll(blocks).toBe(0);
  forget();
});
