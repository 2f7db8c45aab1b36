/*
 * Opens real notes in a browser, sends them made-up drop and paste events, and compares the text
 * of the note afterwards. Uploads are held back until a test lets them finish, so that it can
 * type, undo or change the note while a picture is still on its way. The open note is shared
 * through one variable and closed after each test. Refused files are read from the notifications
 * store, which is emptied before each test.
 */
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { setImageStorage } from './image-services';
import { insertImageFiles } from './insert-image-files';

let note: OpenNote;

// The store outlives a single test, so reports of an earlier one would be counted in the next.
beforeEach(() => useNotificationsStore.getState().clear());
afterEach(() => note.close());

const lines = (...blocks: string[]): string => `${blocks.join('\n\n')}\n`;
/**
 * What a.png becomes once stored: the address that the held-back upload answers with, and the file
 * name without its ending as text and title.
 */
const A = '![a](https://a.example/a.png "a")';
const FOLDED_TOGGLE = '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">';
const B = '![b](https://a.example/b.png "b")';

function png(name: string): File {
  // The signature that opens each PNG file, then plain words. It is turned into bytes one
  // character at a time, because a string given to File is encoded as UTF-8, which would make two
  // bytes of \x89.
  return new File([Uint8Array.from('\x89PNG\r\n\x1a\n and so on', (char) => char.charCodeAt(0))], name);
}

/** Opens a note whose pictures are stored when `finish` is called. */
async function openWithStorage(text: string, options: Parameters<typeof openNote>[1] = {}) {
  note = await openNote(text, options);
  const waiting: (() => void)[] = [];
  setImageStorage(note.view, {
    kind: 'upload',
    // The promise stays open until the function put into the list is called; that is what keeps
    // the picture on its way.
    upload: ({ name }) => new Promise((resolve) => waiting.push(() => resolve(`https://a.example/${name}`))),
  });
  return {
    finish: async (files = 1) => {
      // Reading the files takes a while, so this waits until exactly that many uploads have begun.
      // The list is emptied afterwards, so a second call counts from zero.
      await vi.waitFor(() => expect(waiting).toHaveLength(files));
      for (const store of waiting.splice(0)) store();
      await settled();
    },
  };
}

function transferOf(files: readonly File[], html: string): DataTransfer {
  const data = new DataTransfer();
  for (const file of files) data.items.add(file);
  if (html) data.setData('text/html', html);
  return data;
}

/** Drops behind the words. */
function drop(words: string, files: readonly File[]): void {
  const line = [...note.view.dom.querySelectorAll('p, h1')].find(({ textContent }) => textContent === words);
  const { right, bottom } = line?.getBoundingClientRect() ?? new DOMRect();
  const dataTransfer = transferOf(files, '');
  // Just inside the lower right corner of the block, so that the point resolves to the end of its
  // text.
  const where = { clientX: right - 1, clientY: bottom - 5 };
  const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, ...where });
  // dispatchEvent gives false only when a handler has prevented the default, so this also proves
  // that the browser won't open the file. If no line has these words the result is undefined, and
  // the test fails here.
  expect(line?.dispatchEvent(event)).toBe(false);
}

function paste(files: readonly File[], html = ''): void {
  const clipboardData = transferOf(files, html);
  note.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

/**
 * Cuts off everything up to the last colon with a space, which leaves the names of the files.
 */
const reports = () => useNotificationsStore.getState().items.map(({ message }) => message.replace(/^.*: /, ''));

test('pictures dropped on a list item go into it, and all other files are refused by name', async () => {
  const storage = await openWithStorage(lines('- one\n- two', 'end'));
  const others = ['plan.pdf', 'song.mp3', 'bundle.zip'].map((name) => new File(['x'], name));
  drop('one', [png('a.png'), ...others, png('b.png')]);
  await storage.finish(2);
  expect(note.text()).toBe(lines('- one', `  ${A}`, `  ${B}\n- two`, 'end'));
  // The two files of one kind of refusal share a message and the song gets its own. Sorting makes
  // the order of the messages irrelevant.
  expect(reports().toSorted()).toEqual(['plan.pdf, bundle.zip', 'song.mp3']);
});

// The picture must not vanish in something folded. The heading is unfolded, as the expected text
// has lost its wrapper; the toggle stays folded and the picture goes behind it.
test.each([
  ['behind a text', lines('one', 'two'), 'one', lines('one', A, 'two')],
  [
    'on a folded heading',
    lines('<div data-qv-collapsed="true">\n\n# one\n\n</div>', 'two'),
    'one',
    lines('# one', A, 'two'),
  ],
  [
    'on a folded toggle',
    lines(FOLDED_TOGGLE, 'one', 'in it', '</details>', 'two'),
    'one',
    lines(FOLDED_TOGGLE, 'one', 'in it', '</details>', A, 'two'),
  ],
])('a picture dropped %s can be seen', async (_, text, words, expected) => {
  const storage = await openWithStorage(text);
  drop(words, [png('a.png')]);
  await storage.finish();
  expect(note.text()).toBe(expected);
});

test('the place of a picture follows what is written while it is stored', async () => {
  const journaled = vi.fn(() => true);
  const storage = await openWithStorage(lines('one', 'two', 'three'), { onCrashJournalTransaction: journaled });
  drop('two', [png('a.png')]);
  // Both edits move things around the awaited place: a line is added above it, and an empty one
  // right before the last block. The picture must still land directly behind its own line.
  note.select('one', 'after');
  await note.press('Enter');
  await note.type('more');
  note.select('three', 'before');
  await note.press('Enter');
  expect(note.text()).not.toContain('![');
  // Forgets the transactions of the typing above, so that only those of the arriving picture are
  // counted.
  journaled.mockClear();
  await storage.finish();
  expect(note.text()).toBe(lines('one', 'more', 'two', A, '<br />', 'three'));
  // The journal gets the whole picture or nothing, so the note never holds a half.
  expect(journaled).toHaveBeenCalledOnce();

  await note.type('X');
  // The first undo takes back the letter alone, the second the picture alone. The words written
  // while it was stored stay, so the picture is a step of its own in the history.
  await note.press('Control+z');
  expect(note.text()).toContain(A);
  await note.press('Control+z');
  expect(note.text()).toBe(lines('one', 'more', 'two', '<br />', 'three'));
});

test('what is written after pasting a picture stands below it', async () => {
  const storage = await openWithStorage(lines('one'));
  note.select('one', 'after');
  await note.press('Enter');
  paste([png('b.png')]);
  await storage.finish();
  // Pasted while the selection is still where the first picture left it, so this one must come out
  // below that.
  paste([png('a.png')]);
  await note.type('two');
  // The word is still being composed when the picture arrives, and grows afterwards. The text must
  // hold it once and in one piece, below both pictures.
  await phoneKeyboard.show(' th');
  await storage.finish();
  await phoneKeyboard.show(' thr');
  await phoneKeyboard.take(' three');
  await settled();
  expect(note.text()).toBe(lines('one', B, A, 'two three'));
});

test.each([
  ['in one line', lines('one', 'end'), ' two', lines('one two', A, B, 'end')],
  ['in an empty line', lines('one', '<br />', 'end'), '', lines('one', A, B, 'end')],
])('two pictures pasted %s stand in their order, whichever is stored first', async (_, text, written, expected) => {
  // Runs once for each order of storing. The uploads are kept by name, not in a list, so that
  // either can be finished first.
  for (const isInOrder of [true, false]) {
    note = await openNote(text);
    const stored = new Map<string, () => void>();
    const upload = ({ name }: File) =>
      new Promise<string>((done) => stored.set(name, () => done(`https://a.example/${name}`)));
    setImageStorage(note.view, { kind: 'upload', upload });
    note.select('one', 'after');
    // With nothing to write, the case is about the empty line below, so the cursor moves there
    // before the first paste.
    if (!written) await note.press('ArrowDown');
    paste([png('a.png')]);
    if (written) await note.type(written);
    paste([png('b.png')]);
    await vi.waitFor(() => expect(stored.size).toBe(2));
    for (const name of isInOrder ? ['a.png', 'b.png'] : ['b.png', 'a.png']) {
      stored.get(name)?.();
      // The first picture has to be in the note before the second is let through, or the order of
      // storing wouldn't be tested.
      await settled();
    }
    expect(note.text()).toBe(expected);
    // Two notes are opened in one test, and afterEach closes just the one that the variable holds
    // last.
    note.close();
  }
});

test('a picture pasted after another one has come stands below it, and so do the next words', async () => {
  const storage = await openWithStorage(lines('one', 'end'));
  note.select('one', 'after');
  for (const name of ['a.png', 'b.png']) {
    paste([png(name)]);
    // Unlike the test before, each picture is in the note before the next is pasted, so this
    // checks where the selection stands after an arrival.
    await storage.finish();
  }
  await note.type('two');
  expect(note.text()).toBe(lines('one', A, B, 'two', 'end'));
});

test('a picture never lands in another note', async () => {
  const storage = await openWithStorage(lines('one'), { documentId: 'a' });
  drop('one', [png('a.png')]);
  // The same editor now shows another document while the upload is open. The picture is dropped
  // and the person is told, instead of it going into whatever is on screen.
  await note.give({ documentId: 'b', content: lines('other') });
  await storage.finish();
  expect(note.text()).toBe(lines('other'));
  expect(reports()).toEqual([expect.stringMatching(/closed/)]);
});

test('of copied cells the cells are pasted, of a copied picture the picture', async () => {
  const storage = await openWithStorage('');
  note.view.focus();
  paste([png('cells.png')], '<table><tr><td>one</td><td>two</td></tr></table>');
  paste([png('a.png')], '<meta charset="utf-8"><img src="https://b.example/x.png">');
  // Waits for exactly one upload, which shows that the picture of the cells was never stored. The
  // cursor is in the last cell after the first paste, so the real picture lands there, with the
  // address from storage and not the one in the HTML.
  await storage.finish();
  expect(note.text()).toContain(`| one | two<br>${A} |\n`);
});

test('only what is a picture comes in, and it runs nothing', async () => {
  note = await openNote(lines('one'), { imageStorage: 'local' });
  // The name ends in .png but the bytes are words, so the content decides and the file is refused.
  drop('one', [new File(['some words'], 'photo.png')]);
  await vi.waitFor(() => expect(reports()).toEqual(['photo.png']));

  const script = '<svg xmlns="http://www.w3.org/2000/svg"><script>parent.document.title = "ran"</script></svg>';
  const svg = new File([script], 'a.svg', { type: 'image/svg+xml' });
  expect(await insertImageFiles(note.view, [svg], 1, { title: 'T', caption: 'Below' })).toBe(true);
  // An image is complete once it has loaded or failed, so by the title check below the script has
  // had its chance. Browsers run no scripts in an SVG that is shown through an img element.
  await vi.waitFor(() => expect(note.view.dom.querySelector('img')?.complete).toBe(true));
  expect(note.text()).toMatch(/^one\n\n!\[a\]\(data:image\/svg\+xml;base64,\S+ "T"\)\n\n\*Below\*\n$/);
  expect(document.title).not.toBe('ran');
});

test('a file that is dropped on a note which is only read neither comes in nor takes the place of the app', async () => {
  await openWithStorage('one', { readOnly: true });
  // The helper itself expects the default to be prevented, which covers the half of the test about
  // the app being replaced.
  drop('one', [png('a.png')]);
  await settled();
  expect([note.text(), reports()]).toEqual(['one', []]);
});
