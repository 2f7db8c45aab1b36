/*
 * Pins down which parts of a note can be cut out and where a part can be placed. Most cases are
 * tables of a note, two quotes and the expected text or refusal code, run through extractRange or
 * placeIntoTarget. Transcript cases build their markup with the two helpers below, so expected
 * sections match letter by letter. The last tests look at joins: a part must not change what an
 * address next to it says, and placing a part twice must be noticed.
 */
import { expect, test } from 'vitest';
import { extractRange, parseTurnTime } from './extract-range';
import { placeIntoTarget } from './place-into-target';

/**
 * The default words repeat the start second, so an expected baseline such as At 700. shows which
 * turns a section holds.
 */
const turn = (start: number, words = `At ${start}.`) =>
  `<div data-quenvarlis-block="turn" data-start="${start}">\n\n${words}\n\n</div>`;
const section = (attributes: string, ...turns: string[]) =>
  `<section data-quenvarlis-block="transcription"${attributes}>\n\n${turns.join('\n\n')}\n\n</section>`;

// The first case is 1 × 3600 + 2 × 60 + 3 = 3723. Empty input gives null, which means no limit,
// while four groups or a word give NaN, which callers refuse.
test.each([
  ['(1:02:03)', 3_723],
  ['12:05', 725],
  ['90.5', 90.5],
  ['', null],
  ['1:2:3:4', Number.NaN],
  ['soon', Number.NaN],
])('the time %s', (written, seconds) => {
  expect(parseTurnTime(written)).toBe(seconds);
});

// 12:05 is 725 and 12:40 is 760. The turn at 700 is still going at 725, because the next begins at
// 730; the one at 760 is left, since the end is exclusive. The new section drops the block id,
// which stays with the original.
test('a time takes the turn in progress and those that begin before the end', () => {
  const notes = `Before\n\n${section(' data-block-id="a" data-baseline="old"', turn(0), turn(700), turn(730), turn(760))}\n\nAfter`;
  expect(extractRange(notes, { from: '12:05', to: '12:40' })).toEqual({
    ok: true,
    extracted: section(' data-baseline="At 700. At 730."', turn(700), turn(730)),
    remaining: `Before\n\n${section(' data-block-id="a" data-baseline="At 0. At 760."', turn(0), turn(760))}\n\nAfter`,
    pieces: [turn(700), turn(730)],
  });
  // From 0 all four turns go, and the emptied section with them. 13:00 is 780, later than the last
  // start at 760, and a last turn has no successor to prove that it is still in progress.
  expect(extractRange(notes, { from: '0' })).toMatchObject({ remaining: 'Before\n\nAfter' });
  expect(extractRange(notes, { from: '13:00' })).toMatchObject({ code: 'nothing_selected' });
});

// Quotes widen to a whole list item or table, but not to a whole line of words, which is why two
// spaces remain in the third case. In the last one the dividing line becomes the first line and
// gets a trailing space, so that it doesn't open front matter.
test.each([
  ['a list item with its sign', '- one\n- two\n- three', 'two', 'two', '- two', '- one\n- three'],
  ['a whole table', 'a\n\n| b | c |\n|---|---|\n| d | e |\n\nf', 'b', 'e', '| b | c |\n|---|---|\n| d | e |', 'a\n\nf'],
  ['words in a line', 'one two three', 'two', 'two', 'two', 'one  three'],
  ['a paragraph between two that stay apart', 'a\nb\n\nc', 'b', 'b', 'b', 'a\n\nc'],
  ['what stands above a dividing line', 'a\n\n---\n\nb\n\n---\n', 'a', 'a', 'a', '--- \n\nb\n\n---\n'],
])('%s is taken', (_case, text, fromText, toText, extracted, remaining) => {
  expect(extractRange(text, { fromText, toText })).toMatchObject({ extracted, remaining });
});

test.each([
  ['half a table', '| b | c |\n|---|---|\n| d | e |', 'c', 'd', 'crosses_markup'],
  ['half a code block', '```\na\nb\n```\n\nc', 'b', 'c', 'crosses_markup'],
  ['a tag without its end', '<details>\n\na\n\n</details>\n\nb', 'a', 'b', 'crosses_markup'],
  ['a footnote without its text', 'a[^1]\n\nb\n\n[^1]: c', 'a[^1]', 'b', 'crosses_markup'],
  ['the words of a tag', '<u title="a">b</u>', 'a', 'a', 'text_not_found'],
  ['a quote that stands there twice', 'a b a', 'a', 'b', 'text_ambiguous'],
  ['words of a speaker', section('', turn(1, 'a b')), 'a', 'b', 'inside_speaker_turns'],
  ['one quote', 'a', 'a', '', 'no_selection'],
])('%s is refused', (_case, text, fromText, toText, code) => {
  expect(extractRange(text, { fromText, toText })).toMatchObject({ ok: false, code });
});

// The part holds a list and a footnote, so it needs lines of its own and brings a label that may
// clash with the target's.
test.each([
  ['a block in the middle of a line', 'one two', 'two', 'target_partial_lines'],
  ['a passage in a transcript', section('', turn(1, 'a')), 'a', 'target_inside_transcription'],
  ['the end of an open code block', '```\na', '', 'unsafe_content'],
  ['a note that has the same footnote', 'a[^1]\n\n[^1]: b', '', 'shared_label'],
])('nothing is placed into %s', (_case, target, quote, code) => {
  const part = '- b[^1]\n- c\n\n[^1]: d';
  expect(placeIntoTarget(target, part, quote, quote, { allowDuplicate: false })).toMatchObject({ ok: false, code });
});

test.each([
  ['half of an address', 'See https://a.example/beans.', 'https', 'a.example'],
  ['the end of an address', 'See https://a.example/?b=c', 'c', 'c'],
])('%s is neither taken nor replaced', (_case, text, from, to) => {
  expect(extractRange(text, { fromText: from, toText: to })).toMatchObject({ code: 'crosses_markup' });
  expect(placeIntoTarget(text, 'd', from, to, { allowDuplicate: false })).toMatchObject({ code: 'crosses_markup' });
});

// Putting d in the first target would lengthen the address before it, and the second part would
// swallow the d behind it. Whole addresses can be put in or replaced where spaces or a full stop
// bound them.
test.each([
  ['https://a.example/?b=<b>c</b>', '<b>c</b>', 'd', undefined],
  ['c:d', 'c:', 'https://a.example/?b=', undefined],
  ['See c.', 'c', 'https://a.example/b', 'See https://a.example/b.'],
  ['See https://a.example/b.', 'https://a.example/b', 'c', 'See c.'],
])('in “%s” a part in the place of “%s” becomes no piece of an address', (target, quote, part, content) => {
  const placed = placeIntoTarget(target, part, quote, quote, { allowDuplicate: false });
  expect(placed).toMatchObject(content === undefined ? { code: 'crosses_markup' } : { content });
});

// The second call gets the first one's result as its target. The blank line between a and the part
// is added by placing, as the target ends with just one line break.
test('a part that stands at the end already is not added again', () => {
  const part = 'b[^1]\n\n[^1]: c';
  const place = (target: string) => placeIntoTarget(target, part, undefined, undefined, { allowDuplicate: false });
  const placed = place('a\n');
  expect(placed).toMatchObject({ ok: true, content: `a\n\n${part}` });
  expect(placed.ok && place(placed.content)).toMatchObject({ alreadyPresent: true });
});
