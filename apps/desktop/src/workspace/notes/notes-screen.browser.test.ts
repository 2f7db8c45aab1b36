/*
 * Checks the state behind the notes screen through its stores, preferences and sort comparator,
 * without rendering a component. Meeting and reveal requests are put into their stores, then
 * answered, replaced or left to time out. Folder fields and the list view go through
 * `localStorage`, the latter coming from the test cloud after a sign-in. Damaged or unknown stored
 * values are fed in on purpose, to pin down what they fall back to.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { requestNoteReveal, useNoteRevealStore } from './note-reveal';
import { noteSortComparator } from './note-sort';
import { useNotesActionsStore } from './notes-actions';
import {
  clearFolderExtraFields,
  loadNotesFolderFieldsPrefs,
  NOTES_FOLDER_FIELDS_KEY,
  resolveExtraFields,
  saveNotesFolderFieldsPrefs,
  setFolderExtraFields,
  subscribeNotesFolderFieldsPrefs,
} from './notes-folder-fields';
import { toDocumentRow } from './rows/document-row';

const cloud = await connectToCloud();
/**
 * Static imports are evaluated before any other line of a module, so only a dynamic import can
 * load these two after the connection stands.
 */
const { backendMutation } = await import('@/foundation/cloud/backend/backend-client');
const { rehydrateNotesView } = await import('./notes-view');

beforeEach(() => {
  localStorage.clear();
  useNotificationsStore.getState().clear();
});
// The reveal test waits five real milliseconds, which would never pass under fake timers left over
// from the meeting test.
afterEach(() => vi.useRealTimers());

test('a meeting that no note takes within ten seconds is given up, and the person hears of it', () => {
  vi.useFakeTimers();
  const { requestMeeting, requestMeetingInNewNote, clearPendingMeeting } = useNotesActionsStore.getState();
  const told = () => useNotificationsStore.getState().items.map(({ context }) => context);
  requestMeeting('virtual', 'https://meet.example.org/a');
  vi.advanceTimersByTime(8_000);
  requestMeetingInNewNote('presencial');
  vi.advanceTimersByTime(9_000);
  // Seventeen seconds after the first request its own ten are long over, but the second is only
  // nine seconds old. So replacing a request must also end its timer, and the first link must not
  // leak into the second.
  expect(useNotesActionsStore.getState()).toMatchObject({
    pendingMeetingType: 'presencial',
    pendingMeetingLink: null,
    pendingMeetingForNewNote: true,
    newNoteSignal: 1,
  });
  expect(told()).toEqual([]);
  vi.advanceTimersByTime(1_000);
  expect(useNotesActionsStore.getState()).toMatchObject({ pendingMeetingType: null, pendingMeetingForNewNote: false });
  expect(told()).toEqual(['meeting.noNoteToRecord']);

  requestMeeting('virtual');
  clearPendingMeeting();
  vi.advanceTimersByTime(10_000);
  // Still the one message from before: a cleared request expires unheard.
  expect(told()).toHaveLength(1);
});

test('each request to show a place of a note gets its own answer, or none', async () => {
  const { settle } = useNoteRevealStore.getState();
  const pending = () => useNoteRevealStore.getState().pending;
  const first = requestNoteReveal({ noteId: 'n1', heading: 'Peas' });
  const firstNonce = pending()?.nonce ?? 0;
  const second = requestNoteReveal({ noteId: 'n2' });
  expect(await first).toBeNull();
  // A late answer with the replaced request's nonce must not settle the one now waiting.
  settle(firstNonce, { heading: 'Peas' });
  expect(pending()).toMatchObject({ noteId: 'n2' });
  settle(firstNonce + 1, { seconds: 3 });
  expect(await second).toEqual({ seconds: 3 });

  expect(await requestNoteReveal({ noteId: 'n1' }, 10_000, AbortSignal.abort())).toBeNull();
  expect(await requestNoteReveal({ noteId: 'n1' }, 5)).toBeNull();
  expect(pending()).toBeNull();
});

test('a folder shows its own extra fields, and those of all folders where it has none', () => {
  localStorage.setItem(
    NOTES_FOLDER_FIELDS_KEY,
    JSON.stringify({ global: { tags: false }, folders: { f1: { audio_url: true }, f2: 7, '': {} } }),
  );
  const prefs = loadNotesFolderFieldsPrefs();
  expect(resolveExtraFields(prefs, 'f1')).toEqual({ tags: false, audio_url: true });
  // `toString` exists on every plain object by inheritance, so a bare lookup would find a function
  // instead of falling back to the global fields.
  expect(resolveExtraFields(prefs, 'toString')).toEqual({ tags: false, audio_url: false });
  expect(Object.keys(prefs.folders)).toEqual(['f1', 'f2']);
  // `toBe` asks for the same object: clearing a folder without fields of its own makes no copy.
  expect(clearFolderExtraFields(prefs, 'f3')).toBe(prefs);

  const heard = vi.fn();
  const stop = subscribeNotesFolderFieldsPrefs(heard);
  saveNotesFolderFieldsPrefs(setFolderExtraFields(prefs, 'f3', { tags: true, audio_url: true }));
  stop();
  expect(heard).toHaveBeenCalledExactlyOnceWith(loadNotesFolderFieldsPrefs());
  expect(resolveExtraFields(loadNotesFolderFieldsPrefs(), 'f3')).toEqual({ tags: true, audio_url: true });
});

test('the view of the list follows the person from device to device, as far as this version knows it', async () => {
  await cloud.signIn('ana@example.org');
  await backendMutation('userPreferences:setNotesView', { notesView: { mode: 'grid', sort: 'size' } });
  // "size" isn't among the known sorts, so it becomes null, and null is not written to storage.
  expect(await rehydrateNotesView()).toEqual({ mode: 'grid', sort: null });
  expect(localStorage.getItem('quenvarlis-notes-view')).toBe('grid');
  expect(localStorage.getItem('quenvarlis-notes-sort')).toBeNull();
});

// Titles serve as ids. By `updatedAt` the order is é 40, C 30, a 20, B 10, which also decides
// where a sort has nothing to go by: é and C were never viewed, only C is in the map of opened
// notes, and "size" is unknown.
test.each([
  ['updated', 'éCaB'],
  ['created', 'BaCé'],
  ['alpha', 'aBCé'],
  ['viewed', 'BaéC'],
  ['opened', 'CéaB'],
  ['size', 'éCaB'],
])('notes in the order "%s"', (sort, expected) => {
  const note = (title: string, updatedAt: number, createdAt: number, lastViewedAt?: number) =>
    toDocumentRow({ _id: title, title, updatedAt, createdAt, lastViewedAt });
  const notes = [note('a', 20, 3, 7), note('B', 10, 4, 8), note('C', 30, 2), note('é', 40, 1)];
  const sorted = notes.toSorted(noteSortComparator(sort, new Map([['C', 1]])));
  expect(sorted.map(({ title }) => title).join('')).toBe(expected);
});
