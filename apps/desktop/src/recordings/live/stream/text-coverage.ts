/**
 * How far the text of a stream reaches. Both sides of a call are written down each by itself, so one may lag behind the other; what is
 * heard again for it takes the place of whole texts. Times are in milliseconds since the run began.
 */

interface Span {
  readonly start: number;
  readonly end: number;
}

export interface TextCoverage {
  /** `channel` is undefined where only one is sent. */
  readonly note: (text: Span, channel: number | undefined, isFinal: boolean) => void;
  /** After that text may be missing, when the line broke at `brokenAt`; negative before the first text. */
  readonly missingFrom: (brokenAt: number) => number;
  /** For a stream that begins anew. */
  readonly forgetUnfinished: () => void;
}

/** A word is said for so long before any text tells of it. */
const UNHEARD_MS = 1000;
const MOST_KEPT = 50;

export function createTextCoverage(): TextCoverage {
  const finals: Span[] = [];
  /** Where the texts begin that aren't final yet, by their channel. */
  const unfinished = new Map<number, number>();
  let latestEnd = -1;
  let isTwoSided = false;
  return {
    note(text, channel, isFinal) {
      if (isFinal) latestEnd = Math.max(latestEnd, text.end);
      if (channel === undefined) return;
      isTwoSided = true;
      if (!isFinal) return void unfinished.set(channel, text.start);
      unfinished.delete(channel);
      finals.push(text);
      if (finals.length > MOST_KEPT) finals.shift();
    },
    missingFrom(brokenAt) {
      if (!isTwoSided) return latestEnd;
      let from = Math.min(latestEnd, brokenAt - UNHEARD_MS, ...unfinished.values());
      for (const { start, end } of finals.toSorted((one, other) => other.start - one.start)) {
        if (start < from && end > from) from = start;
      }
      return from;
    },
    forgetUnfinished: () => unfinished.clear(),
  };
}
