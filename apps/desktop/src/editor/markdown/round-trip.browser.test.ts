/*
 * Builds random notes out of Markdown fragments, from words up to whole transcripts, and puts each
 * through two checks. Parsed and written without a change, a note must give back its exact text.
 * Then one edit is made at one top-level block, and the changed document must come back equal when
 * it is written and parsed again. That second check compares documents, not text, so it accepts
 * another spelling with the same meaning.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, type Transaction } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { isTypingArea } from './empty-lines';

const { parse, write } = await noteMarkdown();

/**
 * Some of these matter only by where they land: "8." at the start of a line and before another
 * word opens a list, and the lone backtick in one of them can pair with that of a later word.
 */
const word = fc.constantFrom(
  'one',
  'two',
  '*three*',
  '**four**',
  '`five`',
  '~~six~~',
  '[seven](b "c")',
  '8.',
  '#nine',
  'a_b',
  '$x$',
  'R&D',
  '<u>u</u>',
  'me@x.org',
  '[me_1@x.org]',
  'https://x.org/a_b*c*',
  '<https://x.org/a\\_b>',
  '[www.x.org/a\\\\+b]',
  '[[in*sid*e]]',
  '[[_a_b* `c]]',
  '![[d*]]',
  '\\[\\[e]]',
  '\\#f',
  '\\*g\\_',
  'h*i*j',
);
const line = fc.array(word, { minLength: 1, maxLength: 6 }).map((words) => words.join(' '));
const listOf = (marker: string) =>
  fc.array(line, { minLength: 1, maxLength: 4 }).map((items) => items.map((item) => `${marker} ${item}`).join('\n'));
/**
 * Lines are put in unescaped, so a form can turn into another: "8. one" above "---" is a list and
 * a rule, no heading. Table rows are also shorter or longer than their header.
 */
const block = fc.oneof(
  line,
  line.map((text) => `## ${text}`),
  line.map((text) => `${text}\n---`),
  fc.constantFrom('-', '*', '+', '1.', '3)', '- [ ]').chain(listOf),
  line.map((text) => `- ${text}\n  - ${text}\n\n    more\n- end`),
  line.map((text) => `> ${text}\n> ${text}`),
  line.map((text) => `\`\`\`js\n${text}\n\n  x\n\`\`\``),
  line.map((text) => `| a | b |\n|:-:|---|\n| ${text.replace(/\|/g, '')} |  |`),
  line.map((text) => `| a | b | c |\n|:-:|---|--:|\n| 1 | 2 | 3 |\n| ${text} |\n| d |`),
  line.map((text) => `| a |\n|:-:|\n| ${text} | 2 |\n| d | | |\n|`),
  line.map((text) => `  - ${text}\n  - ${text}\n    + ${text}\n    * ${text}`),
  line.map((text) => `~~~\n${`${text}\n\n`.repeat(200)}~~~`),
  fc.constantFrom(
    '- a\n\n  [ref]: /url',
    '> [ref]: /url\n> b',
    '[ref]: /url\nc\n===',
    'See [d][ref] and[^1].',
    '[^1]: e\n\n    [ref]: /url',
  ),
  fc.constantFrom(
    '***',
    '    indented',
    '<section>\n\nraw\n\n</section>',
    '<!-- note -->',
    '[ref]: https://example.org',
    '![i](a.png)',
    '<br />',
  ),
);
/** A tag that loses its partner inside of a transcript becomes letters. */
const inTranscript = block.filter((text) => !text.includes('<section>'));
/**
 * The blank lines end the HTML block of the tag, so that the text between is read as Markdown.
 */
const turn = fc
  .tuple(fc.constantFrom('class="qv-turn"', 'data-quenvarlis-block="turn" data-start="x"'), inTranscript)
  .map(([tag, text]) => `<div ${tag}>\n\n${text}\n\n</div>`);
const transcript = fc
  .array(fc.oneof({ weight: 3, arbitrary: turn }, inTranscript), { minLength: 1, maxLength: 4 })
  .map((items) => ['<section class="qv-transcription-block">', ...items, '</section>'].join('\n\n'));
/**
 * A note has one kind of line end throughout: with the "\r\n" gap, the breaks inside its blocks
 * are changed too.
 */
const note = fc
  .tuple(
    fc.array(fc.oneof({ weight: 8, arbitrary: block }, transcript), { minLength: 1, maxLength: 9 }),
    fc.constantFrom('\n\n', '\n\n\n', '\r\n\r\n'),
  )
  .map(([blocks, gap]) => blocks.map((text) => text.replace(/\n/g, gap.startsWith('\r') ? '\r\n' : '\n')).join(gap));

type Edit = (transaction: Transaction, position: number, block: Node) => Transaction;
/**
 * Each position is the one right before the block. An edit that doesn't suit the block returns the
 * transaction as it came. In a table, the sum leads three steps into the last row: past the
 * openings of row, cell and paragraph.
 */
const edits: Record<string, Edit> = {
  // Words beside a picture get a paragraph of their own.
  type: (tr, position, { isTextblock, firstChild }) =>
    isTextblock && firstChild?.type.name !== 'image' ? tr.insertText('new 1. *x*', position + 1) : tr,
  'type in a table': (tr, position, { type, nodeSize, lastChild }) =>
    type.name === 'table' ? tr.insertText('new,', position + nodeSize - (lastChild?.nodeSize ?? 0) + 2) : tr,
  'type in a transcript': (tr, position, block) => {
    const place = block.type.name === 'transcription_block' ? textPlaceIn(block) : null;
    return place === null ? tr : tr.insertText('new *x*', position + 1 + place);
  },
  'delete from a transcript': (tr, position, { type, childCount, lastChild, nodeSize }) =>
    type.name === 'transcription_block' && childCount > 1 && lastChild && !holdsFootnote(lastChild)
      ? tr.delete(position + nodeSize - 1 - lastChild.nodeSize, position + nodeSize - 1)
      : tr,
  delete: (tr, position, block) =>
    tr.doc.childCount > 1 && !holdsFootnote(block) ? tr.delete(position, position + block.nodeSize) : tr,
  move: (tr, position, { nodeSize }) => {
    const { child, childCount } = { child: tr.doc.nodeAt(position), childCount: tr.doc.childCount };
    return child && childCount > 1 ? tr.delete(position, position + nodeSize).insert(0, child) : tr;
  },
  'empty line': (tr, position) => tr.insert(position, tr.doc.type.schema.node('paragraph')),
  // Written without an escape, these words would read back as a list.
  paragraph: (tr, position) =>
    tr.insert(position, tr.doc.type.schema.node('paragraph', null, tr.doc.type.schema.text('- not a list'))),
};

test('a note reads back as it was after any edit, and untouched blocks keep their text', () => {
  // The seed is fixed, so a failure comes again on the next run.
  const cases = fc.record({ text: note, edit: fc.constantFrom(...Object.keys(edits)), at: fc.nat(8) });
  fc.assert(
    fc.property(cases, ({ text, edit, at }) => {
      const before = parse(text);
      expect(write(before)).toBe(text);

      // With three blocks, 8 picks index 2. Beyond the ninth block none is picked.
      const index = at % before.childCount;
      const position = before.children.slice(0, index).reduce((size, child) => size + child.nodeSize, 0);
      const change = edits[edit] as Edit;
      const after = change(EditorState.create({ doc: before }).tr, position, before.child(index)).doc;
      const saved = write(after);
      expect(comparable(parse(saved))).toEqual(comparable(after));
    }),
    { numRuns: 500, seed: 1 },
  );
}, 60_000);

/** Without its footnote, a reference is a word. */
function holdsFootnote({ type, children }: Node): boolean {
  return type.name === 'footnote_definition' || children.some(holdsFootnote);
}

/**
 * Counted from the start of the block's content, hence the 1 that the caller adds. Returning false
 * only keeps the walk out of a node's children, and its siblings still come, so `??=` has to hold
 * on to the first place.
 */
function textPlaceIn(block: Node): number | null {
  let place: number | null = null;
  block.descendants((node, position) => {
    const holdsWords = node.isTextblock && !node.type.spec.code && node.firstChild?.type.name !== 'image';
    if (holdsWords) place ??= position + 1;
    return place === null;
  });
  return place;
}

/** Empty paragraphs at the end are where the person types on. */
function comparable(document: Node): unknown[] {
  // If nothing but such paragraphs is there, -1 + 1 gives 0 and an empty list. Empty paragraphs
  // further up do count.
  const end = document.children.findLastIndex((node) => !isTypingArea(node)) + 1;
  return document.children.slice(0, end).map((node) => node.toJSON() as unknown);
}
