/*
 * Checks that text taken from a note leads back to the right places in the document. Notes put
 * together at random from typical blocks go through the flat text and the segments, and each place
 * is compared with the node that stands there. Small examples with fixed positions cover what
 * chance may miss: places inside a link, folded characters, and tokens that stand for links.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { isNode } from '@/text/note-schema/note-types';
import { flattenDocText, flattenTextblock, textIndexAtDocPos, topHeadingLevel } from './flat-text';
import { foldTextForMatch } from './fold-text';
import { collectTextSegments, docPosAtSegmentOffset, segmentOffsetAtDocPos } from './text-segments';
import { textWithWikiAtoms } from './wiki-atoms';

const { parse } = await noteMarkdown();

const block = fc.constantFrom(
  '# Héading **bold** 😀',
  'One [[Other note|label]] two\\\nthree ![alt](a.png) end',
  '[[Target]]',
  '- item\n  - [ ] inner *task*\n\n1. number',
  '| a | [[b]] |\n| - | - |\n| | d |',
  '```js\nlet a;\n\nlet b;\n```',
  '> [!info] Title\n> quoted `code`',
  '<br />',
  '---',
);
/**
 * The list may be empty, so a note without any text is tried as well.
 */
const randomNote = fc.array(block, { maxLength: 8 }).map((blocks) => parse(blocks.join('\n\n')));

/** What the document holds there: its text, or the node itself. */
function standsAt(document: Node, start: number, end: number): string {
  const node = document.nodeAt(start);
  return node?.isText ? document.textBetween(start, end) : (node?.type.name ?? '');
}

test('each character of a note leads to what stands there, and each place back to its character', () => {
  fc.assert(
    fc.property(randomNote, (document) => {
      const flat = flattenDocText(document);
      // Places are counted in UTF-16 units, so 😀 has two entries. `split('')` below cuts it in the
      // same two halves.
      expect([flat.starts.length, flat.ends.length]).toEqual([flat.text.length, flat.text.length]);
      flat.text.split('').forEach((character, index) => {
        const [start, end] = [flat.starts[index]!, flat.ends[index]!];
        // Only the line feed between two blocks stands for an empty stretch, right before the
        // block that follows. It must leave here: `textIndexAtDocPos` looks for an end behind the
        // position and would pass over it.
        if (start === end) return expect([character, document.nodeAt(start)?.isTextblock]).toEqual(['\n', true]);
        // All characters of a link's label share one start, so the way back leads to the first of
        // them.
        const first = flat.starts.indexOf(start);
        expect(textIndexAtDocPos(flat, start)).toBe(first);
        const there = standsAt(document, start, end);
        if (document.nodeAt(start)?.isText) expect(there).toBe(character);
        else expect(there).toMatch(character === ' ' ? /hardbreak|image|wiki_link/ : /wiki_link/);
      });
    }),
    { seed: 1 },
  );
});

test.each([true, false])('segments lead there and back, with empty lines: %s', (includeEmptyTextblocks) => {
  fc.assert(
    fc.property(randomNote, (document) => {
      const inlineAtomText = (node: Node) => (isNode(node, 'wiki_link') ? 'link' : null);
      const found = collectTextSegments(document, { includeEmptyTextblocks, inlineAtomText });
      for (const { textStart, textEnd, pmStart, pmEnd } of found.segments) {
        const written = found.text.slice(textStart, textEnd);
        // A segment with `pmEnd` stands for one whole node, whatever the length of its text. In
        // the others each character takes one position, so the length of the text gives the end.
        if (pmEnd !== undefined) expect([written, standsAt(document, pmStart, pmEnd)]).toEqual(['link', 'wiki_link']);
        else if (written !== '\n') expect(document.textBetween(pmStart, pmStart + written.length)).toBe(written);
      }
      const shown = (leaf: Node) => (isNode(leaf, 'hardbreak') ? '\n' : (inlineAtomText(leaf) ?? ''));
      for (let offset = 0; offset < found.text.length; offset += 1) {
        const position = docPosAtSegmentOffset(found, offset);
        // Null means that no place belongs to the offset, as in the middle of a link's text. Where
        // there is a place, it must lead back to the same offset.
        if (position !== null) expect(segmentOffsetAtDocPos(found, position)).toBe(offset);
      }
      const blocks: string[] = [];
      document.descendants((node) => {
        if (node.isTextblock) blocks.push(node.textBetween(0, node.content.size, '', shown));
      });
      // An empty block between `a` and `b` gives two line feeds in a row when it is included, and
      // only one when it is not.
      expect(found.text).toBe(blocks.filter((text) => includeEmptyTextblocks || text !== '').join('\n'));
    }),
    { seed: 1 },
  );
});

test('a single block, the top heading, and a place inside a link', () => {
  const document = parse('## a\n\n# b\n\n[[Note|name]]');
  const flat = flattenTextblock(document.child(2), 6);
  // Each heading takes three positions, its letter and its two borders, so the paragraph begins at
  // 6 and the link in it reaches from 7 to 8. All four letters of `name` stand for that stretch.
  expect([flat.text, [...flat.starts], [...flat.ends]]).toEqual(['name', [7, 7, 7, 7], [8, 8, 8, 8]]);
  expect([topHeadingLevel(document), topHeadingLevel(parse('text'))]).toEqual([1, null]);

  // Four characters stand for a node of two positions. Only its borders match: 1 and 3 lead to the
  // offsets 0 and 4 and back, while position 2 and offset 2 lie inside and give null.
  const atom = { text: 'link', segments: [{ textStart: 0, textEnd: 4, pmStart: 1, pmEnd: 3 }] };
  expect([1, 2, 3, 4].map((position) => segmentOffsetAtDocPos(atom, position))).toEqual([0, null, 4, null]);
  expect([0, 2, 4].map((offset) => docPosAtSegmentOffset(atom, offset))).toEqual([1, null, 3]);
});

test('a folded text knows what each of its characters was', () => {
  const text = ' Ärger  über\t\u00a0Straße 🄰 \u0301';
  const { text: folded, starts, ends } = foldTextForMatch(text);
  expect(folded).toBe(' arger uber straße 🄰 ');
  const blank = folded.indexOf(' ', 1);
  // The second of two blanks adds no character but moves the end of the first, so the one blank
  // leads back to both.
  expect(text.slice(starts[blank], ends[blank])).toBe('  ');
  expect(text.slice(starts[folded.indexOf('🄰')], ends[folded.indexOf('🄰')])).toBe('🄰');
  // An accent without a letter folds to nothing, so the result may be empty although the text is
  // not.
  expect(foldTextForMatch('\u0301').text).toBe('');
});

test('links become tokens that the text holds only once', () => {
  const document = parse('See [[A [x|B]] and [[A|B]], [[A|B]]\\\nend\n\nlast');
  const { text, atoms } = textWithWikiAtoms(document, 0, document.content.size);
  expect(atoms.map(({ from, to }) => document.slice(from, to).content.firstChild?.type.name)).toEqual([
    'wiki_link',
    'wiki_link',
  ]);
  // `replace` only changes the first place it finds, so two equal links come out right only if
  // each has a token of its own. `[[A [x|B]]` is no link and stays as text.
  expect(atoms.reduce((rest, { token, label }) => rest.replace(token, label), text)).toBe(
    'See [[A [x|B]] and B, B\nend\nlast',
  );

  // This note already holds the first token as code, so its link has to get one with another
  // beginning.
  const taken = parse(`\`${atoms[0]!.token}\` [[A|B]]`);
  const [atom] = textWithWikiAtoms(taken, 0, taken.content.size).atoms;
  expect(atom!.token).toMatch(/^\[\[qv-atom-1-/);
});
