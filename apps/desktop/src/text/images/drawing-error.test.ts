/*
 * Checks that a drawing's own error keeps its code, while other failures are sorted by words in
 * their text.
 */
import { expect, test } from 'vitest';
import { classifyDrawingError, drawingError } from './drawing-error';

test.each([
  [drawingError('tooLarge', 'too-large'), 'too-large'],
  [drawingError('readOnly'), 'other'],
  [new Error('QUOTA exceeded'), 'disk'],
  ['No queda espacio en el disco', 'disk'],
  [new Error('offline'), 'other'],
])('%s', (error, code) => {
  expect(classifyDrawingError(error)).toBe(code);
});
