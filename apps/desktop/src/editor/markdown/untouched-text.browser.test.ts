/*
 * Checks that an edit changes a note's text where it was made and leaves the spelling around it
 * alone. Some tests parse a text, register the document as its source, change it in a transaction
 * and compare what is written with an exact string. The property tests do so with generated notes,
 * whose numbered words can be found both in the document and in the text. Others press keys in an
 * open note, so that splitting, joining and undoing are covered too.
 */
import { openNote, settled, textsAfter } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { noteMarks } from '@/text/note-schema/note-types';
import { adoptRecordedBlocks, rememberLastSourceRecord } from './source-record';

const { parse, write } = await noteMarkdown();

/** The note's text after a letter typed behind each of these words. */
function textAfterLetters(text: string, words: readonly string[], letter = 'Q'): string {
  return write(withLetters(text, words, letter));
}

function withLetters(text: string, words: readonly string[], letter: string): Node {
  const document = parse(text);
  rememberLastSourceRecord(document);
  const { tr } = EditorState.create({ doc: document });
  for (const word of words) {
    let place = -1;
    // Searched anew in `tr.doc` for each word, because the letters typed before have moved what
    // follows. The first match wins, so a word must stand only once to be hit for certain.
    tr.doc.descendants((node, position) => {
      const at = node.isTextblock ? node.textContent.indexOf(word) : -1;
      // The 1 steps over the opening of the text block: for HERE at the start of a first paragraph
      // the place is 0 + 1 + 0 + 4 = 5. This counts on `textContent` having one character for each
      // position before the word.
      if (at >= 0 && place < 0) place = position + 1 + at + word.length;
    });
    if (place < 0) throw new Error(`The note doesn't hold "${word}".`);
    tr.insertText(letter, place);
  }
  return tr.doc;
}

const lines = (count: number) => 'a line of code\n\n'.repeat(count);

test.each([
  ['a definition in a list', '- HERE\n\n  [ref]: /url\n\nSee [x][ref].\n'],
  ['a definition that is an item', '- HERE\n- [ref]: /url\n\nSee [x][ref].\n'],
  ['a definition in a quote', '> [ref]: /url\n>\n> HERE\n\nSee [x][ref].\n'],
  ['a definition in a footnote', 'See [x][ref] and[^1].\n\n[^1]: HERE\n\n    [ref]: /url\n'],
  ['a definition above an underlined heading', '[ref]: /url\nHERE\n====\n\nSee [x][ref].\n'],
  ['a definition right above a text', '[ref]: /url\nHERE\n\nSee [x][ref].\n'],
  ['definitions far below the last text', 'HERE\n\n\n[a]: /a\n\n\n[b]: /b\n'],
  ['a definition between two changed texts', 'HERE\n\n[a]: /a\n\nLATER\n\n*  star\n'],
  ['code of many lines', `*  star\n\n~~~\n${lines(600)}HERE\n\n${lines(600)}~~~\n\n*  star\n`],
  ['a text above such code', `HERE\n\n~~~\n${lines(1_200)}~~~\n\n*  star\n`],
  ['a text below an indented list', '  - one\n  - two\n\nHERE\n'],
  ['a text below indented code', '    one\n    two\n\nHERE\n'],
  ['a text below a byte-order mark', '\uFEFF# A\n\nHERE _x_ *y*\n\n+ x\n'],
  ['a text below addresses', '<https://a.b>\\\n[www.a.b](c)\\\n`www.a.b`\\\nHERE\n'],
  ['a text around code of two lines', '``\na\\\nb`` HERE `c  \nd`\n\n> - `a\n>   b` LATER\n'],
  ['a tight list around a nested one', '- a\n  - x\n  * y\n- HERE\n'],
  ['a text of many spellings', '\\_a\\_ &amp; HERE\n[b][ref] ~c~ www.x.org  \nd\\\ne    \n[ ] f\n\n[ref]: /url\n'],
  ['two such texts', 'a\\- HERE &lt;\nb  \nc\n\nd\\- LATER &lt;\ne\\\nf\n'],
  ['a table without columns', '|a|b\\|c|\n|-|:-:|\n|HERE \\_d\\_|`e\\|f`|\n| LATER |\n'],
  ['code in a list, line by line', '-     HERE\n\n\t  LATER\n'],
])('a letter in %s changes nothing else', (_name, text) => {
  // Each text holds HERE and LATER at most once. A second HERE would send both letters behind the
  // first one, while the expected text has one behind each.
  const places = /HERE|LATER/g;
  expect(textAfterLetters(text, text.match(places) ?? [])).toBe(text.replace(places, '$&Q'));
});

test.each(['## HERE \n\nB\n', '## HERE ##\n', 'HERE \n===\n', 'HERE  \nB\n', 'HERE \nB\\\nC\n'])(
  'a blank at the end of a line in %j adds none',
  (text) => {
    // The journal brings the line back with the blank, and the text without: each opening is such an edit.
    expect(textAfterLetters(text, ['HERE'], ' ')).toBe(text);
  },
);

/** Blocks of every kind in the spelling of many authors; "@" becomes a word that stands nowhere else. */
const block = fc.constantFrom(
  '@ @',
  '## @ ##',
  '@\n===',
  '- @\n- @',
  '  * @\n\n  * @',
  '+ @\n  - @\n  * @\n+ @',
  '1) @\n\n   @\n2) @',
  '- [ ] @\n  @\n- [x] @',
  '> @\n> @\n>\n> - @',
  '> @\n@',
  '- @\n\n  [ref]: /list',
  '> [ref]: /quote\n>\n> @',
  '[there][ref] and[^1]',
  '[ref]: /doubled\n@\n---',
  '[ref]: /doubled "title"',
  '[^1]: @\n\n    @',
  '~~~ js\n@\n\n@\n~~~',
  '-  ```\n   @\n   ```',
  '    @\n\n    @',
  '***',
  '<!-- hidden -->',
  '<details class="qv-toggle">\n\n@\n\n@\n\n</details>',
);
const notesOf = (blocks: fc.Arbitrary<string>) =>
  fc
    .tuple(fc.array(blocks, { minLength: 1, maxLength: 8 }), fc.constantFrom('\n\n', '\n\n\n', '\r\n\r\n'), fc.nat(1))
    .map(([blocks, gap, end]) => {
      // Numbers the words through the whole note. The closing "w" keeps `w1w` from being found
      // inside `w11w`.
      let count = 0;
      const text = blocks.join('\n\n').replace(/@/g, () => `w${(count += 1)}w`);
      // Widens the empty lines inside blocks as well as those between them. For Windows line ends
      // the gap is first stripped to `\n\n`, and the next line then turns each `\n` into `\r\n`,
      // so that a note never mixes the two.
      const spaced = (text + '\n'.repeat(end)).replace(/\n\n/g, gap.replace(/\r/g, ''));
      return { text: gap.startsWith('\r') ? spaced.replace(/\n/g, '\r\n') : spaced, count };
    });

const note = notesOf(block);

test('letters anywhere change nothing else, whatever the note holds', () => {
  fc.assert(
    fc.property(note, fc.array(fc.nat(30), { minLength: 1, maxLength: 3 }), ({ text, count }, places) => {
      // A note of nothing but `***` or a hidden comment has no word to type behind, and the
      // remainder below would divide by zero. Such draws are thrown away.
      fc.pre(count > 0);
      // The remainder brings any drawn number into range: 30 in a note of 4 words gives 30 % 4 + 1
      // = 3, so `w3w`. Two numbers may meet in one word, and the set then types only one letter
      // there.
      const words = [...new Set(places.map((place) => `w${(place % count) + 1}w`))];
      const expected = words.reduce((changed, word) => changed.replace(word, `${word}Q`), text);
      expect(textAfterLetters(text, words)).toBe(expected);
    }),
    { numRuns: 500, seed: 1 },
  );
}, 60_000);

/** Texts whose lines would look different if one letter had all of them written anew. */
const spelled = fc.constantFrom(
  '@  \n@\\\n@ \\- @ &amp;',
  '- @ [x][ref]\n-   @ ~a~ @  \n    @\n- @',
  '@|@\n-|-\n@ \\| @|`a\\|b` @',
);

test('one letter changes nothing else, and what comes back from the journal is written as it was', () => {
  const typed = fc.constantFrom('Q', ' ', '  ', ' Q ', '\u00A0', ' \t');
  fc.assert(
    fc.property(notesOf(fc.oneof(block, spelled)), fc.nat(30), typed, ({ text, count }, place, letters) => {
      fc.pre(count > 0);
      const word = `w${(place % count) + 1}w`;
      const shown = withLetters(text, [word], letters);
      // Only the visible letter has a text that can be foretold by replacing. Blanks at the edge
      // of a line may be written in another way, so for them only the way back is compared.
      if (letters === 'Q') expect(write(shown)).toBe(text.replace(word, `${word}Q`));
      const { schema } = shown.type;
      const line = schema.node('paragraph', null, schema.text(letters));
      // The second document has a new paragraph on top, so each recorded block is found one place
      // further down than before.
      for (const document of [shown, EditorState.create({ doc: shown }).tr.insert(0, line).doc]) {
        const saved = write(document);
        for (const _opening of [1, 2]) {
          const opened = parse(saved);
          // The journal is imitated by JSON: the nodes made from it are new objects and bring no
          // record along, so they must get it from the text that was just parsed. Both rounds
          // start from the same JSON and the same text.
          const back = adoptRecordedBlocks(schema.nodeFromJSON(document.toJSON()), opened);
          rememberLastSourceRecord(back, opened);
          expect(write(back)).toBe(saved);
        }
      }
    }),
    { numRuns: 300, seed: 1 },
  );
});

test('a format given to two words changes nothing else', () => {
  fc.assert(
    fc.property(notesOf(fc.oneof(block, spelled)), fc.nat(30), fc.nat(30), ({ text, count }, one, other) => {
      fc.pre(count > 0);
      const document = parse(text);
      rememberLastSourceRecord(document);
      const { tr } = EditorState.create({ doc: document });
      const strong = noteMarks(document.type).strong.create();
      const words = new Set([one, other].map((place) => `w${(place % count) + 1}w`));
      let expected = text;
      document.descendants((node, position, parent) => {
        // Code allows no marks, so a word in it is neither made bold nor expected to be.
        for (const word of parent?.type.allowsMarkType(strong.type) ? words : []) {
          // The positions come from the unchanged document and stay right in the transaction,
          // since a mark takes up no room. A node without the word, or without text, gives -1 and
          // so a place before its own start, which the next line skips.
          const from = position + (node.text?.indexOf(word) ?? -1);
          if (from < position) continue;
          tr.addMark(from, from + word.length, strong);
          expected = expected.replace(word, `**${word}**`);
        }
      });
      expect(write(tr.doc)).toBe(expected);
    }),
    { numRuns: 200, seed: 1 },
  );
});

test('a note of many equal lines is compared line by line when all of them become bold', () => {
  const [lines, text] = [2_000, 'the same words'];
  const document = parse(`${text}\n\n`.repeat(lines));
  rememberLastSourceRecord(document);
  const bold = noteMarks(document.type).strong.create();
  // Counts comparisons on the prototype that the document shares with its blocks. The limit is 20
  // * 2,000 = 40,000 calls, whereas comparing each line with each other one would take 4,000,000.
  const compare = vi.spyOn(Object.getPrototypeOf(document), 'eq');
  const { doc } = EditorState.create({ doc: document }).tr.addMark(0, document.content.size, bold);
  expect(write(doc)).toBe(`**${text}**\n\n`.repeat(lines));
  expect(adoptRecordedBlocks(doc, document)).toEqual(doc);
  expect(compare.mock.calls.length).toBeLessThan(20 * lines);
  compare.mockRestore();
});

test.each(['[gone](/url)', '[gone][ref]', '<u>gone</u>', '<https://gone.org>'])(
  'whoever deletes the words of %s leaves no signs of it',
  (linked) => {
    const text = (words: string) => `- a \\- ${words} b &amp;\n\n[ref]: /url\n`;
    const document = parse(text(linked));
    rememberLastSourceRecord(document);
    // List, item and paragraph open with one position each, hence the 3 at either end. For "gone"
    // the list measures 18, so the deletion runs from 4 + 3 = 7 to 18 - 4 - 3 = 11. The end is
    // counted from behind because the address is longer than that word.
    const [start, end] = ['a - '.length + 3, document.child(0).nodeSize - ' b &'.length - 3];
    expect(write(EditorState.create({ doc: document }).tr.delete(start, end).doc)).toBe(text(''));
  },
);

test('words before a picture stay there, although the same ones stand behind it', () => {
  expect(textAfterLetters('> so ![](x.png) so\n', ['so'])).toBe('> soQ\n>\n> ![](x.png)\n>\n> so\n');
});

test('a definition outlives the block around it and the end that the note had', () => {
  const document = parse('- one\n- two\n\n  [ref]: /url\n\nSee [x][ref].\n\n[last]: /end\n');
  rememberLastSourceRecord(document);
  const { tr } = EditorState.create({ doc: document });
  const list = document.child(0);
  expect(write(tr.delete(1, 1 + list.child(0).nodeSize).doc)).toBe(
    '- two\n\n[ref]: /url\n\nSee [x][ref].\n\n[last]: /end\n',
  );
  // Goes on with the same transaction, whose first item is already gone. The definition must now
  // outlive the whole list it stood in.
  expect(write(tr.delete(0, tr.doc.child(0).nodeSize).doc)).toBe('[ref]: /url\n\nSee [x][ref].\n\n[last]: /end\n');
  expect(write(tr.insert(tr.doc.content.size, document.type.schema.node('paragraph')).doc)).toBe(
    '[ref]: /url\n\nSee [x][ref].\n\n[last]: /end\n\n',
  );
});

test.each([
  ['* one\n* two\n\n* three', 'two'],
  ['x\\*y and z\n\nother', 'and'],
  ['Some *words* here  \nand __there__\n\nother', 'here'],
  ['| a | b |\n|---|:-:|\n| one | two |\n', 'one'],
  ['1) a\n2) b\n\nother', 'a'],
  ['Title\n=====\n\nother', 'Title'],
  ['![a](x.png) words and _more_ ![b](y.png)\n\nother', 'words'],
  ['[ref]: /url\n', ''],
])('typing and undoing leaves %j as it came', async (text, words) => {
  const note = await openNote(text);
  note.select(words, 'after');
  await note.type('x');
  // As after a pause.
  note.text();
  // The changed text was asked for in between, so undoing must bring back the spelling and not
  // just the words: `__there__` may not return as `**there**`.
  await note.press('Control+z');
  await settled();
  expect(note.text()).toBe(text);
  note.close();
});

test('Enter in a long text leaves the lines above as they are', async () => {
  // The bar marks the cursor. After Enter the lower part is a new paragraph, whose line break is
  // written with two blanks; once joined again, it has its backslash back.
  const texts = await textsAfter('a &amp; b  \nc d| e\\\nf\n', ['Enter', 'Backspace']);
  expect(texts).toEqual(['a &amp; b  \nc d\n\ne  \nf\n', 'a &amp; b  \nc d e\\\nf\n']);
});

test('a very long stretch can go from a text', () => {
  const document = parse(`a &amp; b ${'word '.repeat(20_000)}c &amp; d\n`);
  rememberLastSourceRecord(document);
  const { tr } = EditorState.create({ doc: document });
  // The "1" in the first string stands for the opening of the paragraph: 1 + 5 characters puts the
  // start right behind "b". From there 100,000 characters go.
  expect(write(tr.delete('1a & b'.length, document.content.size - ' c & d'.length - 1).doc)).toBe(
    'a &amp; b c &amp; d\n',
  );
});
