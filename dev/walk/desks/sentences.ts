/**
 * The sentences of a walk, each with a mark that no other has, and what became of them. Whoever deletes a sentence, be it a
 * person or another program, allows that it is gone; all others must be found in the end.
 */

/** Texts by the names of their places. */
export type Places = ReadonlyMap<string, string>;

export interface Sentences {
  /** The next one. It counts from the moment at which `wrote` is told of it. */
  next(): string;
  /** `by` which window or program, and who was signed in there. */
  wrote(text: string, by: string, person?: string): void;
  /** Allows that all that stands in this text is gone, except what stands in the text after it. */
  deleted(text: string, after?: string): void;
  /** The marks of what was written there and that nobody deleted. */
  writtenAt(by: string): readonly string[];
  /** Allows that these are gone. */
  broke(marks: readonly string[]): void;

  /** The marks that stand nowhere. */
  lost(places: Places): readonly string[];
  /** Those of sentences that stand there, but nowhere in one piece. */
  cut(places: Places): readonly string[];
  /** Those that stand more than once in a text, with its place. */
  doubled(places: Places): readonly string[];
  /** Those that others wrote than this person. */
  notBy(person: string, places: Places): readonly string[];
}

interface Written {
  readonly sentence: string;
  readonly by: string;
  readonly person: string | undefined;
}

export function marksIn(text: string): readonly string[] {
  return text.match(/q\d+q/g) ?? [];
}

/** Whoever writes the same words at the same place as somebody else may have sent them twice, so those of a walk have few in common. */
const WHO = 'Adam Bella Carl Dora Emil Flora Gus Hanna Igor Julia Karl Lena Max Nora Otto Paula Rolf'.split(' ');
const DOES = 'digs brings waters mends plants finds sells paints lifts moves cleans cuts carries'.split(' ');
const WHAT = 'beds soil beans fences trees seeds apples doors stones chairs tools'.split(' ');
const sentenceOf = (count: number) =>
  `q${count}q ${[WHO, DOES, WHAT].map((words) => words[count % words.length]).join(' ')}.`;

export function createSentences(): Sentences {
  let count = 0;
  const written = new Map<string, Written>();
  return {
    next: () => sentenceOf(++count),
    wrote(text, by, person) {
      for (const mark of marksIn(text)) {
        written.set(mark, { sentence: sentenceOf(Number(mark.slice(1, -1))), by, person });
      }
    },
    deleted(text, after = '') {
      for (const mark of marksIn(text)) if (!after.includes(mark)) written.delete(mark);
    },
    writtenAt: (by) => [...written].filter(([, sentence]) => sentence.by === by).map(([mark]) => mark),
    broke(marks) {
      for (const mark of marks) written.delete(mark);
    },

    lost(places) {
      const found = new Set([...places.values()].flatMap(marksIn));
      return [...written.keys()].filter((mark) => !found.has(mark));
    },
    cut(places) {
      const texts = [...places.values()].map((text) => text.replaceAll(/\s+/g, ' '));
      const isWhole = (sentence: string) => texts.some((text) => text.includes(sentence));
      return [...written].filter(([, { sentence }]) => !isWhole(sentence)).map(([mark]) => mark);
    },
    doubled: (places) =>
      [...places].flatMap(([place, text]) => {
        const marks = marksIn(text);
        const twice = marks.filter((mark, index) => marks.indexOf(mark) !== index);
        return twice.length > 0 ? [`${twice.join(' ')} in ${place}`] : [];
      }),
    notBy: (person, places) =>
      [...places].flatMap(([place, text]) => {
        const others = marksIn(text).filter((mark) => (written.get(mark)?.person ?? person) !== person);
        return others.length > 0 ? [`${others.join(' ')} in ${place}`] : [];
      }),
  };
}
