/*
 * Checks that editing one item of a list leaves the source text of the other lines as it was. The
 * table of cases presses keys in an editor and compares the last text. The property test needs no
 * editor: it changes a parsed document by transactions, makes the same change in a plain array of
 * items, and after each step compares the written document with text built from that array.
 */
import { textsAfter } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, type Transaction } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { rememberLastSourceRecord } from './source-record';

// Numbers follow the list's own habit: `1.` `1.` stays repeated, while `3)` `4)` counts on, so the
// item behind the new one becomes `5)`.
test.each([
  ['*  \\_a\\_|\n*  b &amp; c\n\n- d\n- e\n', '*  \\_a\\_\n*  x\n*  b &amp; c\n\n- d\n- e\n'],
  ['- a\r\n    - \\_b\\_|\r\n    - c\r\n', '- a\r\n    - \\_b\\_\r\n    - x\r\n    - c\r\n'],
  ['1. a|\n1. \\_b\\_\n', '1. a\n1. x\n1. \\_b\\_\n'],
  ['> 3) a|\n> 4) \\_b\\_\n', '> 3) a\n> 4) x\n> 5) \\_b\\_\n'],
  ['+ [X] a|\n\n+ [X] b\n', '+ [X] a\n\n+ [ ] x\n\n+ [X] b\n'],
])('a new line in the list of %j leaves the others as they are', async (marked, text) => {
  expect((await textsAfter(marked, ['Enter', 'x'])).at(-1)).toBe(text);
});

const { parse, write } = await noteMarkdown();

interface Item {
  readonly words: string;
  readonly isTicked: boolean;
}

/** What somebody does to the item at a place, in the document and in the list of what should stand there. */
type Edit = (tr: Transaction, position: number, item: Node, items: Item[], place: number) => Transaction;
/**
 * Each edit has to change `items` and the document alike, or the comparison after the step fails.
 */
const edits: Record<string, Edit> = {
  add: (tr, position, item, items, place) => {
    items.splice(place + 1, 0, { words: `n${place}`, isTicked: false });
    const { schema } = item.type;
    const words = schema.node('paragraph', null, schema.text(`n${place}`));
    // Null marks an item without a checkbox and has to stay null; a new item beside a ticked one
    // starts unticked.
    const checked: unknown = item.attrs['checked'] === null ? null : false;
    return tr.insert(position + item.nodeSize, item.type.create({ ...item.attrs, checked }, words));
  },
  remove: (tr, position, item, items, place) => {
    // Two items always remain, so a later step still finds one to work on.
    if (items.length < 3) return tr;
    items.splice(place, 1);
    return tr.delete(position, position + item.nodeSize);
  },
  tick: (tr, position, item, items, place) => {
    // Set in lists without checkboxes too, where it has no effect: their signs hold no `[ ]` to
    // replace.
    items[place] = { words: items[place]?.words ?? '', isTicked: true };
    return item.attrs['checked'] === false ? tr.setNodeAttribute(position, 'checked', true) : tr;
  },
  write: (tr, position, _item, items, place) => {
    items[place] = { words: `Q${items[place]?.words}`, isTicked: items[place]?.isTicked ?? false };
    // Two steps in, past the openings of the item and its paragraph, is the start of the words: `0
    // g` becomes `Q0 g`.
    return tr.insertText('Q', position + 2);
  },
};

const cases = fc.record({
  signs: fc.constantFrom('- ', '*   ', ' + ', '-\t', '- [ ] ', '> * [ ] ', '> 1. ', '1) '),
  words: fc.array(fc.constantFrom('a \\_b\\_', 'c &amp; d', 'e __f__', 'g', 'שלום \\- 👩‍👧'), {
    minLength: 3,
    maxLength: 6,
  }),
  steps: fc.array(fc.tuple(fc.constantFrom(...Object.keys(edits)), fc.nat(9)), { minLength: 1, maxLength: 4 }),
  eol: fc.constantFrom('\n', '\r\n'),
});

test('items that come, go, are ticked or written change no other line of their list', () => {
  fc.assert(
    fc.property(cases, ({ signs, words, steps, eol }) => {
      const items = words.map((each, index): Item => ({ words: `${index} ${each}`, isTicked: false }));
      const listText = () =>
        items
          .map(
            (item, index) =>
              signs.replace('1', String(index + 1)).replace('[ ]', item.isTicked ? '[x]' : '[ ]') + item.words,
          )
          .join(eol) + eol;
      let document = parse(listText());
      rememberLastSourceRecord(document);
      for (const [name, at] of steps) {
        const found: { readonly node: Node; readonly position: number }[] = [];
        document.descendants((node, position) => {
          if (node.type.name === 'list_item') found.push({ node, position });
        });
        // Folds any number from 0 to 9 onto an item that exists: 9 among four items gives place 1.
        const place = at % found.length;
        const { node, position } = found[place] as (typeof found)[number];
        document = (edits[name] as Edit)(EditorState.create({ doc: document }).tr, position, node, items, place).doc;
        expect(write(document)).toBe(listText());
      }
    }),
    { numRuns: 300, seed: 1 },
  );
});
