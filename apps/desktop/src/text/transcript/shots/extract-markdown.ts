/** Takes the screenshots of a recording out of a note's text, for a note that isn't open. */
import { parseMeetingShotMarker } from './marker';

/** The image as it is written, with its caption below it if it has one. */
export interface MeetingShotText {
  readonly atMs: number;
  readonly markdown: string;
}

interface FoundShot extends MeetingShotText {
  readonly first: number;
  /** Behind its last line. */
  readonly end: number;
}

export function extractMeetingShotsFromMarkdown(
  markdown: string,
  recordingId: string,
): { readonly body: string; readonly shots: readonly MeetingShotText[] } {
  const lines = markdown.split('\n');
  const code = linesOfCode(lines);
  const shots = new Map<string, FoundShot>();
  for (let index = 0; index < lines.length; index += 1) {
    const shot = code.has(index) ? null : shotAt(lines, index, recordingId);
    if (!shot) continue;
    // The last of several copies counts, at its own place in the order.
    const image = lines[index]?.trim() ?? '';
    shots.delete(image);
    shots.set(image, shot);
    index = shot.end - 1;
  }

  const removed = new Set([...shots.values()].flatMap((shot) => linesToRemove(lines, shot)));
  return {
    body: lines.filter((_line, index) => !removed.has(index)).join('\n'),
    shots: Array.from(shots.values(), ({ atMs, markdown: written }) => ({ atMs, markdown: written })),
  };
}

const IMAGE_LINE = /^ {0,3}!\[(?:\\.|[^\\\]])*\]\((?:<[^<>]*>|[^\s<>]+)[ \t]+"((?:\\.|[^\\"])*)"\)\s*$/;
const ITALIC_LINE =
  /^ {0,3}(?:\*(?!\s)(?:\\.|\*\*|[^\\*])+(?<!\s)\*|_(?!\s)(?:\\.|__|_(?=[^\W_])|[^\\_])+(?<!\s)_)\s*$/;

/** A shot stands alone between empty lines, and so does its caption. */
function shotAt(lines: readonly string[], index: number, recordingId: string): FoundShot | null {
  const marker = parseMeetingShotMarker(IMAGE_LINE.exec(lines[index] ?? '')?.[1]);
  if (marker?.recordingId !== recordingId || !isBlank(lines[index - 1]) || !isBlank(lines[index + 1])) return null;
  const hasCaption = ITALIC_LINE.test(lines[index + 2] ?? '') && isBlank(lines[index + 3]);
  const written = [lines[index], ...(hasCaption ? [lines[index + 2]] : [])].map((line) => line?.trim());
  return { atMs: marker.atMs, markdown: written.join('\n\n'), first: index, end: index + (hasCaption ? 3 : 1) };
}

function isBlank(line: string | undefined): boolean {
  return line === undefined || line.trim() === '';
}

/** The lines of a screenshot, with one of the empty lines around it. */
function linesToRemove(lines: readonly string[], { first, end }: FoundShot): number[] {
  const own = Array.from({ length: end - first }, (_, offset) => first + offset);
  return [...own, end < lines.length ? end : first - 1];
}

function linesOfCode(lines: readonly string[]): ReadonlySet<number> {
  const code = new Set<number>();
  let open = '';
  lines.forEach((line, index) => {
    const [, fence = '', behind = ''] = /^\s*(`{3,}(?=[^`]*$)|~{3,})(.*)$/.exec(line.trimEnd()) ?? [];
    if (open !== '' || fence !== '') code.add(index);
    if (open === '') open = fence;
    else if (fence.startsWith(open) && behind === '') open = '';
  });
  return code;
}
