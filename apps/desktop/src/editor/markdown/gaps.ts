/**
 * What stands between the parts of a changed note: the gaps that it had, and all text that shows nowhere, such as link
 * definitions. That text is written once, where it stood or as near as possible.
 */
import type { Part } from './pieces';
import { stretchOf } from './pieces';
import { gapBefore, type SourceRecord } from './source-record';

export interface Gap {
  /** Texts that may stand there, the best one first. */
  readonly candidates: readonly string[];
  /** Whether the first one stood there before, between the very same blocks. */
  readonly isAsBefore: boolean;
}

interface HiddenText {
  readonly text: string;
  /** Whether it is a whole gap of the note, with its line breaks. */
  readonly isGap: boolean;
}

/** The gap above each part and the one below the last; `ownEnding` ends a note in which the person left an empty line. */
export function gapsAround(parts: readonly Part[], reference: SourceRecord, ownEnding: string | null): Gap[] {
  const hidden = placeHiddenText(parts, reference, ownEnding !== null);
  return [...parts, undefined].map((after, index) => {
    const before = parts[index - 1];
    const texts = hidden[index] ?? [];
    if (!after) return gapAtEnd(before, texts, reference, ownEnding);
    return before ? gapBetween(before, after, texts, reference) : gapAtStart(after, texts, reference);
  });
}

/** Empty lines above the first block stay, also when that block is a new one. */
function gapAtStart(first: Part, hidden: readonly HiddenText[], reference: SourceRecord): Gap {
  const stretch = stretchOf(first);
  const recorded = stretch?.first === 0 ? gapBefore(stretch.record, 0) : null;
  if (recorded !== null && first.kind === 'kept') return { candidates: [recorded], isAsBefore: true };
  const above = first.kind === 'kept' || reference.blocks.length === 0 ? '' : gapBefore(reference, 0);
  if (hidden.length === 0) return { candidates: [above], isAsBefore: first.kind === 'new' };
  const [text, ...others] = hidden.map((hiddenText) => hiddenText.text);
  const asBefore = others.length === 0 && text === gapBefore(reference, 0) ? [text] : [];
  return { candidates: [...asBefore, joined(hidden, reference) + blankLine(reference)], isAsBefore: false };
}

/** A changed note ends as it did; a note that held no text yet gets a last line break. */
function gapAtEnd(
  last: Part | undefined,
  hidden: readonly HiddenText[],
  reference: SourceRecord,
  ownEnding: string | null,
): Gap {
  const stretch = stretchOf(last);
  const isLastBlock = stretch?.last === (stretch?.record.blocks.length ?? 0) - 1;
  const recorded = stretch && isLastBlock && ownEnding === null ? gapBefore(stretch.record, stretch.last + 1) : null;
  if (recorded !== null && last?.kind === 'kept') return { candidates: [recorded], isAsBefore: true };

  const lastBlock = reference.blocks.at(-1);
  const trailing = gapBefore(reference, reference.blocks.length);
  const isUsual = lastBlock && lastBlock.end > lastBlock.start && trailing.trim() === '';
  const ending = ownEnding ?? (isUsual ? trailing : reference.eol);
  if (hidden.length === 0) return { candidates: [ending], isAsBefore: last?.kind !== 'kept' };
  const [text, ...others] = hidden.map((hiddenText) => hiddenText.text);
  const asBefore = others.length === 0 && text === trailing && ownEnding === null ? [text] : [];
  return { candidates: [...asBefore, blankLine(reference) + joined(hidden, reference) + ending], isAsBefore: false };
}

/** The texts to try between two blocks: first what stood there in the note, at last a blank line. */
function gapBetween(before: Part, after: Part, hidden: readonly HiddenText[], reference: SourceRecord): Gap {
  const blank = blankLine(reference);
  if (hidden.length > 0) {
    const raw = hidden.length === 1 ? hidden.filter(({ isGap }) => isGap).map(({ text }) => text) : [];
    return { candidates: [...raw, blank + joined(hidden, reference) + blank], isAsBefore: false };
  }
  const [above, below] = [stretchOf(before), stretchOf(after)];
  const stoodSo = above && below && above.record === below.record && above.last + 1 === below.first;
  const isAtEnd = above && above.last === above.record.blocks.length - 1;
  const found: string[] = [];
  if (above && !isAtEnd && (stoodSo || before.kind === 'kept')) found.push(gapBefore(above.record, above.last + 1));
  if (below && below.first > 0 && after.kind === 'kept') found.push(gapBefore(below.record, below.first));
  if (isAtEnd && below?.first === 0) {
    // A long note is read in pieces, and here two of them meet.
    found.push(gapBefore(above.record, above.last + 1) + gapBefore(below.record, below.first));
  }
  const gaps = found.filter((gap) => gap.includes('\n') && gap.trim() === '');
  return { candidates: [...new Set([...gaps, blank])], isAsBefore: false };
}

function blankLine({ eol }: SourceRecord): string {
  return eol + eol;
}

function joined(hidden: readonly HiddenText[], reference: SourceRecord): string {
  return hidden.map(({ text }) => text.trim()).join(blankLine(reference));
}

/** The hidden texts of each gap that aren't written with a part. */
function placeHiddenText(parts: readonly Part[], reference: SourceRecord, hasOwnEnding: boolean): HiddenText[][] {
  const gaps: HiddenText[][] = [...parts, null].map(() => []);
  const records = new Set([reference, ...parts.flatMap((part) => stretchOf(part)?.record ?? [])]);
  for (const record of records) {
    const own = parts.map((part) => {
      const stretch = stretchOf(part);
      return stretch?.record === record ? { ...stretch, isOldText: part.kind === 'kept' || part.isInPlace } : null;
    });
    for (const gap of gapsWithHiddenText(record)) {
      const isInside = own.some((part) => part && part.first < gap && gap <= part.last);
      if (isInside) continue;
      const above = own.findIndex((part) => part?.last === gap - 1);
      const below = own.findIndex((part) => part && part.first >= gap);
      // What ends a note stays its end.
      const isEnd = record === reference && gap === record.blocks.length;
      const place = gap === 0 ? 0 : above >= 0 && !isEnd ? above + 1 : below >= 0 ? below : parts.length;

      const lost = own[above]?.isOldText ? [] : (record.blocks[gap - 1]?.definitions ?? []);
      if (lost.length > 0) gaps[place]?.push({ text: lost.join(record.eol), isGap: false });
      const text = gapBefore(record, gap);
      const [first, last] = [parts[0], parts.at(-1)];
      const isAtEdge =
        (gap === 0 && first?.kind === 'kept' && own[0]?.first === 0) ||
        (gap === record.blocks.length && last?.kind === 'kept' && own.at(-1)?.last === gap - 1 && !hasOwnEnding);
      if (text.trim() !== '' && !isAtEdge) gaps[place]?.push({ text, isGap: true });
    }
  }
  return gaps;
}

const knownGaps = new WeakMap<SourceRecord, readonly number[]>();

function gapsWithHiddenText(record: SourceRecord): readonly number[] {
  const known = knownGaps.get(record);
  if (known) return known;
  const gaps = [...record.blocks.keys(), record.blocks.length].filter(
    (gap) => gapBefore(record, gap).trim() !== '' || (record.blocks[gap - 1]?.definitions.length ?? 0) > 0,
  );
  knownGaps.set(record, gaps);
  return gaps;
}
