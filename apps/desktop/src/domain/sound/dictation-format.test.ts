/*
 * Checks how pieces of dictation are joined: blanks, small letters and cut marks first, then
 * paragraph breaks, then lines in two languages.
 */
import { expect, test } from 'vitest';
import { joinDictationChunk, joinDictationLines } from './dictation-format';

test.each([
  ['Estamos en casa', 'hola', 'Estamos en casa hola'],
  ['Estamos en casa.', 'Bien.', 'Estamos en casa. Bien.'],
  ['y entonces', 'Google dice', 'y entonces Google dice'],
  ['y entonces', 'Luego vamos', 'y entonces luego vamos'],
  ['Sí', ', pero', 'Sí, pero'],
  ['He said “no.”', 'Then he left', 'He said “no.” Then he left'],
  ['¿', 'Vienes?', '¿vienes?'],
  ['We go', '... on …', 'We go on'],
  ['We go', '…', 'We go'],
  ['', ' We\ngo ', 'We go'],
])('“%s” and “%s” become “%s”', (committed, chunk, text) => {
  // One earlier piece is far from the six that a new paragraph needs, so no row can get an empty
  // line.
  expect(joinDictationChunk(committed, chunk, 1).text).toBe(text);
});

test('a long text gets paragraphs', () => {
  const sentence = (length: number) => `${'a'.repeat(length - 1)}.`;
  // A paragraph ends only when both limits are reached: 449 characters with 6 pieces, or 450 with
  // 5, still get a blank.
  expect(joinDictationChunk(sentence(449), 'Next', 6).text).toBe(`${sentence(449)} Next`);
  expect(joinDictationChunk(sentence(450), 'Next', 5).text).toBe(`${sentence(450)} Next`);
  expect(joinDictationChunk(sentence(450), 'Next', 6)).toEqual({
    text: `${sentence(450)}\n\nNext`,
    chunksSinceParagraph: 1,
  });
});

test('what was said in two languages has a line for each', () => {
  const first = joinDictationLines('', ['Hola', 'Hello']);
  // The line that is empty drops out, so no gap is left at the end.
  expect(joinDictationLines(first, ['… adiós', ''])).toBe('Hola\n\nHello\n\nadiós');
});
