/*
 * Checks the tile of an attached file in a real browser: what it says, how it is selected, moved
 * and deleted, and how its file is viewed and saved. Most tests compare the whole Markdown of the
 * note, so a lost tile, a stray paragraph or a changed attribute fails them. Mouse, keys, a
 * phone's keyboard and bare compositions are tried separately, because they reach the editor
 * through different events. Resolvers for addresses and a mocked `fetch` stand between the tile
 * and its file.
 */
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { noteGalleryItems } from '../images/image-requests';
import { setVaultImageResolver } from '../images/image-services';
import { setTextAssetResolver } from './download-attachment';

let note: OpenNote;

beforeEach(() => useNotificationsStore.getState().clear());
// The resolver for texts isn't tied to a note, so it is set back to one that finds nothing.
afterEach(() => {
  note.close();
  setTextAssetResolver(async () => null);
  vi.restoreAllMocks();
});

const lines = (...blocks: string[]): string => `${blocks.join('\n\n')}\n`;

/**
 * Builds the HTML that stands for a file in the Markdown. The tests compare it letter by letter
 * with what the editor writes, so the order of the attributes matters, and empty ones must be
 * there too.
 */
function fileBlock(name: string, url: string, { size = '', source = 'upload' } = {}): string {
  const values = { name, size, mime: '', source, url, 'storage-id': '', 'artifact-id': '' };
  const attributes = Object.entries(values).map(([key, value]) => ` data-${key}="${value}"`);
  return `<div class="qv-attachment" data-quenvarlis-block="attachment"${attributes.join('')}></div>`;
}

const GIF = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';
const PDF = fileBlock('a.pdf', 'https://a.example/a.pdf', { size: '1536' });
/**
 * Finds a tile by the line that tells its kind, which is there even when the file has no name.
 */
const tile = (index = 0) =>
  page
    .elementLocator(note.view.dom)
    .getByText(/attachment|Vault/)
    .nth(index);
const button = (name: string, index = 0) => page.elementLocator(note.view.dom).getByRole('button', { name }).nth(index);

test('a tile says what a file is', async () => {
  const files = [PDF, fileBlock('', ''), fileBlock('b.docx', 'b.docx', { size: '1', source: 'vault' })];
  note = await openNote(lines(...files));
  const shown = [...note.view.dom.querySelectorAll('.qv-attachment-meta')].map((meta) =>
    [...meta.children].map(({ textContent }) => textContent),
  );
  // 1536 bytes are 1.5 times 1024. A file without a name is called "file", one without a size
  // shows its kind alone, and one from the vault shows no size although it has one.
  expect(shown).toEqual([
    ['a.pdf', '1.5 KB · attachment'],
    ['file', 'attachment'],
    ['b.docx', 'Vault'],
  ]);
});

test('a word that no key announces is written also in a note that holds nothing but a file', async () => {
  note = await openNote(lines(PDF));
  await userEvent.click(tile());
  expect(note.text()).toBe(lines(PDF));
  // The tile is selected and the note has no paragraph, so the word needs a new one, which is put
  // before the file. One undo takes both away.
  await note.compose('w', 'wo', 'word');
  expect(note.text()).toBe(lines('word', PDF));
  await note.press('Control+z');
  expect(note.text()).toBe(lines(PDF));
});

test('a tile is selected, moved and deleted with the mouse and with keys, and writing never replaces it', async () => {
  note = await openNote(lines('one', PDF, 'two'));
  await userEvent.click(tile());
  // Enter on a selected tile opens a paragraph below it, and the "X" goes in there.
  await note.press('Enter');
  await phoneKeyboard.take('X');
  await settled();
  expect(note.text()).toBe(lines('one', PDF, 'X', 'two'));
  await userEvent.click(tile());
  await phoneKeyboard.take('Z');
  await settled();
  await note.press('Backspace');
  // The "Z" got a paragraph of its own behind the tile. Backspace empties that paragraph, which is
  // written as a break.
  expect(note.text()).toBe(lines('one', PDF, '<br />', 'X', 'two'));
  await userEvent.click(tile());
  // Key code 229 is what a browser reports while an input method handles the key. After such a key
  // the word goes behind the tile, into the empty paragraph. Where no key announces it, as in the
  // test above, it goes before the tile.
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Unidentified', windowsVirtualKeyCode: 229 });
  await note.compose('Y');
  expect(note.text()).toBe(lines('one', PDF, 'Y', 'X', 'two'));

  await userEvent.click(tile());
  await userEvent.click(button('Move up'));
  expect(note.text()).toBe(lines(PDF, 'one', 'Y', 'X', 'two'));
  const [grip, line] = [
    note.view.dom.querySelector('.qv-attachment-drag'),
    note.view.dom.querySelector('p:last-child'),
  ];
  // If either element were missing, nothing would be dragged, and the next expectation would fail.
  if (grip && line) await note.drag(grip, line, { at: 'top' });
  expect(note.text()).toBe(lines('one', 'Y', 'X', PDF, 'two'));

  note.select('two', 'before');
  // At the start of the text behind a tile, one Backspace must not delete the file.
  await note.press('Backspace');
  expect(note.text()).toBe(lines('one', 'Y', 'X', PDF, 'two'));
  note.select('X', 'after');
  // ArrowDown from the line above selects the tile, and that is why this Backspace does delete it.
  await note.press('ArrowDown');
  await note.press('Backspace');
  expect(note.text()).toBe(lines('one', 'Y', 'X', 'two'));
  await note.press('Control+z');
  expect(note.text()).toBe(lines('one', 'Y', 'X', PDF, 'two'));
});

test('a phone’s Backspace deletes a selected tile, and a word that no key announces leaves it alone', async () => {
  note = await openNote(lines(PDF, 'one'));
  await userEvent.click(tile());
  await phoneKeyboard.erase();
  expect(note.text()).toBe(lines('one'));
  await note.press('Control+z');
  expect(note.text()).toBe(lines(PDF, 'one'));
  await userEvent.click(tile());
  // No key comes before this word, so it must not replace the selected tile but gets a paragraph
  // before it.
  await phoneKeyboard.show('word');
  await settled();
  expect(note.text()).toBe(lines('word', PDF, 'one'));
});

test('a picture opens large from its button and with a double click', async () => {
  note = await openNote(lines(fileBlock('a.gif', GIF), PDF));
  // The viewer gives the focus back to the note when it closes, and the loop checks that for both
  // ways of opening.
  note.view.focus();
  const view = button('View image');
  for (const open of [() => userEvent.click(view), () => userEvent.dblClick(tile())]) {
    await open();
    const caption = () => document.querySelector('[data-testid=image-viewer] footer p')?.textContent;
    await vi.waitFor(() => expect(caption()).toBe('a.gif'), 10_000);
    await note.press('Escape');
    await vi.waitFor(() => expect(note.view.hasFocus()).toBe(true));
  }
});

test('a picture beside a note in its vault is shown from there, small and large', async () => {
  note = await openNote(lines(fileBlock('a.gif', 'files/a.gif', { source: 'vault' })));
  // Fetched before the resolver is set, so the test also shows that the same element gets its
  // picture later, without a new tile. A natural width of 1 proves that the picture has loaded.
  const thumbnail = note.view.dom.querySelector('img');
  setVaultImageResolver(note.view, (src) => (src === 'files/a.gif' ? GIF : src));
  await vi.waitFor(() => expect([thumbnail?.naturalWidth, thumbnail?.hidden]).toEqual([1, false]));
  expect(noteGalleryItems(note.view, 0).items[0]?.src).toBe(GIF);
});

test('a file is saved under its name, but never a page that could run', async () => {
  const saved: string[] = [];
  // Records the name and the address instead of starting a real download. A blob address is cut
  // after its scheme, since the rest differs from run to run.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function click(this: HTMLAnchorElement) {
    saved.push(`${this.download} ${this.href.replace(/^(blob:).*/, '$1')}`);
  });
  const fetched = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('words'));
  // The index of an address is also the name of its file and the number of its button: the fourth,
  // 3.txt, has no address.
  const urls = [
    'https://a.example/a',
    'data:text/plain,a',
    'data:text/html,a',
    '',
    'quenvarlis-txt://a',
    'https://a.example/b',
  ];
  note = await openNote(lines(...urls.map((url, index) => fileBlock(`${index}.txt`, url))));
  const download = async (index: number) => {
    await userEvent.click(button('Download', index));
    await settled();
  };
  for (const index of [0, 1, 2, 3]) await download(index);
  // The web address is fetched and saved as a blob, and the plain text goes to the link as it is.
  // The page and the file without an address save nothing.
  expect(saved).toEqual(['0.txt blob:', '1.txt data:text/plain,a']);

  // Once the resolver gives the file an address in the vault, that one goes to the link directly,
  // without a blob.
  setVaultImageResolver(note.view, (src) => src.replace('https://a.example/', 'qv-vault://'));
  await download(0);
  expect(saved.at(-1)).toBe('0.txt qv-vault://a');
  setVaultImageResolver(note.view, null);

  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  setTextAssetResolver(async ({ url }) => (url.startsWith('quenvarlis-txt:') ? 'blob:kept' : null));
  await download(4);
  expect(saved.at(-1)).toBe('4.txt blob:');
  // The blob address is given up after the click, and not necessarily at once, so the test waits
  // for it.
  await vi.waitFor(() => expect(revoke).toHaveBeenCalledWith('blob:kept'), { timeout: 2_000 });
  // `fetch` doesn't reject on a 404, so the status has to be looked at, or an empty file would be
  // saved.
  fetched.mockResolvedValue(new Response('', { status: 404 }));
  await download(5);
  const reports = useNotificationsStore.getState().items.map(({ context, message }) => `${context} ${message}`);
  // Exactly the three files that couldn't be saved are reported. Sorting makes the check
  // independent of the order in the store.
  expect(reports.toSorted()).toEqual([
    expect.stringMatching(/^editor\.attachment\.download “5\.txt”/),
    expect.stringMatching(/^editor\.attachment\.no-url “3\.txt”/),
    expect.stringMatching(/^editor\.attachment\.unsafe-url “2\.txt”/),
  ]);
});
