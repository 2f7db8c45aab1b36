/** How the reader shows a text that is read aloud. */
import { clamp } from '@/domain/numbers';
import { booleanOr, fieldsOf, oneOf } from '@/domain/unknown-value';

/** Field names as they are stored. */
export interface ReaderDisplaySettings {
  /**
   * Between 12 and 42, or 22 without a usable number.
   */
  readonly font_size: number;
  readonly line_height: number;
  /**
   * May be negative, down to -1, which draws letters closer together.
   */
  readonly letter_spacing: number;
  readonly theme: 'paper' | 'dark' | 'high_contrast';
  readonly highlight_mode: 'word' | 'sentence' | 'paragraph' | 'none';
  readonly captions_on: boolean;
}

/**
 * Each field is repaired on its own, so one bad value does not cost the person the others.
 */
export function normalizeReaderDisplay(value: unknown): ReaderDisplaySettings {
  const stored = fieldsOf(value);
  return {
    font_size: numberWithin(stored['font_size'], 12, 42, 22),
    line_height: numberWithin(stored['line_height'], 1.2, 2.6, 1.65),
    letter_spacing: numberWithin(stored['letter_spacing'], -1, 6, 0),
    theme: oneOf(['paper', 'dark', 'high_contrast'], stored['theme'], 'paper'),
    highlight_mode: oneOf(['word', 'sentence', 'paragraph', 'none'], stored['highlight_mode'], 'sentence'),
    captions_on: booleanOr(stored['captions_on'], true),
  };
}

/**
 * Text is not converted: a stored "30" gives the fallback, and so does NaN. A finite number out of
 * range moves to the nearest limit, so a line height of 9 becomes 2.6.
 */
function numberWithin(value: unknown, min: number, max: number, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? clamp(value, min, max) : fallback;
}
