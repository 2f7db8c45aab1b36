/** Screenshots and speaker turns in the order of the meeting. */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { parseMeetingShotMarker, wholeMs } from './marker';

interface Timed {
  readonly atMs: number;
}

/** A shot as blocks of a document: its image, and its caption if it has one. */
export interface MeetingShotNodes extends Timed {
  readonly nodes: readonly Node[];
}

/** Puts each shot before the first item that begins at its moment or later. `timeOf` gives null for what has no time. */
export function interleaveShotsByTime<Item, Shot extends Timed>(
  items: readonly Item[],
  timeOf: (item: Item) => number | null,
  shots: readonly Shot[],
  render: (shot: Shot) => readonly Item[],
): Item[] {
  const waiting = shots.toSorted((a, b) => a.atMs - b.atMs);
  const placed = items.flatMap((item) => {
    const time = timeOf(item);
    const due = time === null ? 0 : waiting.findIndex(({ atMs }) => atMs > time);
    return [...waiting.splice(0, due < 0 ? waiting.length : due).flatMap(render), item];
  });
  return [...placed, ...waiting.flatMap(render)];
}

export function withShotsInterleaved(section: Node, shots: readonly MeetingShotNodes[]): Node {
  if (shots.length === 0) return section;
  const timeOf = (child: Node) => (isNode(child, 'transcript_turn') ? turnStartMs(child) : null);
  return section.copy(Fragment.from(interleaveShotsByTime(section.children, timeOf, shots, ({ nodes }) => nodes)));
}

export function turnStartMs(turn: Node): number {
  return wholeMs(Number(attributesOf(turn, 'transcript_turn').start) * 1000);
}

/** The moment of a paragraph that is a screenshot, and nothing else. */
export function shotTimeOf(node: Node): number | null {
  const image = isNode(node, 'paragraph') && node.childCount === 1 ? node.firstChild : null;
  return isNode(image, 'image') ? (parseMeetingShotMarker(image.attrs.title)?.atMs ?? null) : null;
}

export function shotTimesOf(section: Node): number[] {
  return section.children
    .map(shotTimeOf)
    .filter((time) => time !== null)
    .sort((a, b) => a - b);
}

export interface TimelineEntry {
  readonly kind: 'turn' | 'shot';
  readonly ms: number;
}

/** The time of each turn and shot in the section; null for other children and for shots moved out of their order. */
export function transcriptChildTimeline(section: Node): (TimelineEntry | null)[] {
  const turnTimes = section.children.map((child) => (isNode(child, 'transcript_turn') ? turnStartMs(child) : null));
  const nextTurns = turnTimes.slice();
  for (let index = nextTurns.length - 2; index >= 0; index -= 1) nextTurns[index] ??= nextTurns[index + 1] ?? null;

  let turnBefore = 0;
  return section.children.map((child, index) => {
    const turn = turnTimes[index] ?? null;
    if (turn !== null) {
      turnBefore = turn;
      return { kind: 'turn', ms: turn };
    }
    const ms = shotTimeOf(child);
    const isInOrder = ms !== null && turnBefore <= ms && ms <= (nextTurns[index] ?? Infinity);
    return isInOrder ? { kind: 'shot', ms } : null;
  });
}

/** Where content of this moment goes: behind a shot of the same moment, and before a turn that begins then. */
export function shotInsertPosition(section: Node, sectionPosition: number, ms: number): number {
  const timeline = transcriptChildTimeline(section);
  const next = timeline.findIndex((entry) => entry && (entry.kind === 'turn' ? entry.ms >= ms : entry.ms > ms));
  const before = next < 0 ? section.children : section.children.slice(0, next);
  return before.reduce((position, child) => position + child.nodeSize, sectionPosition + 1);
}

/** All that was said in the section, in one line. */
export function transcriptTurnsText(section: Node): string {
  return section.children
    .filter((child) => isNode(child, 'transcript_turn'))
    .map((turn) => turn.textBetween(0, turn.content.size, ' ', ' '))
    .join(' ');
}
