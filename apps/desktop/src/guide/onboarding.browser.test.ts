/*
 * Runs the guide's stores and tour actions in a browser page against a test cloud, with real local
 * storage and real notes. Before each test the storage is emptied and the same account is
 * activated afresh, so every test starts from a new, offered mission. The tests then drive the
 * actions and read the result from the store, the stored notes or the transcription jobs. They
 * cover who is offered the guide, moving through the tour, records of other devices, confirming a
 * write, and the notes that the tour makes or tidies up.
 */
import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { wavOf } from '@dev/sound/wav';
import type { OnboardingMission } from './mission';

const cloud = await connectToCloud();
/**
 * Imported here and not above, because static imports would load these modules before the cloud is
 * connected.
 */
const { useOnboardingStore } = await import('./onboarding-store');
const { useDiscoverStore } = await import('./discover-store');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { loadReviewCheckpoint } = await import('@/workspace/notes/review-checkpoint');
const { finishTour, saveFirstDictation, startGuideTranscription, startTour, tidyLeftoverPracticeNote } =
  await import('./tour-actions');
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { useTranscriptionStore } = await import('@/recordings/transcription/jobs/transcription-store');

/**
 * Called anew for each look: getState returns the state of that moment, and an object kept from
 * earlier would not show later changes.
 */
const guide = useOnboardingStore.getState;
const tour = () => guide().mission?.tour;
const NEW = '2026-10-16T00:00:00Z';

/** As the next start of the app finds it. */
function restartApp(owner: string): void {
  // Activating the same account again would return early; going through nobody makes the store
  // read the mission from storage.
  guide().activate(null);
  guide().activate(owner);
}

let ana: string;
beforeAll(async () => {
  ana = await cloud.signIn('ana@example.org');
});
beforeEach(() => {
  // Must come before the activation below, or the mission that the last test stored would be
  // loaded again.
  localStorage.clear();
  guide().activate(null);
  guide().activate(ana, NEW);
});

// The first two rows lie one second apart, on either side of the moment from which accounts are
// offered the guide. An unknown age counts as old, and an older record that was dismissed
// outweighs a new account.
test.each([
  [NEW, null, { offered: true, dismissed: false }],
  ['2026-10-15T23:59:59Z', null, { offered: false, dismissed: false }],
  [undefined, null, { offered: false, dismissed: false }],
  [NEW, '{"state":{"dismissed":true}}', { offered: false, dismissed: true }],
])('an account made at %s, with the older record %s: %o', (createdAt, older, mission) => {
  localStorage.clear();
  if (older) localStorage.setItem('quenvarlis-onboarding', older);
  guide().activate(null);
  guide().activate('new', createdAt);
  expect(guide().mission).toMatchObject(mission);
});

describe('the tour', () => {
  test('goes on at its scene after a restart, and can be left at every step', () => {
    guide().welcome('dictate');
    startTour();
    // Three steps from scene 0 lead to scene 3, the one that must be found after the restart.
    for (const _ of [1, 2, 3]) guide().tourAdvance('next');
    restartApp(ana);
    // The entries are evaluated from left to right, so visible is read once before startTour and
    // once after it.
    expect([guide().visible, startTour(), guide().visible, tour()?.scene]).toEqual([false, true, true, 3]);
    guide().dismiss();
    expect([guide().visible, guide().mission?.offered]).toEqual([false, false]);
    startTour('translate');
    expect(tour()?.scene).toBe(6);
    guide().tourBack();
    // In this order mic is 1, files 8 and meeting 9. The tour goes on after the furthest of them,
    // at 10.
    guide().tourSkipPast(['mic', 'files', 'meeting']);
    expect(tour()).toMatchObject({ scene: 10, skipped: ['mic', 'files', 'meeting'] });
    // Skipping a scene that lies behind must not lead back.
    guide().tourSkipPast(['mic']);
    expect(tour()?.scene).toBe(10);
  });

  test('shows first what the person came for, as long as it hasn’t begun', () => {
    startTour();
    guide().tourIntent('meetings');
    expect(tour()?.scenes?.slice(0, 3)).toEqual(['welcome', 'transcribe', 'mic']);
    expect(tour()?.scenes).not.toContain('files');
    guide().tourAdvance('next');
    // The tour has moved on by now, so the new intent must leave the order of the scenes as it is.
    guide().tourIntent('notes');
    expect(tour()?.scenes?.[1]).toBe('transcribe');
  });

  test('leaves behind what it showed', () => {
    startTour();
    guide().tourDone('assistant');
    // The welcome has no entry among the discoveries, so only the two of the assistant are
    // expected.
    guide().tourDone('welcome');
    finishTour();
    expect(useDiscoverStore.getState().progress.done).toEqual(['assistant_folders', 'assistant_notes']);
    expect(tour()?.completedAt).toBeDefined();
  });
});

test('what another device did counts, unless the guide was begun anew since', () => {
  guide().applyRemote({ intent: 'notes', updatedAt: 1, guideCompletedAt: 1 }, ana);
  expect(guide().mission).toMatchObject({ welcomed: true, intent: 'notes', offered: false });
  guide().restart();
  // The same record as before, but its time of 1 is older than the restart, so it must change
  // nothing.
  guide().applyRemote({ intent: 'notes', updatedAt: 1, guideCompletedAt: 1 }, ana);
  expect(guide().mission).toMatchObject({ welcomed: false, offered: true });
  guide().update({ phase: 'saving' });
  expect(guide().restart()).toBe(false);
  expect(guide().error).toContain('saved');
});

// The mission's operation is "write". A review with that id goes; one with another id was begun
// later in the same note and stays.
test.each([
  ['write', null],
  ['another', 'kept'],
])('begun anew, the review of the mission’s write is gone; that of %s: %s', (id, expected) => {
  const session = { id, original: '', working: '' };
  const about = { version: 1, entityId: 'n', noteTitle: '', request: '', revision: 1, toolCalls: [] };
  const review = { ...about, status: 'finished', session, updatedAt: NEW };
  localStorage.setItem('quenvarlis-editorial-checkpoint-v1:n', JSON.stringify(review));
  guide().update({ phase: 'complete', noteId: 'n', operationId: 'write' });
  expect(guide().restart()).toBe(true);
  // Turns a review that was found into the word of the table, and leaves null as it is.
  expect(loadReviewCheckpoint('n') && 'kept').toBe(expected);
});

test('the mission ends with the write that it asked for, and with no other', () => {
  const write = { noteId: 'n', operationId: 'o', sourceRevision: 1, resultRevision: 2 };
  const guard = { accountId: ana, noteId: 'n', operationId: 'o' };
  const receipt = (revisionAfter: number) => ({
    operationId: 'o',
    target: { kind: 'note', id: 'n', revisionBefore: 1, revisionAfter },
    applied: true,
    persisted: true,
    verified: true,
    recoveryKept: true,
  });
  guide().update({ ...write, phase: 'saving' });
  // A wrong revision, then a wrong operation. Both must leave the mission open, or the matching
  // receipt at the end could no longer complete it.
  expect(guide().confirm(guard, receipt(3))).toBe(false);
  expect(guide().confirm({ ...guard, operationId: 'p' }, receipt(2))).toBe(false);
  expect(guide().confirm(guard, receipt(2))).toBe(true);
  expect(guide().mission?.phase).toBe('complete');
});

describe('the note of an earlier practice', () => {
  // Makes a real note and enters it in the mission as that of a practice not yet checked, which is
  // what the tidying looks for.
  const practised = async (title: string, content: string): Promise<string> => {
    const { id } = await documentsBackend.create({ title, content });
    const practice: Partial<OnboardingMission> = { noteId: id, practice: { note: [] }, practiceNoteChecked: false };
    guide().update(practice);
    return id;
  };

  // Only a note with a practice title and no content goes. The title counts in other languages,
  // too, while a picture or an attachment counts as content though it has no words.
  test.each([
    ['Your first note', '<p>&nbsp;</p>', 'trashed'],
    ['Tu primera nota', '', 'trashed'],
    ['Your first note', '<p>Milk</p>', 'kept'],
    ['My first note', '', 'kept'],
    ['Your first note', '<p><img src="https://example.org/a.png"></p>', 'kept'],
    ['Your first note', '<div data-quenvarlis-block="attachment" data-name="a.pdf"></div>', 'kept'],
  ])('"%s" with "%s" is %s', async (title, content, outcome) => {
    const id = await practised(title, content);
    expect(await tidyLeftoverPracticeNote()).toBe(outcome);
    // The first call has marked the note as checked, whatever came of it, so the second doesn't
    // look again.
    expect(await tidyLeftoverPracticeNote()).toBe('none');
    expect(Boolean((await documentsBackend.get(id))?.archived_at)).toBe(outcome === 'trashed');
  });

  test('may be gone, and isn’t looked for again', async () => {
    // A deleted note is no failure: it is answered with kept, and the check is marked as done.
    await documentsBackend.delete(await practised('Your first note', ''));
    expect([await tidyLeftoverPracticeNote(), await tidyLeftoverPracticeNote()]).toEqual(['kept', 'none']);
  });
});

test('the first dictated text becomes one note, however often it is told', async () => {
  startTour();
  // Both calls start before a note exists, so the second has to wait for the note of the first
  // instead of making its own.
  const [one, two] = await Promise.all([saveFirstDictation('a <b>\nc'), saveFirstDictation('a <b>\nc d')]);
  // By now the tour knows its note, and later text only gets that id back.
  expect([two, await saveFirstDictation('e')]).toEqual([one, one]);
  expect(await documentsBackend.get(one ?? '')).toMatchObject({ title: 'Your first note' });
  expect((await documentsBackend.get(one ?? ''))?.content).toContain('a &lt;b&gt;');
});

test('the recording that the tour shows is heard in the remembered language, and its note is the tour’s', async () => {
  startTour();
  // Speaker separation is remembered as on, but the recording asks for it off. The job below must
  // take the language from memory and the separation from the recording.
  useSettingsStore.getState().setTranscribeChoice({ language: 'es', diarization: true });
  // A link that is refused must throw before the tour notes a transcript.
  await expect(startGuideTranscription({ url: 'https://zoom.us/j/12345678901', diarization: false })).rejects.toThrow(
    'Zoom',
  );
  expect(tour()?.transcriptNoteId).toBeUndefined();
  const file = new File([wavOf([new Int16Array(16_000)], 16_000)], 'Talk.wav');
  await startGuideTranscription({ file, diarization: false });
  const { transcriptNoteId: id, transcriptProcessId: processId } = tour() ?? {};
  // Polls, because the job may reach the store a little later.
  await expect
    .poll(() => useTranscriptionStore.getState().jobs)
    .toMatchObject([
      { processId, destination: { kind: 'note', id }, captureOptions: { language: 'es', diarization: false } },
    ]);
});
