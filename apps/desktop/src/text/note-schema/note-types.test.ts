/*
 * Runs checkNoteTypes on a small schema: a missing type is reported by its bare name, a present
 * one by each attribute it lacks.
 */
import { Schema } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { checkNoteTypes } from './note-types';

test('a schema fails with the names that it lacks, and with no others', () => {
  const nodes = { doc: { content: 'text*' }, text: {}, hr: {}, html_comment: { attrs: { value: {} } }, code_block: {} };
  const marks = { underline: {}, link: { attrs: { href: {} } } };
  const check = () => checkNoteTypes(new Schema({ nodes, marks }));
  expect(check).toThrow(/\bcallout_block,.* strong,/);
  expect(check).toThrow(/ code_block\.language,.* link\.title,/);
  // The comma tells a type listed as missing from one that only begins "code_block.language".
  expect(check).not.toThrow(/\b(hr|html_comment|underline|href|code_block,|link,)/);
});
