/** Two people change one note in every way that the editor offers, and both texts become one. */
import { type Node, Slice } from '@milkdown/kit/prose/model';
import { Transform } from '@milkdown/kit/prose/transform';
import { documentBodyText } from '@host-shared/document-text';
import { expect, test } from 'vitest';
import { noteMarkdown } from '@dev/testing/markdown';
import { mixedNotes } from '@dev/testing/mixed-notes';
import { randomFrom } from '@dev/testing/random';
import { mergeTexts } from './merge-texts';

const { parse, write } = await noteMarkdown();
/**
 * A letter, digits and a letter, such as w12w or a3a. `match`, `matchAll` and `replace` leave no
 * position behind in this shared global pattern; `test` or `exec` would, and the next search would
 * begin in the middle.
 */
const WORD = /[a-z]\d+[a-z]/g;

/**
 * A stretch of the document in ProseMirror's positions. `text` is the word itself, or for a block
 * the name of its node type.
 */
interface Place {
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

function wordsIn(document: Node): Place[] {
  const words: Place[] = [];
  document.descendants((node, start) => {
    // Nodes that aren't text have no `text` and give nothing. In a text node each code unit takes
    // one position, so the index in the string can be added to the node's start.
    for (const { 0: text, index } of node.text?.matchAll(WORD) ?? []) {
      words.push({ from: start + index, to: start + index + text.length, text });
    }
  });
  return words;
}

/** Blocks of which there may be one more: paragraphs and their like, items, rows. */
function blocksIn(document: Node): Place[] {
  const blocks: Place[] = [];
  document.descendants((node, from, parent) => {
    // Items and rows count at any depth, the other blocks only directly below the document. A list
    // with words is therefore found as a whole and again by its items.
    const isPart = /^(list_item|table_row)$/.test(node.type.name);
    const isWhole =
      parent === document &&
      /^(paragraph|heading|bullet_list|ordered_list|code_block|blockquote)$/.test(node.type.name);
    // A block without words is left out: its copy would hold nothing by which the joined text
    // could be checked.
    if ((isPart || isWhole) && wordsIn(node).length > 0)
      blocks.push({ from, to: from + node.nodeSize, text: node.type.name });
  });
  return blocks;
}

/** `letter` marks the words of one person. */
function edit(document: Node, random: (end: number) => number, letter: string, steps: number): Node {
  const change = new Transform(document);
  let count = 0;
  // Counts on through one call of `edit`, so each new word is there once: a1a, a2a. Two people
  // need different letters, or their words would be taken for the same.
  const newWord = () => `${letter}${(count += 1)}${letter}`;
  for (let step = 0; step < steps; step += 1) {
    // Words and blocks are looked up anew in each step, since the step before has shifted the
    // positions.
    const words = wordsIn(change.doc);
    const word = words[random(words.length)];
    const blocks = blocksIn(change.doc);
    // Without blocks the bound is still 1 and `block` is undefined; a 7 or 8 then moves a block of
    // the document instead of copying one.
    const block = blocks[random(Math.max(1, blocks.length))];
    const kind = random(10);
    if (!word) return change.doc;
    const { schema } = change.doc.type;
    // Asked one position inside the word, since at its start the marks of the text before it would
    // count.
    const marks = change.doc.resolve(word.from + 1).marks();
    if (kind < 4) change.insert(word.to, schema.text(` ${newWord()} ${newWord()} ${newWord()} ${newWord()}`, marks));
    else if (kind < 5) change.replaceWith(word.from, word.to, schema.text(newWord(), marks));
    else if (kind < 7) {
      // The blank before goes with the word, so that no two blanks are left. At the start of a
      // block there is none to take.
      const isSpaced = change.doc.textBetween(word.from - 1, word.from, '\n') === ' ';
      change.delete(word.from - (isSpaced ? 1 : 0), word.to);
    } else if (block && kind < 9) {
      const slice = change.doc.slice(block.from, block.to);
      // `newWord` is called for each word found, so a copied item with w3w and w4w gets, say, b5b
      // and b6b. Copied words that kept their names would look doubled in the joined text.
      const copy = JSON.parse(JSON.stringify(slice).replace(WORD, newWord)) as object;
      change.insert(block.to, Slice.fromJSON(schema, copy).content);
    } else {
      const index = random(change.doc.childCount);
      const moved = change.doc.child(index);
      // The sizes of the blocks before it add up to its position: after blocks of 5 and 8 the
      // third starts at 13.
      const from = change.doc.children.slice(0, index).reduce((size, { nodeSize }) => size + nodeSize, 0);
      change.delete(from, from + moved.nodeSize);
      // Drawn after the deletion, from the blocks that are left. The one more allows the place
      // behind the last.
      const target = random(change.doc.childCount + 1);
      change.insert(
        change.doc.children.slice(0, target).reduce((size, { nodeSize }) => size + nodeSize, 0),
        moved,
      );
    }
  }
  return change.doc;
}

/** By word, the blocks in which it stands. */
function pathsIn(document: Node): ReadonlyMap<string, string> {
  return new Map(
    wordsIn(document).map(({ from, text }) => {
      const place = document.resolve(from);
      // Depth 0 is the document itself and is left out. A word in an item gives something like
      // "bullet_list list_item paragraph".
      return [text, Array.from({ length: place.depth }, (_, depth) => place.node(depth + 1).type.name).join(' ')];
    }),
  );
}

interface Merged {
  readonly base: string;
  readonly theirs: string;
  readonly ours: string;
}

/** What is wrong with the joined text. */
function faultsOf({ base, theirs, ours }: Merged, joined: string): readonly string[] {
  const wordsOf = (text: string): readonly string[] => text.match(WORD) ?? [];
  const [old, their, own, now] = [base, theirs, ours, joined].map(wordsOf) as [Words, Words, Words, Words];
  // One side is enough: a word of the base that either of them removed must be gone, even where
  // the other kept or moved it. Words that the base doesn't have are never deleted in this sense.
  const isDeleted = (word: string) => old.includes(word) && !(their.includes(word) && own.includes(word));
  const wanted = new Set([...old, ...their, ...own].filter((word) => !isDeleted(word)));
  const [theirPaths, ownPaths, paths] = [theirs, ours, joined].map((text) => pathsIn(parse(text))) as [
    Paths,
    Paths,
    Paths,
  ];
  // A word must be there, once, and in the same kinds of blocks as in one of the two texts. Its
  // order among the other words isn't checked.
  const faults = [
    ...[...wanted].filter((word) => !now.includes(word)).map((word) => `${word} is missing`),
    ...now.filter((word) => !wanted.has(word)).map((word) => `${word} is back`),
    ...now.filter((word, place) => now.indexOf(word) < place).map((word) => `${word} stands there twice`),
    ...[...paths]
      .filter(([word, path]) => path !== theirPaths.get(word) && path !== ownPaths.get(word))
      .map(([word, path]) => `${word} stands in ${path}`),
  ];
  // All faults of one note make one entry, with the four texts behind them, so the length of the
  // list counts notes and not words.
  return faults.length === 0 ? [] : [[faults.join(', '), base, theirs, ours, joined].join('\n--------\n')];
}

type Words = readonly string[];
type Paths = ReadonlyMap<string, string>;

/** Each word of theirs still stands there once. */
function joinedNotes(bodies: readonly string[]): string {
  if (bodies.length === 1) return bodies.join('');
  // Word 7 of the third note becomes w207w. This keeps words apart as long as the numbers within a
  // note stay below 100.
  const renamed = bodies.map((body, note) => body.replace(/w(\d+)w/g, (_, count) => `w${100 * note + Number(count)}w`));
  return renamed.map((body) => body.replaceAll('\r\n', '\n')).join('\n\n');
}

test.each([
  { most: 4, isOld: false, refusable: 60 },
  { most: 1, isOld: false, refusable: 25 },
  // What both have, and the base hasn't, may have been changed by both since.
  { most: 1, isOld: true, refusable: 110, doubtful: 3 },
  // Long notes, most of which nobody changes
  { most: 3, isOld: false, refusable: 3, together: 12 },
])(
  'what two people write in one note stands there once, and reads as the blocks that they made (%o)',
  ({ most, isOld, refusable, together = 1, doubtful = 0 }) => {
    // The first `doubtful` entries are let pass, whichever notes they come from.
    const faults: string[] = [];
    let refused = 0;
    const bodies = mixedNotes(400, 75).map(({ text }) => documentBodyText(text));
    // Only every `together`th index yields a note, made of the bodies from there on; the last may
    // get fewer.
    const notes = bodies.flatMap((_, index) =>
      index % together === 0 ? joinedNotes(bodies.slice(index, index + together)) : [],
    );
    notes.forEach((base, seed) => {
      const random = randomFrom(seed);
      // With `isOld` both begin with a change that `base` lacks, so the c words reach the merge as
      // if each had added them.
      const start = isOld ? edit(parse(base), random, 'c', 1) : parse(base);
      const [theirs, ours] = ['a', 'b'].map((letter) => write(edit(start, random, letter, 1 + random(most)))) as [
        string,
        string,
      ];
      const joined = mergeTexts(base, theirs, ours);
      if (joined === null) refused += 1;
      else faults.push(...faultsOf({ base, theirs, ours }, joined));
    });
    // Two rows with one word in common are mostly two, and nobody knows of two short lists in two places.
    expect(faults.slice(doubtful)).toEqual([]);
    // Small notes, in which both often change the same words
    expect(refused).toBeLessThan(refusable);
  },
);
