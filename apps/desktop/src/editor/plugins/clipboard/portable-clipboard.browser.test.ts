/*
 * Copies, cuts and drags out of one note, then looks at the clipboard's forms and at the Markdown
 * of the note that receives them. Events are dispatched with a DataTransfer made by the test,
 * which carries the data from one step to the next. Content can come back in two ways: through the
 * slice that the page has kept, or through the HTML alone, as in another window. Tests of the
 * second way first push the copy out of the page's store or strip its name from the HTML.
 */
import { type OpenNote, openNote, pasteData } from '@dev/testing/editor';
import { longNote } from '@dev/testing/long-note';
import everyBlock from '@dev/phone/sample-notes/Every block.md?raw';
import kickOff from '@dev/phone/sample-notes/Kick-off, garden project.md?raw';
import { NodeSelection } from '@milkdown/kit/prose/state';
import { CellSelection } from '@milkdown/kit/prose/tables';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { wrapRtfDocument } from '@/text/clipboard/clipboard-rtf';
import { registerClipboardSlice } from '@/text/clipboard/slice-store';
import { isNode } from '@/text/note-schema/note-types';

const BLOCKS = [
  '> [!warning] Careful\n> with [[Other note|this note]]',
  '| Name | Amount |\n| :--- | -----: |\n| a    |      1 |',
  '# Folded\n\n<!-- for me -->',
  '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\nSeen\n\nFolded away\n\n</details>',
].join('\n\n');
const section = (id: string) =>
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-block-id="${id}">\n\nSaid\n\n</section>`;

async function open(text: string): Promise<OpenNote> {
  const note = await openNote(text);
  // Registered right after opening, so the note is closed even when an expectation fails later.
  onTestFinished(note.close);
  return note;
}

/** What the clipboard gets, by its types. The real one is shared by all tests that run at the same time. */
function take({ view }: OpenNote, how: 'copy' | 'cut'): Record<string, string> {
  // Handlers run during dispatchEvent and write into this object, so it is complete when the next
  // line reads it.
  const clipboardData = new DataTransfer();
  view.dom.dispatchEvent(new ClipboardEvent(how, { clipboardData, bubbles: true, cancelable: true }));
  return Object.fromEntries(clipboardData.types.map((type) => [type, clipboardData.getData(type)]));
}

test('blocks are pasted into another note of the page as they were, and other programs can read them', async () => {
  const note = await open(`${BLOCKS}\n`);
  note.handle.selectAll();
  const copied = take(note, 'copy');
  expect(copied['text/plain']).toContain('Careful\n\nwith this note\n\nName\tAmount\na\t1\n\nFolded');
  // Foreign HTML carries neither the app's own markup nor the text of the hidden comment, though
  // pasting in the same page restores both.
  expect(copied['text/html']).not.toMatch(/class=|data-quenvarlis-block|<aside|<details|for me/);
  expect(copied['text/rtf']).toMatch(/^\{\\rtf1.*Careful.*Name\\tab Amount/);

  const other = await open('Here\n');
  other.select('Here', 'after');
  await other.press('Enter');
  pasteData(other, copied);
  expect(other.text()).toBe(`Here\n\n${BLOCKS}\n`);
  // Typing shows where the cursor is left: in a new paragraph below the pasted blocks, not inside
  // the last one.
  await other.type('on');
  expect(other.text()).toBe(`Here\n\n${BLOCKS}\n\non\n`);
});

test('a transcript is moved by a cut, and copied by whatever follows', async () => {
  const note = await open(`${section('tx-1')}\n\nend\n`);
  const ids = () => [...note.text().matchAll(/data-block-id="([^"]*)"/g)].map(([, id]) => id);
  const { doc, tr } = note.view.state;
  note.view.dispatch(tr.setSelection(NodeSelection.create(doc, 0)));
  const cut = take(note, 'cut');
  expect(ids()).toEqual([]);
  note.select('end', 'after');
  // This must come after the cut, which registers its own slice, and before the paste, which would
  // otherwise find it.
  forgetCopies(note);
  pasteData(note, cut);
  expect(ids()).toEqual(['tx-1']);
  note.select('end', 'before');
  pasteData(note, cut);
  // The first paste keeps tx-1 because the cut has removed that block. The second meets it in the
  // note and gets a new id, which comes first here because it was pasted before the word end.
  expect(ids()).toEqual([expect.stringMatching(/^tx-.{36}$/), 'tx-1']);
});

/** From then on this page knows as much of what was copied as another window. */
function forgetCopies({ view }: OpenNote): void {
  // Works only while the store keeps no more than 32 slices. With a larger one the paste would
  // still find the copy, and the way through the HTML would go untested.
  for (let count = 0; count < 32; count += 1) registerClipboardSlice(view.state.doc.slice(0, 3));
}

test('a note that is copied whole into an empty one in another window gives the same file', async () => {
  for (const text of [everyBlock, kickOff]) {
    const note = await open(text);
    note.handle.selectAll();
    const copied = take(note, 'copy');
    forgetCopies(note);
    const other = await open('');
    other.view.focus();
    pasteData(other, copied);
    // The front matter at the top is not among the copied blocks, so it is taken off the expected
    // text.
    expect(other.text()).toBe(text.replace(/^---[^]*?---\n\n/, ''));
    // One undo has to take back the whole paste, not a part of it.
    await other.press('Control+z');
    expect(other.text()).toBe('');
  }
});

test('all of a long note leaves in every form that a short one has, and comes whole into another one', async () => {
  const text = `${longNote(30_000)}\n${BLOCKS}\n`;
  const note = await open(text);
  note.handle.selectAll();
  // Serialized before the cut, because the cut empties the note and leaves nothing to compare
  // with.
  const { dom } = note.view.serializeForClipboard(note.view.state.selection.content());
  // Blanks only the value of the attribute. The content is serialized twice, and the name of a
  // copy may differ between the two.
  const withoutName = (html = '') => html.replace(/(?<=data-quenvarlis-clipboard=")[^"]*/, '');
  const cut = take(note, 'cut');
  expect(note.text().trim()).toBe('');
  expect(withoutName(cut['text/html'])).toBe(withoutName(dom.innerHTML));
  expect(cut['text/rtf']).toBe(wrapRtfDocument(dom.children[0]!));
  const other = await open('');
  other.view.focus();
  pasteData(other, cut);
  expect(other.text()).toBe(text);
});

test('what the clipboard refuses stays in the note, and the person hears of it', async () => {
  const note = await open('stay\n');
  note.select('stay');
  // The spy sits on the prototype and so hits every DataTransfer of the page. It has to be
  // restored, or later tests could copy nothing.
  const refuse = vi.spyOn(DataTransfer.prototype, 'setData').mockImplementation(() => {
    throw new Error('refused');
  });
  onTestFinished(() => refuse.mockRestore());
  take(note, 'cut');
  // The content may be deleted only after the clipboard has accepted it, else a refused cut would
  // lose it.
  expect(note.text()).toBe('stay\n');
  expect(useNotificationsStore.getState().items[0]).toMatchObject({
    message: expect.stringContaining('Nothing was cut'),
  });
});

test('selected cells are a table to other programs', async () => {
  const note = await open('| a | b |\n| - | - |\n| 1 | 2 |\n');
  const { doc, tr } = note.view.state;
  const cells: number[] = [];
  doc.descendants((node, position) => {
    if (isNode(node, 'table_header') || isNode(node, 'table_cell')) cells.push(position);
  });
  // Cells are collected in document order: a, b, 1, 2. Indexes 1 and 3 are b and 2, so the
  // selection is the second column with its header.
  note.view.dispatch(tr.setSelection(CellSelection.create(doc, cells[1] ?? 0, cells[3])));
  const copied = take(note, 'copy');
  expect(copied['text/html']).toMatch(/<table><tbody><tr><th[^>]*><p>b<\/p><\/th><\/tr><tr><td/);
  expect(copied['text/plain']).toBe('b\n2');

  const other = await open('Here\n');
  other.select('Here', 'before');
  pasteData(other, copied);
  expect(other.text()).toBe('| b |\n| - |\n| 2 |\n\nHere\n');
});

/**
 * The third column doubles the cost: $3 gives $6 for Pen. B1 is the cost in the first row below
 * the header, so the last row also shows $3 and $6. Its empty cells hold no result in the
 * Markdown.
 */
const COSTS = [
  '| Item | Cost | fx Total = cost * 2 |',
  '| :--- | :--- | :------------------ |',
  '| Pen  | $3   |                     |',
  '| Σ    | =B1  |                     |',
].join('\n');

test('other programs get what formulas give, ticked boxes and the language of code, and a note elsewhere all of it', async () => {
  const text = `${COSTS}\n\n- [x] done\n- [ ] open\n\n\`\`\`go\n\tx\n\`\`\`\n`;
  const note = await open(text);
  note.handle.selectAll();
  const copied = take(note, 'copy');
  expect(copied['text/plain']).toBe('Item\tCost\tTotal\nPen\t$3\t$6\nΣ\t$3\t$6\n\n- [x] done\n- [ ] open\n\n\tx');
  expect(copied['text/html']).toMatch(/<li[^>]*><p><input type="checkbox" checked="">done.*"checkbox">open/);
  expect(copied['text/html']).toContain('<pre><code class="language-go">\tx</code></pre>');

  // Its page has another origin, and so knows nothing of the copy.
  const html = copied['text/html']?.replace(/ data-quenvarlis-clipboard="[^"]*"/, '') ?? '';
  // The second round also lacks the attribute in which ProseMirror notes how a slice was cut, so
  // the elements alone must be enough to rebuild the note.
  for (const clipboard of [html, html.replace(/ data-pm-slice="[^"]*"/, '')]) {
    const other = await open('');
    other.view.focus();
    pasteData(other, { 'text/plain': copied['text/plain'] ?? '', 'text/html': clipboard });
    // The bullet sign may come back as a star, which is accepted as equal.
    expect(other.text().replaceAll('* [', '- [')).toBe(text);
  }
});

test('of a few cells other programs get what the whole table gives', async () => {
  const note = await open(`${COSTS}\n`);
  // The position at offset 0 lies just inside the cell, and one less lies right before it, where
  // CellSelection expects it. Header cells are left out, being th elements.
  const cells = Array.from(note.view.dom.querySelectorAll('td'), (cell) => note.view.posAtDOM(cell, 0) - 1);
  const { doc, tr } = note.view.state;
  // With three cells to a row, indexes 1 and 5 are opposite corners of a square: cost and total of
  // both rows.
  note.view.dispatch(tr.setSelection(CellSelection.create(doc, cells[1] ?? 0, cells[5])));
  expect(take(note, 'copy')['text/plain']).toBe('$3\t$6\n$3\t$6');
  expect(note.handle.getClipboardPayload('selection').text).toBe('$3\t$6\n$3\t$6');
});

test('blocks that are dragged into another note arrive whole', async () => {
  const [from, to] = [await open(`${section('tx-1')}\n`), await open('end\n')];
  from.handle.selectAll();
  // Both events share this object: dragstart fills it in the first note, and drop reads it in the
  // second.
  const dataTransfer = new DataTransfer();
  from.view.dom.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }));
  const { left: clientX, top: clientY } = to.view.dom.getBoundingClientRect();
  // One pixel inside the top left corner, so the drop lands before the word end and the section
  // comes out above it.
  const place = { clientX: clientX + 1, clientY: clientY + 1 };
  to.view.dom.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer, ...place }));
  expect(to.text()).toMatch(/^<section class="qv-transcription-block"[^>]*>\n\nSaid\n\n<\/section>\n\nend\n$/);
});
