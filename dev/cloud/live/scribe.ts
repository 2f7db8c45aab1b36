/** Writes down the number words of one channel while they are said: two words a text, and what is left when nobody goes on. */
import { speakerOf } from '../../sound/listen';
import { createEar, type HeardNumber } from '../../sound/numbers';

export interface HeardText {
  /** Counts the texts; the same while a text grows. */
  readonly number: number;
  readonly text: string;
  readonly isFinal: boolean;
  /** Nobody went on for a moment. */
  readonly endsUtterance: boolean;
  readonly startMs: number;
  readonly endMs: number;
  readonly speaker: 0 | 1;
}

export interface Scribe {
  readonly hear: (samples: Float32Array) => HeardText[];
  /** The text that isn't whole yet, if any. */
  readonly finish: () => HeardText[];
}

/** With more of them most texts would repeat what was said a moment ago, because there are only sixteen words. */
const WORDS_OF_A_TEXT = 2;
const PAUSE_SECONDS = 1.6;
const WORD_MS = 500;
/** The ear names the moment in which it began to listen; a word begins somewhere in the fifth of a second after it. */
const LISTENING_MS = 200;

export function createScribe(rate: number): Scribe {
  const ear = createEar(rate);
  let number = 0;
  let words: HeardNumber[] = [];
  let seconds = 0;

  const write = (isFinal: boolean, endsUtterance = false): HeardText[] => {
    const [first, last] = [words[0], words.at(-1)];
    if (!first || !last) return [];
    const text: HeardText = {
      number,
      text: words.map(({ word }) => word).join(' '),
      isFinal,
      endsUtterance,
      startMs: Math.round(first.start * 1000) + LISTENING_MS,
      endMs: Math.round(last.start * 1000) + LISTENING_MS + WORD_MS,
      speaker: speakerOf(first.word),
    };
    if (isFinal) {
      number += 1;
      words = [];
    }
    return [text];
  };
  const isPause = () => seconds - (words.at(-1)?.start ?? Infinity) > PAUSE_SECONDS;

  return {
    hear(samples) {
      seconds += samples.length / rate;
      const texts = ear(samples).flatMap((word) => {
        words.push(word);
        return write(words.length === WORDS_OF_A_TEXT);
      });
      return isPause() ? [...texts, ...write(true, true)] : texts;
    },
    finish: () => write(true, true),
  };
}
