/**
 * The words of a recording as the server heard them, each with its speaker. Voices are given to a transcript by these
 * alone, so a result with any odd time or speaker is refused as a whole.
 */
import { wordTokens } from '@/domain/sound/speaker-alignment';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/foundation/i18n/translate';

/** Times are seconds from the start of the recording. */
export interface SpeakerSegment extends TimedText {
  readonly speaker: string;
  readonly words?: readonly TimedText[] | null;
}

interface TimedText {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

export interface SpeakerWord {
  readonly word: string;
  readonly speaker: string;
  readonly start: number;
  readonly end: number;
}

/** The speakers of a transcript can't be told apart; it is left as it was. */
export class SpeakersUncertainError extends PersonFacingError {
  override readonly name = 'SpeakersUncertainError';

  constructor() {
    super(translateNow('liveNotice.speakersUncertain'));
  }
}

/** The words in the order in which they were said. Throws `SpeakersUncertainError`. */
export function speakerWordsFromSegments(segments: readonly SpeakerSegment[]): SpeakerWord[] {
  const words = segments.flatMap(wordsOfSegment).sort((a, b) => a.start - b.start || a.end - b.end);
  const hasOverlap = words.some(({ start }, index) => start < (words[index - 1]?.end ?? 0));
  if (words.length === 0 || hasOverlap) throw new SpeakersUncertainError();
  return words;
}

function wordsOfSegment(segment: SpeakerSegment): SpeakerWord[] {
  const parts = segment.words?.length ? segment.words : [segment];
  const isInside = (part: TimedText) => part.start >= segment.start && part.end <= segment.end;
  const isSound =
    segment.speaker.trim() !== '' && isTimed(segment) && parts.every((part) => isTimed(part) && isInside(part));
  if (!isSound) throw new SpeakersUncertainError();
  return parts.flatMap((part) => wordsOfPart(part, segment.speaker));
}

function isTimed({ start, end }: TimedText): boolean {
  return Number.isFinite(start) && Number.isFinite(end) && start >= 0 && end > start;
}

/** Such as "(1:05)", which the server may write into the text. */
const TIME_STAMP = /\(\d+:\d{2}(?::\d{2})?\)/g;

/** Several words that came as one share its time evenly. */
function wordsOfPart({ text, start, end }: TimedText, speaker: string): SpeakerWord[] {
  const tokens = wordTokens(text.replace(TIME_STAMP, ''));
  if (tokens.length === 0) throw new SpeakersUncertainError();
  const timeOf = (index: number) => start + ((end - start) * index) / tokens.length;
  return tokens.map(({ word }, index) => ({ word, speaker, start: timeOf(index), end: timeOf(index + 1) }));
}
