/*
 * Moves and copies notes between a cloud and a vault that run for the test, then checks both
 * sides: what the notes say, which files exist and what is listed. Moves go through
 * moveNoteToFolderReversible, whose result carries the note's current id and an undo; that undo
 * gives a result of the same kind, so undoing twice moves the note again. The tests share one
 * cloud, one vault and one set of stores, and run in order. Trips/Sea.md, for one, is copied, then
 * overwritten, then used for moves that fail, so a new test must mind what earlier ones leave.
 */
import { beforeAll, expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { connectToVault } from '@dev/testing/vault-page';

const cloud = await connectToCloud();
const vault = await connectToVault({
  'Trips/Sea.md': '---\nquenvarlis-id: qn_1\ntags: [sun]\n---\n![a](../pic.png)\n',
  'pic.png': 'not a picture',
  'Report.docx': 'office bytes',
  'Paths.txt': '---\r\ntags: [a]\r\n---\r\nC:\\temp\\*.txt\r\n',
  'Locked report.docx': 'locked bytes',
});
/**
 * Loaded dynamically, after both connections stand. Static imports would be evaluated before them,
 * and with them whatever these modules do while loading.
 */
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { startVaults } = await import('../start-vaults');
const { useVaultStore } = await import('../vault-store');
const { useDocumentsStore } = await import('../../notes/documents-store');
const { documentsBackend } = await import('../../notes/documents-backend');
const { tagsBackend } = await import('../../folders/tags-backend');
const { entityLinksBackend } = await import('../../entities/entity-links-backend');
const { vaultPlaceOf } = await import('../vault-host');
const { activeVaultId } = await import('../mounted-sources');
const { favoriteEntityId } = await import('../../folders/favorite-ops');
const { useFoldersStore } = await import('../../folders/folders-store');
const { mountDocumentPasswordPrompt } = await import('../../notes/document-password');
const { moveNoteToFolderReversible } = await import('./moves');
const { copyNoteToFolder } = await import('./copies');

const noRows = () => null;
/**
 * Asks for the active vault at each call, so it can be used only once beforeAll has mounted the
 * vault, not while the tests are being collected.
 */
const vaultNote = (relPath: string) => `vault:@${activeVaultId()}:${relPath}`;
/**
 * Fetches before it reads, so that a comparison sees what is listed now and not what the store
 * held from an earlier step.
 */
const titles = async () => {
  await useDocumentsStore.getState().fetchDocuments();
  return useDocumentsStore.getState().documents.map(({ title }) => title);
};
/**
 * Any failure to read counts as absent.
 */
const exists = (path: string) =>
  vault.read(path).then(
    () => true,
    () => false,
  );

beforeAll(async () => {
  await cloud.signIn('ana@example.com');
  startVaults();
  await useVaultStore.getState().mount();
});

test('a note moves into the vault, is edited there, and comes back by undo as the same note', async () => {
  const note = await documentsBackend.create({ title: 'My: note?', content: 'Peas' });
  await tagsBackend.assignNames('note', note.id, ['green', 'food']);
  const moved = await moveNoteToFolderReversible(note.id, 'vaultdir:Plans', noRows);
  const { relPath } = vaultPlaceOf(moved.currentId);
  // The colon and the question mark of the title each become a hyphen in the file name, but the
  // space stays.
  expect(relPath).toBe('Plans/My- note-.md');
  // The tags, which the cloud keeps apart from the text, become front matter, and the text gets a
  // final line break.
  expect(await vault.read(relPath)).toBe('---\ntags:\n  - green\n  - food\n---\nPeas\n');
  // Just one title is left: the cloud's note must not be listed beside its file.
  expect((await titles()).filter((title) => title.includes('note'))).toEqual(['My- note-']);

  await documentsBackend.update(moved.currentId, {
    content: '---\ntags:\n  - green\n  - food\n---\nBeans ![b](../pic.png)\n',
  });
  const back = await moved.undo();
  expect(back.currentId).toBe(note.id);
  const restored = await documentsBackend.get(note.id);
  // The file was not renamed in the vault, so the title returns with the signs that the file name
  // could not hold.
  expect(restored).toMatchObject({ title: 'My: note?', folder_id: null });
  // The front matter is gone from the text again, and the relative picture link now has a web
  // address, because a path beside the file means nothing in the cloud.
  expect(restored.content).toMatch(/^Beans !\[b\]\(http.*\)\n$/);
  expect(await exists(relPath)).toBe(false);

  // Undoing the undo moves the note into the vault once more. The file's place is read from the
  // new result and not taken from the first move.
  const again = await back.undo();
  expect(await exists(vaultPlaceOf(again.currentId).relPath)).toBe(true);
  await again.undo();
});

test('a note that got another name in the vault comes back with it, and leaves no file behind', async () => {
  const note = await documentsBackend.create({ title: 'Wish: list', content: 'Kite' });
  const moved = await moveNoteToFolderReversible(note.id, 'vaultdir:Plans', noRows);
  await documentsBackend.update(moved.currentId, { title: 'Presents' });
  await moved.undo();
  // The new name wins over the title from before the move. The line break that the file added to
  // Kite stays.
  expect(await documentsBackend.get(note.id)).toMatchObject({ title: 'Presents', content: 'Kite\n' });
  // Looks for the file under its later name: an undo that remembered only the path from the move
  // would leave this one behind.
  expect(await exists('Plans/Presents.md')).toBe(false);
  await documentsBackend.delete(note.id);
});

test('an office file that was moved into the cloud comes back byte for byte', async () => {
  const moved = await moveNoteToFolderReversible(vaultNote('Report.docx'), null, noRows);
  expect((await documentsBackend.get(moved.currentId)).content).toContain('office file');
  expect(await exists('Report.docx')).toBe(false);
  const back = await moved.undo();
  expect(await vault.read('Report.docx')).toBe('office bytes');
  const redone = await back.undo();
  // Moving out again leads to the same cloud note and not to a second one.
  expect(redone.currentId).toBe(moved.currentId);
  await redone.undo();
  await vault.write('Report.docx', 'edited');
  expect(await vault.read('Report.docx')).toBe('edited');
});

test('a file of plain text says the same in the cloud, sign by sign, and comes back as it was', async () => {
  const moved = await moveNoteToFolderReversible(vaultNote('Paths.txt'), null, noRows);
  const { content, tags } = await documentsBackend.get(moved.currentId);
  // Signs that Markdown would interpret are escaped, and line ends become hard breaks. In the
  // path, the backslash before the t stays single, while the one before the asterisk is doubled
  // and the asterisk gets its own. The empty tag list shows that the lines between the dashes were
  // not taken for front matter.
  expect([content, tags]).toEqual(['\\---\\\ntags: \\[a]\\\n\\---\\\nC:\\temp\\\\\\*.txt', []]);
  await moved.undo();
  // The Windows line ends are back, also the last one, which the cloud's text does not have.
  expect(await vault.read('Paths.txt')).toMatch(/^---\r\n.*\r\n---\r\nC:\\temp\\\*\.txt\r\n$/);
});

test('a protected file asks for its password before it moves, and stays where it is without one', async () => {
  const locked = vaultNote('Locked report.docx');
  // No prompt is mounted yet, so nobody answers and the move ends as cancelled.
  await expect(moveNoteToFolderReversible(locked, null, noRows)).rejects.toThrow('document-password-cancelled');
  expect(await exists('Locked report.docx')).toBe(true);
  // The first answer serves the plain reading below. As nothing is remembered, the move has to ask
  // again: it gets the wrong password, asks once more and gets the right one.
  const answers = ['vault', 'wrong', 'vault'];
  const unmount = mountDocumentPasswordPrompt(async () => ({
    password: answers.shift() ?? '',
    remember: false,
    replaceStored: false,
  }));
  await documentsBackend.get(locked);
  // Cleared here, so that the check at the end speaks only of the move and its undo.
  useNotificationsStore.getState().clear();
  const moved = await moveNoteToFolderReversible(locked, null, noRows);
  expect((await documentsBackend.get(moved.currentId)).content).toContain('office file');
  await moved.undo();
  unmount();
  expect([answers, await vault.read('Locked report.docx')]).toEqual([[], 'locked bytes']);
  // What happened on the disk is heard a moment later, and must not be read without the password.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  expect(useNotificationsStore.getState().items).toEqual([]);
});

test('a link holds when another program renames the file', async () => {
  const note = await documentsBackend.create({ title: 'Coast', content: '' });
  await vault.write('Tide.md', 'High\n');
  // The listing has to know the new file before a link to it is made.
  await useVaultStore.getState().fetchList();
  await entityLinksBackend.link(
    { entityType: 'note', entityId: note.id },
    { entityType: 'note', entityId: vaultNote('Tide.md') },
  );
  await vault.rename('Tide.md', 'Trips/Ebb.md');
  const linked = async () => (await entityLinksBackend.listLinked('note', note.id)).map(({ entityId }) => entityId);
  // Polled, because news of a rename by another program arrives some time after the rename itself.
  await expect.poll(linked).toEqual([vaultNote('Trips/Ebb.md')]);

  // Nothing moved since, so further listings tell the cloud nothing. Each looks only after the one before it has ended.
  const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name).length;
  // Counts before it fetches, since a count taken afterwards could already include the call it
  // waits for.
  const look = async () => {
    const looks = await callsOf('entityLinks:listVaultNoteIdentities');
    await useVaultStore.getState().fetchList();
    await expect.poll(() => callsOf('entityLinks:listVaultNoteIdentities')).toBeGreaterThan(looks);
  };
  // One full look first, so that what the rename still had to tell the cloud is not counted
  // against the looks that follow.
  await look();
  const told = await callsOf('entityLinks:registerVaultNoteIdentity');
  await look();
  await look();
  expect(await callsOf('entityLinks:registerVaultNoteIdentity')).toBe(told);
});

test('a note stays a favourite when its file is renamed here', async () => {
  await vault.write('Draft.md', 'x');
  await useVaultStore.getState().fetchList();
  useFoldersStore.getState().toggleFavoriteItem(favoriteEntityId('note', vaultNote('Draft.md')));

  const { id } = await documentsBackend.update(vaultNote('Draft.md'), { title: 'Final' });
  // The id contains the path, so a new title gives the note a new id.
  expect(id).toBe(vaultNote('Final.md'));
  // Exactly one entry: the new id replaces the old one and is not added to it.
  expect(useFoldersStore.getState().favoriteIds).toEqual([favoriteEntityId('note', id)]);
  await documentsBackend.delete(id);
});

test('what is saved while a file moves moves along', async () => {
  const { id } = await documentsBackend.create({ title: 'Path', content: 'One', folder_id: 'vaultdir:' });
  // The save is started first but not awaited, so the move begins while it is still under way.
  const [, moved] = await Promise.all([
    documentsBackend.update(id, { content: 'One two' }),
    moveNoteToFolderReversible(id, 'vaultdir:Trips', noRows),
  ]);
  expect(await vault.read('Trips/Path.md')).toBe('One two');
  // Now the undo starts first, and the save names the id from before the move. Its text must still
  // end up in the file that came back.
  const [back] = await Promise.all([moved.undo(), documentsBackend.update(id, { content: 'One two three' })]);
  expect(await vault.read('Path.md')).toBe('One two three');
  expect(await exists('Trips/Path.md')).toBe(false);

  const [, out] = await Promise.all([
    documentsBackend.update(back.currentId, { title: 'Way' }),
    moveNoteToFolderReversible(back.currentId, null, noRows),
  ]);
  expect(await documentsBackend.get(out.currentId)).toMatchObject({ title: 'Way', content: 'One two three' });
  await documentsBackend.delete(out.currentId);
});

test('a copy is a note of its own', async () => {
  const copy = await copyNoteToFolder(vaultNote('Trips/Sea.md'), 'vaultdir:Trips', noRows);
  const text = await vault.read(vaultPlaceOf(copy).relPath);
  // The source carries qn_1, which cannot match 32 hexadecimal digits, so the copy must have got
  // an id of its own.
  expect(text).toMatch(/quenvarlis-id: qn_[\da-f]{32}\n/);
  const cloudCopy = await documentsBackend.get(await copyNoteToFolder(copy, null, noRows));
  expect(cloudCopy).toMatchObject({ title: 'Sea 2', tags: ['sun'] });
});

test('a file that another program changes while it moves stays where it is, with the new text', async () => {
  const titlesBefore = await titles();
  // The cloud's answer takes 500 ms and the other program writes after 200 ms, so the change falls
  // into the middle of the move.
  await cloud.order({ call: 'documents:create', delayMs: 500 });
  // The expectation is attached at once and awaited later; otherwise the move could reject during
  // the wait with nobody handling it.
  const moved = expect(moveNoteToFolderReversible(vaultNote('Trips/Sea.md'), null, noRows)).rejects.toThrow('changed');
  await new Promise((resolve) => setTimeout(resolve, 200));
  await vault.write('Trips/Sea.md', 'Storm\n');
  await moved;
  expect(await vault.read('Trips/Sea.md')).toBe('Storm\n');
  // Neither a cloud note nor a second file may remain of the attempt. Sorted, because only the set
  // of titles matters here.
  expect((await titles()).toSorted()).toEqual(titlesBefore.toSorted());
});

// The notes are given as functions because this table is built before beforeAll runs, when no
// vault is mounted yet.
test.each([
  [
    'into the vault',
    'documents:archiveWithVaultTransfer',
    async () => (await documentsBackend.create({ title: 'Kept', content: 'x' })).id,
    'vaultdir:',
  ],
  ['into the cloud', 'documents:create', async () => vaultNote('Trips/Sea.md'), null],
  ['into the cloud, half way', 'files:commitUpload', async () => vaultNote('Trips/Sea.md'), null],
])('a move %s that fails leaves the note whole where it was', async (_, call, make, folderId) => {
  const id = await make();
  const before = await documentsBackend.get(id);
  // Taken after the note was made, so that the note itself belongs to the expected titles.
  const titlesBefore = await titles();
  // Fails many times over, so that trying again does not rescue the move.
  await cloud.order({ call, status: 500, times: 20 });
  await expect(moveNoteToFolderReversible(id, folderId, noRows)).rejects.toThrow();
  expect((await documentsBackend.get(id)).content).toBe(before.content);
  expect((await titles()).toSorted()).toEqual(titlesBefore.toSorted());
});
