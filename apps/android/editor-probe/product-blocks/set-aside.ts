/** Puts a marked region in the place of every desktop block that the editor is to show as a card or in another form. */
import { markerOf } from '@/domain/phone-markers';
import { type DesktopBlock, findDesktopBlocks } from './find-blocks';
import { lineBreakOf, replaceStretches, type Stretch } from './stretches';

export interface Region {
  readonly id: string;
  /** What stands between the region's markers. */
  readonly text: string;
}

/** `regionFor` answers nothing for a block that stays as it is. */
export function setBlocksAside(
  body: string,
  regionFor: (block: DesktopBlock, isFollowed: boolean) => Region | undefined,
): string {
  const blankLine = lineBreakOf(body).repeat(2);
  const stretches = findDesktopBlocks(body).flatMap((found): Stretch[] => {
    const block = withWholeLines(body, found);
    if (!block) return [];
    const region = regionFor(block, isFollowedAt(body, block.to));
    if (!region) return [];
    const parts = [markerOf('source-start', region.id), region.text, markerOf('source-end', region.id)];
    return [{ from: block.from, to: block.to, text: parts.join(blankLine) }];
  });
  return replaceStretches(body, stretches);
}

/** Whether there is text in the line right below. */
export function isFollowedAt(text: string, end: number): boolean {
  NEXT_LINE.lastIndex = end;
  return NEXT_LINE.test(text);
}

const NEXT_LINE = /[ \t]*\r?\n[ \t]*\S/y;

/** Widens a block to whole lines. Null for one in a list, which a region would end. */
function withWholeLines(body: string, block: DesktopBlock): DesktopBlock | null {
  const from = body.lastIndexOf('\n', block.from) + 1;
  if (isInListItem(body, from, block.from - from)) return null;
  REST_OF_LINE.lastIndex = block.to;
  const rest = REST_OF_LINE.exec(body)?.[0] ?? '';
  const to = rest.trim() === '' ? block.to : block.to + rest.length;
  return { ...block, from, to, raw: body.slice(from, to) };
}

const REST_OF_LINE = /[^\r\n]*/y;
const LIST_ITEM = /^ *(?:[-*+]|\d{1,9}[.)])(?: +|$)/;

/** Whether a line with this indent belongs to a list above it. */
export function isInListItem(text: string, lineStart: number, indent: number): boolean {
  let start = lineStart;
  let outermost = indent;
  let isTight = false;
  while (outermost > 0 && start > 0) {
    const end = start - 1;
    start = end > 0 ? text.lastIndexOf('\n', end - 1) + 1 : 0;
    const line = text.slice(start, end).trimEnd();
    // A line of text without an indent can still go on with the paragraph of an item, but not below an empty line.
    if (/^[<#>`~]/.test(line) || (line === '' && isTight)) return false;
    const marker = LIST_ITEM.exec(line)?.[0];
    if (marker && marker.length <= outermost) return true;
    const width = line.search(/\S/);
    isTight = width === 0;
    if (width > 0) outermost = Math.min(outermost, width);
  }
  return false;
}
