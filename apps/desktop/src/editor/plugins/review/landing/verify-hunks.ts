/** Proves that a changed note holds what was proposed, and that nothing else was lost, before anybody relies on it. */
import type { Fragment, Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { diffWords } from '@/domain/text-compare/text-diff';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import {
  collectTextSegments,
  docPosAtSegmentOffset,
  segmentOffsetAtDocPos,
  type SegmentedText,
} from '@/text/note-text/text-segments';
import { clampRange } from '../../../document/changed-ranges';
import { editedBlocks } from '../passage';
import { sameSlice, visibleMarks } from './same-content';
import { textOfContent, withoutBlanks, type WrittenHunk } from './write-hunks';

export function readsTheSame(one: string, other: string): boolean {
  return singleBlanks(one) === singleBlanks(other);
}

function singleBlanks(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

// Pictures

interface ImageCounts {
  readonly total: number;
  readonly bySource: ReadonlyMap<string, number>;
}

function countImages(content: Fragment | Node): ImageCounts {
  const bySource = new Map<string, number>();
  let total = 0;
  content.descendants((node) => {
    if (!isNode(node, 'image')) return;
    const source = String(node.attrs.src);
    bySource.set(source, (bySource.get(source) ?? 0) + 1);
    total += 1;
  });
  return { total, bySource };
}

/** Answers what is wrong, or null: a picture that both the note and the proposal hold must stay. */
export function lostImages(before: Node, result: Node, proposed: Node | null, isWhole: boolean): string | null {
  const [old, now, wanted] = [countImages(before), countImages(result), proposed && countImages(proposed)];
  const isKept = ([source, count]: readonly [string, number]) =>
    (now.bySource.get(source) ?? 0) >= Math.min(count, wanted?.bySource.get(source) ?? 0);
  const isRight = [...old.bySource].every(isKept) && (!isWhole || !wanted || now.total === wanted.total);
  if (isRight) return null;
  return `images ${old.total} -> ${now.total}${isWhole && wanted ? `, expected ${wanted.total}` : ''}`;
}

// Formats

/** The texts under each format, by what the format is. */
type MarkRuns = ReadonlyMap<string, readonly string[]>;

function markRuns(content: Fragment | Node): MarkRuns {
  const runs = new Map<string, string[]>();
  content.descendants((node) => {
    if (!node.isText || node.marks.length === 0) return;
    for (const mark of visibleMarks(node)) {
      const name = JSON.stringify(mark);
      const texts = runs.get(name);
      if (texts) texts.push(singleBlanks(node.text ?? ''));
      else runs.set(name, [singleBlanks(node.text ?? '')]);
    }
  });
  return runs;
}

/** Whether each format of the proposal was in the note before, or is there now. */
export function holdsProposedFormats(original: Node, result: Node, proposed: Node): boolean {
  const [before, now] = [markRuns(original), markRuns(result)];
  return [...markRuns(proposed)].every(([mark, texts]) => {
    const unmatched = [...(before.get(mark) ?? [])];
    return texts.every((text) => {
      const known = unmatched.indexOf(text);
      if (known >= 0) unmatched.splice(known, 1);
      return known >= 0 || (now.get(mark) ?? []).some((run) => run.includes(text));
    });
  });
}

/** A note beside its proposal: which text of the one stands for which text of the other. */
export interface ComparedTexts {
  readonly document: Node;
  readonly proposed: Node;
  readonly text: SegmentedText;
  readonly proposedText: SegmentedText;
  readonly changes: ReturnType<typeof diffWords>;
}

export function compareTexts(document: Node, proposed: Node): ComparedTexts {
  const [text, proposedText] = [collectTextSegments(document), collectTextSegments(proposed)];
  return { document, proposed, text, proposedText, changes: diffWords(text.text, proposedText.text) };
}

/** Whether a passage looks in the note as in the proposal; null where it can't be told which text there it is. */
export function looksAsProposed(texts: ComparedTexts, { from, to }: TextRange): boolean | null {
  const { document, proposed, text, proposedText, changes } = texts;
  const [start, end] = [segmentOffsetAtDocPos(text, from), segmentOffsetAtDocPos(text, to)];
  if (start === null || end === null) return null;
  let shift = 0;
  for (const change of changes) {
    const isInsertion = change.start === change.end;
    const isBefore = change.end < start || (change.end === start && (!isInsertion || start < end));
    if (!isBefore && change.start >= end) break;
    if (!isBefore) return null;
    shift += change.replace.length - (change.end - change.start);
  }
  const proposedFrom = docPosAtSegmentOffset(proposedText, start + shift);
  const proposedTo = docPosAtSegmentOffset(proposedText, end + shift);
  if (proposedFrom === null || proposedTo === null || proposedFrom > proposedTo) return null;
  return sameSlice(document.slice(from, to), proposed.slice(proposedFrom, proposedTo));
}

// What was written

/** Where a change stands now, with all that its steps touched. */
export function writtenRange({ doc, mapping }: Transaction, { hunk, firstStep, endStep }: WrittenHunk): TextRange {
  const whole = mapping.slice(firstStep);
  let [from, to] = [whole.map(hunk.from, -1), whole.map(hunk.to, 1)];
  mapping.maps.slice(firstStep, endStep).forEach((map, index) => {
    const rest = mapping.slice(firstStep + index + 1);
    map.forEach((_oldFrom, _oldTo, newFrom, newTo) => {
      from = Math.min(from, rest.map(newFrom, -1));
      to = Math.max(to, rest.map(newTo, 1));
    });
  });
  return clampRange(doc, from, to);
}

/** Whether the note reads as before but for what was written, letter by letter, and holds its pictures and formats. */
export function readsAsWritten({ before, after, passage, text, content }: WrittenHunk): boolean {
  const { from, to } = editedBlocks(before, after);
  const [start, end] = [Math.min(from, passage.from), Math.max(to, passage.to)];
  const expected = before.textBetween(start, passage.from, '\n') + text + before.textBetween(passage.to, end, '\n');
  const found = after.slice(start, end + after.content.size - before.content.size).content;
  return withoutBlanks(textOfContent(found)) === withoutBlanks(expected) && (!content || holdsContent(found, content));
}

function holdsContent(found: Fragment, content: Fragment): boolean {
  const [images, formats] = [countImages(found).bySource, markRuns(found)];
  return (
    [...countImages(content).bySource].every(([source, count]) => (images.get(source) ?? 0) >= count) &&
    [...markRuns(content)].every(([mark, runs]) => (formats.get(mark) ?? []).join('').includes(runs.join('')))
  );
}
