/** Failures of drawings: each message is already a text for the person, and the code says how the drawing screen helps. */
import { plainText } from '@/foundation/failures/technical-text';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';

type DrawingErrorCode = 'other' | 'too-large' | 'choose-anchor';

/** The last part of the key of the error's text. */
export type DrawingErrorKey = TextKey extends infer Key
  ? Key extends `editor.drawing.err.${infer Name}`
    ? Name
    : never
  : never;

export class DrawingError extends Error {
  override readonly name = 'DrawingError';

  constructor(
    message: string,
    readonly code: DrawingErrorCode,
  ) {
    super(message);
  }
}

export function drawingError(key: DrawingErrorKey, code: DrawingErrorCode = 'other'): DrawingError {
  return new DrawingError(translateNow(`editor.drawing.err.${key}`), code);
}

/** "disk" is a failure of anything else for which there was no space left. */
export function classifyDrawingError(error: unknown): DrawingErrorCode | 'disk' {
  if (error instanceof DrawingError) return error.code;
  return /ENOSPC|EDQUOT|quota|no space|espacio/i.test(plainText(error)) ? 'disk' : 'other';
}
