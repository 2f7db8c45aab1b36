/*
 * Drives the notes backend, the stores and the vault host against a folder with real files, and
 * checks both what the app answers and what the files then hold. One vault is connected and
 * mounted for the whole run, so files, settings, localStorage and notifications pass from one test
 * to the next. Tests therefore trash their files and clear the messages they cause, as later ones
 * compare whole lists. Other programs are played by writing through `vault`, other windows by
 * calling the host directly. The order matters: the last test removes the folder itself.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { openEditor } from '@dev/testing/open-editor';
import { connectToVault } from '@dev/testing/vault-page';

/**
 * The `\r\n` line ends, the `# Ours` line and the inline list would not survive if the frontmatter
 * were parsed and written out anew, so an exact comparison with this text shows whether a save
 * touched more than it had to.
 */
const PLAN = '---\r\n# Ours\r\ntags: [a]\r\nquenvarlis-width: wide\r\nquenvarlis-id: qn_1\r\n---\r\nBeans\r\n';

/**
 * The folder has to be connected before the modules below are evaluated. A static import of them
 * would run ahead of this call, which is why they are imported with `await import` afterwards.
 */
const vault = await connectToVault({
  'Plan.md': PLAN,
  'Trips/Sea.md': 'Sun\n',
  'Trips/Log.txt': 'Day 1',
  'Locked report.docx': 'x',
});
const { useVaultStore } = await import('./vault-store');
const { callVault } = await import('./vault-host');
const { getDesktopBridge } = await import('@/foundation/host/desktop-bridge');
const { vaultDocuments } = await import('./vault-documents');
const { startVaults } = await import('./start-vaults');
const { documentsBackend } = await import('../notes/documents-backend');
const { useDocumentsStore } = await import('../notes/documents-store');
const { loadReviewCheckpoint } = await import('../notes/review-checkpoint');
const { isCancellation } = await import('@/foundation/failures/abort');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { bindOpenEditor, entityKey, noteTarget, unbindOpenEditor } = await import('../open-editors/open-editors');
const { vaultDocumentCompatibility } = await import('./document-registry');
const { mountDocumentPasswordPrompt } = await import('../notes/document-password');

/**
 * An id ends in a colon and the path within the vault. With the colon, only the whole path
 * matches: `Sea.md` does not find the id that ends in `:Trips/Sea.md`. A path that is not listed
 * makes this throw.
 */
const noteAt = async (relPath: string) => {
  const rows = await documentsBackend.list('vaultdir:');
  return rows.find(({ id }) => id.endsWith(`:${relPath}`))!.id;
};
const messages = () => useNotificationsStore.getState().items.map(({ message }) => message);

beforeAll(async () => {
  startVaults();
  await useVaultStore.getState().mount();
});

test('notes are listed, made, renamed, changed and trashed as files', async () => {
  // `vaultdir:` without a path covers the whole vault with its subfolders, so Log and Sea from
  // Trips are among the four. `vaultdir:Trips` at the end of this test gives that folder alone.
  const rows = await documentsBackend.list('vaultdir:');
  expect(rows.map(({ title }) => title).toSorted()).toEqual(['Locked report', 'Log', 'Plan', 'Sea']);
  const made = await documentsBackend.create({
    title: 'My: note?',
    content: 'x',
    folder_id: 'vaultdir:Trips',
    tags: ['t'],
  });
  // A colon and a question mark can't go into the file name, and each becomes a hyphen: `My:
  // note?` is stored as `My- note-.md`. The tags go into the frontmatter of the file.
  expect(await vault.read('Trips/My- note-.md')).toBe('---\ntags:\n  - t\n---\nx');
  const renamed = await documentsBackend.update(made.id, { title: 'Sea', content: 'y' });
  // Trips already holds `Sea.md`, so the rename takes the next free name instead of writing over
  // it. From here on `renamed.id` has to be used, because a note's id contains its path.
  expect(renamed).toMatchObject({ title: 'Sea 2', content: 'y' });
  await documentsBackend.delete(renamed.id);
  await expect(vault.read('Trips/Sea 2.md')).rejects.toThrow();
  expect((await documentsBackend.list('vaultdir:Trips')).map(({ title }) => title)).toEqual(['Log', 'Sea']);
});

test('the review of a note follows it to its new name', async () => {
  const { id } = await documentsBackend.create({ title: 'Bay', content: 'Sand', folder_id: 'vaultdir:' });
  const session = { original: 'Sand', working: 'Sea' };
  const about = { version: 1, entityId: id, noteTitle: 'Bay', request: '', status: 'finished', revision: 1 };
  const review = JSON.stringify({ ...about, session, toolCalls: [], updatedAt: '2027-01-01' });
  // The checkpoint is stored under the id of the note, and a rename changes that id. It has to
  // move along: afterwards the old id yields null and the new one the same session.
  localStorage.setItem(`quenvarlis-editorial-checkpoint-v1:${id}`, review);
  const renamed = await documentsBackend.update(id, { title: 'Cape' });
  expect([loadReviewCheckpoint(id), loadReviewCheckpoint(renamed.id)?.session]).toEqual([null, session]);
  await documentsBackend.delete(renamed.id);
});

test('a save changes what the person changed, and keeps what the editor never saw', async () => {
  const id = await noteAt('Plan.md');
  await documentsBackend.get(id);
  await documentsBackend.update(id, { icon: 'sun' });
  // Setting an icon adds a single line, with the `\r\n` of the file, and leaves every other
  // character as it was.
  expect(await vault.read('Plan.md')).toBe(PLAN.replace('qn_1\r\n', 'qn_1\r\nquenvarlis-icon: sun\r\n'));
  await documentsBackend.update(id, { content: 'Only text' });
  expect(await vault.read('Plan.md')).toMatch(/^---\nquenvarlis-id: "?qn_1"?\nquenvarlis-width: wide\n---\nOnly text$/);
});

test('new headings come into a file only when nothing goes out of it', async () => {
  const { registerEditorialPass } = await import('../notes/cloud-documents');
  const content = '---\na: 1\n---\nWe walked to the lake and swam.\n\n![](lake.png)';
  const { id } = await documentsBackend.create({ title: 'Walk', content, folder_id: 'vaultdir:' });
  const pass = async (markdown: string) => {
    registerEditorialPass(async () => ({ title: 'Lake', markdown }));
    return documentsBackend.editorialPass(id, { apply_to_document: true });
  };
  // This answer leaves out the image, so the pass is not applied, the file stays as it was and the
  // message names `lake.png`. The second answer adds a heading and keeps everything else, so it is
  // applied. The frontmatter is in neither answer, yet `a: 1` stays in the file.
  expect(await pass('## Lake\n\nWe walked to the lake and swam.')).toMatchObject({ applied: false });
  expect([await vault.read('Walk.md'), messages()[0]]).toEqual([content, expect.stringContaining('“lake.png”')]);
  const whole = '## Lake\n\nWe walked to the lake and swam.\n\n![](lake.png)';
  expect(await pass(whole)).toMatchObject({ applied: true });
  expect(await vault.read('Walk.md')).toBe(`---\na: 1\n---\n${whole}`);
  useNotificationsStore.getState().clear();
});

test('what is typed while a note gets another name lands in it, and not in a new note of the old name', async () => {
  const { id } = await documentsBackend.create({ title: 'Draft', content: 'One', folder_id: 'vaultdir:' });
  // Both changes start with the old id before either is answered. The text must end up in
  // `Letter.md`; written to the old path, it would bring `Draft.md` back.
  const [renamed] = await Promise.all([
    documentsBackend.update(id, { title: 'Letter' }),
    documentsBackend.update(id, { content: 'One two' }),
  ]);
  expect(await vault.read('Letter.md')).toBe('One two');
  await documentsBackend.update(id, { content: 'One two three' });
  expect(await vault.read('Letter.md')).toBe('One two three');

  // The old id led to `Letter.md` until now. A new note called Draft gets the very same id, and
  // from then on the id means the new file: `Newer` goes into `Draft.md`, while `Letter.md` keeps
  // `One two three`.
  expect((await documentsBackend.create({ title: 'Draft', content: 'New', folder_id: 'vaultdir:' })).id).toBe(id);
  await documentsBackend.update(id, { content: 'Newer' });
  expect(await Promise.all(['Draft.md', 'Letter.md'].map(vault.read))).toEqual(['Newer', 'One two three']);
  await Promise.all([id, renamed.id].map(documentsBackend.delete));
});

test('a note that is deleted while it is saved stays deleted, and nobody hears of the late save', async () => {
  const { id } = await documentsBackend.create({ title: 'Scrap', content: 'x', folder_id: 'vaultdir:' });
  const { deleteDocument, updateDocument } = useDocumentsStore.getState();
  let isDirty = true;
  const saved: unknown[] = [];
  bindOpenEditor(entityKey(noteTarget(id)), {
    isDirty: () => isDirty,
    // Acts like an editor that saves its last words when it hears that its note is about to change
    // from outside. The entry in `saved` shows that this save was still answered with `xy` before
    // the note went.
    async setExternalMutationPending() {
      saved.push((await updateDocument(id, { content: 'xy' }))?.content);
      isDirty = false;
    },
    applyExternalSnapshot: async () => {},
    handleExternalRemoval: () => {},
  });
  await deleteDocument(id);
  // The late save may fail or not, hence `allSettled`. What counts is that it makes no file and
  // leads to no message.
  await Promise.allSettled([updateDocument(id, { content: 'xyz' })]);
  expect(saved).toEqual(['xy']);

  const other = await documentsBackend.create({ title: 'Scrap', content: 'x', folder_id: 'vaultdir:' });
  await Promise.allSettled([updateDocument(other.id, { content: 'xy' }), deleteDocument(other.id)]);
  // `startsWith` also finds copies such as `Scrap 2` or `Scrap (your unsaved edits)`, so a save
  // that escaped into a new file would show here too.
  expect((await documentsBackend.list('vaultdir:')).filter(({ title }) => title.startsWith('Scrap'))).toEqual([]);
  await expect(vault.read('Scrap.md')).rejects.toThrow();
  expect(messages()).toEqual([]);
});

test('what is written into a note whose file another program took away goes on in a new file', async () => {
  const content = '---\nquenvarlis-id: qn_2\n---\nOne';
  const { id } = await documentsBackend.create({ title: 'Lost', content, folder_id: 'vaultdir:Trips' });
  await documentsBackend.get(id);
  await vault.remove('Trips/Lost.md');
  const save = useDocumentsStore.getState().updateDocument(id, { content: `${content} two` });
  // The save is rejected although its words are not lost: they are in a new file beside the old
  // path, and one message tells of it. That file gets an id of its own instead of `qn_2`, as the
  // lost file may come back with that one.
  await expect(save).rejects.toThrow('isn’t there any more');
  const told = messages().filter((message) => message.includes('Lost'));
  expect(told).toEqual([expect.stringContaining('kept in a new note')]);
  const kept = 'Trips/Lost (your unsaved edits).md';
  expect(await vault.read(kept)).toMatch(/^---\nquenvarlis-id: (?!qn_2\n).*\n---\nOne two$/);
  const theirs = `${await vault.read(kept)}\nA line of another program`;
  await vault.write(kept, theirs);
  // The old id now leads to the file with the unsaved edits. Another program has added a line
  // there, and this save names no `based_on`. So the new text takes the file, and the other
  // program's text is kept whole in a second file.
  await documentsBackend.update(id, { content: `${content} two three` });
  expect(await vault.read(kept)).toMatch(/^---\nquenvarlis-id: (?!qn_2\n).*\n---\nOne two three$/);
  const other = kept.replace('.md', ' (other version).md');
  expect(await vault.read(other)).toBe(theirs);
  useNotificationsStore.getState().clear();
  await documentsBackend.delete(await noteAt(kept));
  await vault.remove(other);
});

test('who writes while another window renames the note writes into the renamed file', async () => {
  const { id } = await documentsBackend.create({ title: 'Bay', content: 'Sand', folder_id: 'vaultdir:' });
  await useDocumentsStore.getState().loadDocument(id);
  // Renames the file through the host alone, so the notes backend of this window still knows it as
  // `Bay.md` when the save starts.
  await callVault('rename', { relPath: 'Bay.md', newBaseName: 'Cape' });
  const saving = documentsBackend.update(id, { content: 'Sand and sea', based_on: 'Sand' });
  // A channel object never hears its own messages, but other objects of the same name do, even in
  // the same page. So this one can speak for another window. The message is posted after the save
  // has begun, and the save still has to follow the pair of old and new id.
  const otherWindow = new BroadcastChannel('quenvarlis:renamed-vault-notes');
  otherWindow.postMessage([id, id.replace('Bay', 'Cape')]);
  expect(await saving).toMatchObject({ title: 'Cape', content: 'Sand and sea' });
  expect(useDocumentsStore.getState().currentDocument?.title).toBe('Cape');
  otherWindow.close();
  await documentsBackend.delete(id.replace('Bay', 'Cape'));
});

test('a file of plain text holds what was written and nothing else, whatever its first lines look like', async () => {
  // A byte order mark, mixed line ends and lines that look like frontmatter: treating any of this
  // as markup would change the file. For the same reason the tags given here are not stored, and
  // the answer has none.
  const text = '\uFEFF---\r\ntags: [a]\r\n---\nquenvarlis-id: # x * y\n';
  const folder = { folder_id: 'vaultdir:Trips', file_format: 'text' };
  const { id, tags } = await documentsBackend.create({ title: 'Ship', content: text, tags: ['b'], ...folder });
  expect([await vault.read('Trips/Ship.text'), tags]).toEqual([text, []]);
  await documentsBackend.update(id, { tags: ['c'], icon: 'sun' });
  // The second goes out before the first is answered, and changes another line.
  const texts = [text, text.replace('[a]', '[b]'), text.replace('[a]', '[b]').replace('x', 'z')];
  // Each edit names the text before it as its basis: first `[a]` becomes `[b]`, then `x` becomes
  // `z`. When the second is sent, its basis is not in the file yet. Both changes must arrive, and
  // neither may count as a conflict.
  const edits = texts.slice(1).map((content, index) => ({ content, based_on: texts[index] as string }));
  await Promise.all(edits.map((edit) => documentsBackend.update(id, edit)));
  expect(await vault.read('Trips/Ship.text')).toBe(texts[2]);

  await vault.remove('Trips/Ship.text');
  await expect(documentsBackend.update(id, { content: text })).rejects.toThrow('isn’t there any more');
  expect(await vault.read('Trips/Ship (your unsaved edits).text')).toBe(text);
  useNotificationsStore.getState().clear();
  await documentsBackend.delete(await noteAt('Trips/Ship (your unsaved edits).text'));
});

test('a note that is opened right after typing has the last words, and no text is typed over that was never shown', async () => {
  const { id } = await documentsBackend.create({ title: 'Hasty', content: 'One', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  const edit = (basis: string, content: string) => documentsBackend.update(id, { content, based_on: basis });
  let isDirty = true;
  const editor = {
    isDirty: () => isDirty,
    setExternalMutationPending: () => {},
    applyExternalSnapshot: async () => {},
    handleExternalRemoval: () => {},
  };
  bindOpenEditor(entityKey(noteTarget(id)), editor);
  // The editor has words that it saves only after 100 ms. `get` is called before that and must
  // wait for them, or it would answer with `One`.
  setTimeout(() => void edit('One', 'One two').then(() => (isDirty = false)), 100);
  expect((await documentsBackend.get(id)).content).toBe('One two');
  unbindOpenEditor(editor);
  // The second goes out before the first is answered.
  const saving = [edit('One two', 'One two t'), edit('One two t', 'One two three')];
  expect((await documentsBackend.get(id)).content).toBe('One two three');
  await Promise.all(saving);

  // Other screens never showed that.
  await edit('One', 'One and four');
  // The last edit was typed on `One`, while the file already said `One two three`. Both additions
  // are kept. Their order is left open, so only the sorted words are compared.
  const both = await vault.read('Hasty.md');
  expect(both.split(' ').toSorted()).toEqual(['One', 'and', 'four', 'three', 'two']);
  await edit(both, both.replace('One', 'Eins'));
  // This edit and the one before change the same word of the same basis, so they can't be merged.
  // The later `Uno` stays in the file, and `Eins` goes into a file beside it.
  await edit(both, both.replace('One', 'Uno'));
  expect(await vault.read('Hasty.md')).toBe(both.replace('One', 'Uno'));
  expect(await vault.read('Hasty (other version).md')).toBe(both.replace('One', 'Eins'));
  await documentsBackend.delete(id);
  await vault.remove('Hasty (other version).md');
  useNotificationsStore.getState().clear();
});

test('what appears or gets another name while the vault is listed is in the list', async () => {
  const { fetchList } = useVaultStore.getState();
  const listed = async () => (await documentsBackend.list('vaultdir:')).map(({ title }) => title);
  const made = await documentsBackend.create({ title: 'Before', content: '', folder_id: 'vaultdir:' });
  const host = getDesktopBridge()?.vault as { list?: (vaultId: string) => Promise<unknown> };
  const { list } = host;
  let answers = 0;
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  // Holds back the first answer after the host has already read the folder. It is then out of date
  // by the time it arrives: it still has Before and knows none of the files made meanwhile.
  host.list = async (vaultId) => {
    const answer = await list?.(vaultId);
    answers += 1;
    if (answers === 1) await held;
    return answer;
  };
  // Whatever fails here must not hold up the tests behind it.
  onTestFinished(() => {
    release();
    Reflect.deleteProperty(host, 'list');
  });
  const listings = [fetchList(), fetchList()];
  await vi.waitFor(() => expect(answers).toBe(1));
  const changes = [
    documentsBackend.update(made.id, { title: 'After' }),
    documentsBackend.create({ title: 'Made here', content: '', folder_id: 'vaultdir:' }),
    vault.write('Made elsewhere.md', ''),
  ];
  // Until the host has told of the file.
  await new Promise((told) => setTimeout(told, 1_500));
  release();
  await Promise.all([...listings, ...changes]);
  // The held answer must not undo what happened while it was on its way: the rename, the new note
  // and the file that was written outside all have to be in the list, and the old name must be
  // gone.
  expect(await listed()).toEqual(expect.arrayContaining(['After', 'Made here', 'Made elsewhere']));
  expect(await listed()).not.toContain('Before');

  // Two listings asked for at the same time share one call to the host: the count goes from 1 to
  // 2, not to 3.
  answers = 1;
  await Promise.all([fetchList(), fetchList()]);
  expect(answers).toBe(2);
  await Promise.all(['After.md', 'Made here.md', 'Made elsewhere.md'].map(vault.remove));
});

test('a file that went elsewhere while its note is known is no failure', async () => {
  const { id } = await documentsBackend.create({ title: 'Gone', content: 'x', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  // Goes past the notes backend, so the note is still known when its file disappears, just as if
  // another program had taken it.
  await callVault('trash', 'Gone.md');
  const listed = () => Array.from(useVaultStore.getState().byVault.values())[0]!.entries.map(({ name }) => name);
  await vi.waitFor(() => expect(listed()).not.toContain('Gone'));
  expect(messages()).toEqual([]);
});

test('what another program writes shows in the note, together with what is written there', async () => {
  const id = await noteAt('Trips/Sea.md');
  await documentsBackend.get(id);
  const shown: string[] = [];
  let isDirty = false;
  bindOpenEditor(entityKey(noteTarget(id)), {
    isDirty: () => isDirty,
    setExternalMutationPending: () => {},
    applyExternalSnapshot: async ({ content }) => void shown.push(content),
    handleExternalRemoval: () => {},
  });
  await vault.write('Trips/Sea.md', 'Rain\n');
  await vi.waitFor(() => expect(shown).toEqual(['Rain\n']), 2_000);

  isDirty = true;
  await vault.write('Trips/Sea.md', 'Rain\n\nWind\n');
  // Nothing may happen here, so there is nothing to wait for but time. While the editor has
  // unsaved words, the text from outside must not be put over them.
  await new Promise((told) => setTimeout(told, 500));
  expect(shown).toEqual(['Rain\n']);
  // The file says `Rain`, a blank line and `Wind`; the person typed on `Rain` alone. Measured
  // against that basis, one side changed the first line and the other added a last one, so both go
  // in. Without a conflict there is no message either.
  await documentsBackend.update(id, { content: 'Warm rain\n', based_on: 'Rain\n' });
  isDirty = false;
  const both = 'Warm rain\n\nWind\n';
  await vi.waitFor(() => expect(shown.at(-1)).toBe(both));
  expect([await vault.read('Trips/Sea.md'), messages()]).toEqual([both, []]);

  // A program may empty a file before it writes.
  await vault.write('Trips/Sea.md', '');
  const saving = documentsBackend.update(id, { content: both.replace('Warm', 'Cold'), based_on: both });
  // The save begins while the file is empty. Taken at its word, the empty file would mean that
  // everything was deleted there. The save has to wait for the real text, and then merges `Cold`
  // with the added `Sun`.
  await new Promise((waited) => setTimeout(waited, 20));
  await vault.write('Trips/Sea.md', `${both}\nSun\n`);
  await saving;
  expect(await vault.read('Trips/Sea.md')).toBe('Cold rain\n\nWind\n\nSun\n');

  isDirty = true;
  await vault.write('Trips/Sea.md', 'Snow\n');
  // The frontmatter here is a list, and a tag can't be put into a list, so the save is refused.
  // `Snow` turning up in the other file below shows that the refused save had not touched the
  // file.
  await expect(documentsBackend.update(id, { content: '---\n- a\n---\nMine\n', tags: ['b'] })).rejects.toThrow(
    'mapping',
  );
  // There is no `based_on` here, and `Snow` was never shown in the editor. The person's text takes
  // the file, and the unseen one is kept beside it.
  await documentsBackend.update(id, { content: 'Mine\n' });
  expect(await vault.read('Trips/Sea.md')).toBe('Mine\n');
  expect(await vault.read('Trips/Sea (other version).md')).toBe('Snow\n');
  expect(messages().join('\n')).toContain('Sea (other version).md');
});

test('a note that was read before its screen opens is read again when its file has changed since', async () => {
  const id = await noteAt('Trips/Log.txt');
  await vaultDocuments.prepareOpen(id);
  const before = vaultDocumentCompatibility(id)?.contentHash;
  await vault.write('Trips/Log.txt', 'Day 2');
  // Waits until the change outside has been noticed. The `get` that follows must then not hand out
  // the `Day 1` that `prepareOpen` had read.
  await vi.waitFor(() => expect(vaultDocumentCompatibility(id)?.contentHash).not.toBe(before), 2_000);
  expect((await documentsBackend.get(id)).content).toBe('Day 2');
});

test('a protected document asks for its password, tells a wrong one, and opens', async () => {
  const asked: string[] = [];
  // Used up one by one: the first is wrong, the second opens the document. After that the prompt
  // answers null, which means that the person cancelled.
  const answers = ['wrong', 'vault'];
  const unmount = mountDocumentPasswordPrompt(async ({ reason, formatLabel }) => {
    asked.push(`${formatLabel} ${reason}`);
    const password = answers.shift();
    return password ? { password, remember: false, replaceStored: false } : null;
  });
  const id = await noteAt('Locked report.docx');
  expect((await vaultDocuments.prepareOpen(id)).content).toContain('office file');
  expect(asked.map((question) => question.split(' ').at(-1))).toEqual(['required', 'incorrect']);
  await documentsBackend.get(id);

  // Another program saves it. Nobody is asked for the password out of the blue, nor told of a failure.
  const entry = () =>
    useVaultStore
      .getState()
      .byVault.values()
      .next()
      .value?.entries.find(({ name }) => name === 'Locked report');
  useNotificationsStore.getState().clear();
  await vault.write('Locked report.docx', 'longer');
  // `longer` has 6 characters, so a size of 6 tells that the list has taken in the new file. By
  // then there may be neither a third question nor a message.
  await vi.waitFor(() => expect(entry()?.size).toBe(6));
  expect([asked.length, messages()]).toEqual([2, []]);
  // Opening the note again does ask for the password, and with no answers left the prompt is
  // cancelled. That comes out as a rejection, but one that `isCancellation` recognises, so callers
  // can tell it from a failure.
  const cancelled: unknown = await documentsBackend.get(id).catch((failure: unknown) => failure);
  expect(cancelled).toMatchObject({ message: 'document-password-cancelled' });
  expect(isCancellation(cancelled)).toBe(true);
  unmount();
});

test('what is written while the whole vault is out of reach is written once it is back', async () => {
  const { id } = await documentsBackend.create({ title: 'Diary', content: 'One', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  await commands.renameVaultFile(vault.root, `${vault.root} elsewhere`);
  await expect(documentsBackend.update(id, { content: 'One two' })).rejects.toThrow('isn’t there any more');
  await useVaultStore.getState().fetchList();
  // The listing has found the folder gone, so the vault is read-only by now and the reason differs
  // from that of the first save. The refused text is kept all the same: after the vault is mounted
  // again, the latest words reach the file without another `update`.
  await expect(documentsBackend.update(id, { content: 'One two three' })).rejects.toThrow('vault-read-only');

  await commands.renameVaultFile(`${vault.root} elsewhere`, vault.root);
  await useVaultStore.getState().mount();
  await vi.waitFor(async () => expect(await vault.read('Diary.md')).toBe('One two three'));
  await documentsBackend.delete(id);
});

const INCOMING = '.quenvarlis/incoming';

/**
 * Puts a file where a folder is needed, so nothing can be created below that path and saves fail
 * as they would on a full disk. Removing `INCOMING` makes room again.
 */
async function fillDisk(): Promise<void> {
  await vault.remove(INCOMING);
  await vault.write(INCOMING, 'No file can be made in here.');
}

/**
 * Saves as one sitting at the editor would: each call names the text it was typed on, and all
 * share a session id.
 */
const typingIn = (id: string) => (based_on: string, content: string) =>
  documentsBackend.update(id, { content, based_on, save_session_id: 'sitting' });

test('what a full disk can’t take is kept on this device, shows when its note is opened again, and is written then', async () => {
  const { id } = await documentsBackend.create({ title: 'Full', content: 'One', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  const type = typingIn(id);
  await fillDisk();
  await expect(type('One', 'One two')).rejects.toThrow();
  expect(JSON.stringify(localStorage)).toContain('One two');
  // The file still says `One`. The kept words have to be shown, as the next edit is typed on them.
  expect((await documentsBackend.get(id)).content).toBe('One two');
  await expect(type('One two', 'One two three')).rejects.toThrow();

  await vault.remove(INCOMING);
  // Opening the note is enough to write the kept text once the disk takes files again. After that
  // nothing of it may stay in localStorage, where it could be taken for unsaved words later.
  expect((await documentsBackend.get(id)).content).toBe('One two three');
  expect(await vault.read('Full.md')).toBe('One two three');
  expect(JSON.stringify(localStorage)).not.toContain('One two');
  await documentsBackend.delete(id);
});

test('what the file never held doesn’t count as deleted there, nor does what lies beside it as agreed on', async () => {
  const { id } = await documentsBackend.create({ title: 'Dinner', content: 'We eat at 7\n', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  const type = typingIn(id);
  await fillDisk();
  const [own, more] = ['We eat at 7\n\nBring bread\n', 'We eat at 7\n\nBring bread and salt\n'];
  await expect(type('We eat at 7\n', own)).rejects.toThrow();
  await vault.write('Dinner.md', 'Tonight\n\nWe eat at 7\n');
  await vault.remove(INCOMING);
  // The basis `own` never reached the file. Compared with it, the file would seem to have had
  // `Bring bread` deleted, and that line would be dropped. The right result has the other
  // program's `Tonight` as well as the whole line with `salt`.
  await type(own, more);
  const both = `Tonight\n\n${more}`;
  expect(await vault.read('Dinner.md')).toBe(both);

  // Another computer has written the same word into the file, and ours lies beside it.
  openEditor(noteTarget(id)).dirty = true;
  const [six, eight] = [both.replace('7', '6'), both.replace('7', '8')];
  await type(both, six);
  await vault.write('Dinner (other).md', six);
  await vault.write('Dinner.md', eight);
  await new Promise((told) => setTimeout(told, 500));
  const typedOn = six.replace('6', '6 as Ben must leave');
  // The file beside the note holds the 6 that this was typed on, but the note's own file says 8.
  // The two don't agree, so the typed text takes the file and the text with the 8 is kept in
  // another one.
  await type(six, typedOn);
  expect(await vault.read('Dinner.md')).toBe(typedOn);
  expect(await vault.read('Dinner (other version).md')).toBe(eight);
  useNotificationsStore.getState().clear();
  await documentsBackend.delete(id);
  await Promise.all(['Dinner (other).md', 'Dinner (other version).md'].map(vault.remove));
});

test('words that are on their way when another account takes over are written once their vault is there again', async () => {
  const { id } = await documentsBackend.create({ title: 'Letter', content: 'One', folder_id: 'vaultdir:' });
  await documentsBackend.get(id);
  const { vaultSources } = useSettingsStore.getState();
  const saving = documentsBackend.update(id, { content: 'One two', based_on: 'One' });
  // Without its sources the account in use has no vault any more, while the save is still under
  // way. The save must fail and leave the file alone; putting the sources back is all it takes to
  // have it written.
  useSettingsStore.setState({ vaultSources: [] });
  await expect(saving).rejects.toThrow();
  expect(await vault.read('Letter.md')).toBe('One');

  useSettingsStore.setState({ vaultSources });
  await vi.waitFor(async () => expect(await vault.read('Letter.md')).toBe('One two'));
  await documentsBackend.delete(id);
});

test('a vault that another window took from the host stays in the list', async () => {
  // Only the host forgets the vault; the settings still have it as mounted. A listing must not
  // mistake this for a folder that is gone, which the last test shows to end in `mounted: false`.
  await callVault('setMounted', { sources: [], activeId: null });
  await useVaultStore.getState().fetchList();
  expect(useSettingsStore.getState().vaultSources).toMatchObject([{ mounted: true }]);
  expect((await documentsBackend.list('vaultdir:')).map(({ title }) => title)).toContain('Plan');
});

test('a vault that comes back shows what was made there meanwhile', async () => {
  const { vaultSources } = useSettingsStore.getState();
  useSettingsStore.setState({ vaultSources: [] });
  // Written while the vault is not among the sources. The list from before can't contain this
  // file, so it has to be read again when the vault returns.
  await vault.write('Meanwhile.md', 'x');
  useSettingsStore.setState({ vaultSources });
  expect((await documentsBackend.list('vaultdir:')).map(({ title }) => title)).toContain('Meanwhile');
});

test('the list follows the disk, and a vault that is gone is no longer mounted', async () => {
  const entries = () => Array.from(useVaultStore.getState().byVault.values())[0]!.entries;
  // The id is taken while the folder is still there, for the save at the end that has to be
  // refused.
  const plan = await noteAt('Plan.md');
  await vault.write('Plan.md', '---\nquenvarlis-icon: moon\n---\n');
  await vi.waitFor(() => expect(entries().find(({ relPath }) => relPath === 'Plan.md')?.icon).toBe('moon'));
  await vault.write('New.md', 'x');
  await vi.waitFor(() => expect(entries().map(({ relPath }) => relPath)).toContain('New.md'));
  // Takes away the folder that all tests share, so nothing that needs the vault can come after
  // this test.
  await vault.removeFolder();
  // A listing that was under way may still have seen it.
  await vi.waitFor(async () => {
    await useVaultStore.getState().fetchList();
    expect(useSettingsStore.getState().vaultSources).toMatchObject([{ mounted: false }]);
  });
  await expect(useDocumentsStore.getState().updateDocument(plan, { content: 'x' })).rejects.toThrow('vault-read-only');
  expect(messages().join()).toContain('Nothing can be changed in this vault now');
});
