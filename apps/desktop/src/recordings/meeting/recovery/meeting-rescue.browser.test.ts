/*
 * Runs the rescue of meetings in a real browser, against a test cloud and a host process that the
 * helpers start. A test writes the journal that a dying page would leave, disturbs the target or
 * the connection, and lets recoverOrphanedMeetings pass over it. It then reads back what a person
 * would find: notes, tasks, cards, notifications and kept meetings. Each test signs in with a new
 * account, but the page, its stores and the state of the modules are shared by all of them. The
 * set-up at the top has to run in its order, with the host's bridge on the window before the
 * backends load.
 */
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { connectToCloud } from '@dev/testing/cloud-page';
import { openEditor } from '@dev/testing/open-editor';
import { listOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useUiStore } from '@/foundation/screens/ui-store';
import { unbindOpenEditor } from '@/workspace/open-editors/open-editors';
import type { MeetingSnapshot } from './snapshot';

const cloud = await connectToCloud();
const { url } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(url));
const host = recordingHost();
answerFromProcess(host, hostProcess(url));
Object.assign(window, { quenvarlis: host.bridge });

/**
 * Loaded by import() because static imports are evaluated before the first line of this module,
 * when the bridge isn't on the window yet.
 */
const [{ documentsBackend }, { entityEditorBackend }, { tasksBackend }, { crmBackend }, { useDocumentsStore }] =
  await Promise.all([
    import('@/workspace/notes/documents-backend'),
    import('@/workspace/notes/entity-editor-backend'),
    import('@/workspace/tasks/tasks-backend'),
    import('@/workspace/crm/crm-backend'),
    import('@/workspace/notes/documents-store'),
  ]);
const { insertCancelledMeeting, keepMeetingInLocalRecordings, recoverOrphanedMeetings } =
  await import('./meeting-rescue');
const { adoptMeetingJournals } = await import('./meeting-journal-adoption');
const { listCancelledMeetingRecoveries, pruneCancelledMeetingRecoveries } = await import('./meeting-recovery');
const { followSnapshots } = await import('./meeting-journal-format');

let email = '';
let owner = '';
// A random address gives an account without notes, so that a test can compare the whole list.
// Notifications and the open note live in the page's stores and would otherwise reach into the
// next test.
beforeEach(async () => {
  email = `${crypto.randomUUID()}@example.org`;
  owner = await cloud.signIn(email);
  useNotificationsStore.getState().clear();
  useDocumentsStore.getState().clearCurrent();
});

const words = ['We meet on Friday.', 'I bring the plans.'];

/** Leaves behind what a page does that dies in the middle of a meeting. Gives the id of its recording. */
async function crashMeeting(meeting: Partial<MeetingSnapshot>): Promise<string> {
  const recordingId = `rec-${crypto.randomUUID()}`;
  // An hour ago, in milliseconds. The test with five failures relies on it when it looks for 1 h
  // 00 min in the note.
  const startedAt = Date.now() - 3_600_000;
  const snapshot: MeetingSnapshot = {
    recordingId,
    targetDocumentId: null,
    title: 'Plan',
    startedAt,
    renames: {},
    source: 'mic',
    segments: words.map((text, index) => ({ id: `s${index}`, text, start_ms: index * 60_000, speaker: `mic${index}` })),
    interims: [{ text: 'And then', createdAt: new Date().toISOString() }],
    recoverySessions: [],
    ...meeting,
  };
  // The lines come from the same format that the app uses and go straight to the host. The list of
  // recoveries doesn't know of the meeting until a pass adopts the journal.
  const lines = followSnapshots()(snapshot, Date.now());
  await host.bridge.meetingJournal?.append?.(owner, recordingId, `${lines.join('\n')}\n`);
  return recordingId;
}

const journals = async () => listOf(await host.bridge.meetingJournal?.read?.(owner));
const told = () => useNotificationsStore.getState().items.map(({ message }) => message);

/** The texts of all notes, the section of the meeting as what it says. */
async function notes(): Promise<string[]> {
  // Tags become spaces and runs of white space shrink to one, so markup doesn't matter in the
  // comparison. The number at the end counts the note's transcripts: 1 when the meeting was filed
  // once, 0 when not at all, 2 if a retry had doubled it.
  const rows = await documentsBackend.listMeta();
  const texts = rows.map(async ({ id }) => {
    const { title, content } = await documentsBackend.get(id);
    const isListed = (await documentsBackend.listTranscriptions(id)).length;
    const said = content.replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ');
    return `${title}: ${said.trim()} (${isListed})`;
  });
  return Promise.all(texts);
}

/** As another device of the same person does it, while this call of the rescue is on its way. */
async function elsewhereDuring(call: string, args: object): Promise<void> {
  const calls = async () => (await cloud.requests()).filter((request) => request.call === call).length;
  // Calls made before don't count; only a further one sets off the edit.
  const before = await calls();
  // The delay holds the rescue's call for a second, which leaves time for the edit to arrive in
  // between.
  await cloud.order({ call, delayMs: 1000 });
  // The edit goes to the cloud with a token of its own, past this page's stores, so that the page
  // can't know of it beforehand.
  const token = await (await fetch(`${cloud.url}/control/token`, { method: 'POST', body: email })).text();
  const headers = { authorization: `Bearer ${token}` };
  const edit = () =>
    fetch(`${cloud.url}/api/mutation`, { method: 'POST', headers, body: JSON.stringify({ path: call, args: [args] }) });
  // Not awaited on purpose. The caller starts the rescue only after this function returns, so
  // waiting here for the rescue's call would never succeed.
  void vi.waitFor(async () => expect(await calls()).toBeGreaterThan(before)).then(edit);
}

/**
 * Both segments and then the interim, which must not be lost either.
 */
const SAID = 'We meet on Friday. I bring the plans. And then';

describe('the text of a meeting that broke off', () => {
  const createNote = () => documentsBackend.create({ title: 'Plan', content: 'Buy beans' });

  test.each([
    ['as it was', async () => undefined, [`Plan: Buy beans ${SAID} (1)`]],
    [
      'edited elsewhere while the text comes',
      (id: string) => elsewhereDuring('documents:update', { id, content: 'Buy peas' }),
      [`Plan: Buy peas ${SAID} (1)`],
    ],
    ['archived', documentsBackend.archive, [`Plan: Buy beans ${SAID} (1)`]],
    ['deleted', documentsBackend.delete, [`Plan — recovered: ${SAID} (1)`]],
    [
      'in a vault now',
      (id: string) => documentsBackend.archiveWithVaultTransfer(id, { relPath: 'Plan.md' }),
      [`Plan — recovered: ${SAID} (1)`],
    ],
    [
      'deleted, and the answer about the new one lost',
      async (id: string) => {
        // Deleted first, so that the rescue has to create a note. The cloud then makes it but its
        // answer is cut off, and the next pass must find that note instead of making a second one.
        await documentsBackend.delete(id);
        await cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
      },
      [`Plan — recovered: ${SAID} (1)`],
    ],
    [
      'there, and the answer about its transcript lost',
      () => cloud.order({ call: 'documents:createTranscription', cutAfterBytes: 0 }),
      [`Plan: Buy beans ${SAID} (1)`],
    ],
  ])('is in its note, or in one new note: %s', async (_, change: (id: string) => Promise<unknown>, expected) => {
    const { id } = await createNote();
    await crashMeeting({ targetDocumentId: id });
    await change(id);
    // A lost answer takes more than one pass. Zero alone doesn't prove success, because a meeting
    // given up after five failures isn't counted either; the notes below show where the text went.
    while ((await recoverOrphanedMeetings()) > 0) await new Promise((resolve) => setTimeout(resolve, 50));
    expect(await notes()).toEqual(expected);
    expect(await journals()).toEqual([]);
    // Another pass finds nothing, so the text can't be put in twice.
    expect(await recoverOrphanedMeetings()).toBe(0);
  });

  test('is not said to be there while there is none', async () => {
    const { id } = await createNote();
    // The gap of 150,000 ms is two and a half minutes and is told as 3. Without turns, it is this
    // gap that keeps the rescue from clearing the meeting silently, and its message replaces the
    // one of success.
    const missingGaps = [{ sessionId: 'take', fileStartMs: 0, fileEndMs: 150_000, startedAt: Date.now() }];
    await crashMeeting({ targetDocumentId: id, segments: [], interims: [], missingGaps, stoppedAt: undefined });
    expect(await recoverOrphanedMeetings()).toBe(0);
    expect(told()).toEqual(['Text of 3 min is missing.']);
  });

  test('is in its task or on its card, also when somebody writes there meanwhile', async () => {
    const task = await tasksBackend.create({ title: 'Call', body: 'Ask for the price' });
    // While the task is open in an editor the rescue leaves the meeting for later, which the 1
    // below shows.
    const editor = openEditor({ kind: 'task', id: task.id });
    await crashMeeting({ targetType: 'task', targetDocumentId: task.id });
    expect([await recoverOrphanedMeetings(), told()]).toEqual([1, [expect.stringContaining('“Call”')]]);
    unbindOpenEditor(editor);
    await elsewhereDuring('tasks:update', { id: task.id, body: 'Ask for the date' });
    expect(await recoverOrphanedMeetings()).toBe(0);
    const { body } = await tasksBackend.get(task.id);
    // The edit from elsewhere stands in front and the section follows it, so neither writer has
    // overwritten the other. [^] also matches line breaks.
    expect(body).toMatch(/^Ask for the date\n\n<section[^]*We meet on Friday[^]*<\/section>$/);
    expect(await entityEditorBackend.listTranscriptions('task', task.id)).toHaveLength(1);

    await crmBackend.createFlow({ name: 'Board' });
    const [flow] = (await crmBackend.list()).flows;
    await crmBackend.createLead({ name: 'Rosa', note: 'New', flowId: flow?.id });
    const [card] = (await crmBackend.list()).leads;
    await crashMeeting({ targetType: 'lead', targetDocumentId: card?.id ?? '' });
    expect(await recoverOrphanedMeetings()).toBe(0);
    expect((await crmBackend.getLead(card?.id ?? ''))?.note).toMatch(/^New\n\n<section/);

    // No card has this id, so the text must land in a new note. It is the account's only one, as
    // the task and the card before took theirs without any.
    await crashMeeting({ targetType: 'lead', targetDocumentId: 'gone' });
    expect(await recoverOrphanedMeetings()).toBe(0);
    expect(await notes()).toEqual([`Plan — recovered: ${SAID} (1)`]);
  });

  test('is left with its sound where the person wants no text of it', async () => {
    const { id } = await createNote();
    const recordingId = await crashMeeting({ targetDocumentId: id });
    // Treats no meeting as running and brings the journal into the list, where
    // keepMeetingInLocalRecordings looks for it.
    await adoptMeetingJournals(owner, () => false);
    // The entries are evaluated from left to right: the meeting is kept first, and the rescue
    // after it passes it over.
    expect([keepMeetingInLocalRecordings(recordingId, owner), await recoverOrphanedMeetings()]).toEqual([true, 0]);
    expect(await notes()).toEqual(['Plan: Buy beans (0)']);
    expect(listCancelledMeetingRecoveries(owner)).toMatchObject([{ recordingId, keptAt: expect.any(Number) }]);
  });

  test('is for nobody else who signs in on this computer', async () => {
    const { id } = await createNote();
    await crashMeeting({ targetDocumentId: id });
    const first = email;
    await cloud.signIn('ben@example.org');
    // The meeting isn't even counted as left, since a pass reads only what belongs to the account
    // that is signed in.
    expect([await recoverOrphanedMeetings(), await notes(), told()]).toEqual([0, [], []]);
    owner = await cloud.signIn(first);
    expect(await recoverOrphanedMeetings()).toBe(0);
    expect(await notes()).toEqual([`Plan: Buy beans ${SAID} (1)`]);
  });

  test('stays with the person after five failures, who can put it into its note', async () => {
    const { id } = await createNote();
    const recordingId = await crashMeeting({ targetDocumentId: id });
    // As many passes as MEETING_RESCUE_MAX_FAILURES. The fifth still gives 1, because the rescue
    // failed; only the pass after it gives 0, as the meeting is now among the cancelled ones.
    for (let pass = 0; pass < 5; pass += 1) {
      await cloud.order({ call: 'documents:get', status: 500, body: 'Not now' });
      expect(await recoverOrphanedMeetings()).toBe(1);
    }
    expect(told()[0]).toContain('kept among your recordings');
    expect(await recoverOrphanedMeetings()).toBe(0);
    // Far beyond the thirty days of a cancelled meeting. It stays because giving up also sets
    // keptAt, which exempts it from pruning.
    const nextYear = Date.now() + 365 * 24 * 3_600_000;
    expect(pruneCancelledMeetingRecoveries(owner, nextYear)).toBe(0);
    expect(listCancelledMeetingRecoveries(owner)).toMatchObject([{ recordingId }]);

    // Duration and age are those of the meeting, however late it comes.
    await insertCancelledMeeting(recordingId);
    expect((await documentsBackend.get(id)).content).toContain('Recording · 1 h 00 min');
    expect(await notes()).toEqual([`Plan: Buy beans ${SAID} (1)`]);
    expect([listCancelledMeetingRecoveries(owner), await journals()]).toEqual([[], []]);
    expect(useUiStore.getState().pendingOpenDocId).toBe(id);
    // The first insertion cleared the meeting, so the second fails at the look-up, before anything
    // is written.
    await expect(insertCancelledMeeting(recordingId)).rejects.toThrow('isn’t kept any more');
  });

  test('waits for an open note to be closed, and says so once', async () => {
    const { id } = await createNote();
    await useDocumentsStore.getState().loadDocument(id);
    await crashMeeting({ targetDocumentId: id });
    expect(await recoverOrphanedMeetings()).toBe(1);
    // As each window does it, from now on.
    const { scheduleMeetingRescue } = await import('./meeting-rescue-schedule');
    scheduleMeetingRescue();
    // Each pass reads the journals from the host, so these calls show that a pass has begun.
    const passes = () => host.calls.filter(({ member }) => member === 'meetingJournal.read').length;
    const before = passes();
    await vi.waitFor(() => expect(passes()).toBeGreaterThan(before));
    // Lets the pass come to its end. The schedule reacts to a closed note only once a pass has
    // left something; closed sooner, the note would have to wait for the back-off.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect([told(), await notes()]).toEqual([[expect.stringContaining('once you close it')], ['Plan: Buy beans (0)']]);
    // Changes the current document, which makes the schedule ask for a pass at once.
    useDocumentsStore.getState().clearCurrent();
    await vi.waitFor(async () => expect(await notes()).toEqual([`Plan: Buy beans ${SAID} (1)`]));
  });
});
