/** Where a text in Markdown shows code or quotes somebody: what stands there is said, not meant. */
import { linesOf } from '@quenvarlis/connector-core/notes/text-lines';
import type { TextRange } from '@/domain/text-ranges';

// Both also stand in lists.
const IN_LIST = /^[ \t]*(?:(?:[-*+]|\d+[.)])[ \t]+)*/.source;
const FENCE = new RegExp(`${IN_LIST}(\`{3,}(?=[^\`]*$)|~{3,})`);
const QUOTE = new RegExp(`${IN_LIST}>`);

/**
 * The places of code, in order. With `isUnfinished` a code span that isn't closed yet reaches to the end of its
 * paragraph.
 */
export function findMarkdownCodeRanges(text: string, isUnfinished: boolean): TextRange[] {
  const ranges: TextRange[] = [];
  let fence: { readonly from: number; readonly closing: RegExp } | null = null;
  let paragraph = 0;

  for (const { line, start, end } of linesOf(text)) {
    const opening = FENCE.exec(line)?.[1];
    if (fence) {
      if (!fence.closing.test(line)) continue;
      ranges.push({ from: fence.from, to: end });
      fence = null;
    } else if (opening !== undefined || QUOTE.test(line) || line.trim() === '') {
      ranges.push(...codeSpans(text, paragraph, start, isUnfinished));
      if (opening !== undefined) fence = { from: start, closing: closingOf(opening) };
      else if (line.trim() !== '') ranges.push({ from: start, to: end });
    } else continue;
    paragraph = end;
  }
  return [
    ...ranges,
    ...(fence ? [{ from: fence.from, to: text.length }] : codeSpans(text, paragraph, text.length, isUnfinished)),
  ];
}

function closingOf(fence: string): RegExp {
  return new RegExp(`^[ \\t]*${fence.charAt(0)}{${fence.length},}\\s*$`);
}

/** A run of back-ticks is closed by the next one of its length. */
function codeSpans(text: string, from: number, to: number, isUnfinished: boolean): TextRange[] {
  const runs = [...text.slice(from, to).matchAll(/`+/g)].map(({ 0: ticks, index }) => ({
    from: from + index,
    to: from + index + ticks.length,
  }));
  // From behind, so that thousands that are never closed cost no more.
  const nextOfLength = new Map<number, number>();
  const ends = runs.toReversed().map((run) => {
    const end = nextOfLength.get(run.to - run.from);
    nextOfLength.set(run.to - run.from, run.to);
    return end;
  });
  const spans: TextRange[] = [];
  for (const [index, run] of runs.entries()) {
    const end = ends.at(-1 - index) ?? (isUnfinished ? to : undefined);
    if (end !== undefined && run.from >= (spans.at(-1)?.to ?? 0)) spans.push({ from: run.from, to: end });
  }
  return spans;
}
