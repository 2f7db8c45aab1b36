/*
 * Builds random notes with proposals made from them, then accepts or rejects the changes in a
 * random order until none is left to try. Each generated edit yields a block of the old text, of
 * the new one, or of both, so the two share some blocks and differ in others. Along the way a
 * rejection or a failed acceptance must leave the text as it was. At the end one undo for each
 * accepted change must lead back to the note as it was opened.
 */
import { openNote } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { acceptReviewHunk, rejectReviewHunk } from './landing/apply-review';
import { reviewStateOf } from './review-model';
import { sameNote } from './landing/same-content';

const word = fc.constantFrom(
  'one',
  'two',
  'so.',
  '*three*',
  '**four**',
  '`five`',
  '[seven](b)',
  'a_b',
  '$x$',
  '2 * 3',
  '[[Page]]',
  '![i](a.png)',
);
const line = fc.array(word, { minLength: 1, maxLength: 6 }).map((words) => words.join(' '));
const block = fc.oneof(
  { weight: 4, arbitrary: line },
  line.map((text) => `## ${text}`),
  line.map((text) => `* ${text}\n* two\n* ${text}`),
  line.map((text) => `1. ${text}\n2. two`),
  line.map((text) => `> [!NOTE]\n> ${text}`),
  line.map((text) => `\`\`\`js\n${text}\n\`\`\``),
  line.map((text) => `| a | b |\n| - | - |\n| ${text} | x |`),
  fc.constantFrom('***', '<!-- note -->'),
);
const edit = fc.record({ block, other: block, how: fc.constantFrom('keep', 'replace', 'word', 'drop', 'insert') });
/** A note and a proposal that keeps some of it. */
const texts = fc.array(edit, { minLength: 1, maxLength: 5 }).map((edits) => {
  const textOf = (blocks: readonly string[]) => `---\ntitle: Any\n---\n${blocks.map((text) => `\n${text}\n`).join('')}`;
  const old = edits.flatMap(({ block: text, how }) => (how === 'insert' ? [] : [text]));
  const next = edits.flatMap(({ block: text, other, how }) => {
    if (how === 'drop') return [];
    // `replace` with a string takes the first match only: "one two one" becomes "**eleven** a
    // second one". A block with neither word stays the same.
    if (how === 'word') return [text.replace('two', 'a second').replace('one', '**eleven**')];
    return [how === 'keep' ? text : other];
  });
  return { old: textOf(old), next: textOf(next) };
});
const decisions = fc.record({
  texts,
  rejected: fc.constantFrom('all', 'none', 'some'),
  order: fc.infiniteStream(fc.nat()),
});

test('any note, any proposal, any order of decisions: nothing is lost, and nothing comes that was not accepted', async () => {
  const property = fc.asyncProperty(decisions, async ({ texts: { old, next }, rejected, order }) => {
    const note = await openNote(old);
    const opened = note.view.state.doc;
    const refused = new Set<string>();
    let accepted = 0;
    propose(note.view, old, next);
    for (;;) {
      // A change that couldn't be applied may still be in the review, so it is left out here, or
      // the loop might never end.
      const left = reviewStateOf(note.view.state)?.hunks.filter(({ id }) => !refused.has(id)) ?? [];
      const [at = 0, coin = 0] = order.take(2);
      const hunk = left[at % left.length];
      // With nothing left the index is `at % 0`, which is NaN, so `hunk` is undefined and the loop
      // ends.
      if (!hunk) break;
      const before = note.text();
      if (rejected === 'all' || (rejected === 'some' && coin % 2 === 0)) {
        rejectReviewHunk(note.view, hunk.id);
        expect(note.text()).toBe(before);
        continue;
      }
      const { applied, code } = acceptReviewHunk(note.view, hunk.id);
      if (applied) {
        accepted += 1;
        continue;
      }
      expect(code).toBeDefined();
      expect(note.text()).toBe(before);
      refused.add(hunk.id);
    }

    // The result can equal the proposal only if every change landed. Both sides are normalized, as
    // the same content can be written in more than one way.
    if (rejected === 'none' && refused.size === 0) {
      const { normalizeBodyMarkdown } = note.handle;
      expect(normalizeBodyMarkdown(note.text())).toBe(normalizeBodyMarkdown(next));
    }
    if (rejected === 'all') expect(note.text()).toBe(old);
    for (; accepted > 0; accepted -= 1) note.handle.undo();
    expect(sameNote(note.view.state.doc, opened)).toBe(true);
    note.close();
  });
  // The fixed seed gives the same 60 cases on each run, so a failure can be repeated.
  await fc.assert(property, { numRuns: 60, seed: 1 });
}, 60_000);
