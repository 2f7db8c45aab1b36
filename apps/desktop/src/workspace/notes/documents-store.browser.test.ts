/*
 * Drives the notes store in a browser page against a cloud that can be told to be slow, to refuse
 * or to lose an answer, and checks that typed words are neither lost nor put over somebody else's.
 * Edits of this window go through the store; a direct call to `documentsBackend` plays another
 * window or person, since the store isn't told of it. An order to the cloud has to be given before
 * the action that it should hit. Where the order of answers matters, `slowList` takes the place of
 * a backend list. Results are read from the store's fields, the note in the cloud and its
 * versions.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { setAccountSession } from '@/foundation/account/account-session';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import type { ListOptions } from './cloud-lists';
import type { DocumentRow } from './rows/document-row';

/**
 * The modules below are imported after this await, because static imports would be evaluated
 * before the connection stands, and the backend module builds its cloud access as soon as it is
 * evaluated.
 */
const cloud = await connectToCloud();
const { bindOpenEditor, entityKey, noteTarget } = await import('../open-editors/open-editors');
const { documentsBackend } = await import('./documents-backend');
const { draftKeyOf } = await import('../entities/drafts/draft-key');
const { retryEntityDrafts } = await import('../entities/drafts/draft-state');
const { leavePendingEdits } = await import('../entities/drafts/left-edits');
const { updateDraftRecord } = await import('../entities/drafts/draft-storage');
const { useDocumentsStore } = await import('./documents-store');
const { flushHomeRows } = await import('./home-rows-cache');
const { toDocumentRow } = await import('./rows/document-row');

/**
 * Called anew for each look: a state that was kept in a variable wouldn't show later changes.
 */
const store = useDocumentsStore.getState;
const titles = (rows: readonly DocumentRow[]) => rows.map(({ title }) => title);
/**
 * The title serves as the id, too, so a test can name a row in a store action:
 * `restoreDocument('Back')` means `row('Back')`. Given fields win over the defaults.
 */
const row = (title: string, fields: Partial<DocumentRow> = {}): DocumentRow => ({
  ...toDocumentRow({ _id: title, title, content: '' }),
  content_state: 'preview',
  ...fields,
});

/**
 * Counts up over the whole run, so each test has an account of its own and finds no notes or
 * drafts of the test before.
 */
let people = 0;

beforeEach(async () => {
  await cloud.signIn(`person${++people}@example.org`);
  // Signing in leads to a first listing. A test that began before its end would find that list
  // among its own requests, or have its rows changed by it.
  await vi.waitFor(() => expect(store().loadedScopeKey).not.toBeNull());
});
// The spies sit on objects that all tests of this page share, such as the backend and the
// prototypes of the browser's storage, so one that stayed would reach into the next test.
afterEach(() => vi.restoreAllMocks());

/**
 * One list call in the test's hands: `page` hands over rows while the call stays open, `end`
 * completes it with its rows, and `fail` rejects it.
 */
interface SlowList {
  readonly page: (rows: DocumentRow[]) => void;
  readonly end: (rows: DocumentRow[]) => void;
  readonly fail: () => void;
}

/** Lists that come when the test says so, in the order in which they were asked for. */
function slowList(name: 'list' | 'listArchived'): readonly SlowList[] {
  // Grows with each call, and the caller holds this same array, so `lists[0]` is the first call
  // and `lists.at(-1)` the newest, also for calls made after `slowList` has returned.
  const calls: SlowList[] = [];
  // The entry is added while the promise is being made, not later, so a test can answer as soon as
  // the store has asked. Without an `onPage`, `page` does nothing.
  const answer = ({ onPage: page = () => undefined }: ListOptions = {}) =>
    new Promise<DocumentRow[]>(
      (end, reject) => void calls.push({ page, end, fail: () => reject(new Error('No more')) }),
    );
  // `list` takes the folder first and its options second, `listArchived` takes the options first;
  // hence the two forms.
  if (name === 'list') vi.spyOn(documentsBackend, name).mockImplementation((_, options) => answer(options));
  else vi.spyOn(documentsBackend, name).mockImplementation(answer);
  return calls;
}

/**
 * Makes the note behind the store's back and then opens it. `sitting` goes with each save: the
 * text on which the writing builds, and an id that joins the saves of one sitting. Who writes on
 * must put a newer `based_on` after the spread, or the save claims to build on the first text
 * still.
 */
async function openedNote(content: string) {
  const { id } = await documentsBackend.create({ title: 'Plans', content });
  await store().loadDocument(id);
  return { id, sitting: { based_on: content, save_session_id: `sitting of ${id}` } };
}

test('a new note whose answer is lost opens, and is made once', async () => {
  // The note is made, but nothing of the answer arrives. Asking again must find the same note,
  // which the single row in the list shows.
  await cloud.order({ call: 'documents:create', cutAfterBytes: 0 });
  const { id } = await store().createDocument({ title: 'Plans', content: 'Peas' });
  expect(store().currentDocument).toMatchObject({ id, title: 'Plans', content: 'Peas' });
  expect(await documentsBackend.list()).toHaveLength(1);
});

/**
 * The texts of the kept versions alone, without the note's present text.
 */
const versionsOf = async (id: string) => (await documentsBackend.listVersions(id)).map(({ content }) => content);

test('who writes on while a text is saved builds on that text', async () => {
  const { id, sitting } = await openedNote('Peas');
  // Holds the first save long enough for the second one to begin before it is answered.
  await cloud.order({ call: 'documents:update', delayMs: 300 });
  const first = store().updateDocument(id, { content: 'Peas and', ...sitting });
  // Without this wait the second edit could come before the first was sent, and the two might go
  // out as one.
  await vi.waitFor(async () => expect((await cloud.requests()).at(-1)?.call).toBe('documents:update'));
  // The last `based_on` wins, so this edit builds on "Peas and", which isn't confirmed yet, and
  // not on "Peas".
  const next = { content: 'Peas and beans', ...sitting, based_on: 'Peas and' };
  await Promise.all([first, store().updateDocument(id, next)]);
  expect((await documentsBackend.get(id)).content).toBe('Peas and beans');
  // The text before the sitting is kept as a version; the step between, "Peas and", leaves none.
  expect(await versionsOf(id)).toEqual(['Peas']);
});

test('a text takes the place of the one out of which it grew alone, also of the same sitting', async () => {
  const { id, sitting } = await openedNote('Peas');
  // Both saves say that they grew out of "Peas". After this one the note holds "Beans", so "Corn"
  // no longer fits, though its sitting is the same.
  await store().updateDocument(id, { content: 'Beans', ...sitting });
  // A screen that shows the note once more as it was opened.
  await expect(store().updateDocument(id, { content: 'Corn', ...sitting })).rejects.toThrow('version history');
  expect((await documentsBackend.get(id)).content).toBe('Beans');
  // Refused doesn't mean lost: the text goes to the versions instead of into the note.
  expect(await versionsOf(id)).toContain('Corn');
});

test('a note opens with the words that wait to be sent, and editors in which nobody writes show them, too', async () => {
  const { id, sitting } = await openedNote('Peas');
  await store().fetchDocuments();
  const shown: string[] = [];
  bindOpenEditor(entityKey(noteTarget(id)), {
    // An editor without unsaved letters may be given a text from outside.
    isDirty: () => false,
    setExternalMutationPending: () => {},
    applyExternalSnapshot: async ({ content }) => void shown.push(content),
    handleExternalRemoval: () => {},
  });
  // The save fails for its caller because the answer is lost, yet the words stay on the device and
  // reach the editor.
  await cloud.order({ call: 'documents:update', cutAfterBytes: 0 });
  await expect(store().updateDocument(id, { content: 'Peas and beans', ...sitting })).rejects.toThrow();
  expect(shown.at(-1)).toBe('Peas and beans');

  // Counted before the note is closed and opened again. The same count afterwards shows that the
  // waiting words were opened without asking the cloud.
  const asked = (await cloud.requests()).length;
  store().clearCurrent();
  await store().loadDocument(id);
  expect(await cloud.requests()).toHaveLength(asked);
  expect(store().currentDocument).toMatchObject({ title: 'Plans', content: 'Peas and beans', content_state: 'full' });
  // A new sitting that builds on the waiting words is accepted, although their own save had ended
  // in a failure.
  await store().updateDocument(id, { content: 'Peas, beans', based_on: 'Peas and beans', save_session_id: 'next' });
  expect((await documentsBackend.get(id)).content).toBe('Peas, beans');
  expect(await versionsOf(id)).not.toContain('Peas, beans');
});

test('what is written elsewhere on an older text never takes the place of words that are saved', async () => {
  const { id, sitting } = await openedNote('Peas');
  // Begins with the opened text, so that `shownText` can tell from the start what the editor
  // shows.
  const shown = ['Peas'];
  bindOpenEditor(entityKey(noteTarget(id)), {
    isDirty: () => false,
    shownText: () => shown.at(-1) ?? '',
    setExternalMutationPending: () => {},
    applyExternalSnapshot: async ({ content }) => void shown.push(content),
    handleExternalRemoval: () => {},
  });
  await store().updateDocument(id, { content: 'Beans', ...sitting });
  // Builds on "Peas" when the note already holds "Beans", as a window would that missed the save
  // before.
  const older = { content: 'Corn', based_on: 'Peas', save_session_id: 'of another window' };
  await expect(store().updateDocument(id, older)).rejects.toThrow('version history');
  expect(shown).not.toContain('Corn');
  expect(shown.at(-1)).toBe('Beans');
});

/** What two people make of one text: the first one’s is in the cloud when the other one’s comes. */
async function writeApart(before: string, theirs: string, ...ours: readonly string[]) {
  const { id, sitting } = await openedNote(before);
  // Goes past the store, which therefore still takes `before` for the text of the cloud.
  await documentsBackend.update(id, { content: theirs });
  for (const [index, content] of ours.entries()) {
    // The first of our texts builds on `before`, each later one on ours before it, even if that
    // was refused. So "We eat at 6 today, as Ben must leave" builds on "We eat at 6", which the
    // cloud never took.
    const basis = ours[index - 1] ?? before;
    await store()
      .updateDocument(id, { content, ...sitting, based_on: basis })
      .catch(() => undefined);
  }
  // Refusals were swallowed above; what counts is where the words ended up. Versions that aren't
  // ours, such as the text before, are left out.
  const { content } = await documentsBackend.get(id);
  return { content, versions: (await versionsOf(id)).filter((text) => ours.includes(text)) };
}

// Each case gives its name, the text before, theirs, ours in order, the text that must result, and
// how many of ours must be versions. In the first, they change the line "Beans" and we change
// "Peas": both changes fit into one text, so nothing is refused and no version is needed.
test.each([
  [
    'words in other lines',
    'Peas\n\nBeans',
    'Peas\n\nBeans, late',
    ['Peas, early\n\nBeans'],
    'Peas, early\n\nBeans, late',
    0,
  ],
  // From the refused text on, half of the sentence would be from each.
  [
    'words typed on in a refused text',
    'We eat at 7',
    'We eat at 8',
    ['We eat at 6', 'We eat at 6 today, as Ben must leave'],
    'We eat at 8',
    2,
  ],
  [
    'a text that comes again after somebody mended it',
    'Buy milk.',
    'Buy milk. And bread today.',
    ['Buy milk. And brad today.'],
    'Buy milk. And bread today.',
    1,
  ],
  [
    'words typed on in a line that is gone',
    'Peas\n\nBeans\n\nCorn',
    'Peas\n\nCorn',
    ['Peas\n\nBeans, late\n\nCorn'],
    'Peas\n\nCorn',
    1,
  ],
])('%s', async (_, before, theirs, ours, content, versions) => {
  const note = await writeApart(before, theirs, ...ours);
  // With 0 there may be no version of ours at all; with another number each of our texts must be
  // among them, in whatever order.
  expect(note).toEqual({ content, versions: versions === 0 ? [] : expect.arrayContaining([...ours]) });
});

test('a text whose answer was lost doesn’t come again after somebody mended it', async () => {
  const { id, sitting } = await openedNote('Buy milk.');
  await cloud.order({ call: 'documents:update', cutAfterBytes: 0 });
  const saving = store()
    .updateDocument(id, { content: 'Buy milk. And brad today.', ...sitting })
    .catch(() => undefined);
  // The text with the slip has to be in the cloud before somebody mends it; otherwise the mending
  // would come first and there would be nothing to send twice.
  await vi.waitFor(async () => expect((await documentsBackend.get(id)).content).toContain('brad'));
  await documentsBackend.update(id, { content: 'Buy milk. And bread today. Thanks!' });
  await saving;
  // Gives a draft that may still wait its chance to go out, which must not bring "brad" back.
  await retryEntityDrafts();
  expect((await documentsBackend.get(id)).content).toBe('Buy milk. And bread today. Thanks!');
});

test('who gives a refused text its place again writes on in it', async () => {
  const { id, sitting } = await openedNote('Peas');
  await documentsBackend.update(id, { content: 'Leeks' });
  await expect(store().updateDocument(id, { content: 'Beans', ...sitting })).rejects.toThrow('version history');
  // Puts the refused text back into the note, as somebody would who takes it from the versions.
  // Opening the note must then give a basis on which the next save is accepted.
  await documentsBackend.update(id, { content: 'Beans' });
  await store().loadDocument(id);
  await store().updateDocument(id, { content: 'Beans and more', based_on: 'Beans', save_session_id: 'the next' });
  expect((await documentsBackend.get(id)).content).toBe('Beans and more');
});

test('a text that was kept as a version is not sent again until it changes', async () => {
  const { id, sitting } = await openedNote('Peas');
  await documentsBackend.update(id, { content: 'Leeks' });
  // Each call builds on "Peas" again, while the cloud holds "Leeks", so none of these texts can
  // take the note's place.
  const save = (content: string) => store().updateDocument(id, { content, ...sitting }, { conflictHandled: true });
  const failure = await save('Beans').catch((error: unknown) => error);
  expect(failure).toMatchObject({ name: 'DocumentSaveConflictError', documentId: id });

  // The same text must fail in the same way without a single request. One more word makes it a new
  // text, which is sent and kept as a version, too.
  const sent = (await cloud.requests()).length;
  await expect(save('Beans')).rejects.toEqual(failure);
  expect(await cloud.requests()).toHaveLength(sent);
  await expect(save('Beans and corn')).rejects.toThrow('version history');
  expect(await versionsOf(id)).toEqual(expect.arrayContaining(['Beans', 'Beans and corn']));
  expect((await documentsBackend.get(id)).content).toBe('Leeks');
});

test('what couldn’t be sent goes out by itself, also where the backend answers only seconds after the network is back', async () => {
  const { id, sitting } = await openedNote('Peas');
  // One refused read is enough to make a save fail, so the second refusal is left for the attempt
  // after the network is back.
  await cloud.order({ call: 'documents:get', status: 503, times: 2 });
  await expect(store().updateDocument(id, { content: 'Peas and beans', ...sitting })).rejects.toThrow();
  window.dispatchEvent(new Event('online'));
  const stored = () => documentsBackend.list();
  // Longer than the usual wait of one second, because the words go out with a later attempt.
  await vi.waitFor(async () => expect(await stored()).toMatchObject([{ content: 'Peas and beans' }]), 5_000);
});

test('words for which this device has no room reach the cloud, and are left to the next start where there is none', async () => {
  const { id, sitting } = await openedNote('Peas');
  // A transaction that a script aborts has no error of its own, so the full disk has to be told
  // here.
  vi.spyOn(IDBTransaction.prototype, 'error', 'get').mockReturnValue(new DOMException('Full', 'QuotaExceededError'));
  // A plain function, because it needs the store as `this`. The returned request never reports
  // anything; the abort of the transaction is the one sign of failure.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore) {
    this.transaction.abort();
    return {} as IDBRequest<IDBValidKey>;
  });
  const write = (content: string, basis: string) =>
    store().updateDocument(id, { content, ...sitting, based_on: basis });
  await Promise.all([write('Peas and', 'Peas'), write('Peas and beans', 'Peas and')]);
  expect((await documentsBackend.get(id)).content).toBe('Peas and beans');
  const left = () => Object.entries(localStorage).filter(([key]) => key.includes('left-edits'));
  leavePendingEdits();
  // Both texts are in the cloud, so nothing needs to be left for the next start.
  expect(left()).toEqual([]);

  await cloud.order({ call: 'documents:get', status: 503 });
  await expect(write('Peas and beans and corn', 'Peas and beans')).rejects.toThrow();
  // Now neither IndexedDB nor the cloud has the words. They go to `localStorage`, and `true` tells
  // that something was left.
  expect(leavePendingEdits()).toBe(true);
  expect(left()).toEqual([[expect.any(String), expect.stringContaining('Peas and beans and corn')]]);
  // The device takes writes again from here on, and the retry brings the words to the cloud.
  vi.restoreAllMocks();
  await retryEntityDrafts();
  expect((await documentsBackend.get(id)).content).toBe('Peas and beans and corn');
  leavePendingEdits();
  await vi.waitFor(() => expect(left()).toEqual([]));
});

test('a save changes the rows that show it, and a title of spaces is none', async () => {
  const { id } = await store().createDocument({ title: 'Plans', content: 'Peas' });
  await store().fetchTreeDocuments();
  // Kept to compare the object itself: a save that changes only the text must leave this very row
  // in the tree, while a new title replaces it.
  const [inTree] = store().treeDocuments;
  await store().updateDocument(id, { title: '  ', content: 'Beans' });
  // The row carries no text, just the preview made from it, and the title of spaces has left
  // "Plans" in place.
  expect(store().documents[0]).toMatchObject({ title: 'Plans', content: '', listing: { preview: 'Beans' } });
  expect(store().treeDocuments[0]).toBe(inTree);
  await store().updateDocument(id, { title: 'Plans for May' });
  expect(titles(store().treeDocuments)).toEqual(['Plans for May']);
  expect(store().currentDocument).toMatchObject({ title: 'Plans for May', content: 'Beans' });
});

test('a new name is in the lists before the cloud has it, also when they are listed again', async () => {
  const { id } = await openedNote('Peas');
  await store().fetchDocuments();
  await cloud.order({ call: 'documents:get', status: 503 });
  await expect(store().updateDocument(id, { title: 'Garden' })).rejects.toThrow();
  // The cloud still lists the note as "Plans", so the name that waits on this device has to be
  // laid over the fresh rows.
  await store().refreshLists();
  expect([titles(store().documents), titles(store().treeDocuments)]).toEqual([['Garden'], ['Garden']]);
  await store().updateDocument(id, { title: 'Yard' });
  expect([titles(store().documents), (await documentsBackend.get(id)).title]).toEqual([['Yard'], 'Yard']);
});

test('the note that was asked for last is the open one', async () => {
  const { id } = await documentsBackend.create({ title: 'Slow', content: '' });
  // The answer for "Slow" comes after "New" was made and opened, and must neither take its place
  // nor leave `loading` on.
  await cloud.order({ call: 'documents:get', delayMs: 300 });
  const opening = store().loadDocument(id);
  await store().createDocument({ title: 'New', content: '' });
  await opening;
  expect(store()).toMatchObject({ currentDocument: { title: 'New' }, loading: false });
});

test('what was written into a note goes with it when it is deleted here, and is kept when others delete it', async () => {
  const { id, sitting } = await openedNote('Peas');
  const other = await openedNote('Leeks');
  const shared = await openedNote('Corn');
  // Keeps both saves on their way while the note is deleted.
  await cloud.order({ call: 'documents:get', delayMs: 300 });
  const saves = [
    store().updateDocument(id, { content: 'Peas and', ...sitting }),
    store().updateDocument(id, { title: 'Garden' }),
  ];
  await store().deleteDocument(id);
  // The editor closes, and tells the letters that it still had.
  await Promise.allSettled([...saves, store().updateDocument(id, { content: 'Peas and beans', ...sitting })]);
  await store().fetchDocuments();
  // These two are the other notes. A copy saved from the deleted one would be a third row, and its
  // failed saves may not trouble anybody with a notification either.
  expect(titles(store().documents)).toEqual(['Plans', 'Plans']);
  expect(useNotificationsStore.getState().items).toEqual([]);

  // Deleted past the store, as by somebody else, so the words that follow must end up in a new
  // note.
  await documentsBackend.delete(other.id);
  await Promise.allSettled([store().updateDocument(other.id, { content: 'Leeks and beets', ...other.sitting })]);
  // Another window of this device had written, too.
  await updateDraftRecord(draftKeyOf({ type: 'note', id: shared.id }), ({ channels }) => {
    const desired = { content: 'Corn and more' };
    const line = { base: {}, revision: 1, counter: 1, windowId: 'other', submitted: true, meta: [{}] };
    channels['domain:note'] = { ...line, desired, writers: { content: 'other' } };
  });
  await store().deleteDocument(shared.id);
  await retryEntityDrafts();
  await store().fetchDocuments();
  const texts = store().documents.map(({ listing }) => listing?.preview);
  // As sets, because the order of the two copies doesn't matter.
  expect(new Set(texts)).toEqual(new Set(['Corn and more', 'Leeks and beets']));
});

test('what is written into a note that another window has moved into a vault lies in one new note', async () => {
  const { id, sitting } = await openedNote('Peas');
  await documentsBackend.archiveWithVaultTransfer(id, { relPath: 'Plans.md' });
  const write = (content: string, basis: string) =>
    store().updateDocument(id, { content, ...sitting, based_on: basis });
  // The save fails, yet its words are kept in a copy. The next save must go on in that copy; a
  // second one would make the list below too long.
  await expect(write('Peas and', 'Peas')).rejects.toThrow('not found');
  await expect(write('Peas and beans', 'Peas and')).rejects.toThrow('not found');
  expect(await documentsBackend.get(id)).toMatchObject({ content: 'Peas' });
  expect(await documentsBackend.list()).toMatchObject([
    { title: 'Plans (your unsaved edits)', content: 'Peas and beans' },
  ]);
});

test('what is written into a note after another window archived it lies in a new one; all else goes to the archive', async () => {
  const { id, sitting } = await openedNote('Peas');
  await documentsBackend.archive(id);
  // A title may still go to the archived note, and the copy below takes its name from it. Only the
  // text is turned away.
  await store().updateDocument(id, { title: 'Garden' });
  // A list that was shown before may still lead there.
  await store().loadDocument(id);
  await expect(store().updateDocument(id, { content: 'Peas and beans', ...sitting })).rejects.toThrow('not found');
  expect(await documentsBackend.get(id)).toMatchObject({ title: 'Garden', content: 'Peas' });
  expect(await documentsBackend.list()).toMatchObject([
    { title: 'Garden (your unsaved edits)', content: 'Peas and beans' },
  ]);
});

test('what several windows had written into a note that is gone stands in its copy once, and goes on there', async () => {
  const { id, sitting } = await openedNote('Peas\n\nBeans');
  // One refusal for each of the next two saves, so the words of both windows still wait on this
  // device when the note is deleted.
  await cloud.order({ call: 'documents:get', status: 503, times: 2 });
  const write = (content: string, basis: string, sittingId = sitting.save_session_id) =>
    store()
      .updateDocument(id, { content, based_on: basis, save_session_id: sittingId })
      .catch(() => undefined);
  await write('Peas, early\n\nBeans', 'Peas\n\nBeans');
  await write('Peas\n\nBeans, late', 'Peas\n\nBeans', 'of another window');
  await documentsBackend.delete(id);
  const copies = async () => (await documentsBackend.list()).map(({ content }) => content);
  await write('Peas, early\n\nBeans\n\nCorn', 'Peas, early\n\nBeans');
  // Against the common text "Peas, Beans", one window added "early" and "Corn", the other "late".
  // The copy holds all three, each once.
  expect(await copies()).toEqual(['Peas, early\n\nBeans, late\n\nCorn']);
  // Takes "early" back, measured against this window's own last text. The other window's "late"
  // isn't in that basis, so its absence here doesn't count as a deletion, and it stays.
  await write('Peas\n\nBeans\n\nCorn', 'Peas, early\n\nBeans\n\nCorn');
  expect(await copies()).toEqual(['Peas\n\nBeans, late\n\nCorn']);
});

test('nobody writes into a note while it is being deleted, and everybody can again where that fails', async () => {
  const { id } = await openedNote('Peas');
  // Records each time the editor is held or let go: a failed deletion must let go, a successful
  // one must not.
  const held: boolean[] = [];
  bindOpenEditor(entityKey(noteTarget(id)), {
    isDirty: () => true,
    setExternalMutationPending: (isPending) => void held.push(isPending),
    applyExternalSnapshot: async () => {},
    handleExternalRemoval: () => {},
  });
  await cloud.order({ call: 'documents:remove', status: 500, body: 'Not now.' });
  await expect(store().deleteDocument(id)).rejects.toThrow();
  expect(held).toEqual([true, false]);
  await store().deleteDocument(id);
  expect(held).toEqual([true, false, true]);
});

test('only the newest list is shown, and a part of one is never taken for all of it', async () => {
  const lists = slowList('list');
  const garden = store().fetchDocuments('garden');
  const shed = store().fetchDocuments('shed');
  // The shed was asked for last, so the garden's rows come too late, both as a part and as a
  // whole.
  lists[0]?.page([row('Peas')]);
  lists[0]?.end([row('Peas')]);
  lists[1]?.end([row('Spade')]);
  await Promise.all([garden, shed]);
  expect(store()).toMatchObject({ documents: [{ title: 'Spade' }], loading: false });

  const broken = store().fetchDocuments('garden');
  lists[2]?.page([row('Peas')]);
  expect(titles(store().documents)).toEqual(['Peas']);
  // The list breaks off after its first rows: they may be shown, but the garden doesn't count as
  // loaded.
  lists[2]?.fail();
  await broken;
  expect(store()).toMatchObject({ loading: false, error: expect.any(String) });
  // Neither awaited nor answered: the rows of the shed must be there at once, from the time when
  // they were listed in full.
  void store().fetchDocuments('shed');
  expect(store()).toMatchObject({ documents: [{ title: 'Spade' }], loading: false });
});

test('what was done while a list was on its way stays done', async () => {
  const { id: old } = await store().createDocument({ title: 'Old', content: '' });
  // The rows from before the two changes, which the slow list later gives as its answer: "Old" is
  // still in it and "New" is missing.
  const before = store().documents;
  const lists = slowList('list');
  const listing = store().fetchDocuments();
  await store().createDocument({ title: 'New', content: '' });
  await store().archiveDocument(old);
  // Its editor closes, and tells what was typed last.
  await store().updateDocument(old, { content: 'Late' });
  lists[0]?.end([...before]);
  await listing;
  expect(titles(store().documents)).toEqual(['New']);
});

test('the archive holds what was archived while it was listed, and not what was restored', async () => {
  const { id } = await store().createDocument({ title: 'Late', content: '' });
  const lists = slowList('listArchived');
  const listing = store().fetchArchivedDocuments();
  // "Back" exists only as a row of this test, so the cloud couldn't restore it.
  vi.spyOn(documentsBackend, 'restore').mockResolvedValue();
  await store().archiveDocument(id);
  await store().restoreDocument('Back', { refresh: false });
  // Out of date in both ways: it still has "Back" and lacks "Late". The store has to correct it by
  // what was done meanwhile.
  lists[0]?.end([row('Back'), row('Early')]);
  await listing;
  expect(titles(store().archivedDocuments)).toEqual(['Late', 'Early']);
});

test('nothing that began for one account reaches the next', async () => {
  await store().createDocument({ title: 'Diary', content: '' });
  const lists = slowList('list');
  const listing = store().fetchDocuments('garden');
  const creation = store().createDocument({ title: 'Letter', content: '' });
  // The account ends while a list and a creation are both on their way; the list is answered only
  // afterwards.
  await setAccountSession(null);
  lists[0]?.end([row('Peas')]);
  await Promise.allSettled([listing, creation]);
  expect(store()).toMatchObject({ documents: [], treeDocuments: [], currentDocument: null, loadedScopeKey: null });
});

test('the stored home list has its limits', async () => {
  const stored = () => Object.keys(localStorage).filter((key) => key.startsWith('quenvarlis-notes-home-rows-v1'));
  // Takes away the rows that earlier tests stored for their own accounts, which would be counted,
  // too.
  localStorage.clear();
  await store().createDocument({ title: 'Peas', content: '' });
  // Has the rows written now, so that the test needn't wait for it.
  flushHomeRows();
  expect(stored()).toHaveLength(1);
  const lists = slowList('list');
  const show = async (rows: DocumentRow[]) => {
    const listing = store().fetchDocuments();
    lists.at(-1)?.end(rows);
    await listing;
    flushHomeRows();
  };
  // Far too long to be stored. The entry from before has to go as well, or the next start would
  // show an outdated list.
  await show([row('Long', { icon: 'x'.repeat(1_500_000) })]);
  expect(stored()).toEqual([]);

  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('Full');
  });
  await show([row('Beans')]);
  await show([row('Corn')]);
  // Two lists were shown but one write was tried: after a failure the store doesn't try again with
  // the next list.
  expect(write.mock.calls.filter(([key]) => key.startsWith('quenvarlis-notes-home'))).toHaveLength(1);
});
