/*
 * Checks that replacing a transcript section leaves the caret among the same letters. Random turns
 * of one or two speakers are built into a section, the speaker separation makes the next one from
 * the same words, and the replacement is tried with the caret at each place of the note.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, TextSelection } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { buildTranscriptBlockNode } from '@/text/transcript/section-nodes';
import { applySpeakerSeparation } from '@/text/transcript/voices/speaker-voices';
import { replaceSection } from './replace-section';

const { parse } = await noteMarkdown();
const { schema } = parse('').type;

/** What one speaker says, in words. */
const speech = fc.record({ speaker: fc.constantFrom('A', 'B'), count: fc.integer({ min: 2, max: 6 }) });
const speeches = fc.array(speech, { minLength: 1, maxLength: 4 });

test('wherever the caret stands, it stays with its words when turns are divided', () => {
  fc.assert(
    fc.property(fc.array(speeches, { minLength: 1, maxLength: 4 }), (turns) => {
      // Counts through all turns, so each word is unique and the letters around a caret tell
      // exactly where it stands.
      let second = 0;
      const say = (speaker: string) => {
        second += 1;
        return { speaker, text: `w${second}`, start: second, end: second + 0.9 };
      };
      const heard = turns.map((said) =>
        said.flatMap(({ speaker, count }) => Array.from({ length: count }, () => say(speaker))),
      );
      const texts = heard.map((words) => ({ text: words.map(({ text }) => text).join(' ') }));
      const section = buildTranscriptBlockNode(schema, { label: '', turns: texts });
      if (!section) throw new Error('There is no section.');
      const doc = schema.node('doc', null, [schema.node('paragraph'), section]);
      const next = applySpeakerSeparation(section, heard.flat(), 'Speaker');
      // The empty paragraph takes up two positions, so the section begins at 2, the position that
      // checkCaret passes on.
      for (let place = 0; place < doc.content.size; place += 1) checkCaret(doc, place, next);
    }),
    { numRuns: 20 },
  );
});

function checkCaret(doc: Node, place: number, next: Node): void {
  const before = EditorState.create({ doc, selection: TextSelection.near(doc.resolve(place)) });
  const after = replaceSection(before, 2, next);
  expect(after.doc.child(1).eq(next)).toBe(true);
  expect(lettersAround(after)).toBe(lettersAround(before));
  // What is typed next belongs to the same turn, and isn't glued to the word before.
  const [was, is] = [before.selection.$head, after.selection.$head];
  // Letters alone can't tell the end of one turn from the start of the next.
  expect(is.parentOffset === 0).toBe(was.parentOffset === 0);
  // Cutting "w1 w2 w3" after w2 drops the blank there: a caret at offset 6 lands at 5, the new
  // turn's end, so blanks aren't compared.
  const isAtCut = is.parentOffset === is.parent.content.size;
  if (!isAtCut) expect(is.nodeBefore?.text?.endsWith(' ')).toBe(was.nodeBefore?.text?.endsWith(' '));
}

/** All letters of the note, with a mark at the caret. */
function lettersAround({ doc, selection: { head } }: Pick<EditorState, 'doc' | 'selection'>): string {
  const letters = (from: number, to: number) => doc.textBetween(from, to, '', '').replace(/\s/g, '');
  return `${letters(0, head)}|${letters(head, doc.content.size)}`;
}
