/*
 * Runs notes with desktop blocks through a real editor and compares the text that would be stored,
 * character by character. Most cases go through `openWithCards`, where a store's `prepare` makes
 * the editor's text and `compact` turns it back into the note's. Between the two, the tests type,
 * cut, paste and undo as a person would. The journal case builds its stores by hand, because the
 * second one must begin with what the first one stored.
 */
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editorDocumentOf } from '@/editor/journal/document-json';
import { createProtectedBlockStore } from './index';
import '../styles.css';

/**
 * Its kind, `processing`, isn't among the editable ones, so it becomes a card. The entity shows
 * that the card's text is decoded, and the script that its code is left out.
 */
const CARD = '<div data-quenvarlis-block="processing">\n<p>Summary &amp; more</p>\n<script>evil()</script>\n</div>';

async function openWithCards(text: string): Promise<{ note: OpenNote; saved: () => string }> {
  const store = createProtectedBlockStore();
  const note = await openNote(store.prepare(text), { nodeViews: store.nodeViews(), transformCopied: store.copied });
  const saved = () => store.compact(note.text(), editorDocumentOf(note.view.state.doc).document).body;
  // The first `compact` notes each block's signature while its text is still the one that
  // `prepare` gave. A later save can then recognise an unchanged block even if the editor writes
  // its text differently.
  saved();
  return { note, saved };
}

// The empty `board` section has no text to show, so its card falls back to the kind.
test('a block of the desktop is a card that shows its text, and the note goes on below it', async () => {
  const { note, saved } = await openWithCards(`${CARD}\nintro\n\n<section data-quenvarlis-block="board"></section>`);
  const cards = [...note.view.dom.querySelectorAll('.editor-protected-block[role="note"]')];
  expect(cards.map((card) => [...card.children].map(({ textContent }) => textContent))).toEqual([
    ['Desktop block', 'Summary & more', 'Preserved. Edit this block on your computer.'],
    ['Desktop block', 'board', 'Preserved. Edit this block on your computer.'],
  ]);
  expect(note.view.dom.innerText).not.toContain('qv-');

  // The padding makes room under the last card. A click 9 pixels above the bottom edge lands
  // there; on the card itself it would select the block and take the focus away.
  note.view.dom.style.paddingBlockEnd = '100px';
  const { height } = note.view.dom.getBoundingClientRect();
  await userEvent.click(note.view.dom, { position: { x: 9, y: height - 9 } });
  await note.type('below');
  expect(saved()).toBe(`${CARD}\nintro\n\n<section data-quenvarlis-block="board"></section>\n\nbelow`);
  note.close();
});

// The cut leaves the block's source in the store, which is why undo can bring back its exact text
// and not just a marker.
test('a card is cut and pasted as the whole block, and undo puts it back as it stood', async () => {
  const text = `para\n# Tight\n\nintro\n${CARD}\nend\n`;
  const { note, saved } = await openWithCards(text);
  note.select('intro', 'after');
  const { doc, selection, tr } = note.view.state;
  // Five positions on from the end of `intro`, the selection has taken in the card and stops right
  // before `end`, as the joined `introend` below shows.
  note.view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from, selection.from + 5)));
  await note.press('Control+x');
  await settled();
  expect(saved()).toBe('para\n# Tight\n\nintroend\n');
  await note.press('Control+z');
  expect(saved()).toBe(text);

  note.select('para', 'after');
  await note.press('Control+v');
  await settled();
  // Behind the pasted block, the rest of the note must follow unchanged, from `# Tight` on.
  const pasted = `para\n${CARD}\n\n<br />\n\n${text.slice('para\n'.length)}`;
  expect(saved()).toBe(pasted);
  note.close();
  // A new store knows no ids from before, so two cards here mean that both blocks were saved as
  // whole HTML.
  const { note: again } = await openWithCards(pasted);
  expect(again.view.dom.querySelectorAll('.editor-protected-block')).toHaveLength(2);
  again.close();
});

// The second store has none of the first one's sources, so the clipboard has to carry the block's
// HTML itself. Region markers are dropped on copying, which makes the callout new to the other
// note.
test('what is cut out of a note comes whole into another one', async () => {
  const text = `> quote\n\n${CARD}\n\n<aside class="qv-callout">\n\nMind\n\n</aside>\n\nend`;
  const from = await openWithCards(text);
  from.note.handle.selectAll();
  await from.note.press('Control+x');
  from.note.close();

  const { note, saved } = await openWithCards('one\r\n');
  note.select('one', 'after');
  await note.press('Enter');
  await note.press('Control+v');
  await settled();
  // A callout that is new to a note is written in Markdown.
  const pasted = text.replace(/<aside[^]*<\/aside>/, '> [!tip]\n> Mind');
  // The other note's line breaks win: every `\n` of the pasted text, also inside the card's HTML,
  // is stored as `\r\n`.
  expect(saved()).toBe(`one\n\n${pasted}\n`.replace(/\n/g, '\r\n'));
  expect(note.view.dom.querySelector('.editor-protected-block')?.textContent).toContain('Summary');
  note.close();
});

// Both callouts have the same source, so they can only be told apart by their ids. The edited one
// becomes Markdown while its twin keeps its HTML.
test('callouts and toggles are edited in their own form, and those beside them stay as they are', async () => {
  const callout = '<aside class="qv-callout" data-variant="info"><p>Mind</p><p>this</p></aside>';
  const toggle = (text: string) =>
    `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\n${text}\n\n</details>`;
  const { note, saved } = await openWithCards([callout, toggle('More'), callout, toggle('Most'), ''].join('\n\n'));
  for (const word of ['this', 'More']) {
    note.select(word, 'after');
    await note.type('!');
  }
  expect(saved()).toBe(['> [!info]\n> Mind\n>\n> this!', toggle('More!'), callout, toggle('Most'), ''].join('\n\n'));
  note.close();
});

test.each(['\n', '\n\nlast\n'])('a letter in a transcript changes nothing below it: %j', async (below) => {
  const turn = '<div class="qv-turn" data-quenvarlis-block="turn">\n\nHello\n\n</div>';
  const text = `<section class="qv-transcription-block">\n\n${turn}\n\n</section>${below}`;
  const { note, saved } = await openWithCards(text);
  note.select('Hello', 'after');
  await note.type('!');
  // Only the part behind the closing tag is compared exactly; the edited transcript may be written
  // in another form.
  expect(saved().split('</section>')).toEqual([expect.stringContaining('Hello!'), below]);
  note.close();
});

test('a note that comes back from its journal has its cards, and an edit beside them changes one line', async () => {
  const text = `_one_\n${CARD}\n_two_\n\n<aside class="qv-callout"><p>Mind</p></aside>\n* three\n`;
  const first = createProtectedBlockStore();
  // Leaves a source that the note no longer uses. With the card and the callout of `text`, the
  // first store holds three; the second drops the unused one and keeps two.
  first.prepare(`${CARD}\n\nThe note's text before it was replaced`);
  const before = await openNote(first.prepare(text));
  const { version, document } = editorDocumentOf(before.view.state.doc);
  const { body, androidBlockSources } = first.compact(before.text(), document);
  before.close();

  const editorDocument = { version, document, androidBlockSources };
  const store = createProtectedBlockStore();
  // Without transactions, the replay consists of the stored document alone. Its markers hold the
  // old ids, so `prepare` must give the same ids to the blocks in the text.
  const note = await openNote(store.prepare(body, editorDocument), {
    crashJournalReplay: { generation: 'g', baseThroughSeq: 0, transactions: [], editorDocument },
  });
  store.forgetUnused(note.text());
  expect([first.sources.length, store.sources.length]).toEqual([3, 2]);
  note.select('two', 'after');
  await note.type('!');
  const saved = store.compact(note.text(), editorDocumentOf(note.view.state.doc).document).body;
  expect(saved).toBe(text.replace('_two_', '_two!_'));
  note.close();
});

test.each([
  `<p>Old <b>HTML</b></p>\n\n${CARD}\n`,
  '<section class="qv-transcription-block"><h3>Call</h3><div class="qv-transcription-body"><p>Hi</p></div></section>\n',
])('a note of older HTML keeps it, and its blocks, when it is only opened: %j', async (text) => {
  // The transcript does open in another form, with its heading as a label, but its untouched text
  // still leads back to the stored HTML.
  const { note, saved } = await openWithCards(text);
  expect(saved()).toBe(text);
  note.close();
});
