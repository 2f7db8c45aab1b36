/** Reading a note aloud: where its controls stand, what is marked while it speaks, and how fast it goes. */
import { fieldsOf, numberFrom, oneOf } from '@/domain/unknown-value';

export const NOTE_READING_RATES = [0.75, 1, 1.25, 1.5, 2] as const;

export interface NoteReadingSettings {
  readonly where: 'note' | 'widget';
  readonly signal: 'both' | 'word' | 'sentence' | 'none';
  readonly color: '1' | '2' | '3';
  /** The page scrolls along with the voice. */
  readonly follow: boolean;
  readonly rate: (typeof NOTE_READING_RATES)[number];
}

export const DEFAULT_NOTE_READING: NoteReadingSettings = {
  where: 'note',
  signal: 'both',
  color: '1',
  follow: true,
  rate: 1,
};

export function normalizeNoteReading(value: unknown): NoteReadingSettings {
  const stored = fieldsOf(value);
  const defaults = DEFAULT_NOTE_READING;
  return {
    where: oneOf(['note', 'widget'], stored['where'], defaults.where),
    signal: oneOf(['both', 'word', 'sentence', 'none'], stored['signal'], defaults.signal),
    color: oneOf(['1', '2', '3'], stored['color'], defaults.color),
    follow: stored['follow'] !== false,
    rate: oneOf(NOTE_READING_RATES, numberFrom(stored['rate']), defaults.rate),
  };
}
