/** The turn that is heard while a recording plays. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { numberFrom } from '@/domain/unknown-value';
import { isNode } from '@/text/note-schema/note-types';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';

/** Players tell the time a little late or early. */
const TOLERANCE_S = 0.05;

/** Offset in the section's content of the turn that is heard: the last one before any that begins later. */
export function turnHeardAt(section: Node, seconds: number): number | null {
  let heard: number | null = null;
  let offset = 0;
  for (const child of section.children) {
    if (isNode(child, 'transcript_turn')) {
      if ((numberFrom(child.attrs.start) ?? 0) > seconds + TOLERANCE_S) break;
      heard = offset;
    }
    offset += child.nodeSize;
  }
  return heard;
}

export interface PlacedSection {
  readonly node: Node;
  readonly pos: number;
}

/** Marks the turn that is heard. `find` answers the section that plays, as the note has it now. */
export function playingTurnMark(editor: EditorView, find: () => PlacedSection | null) {
  let marked: Element | null = null;
  let place: number | null = null;
  const mark = (turn: Element | null) => {
    if (marked !== turn) marked?.removeAttribute('data-playing');
    marked = turn;
    marked?.setAttribute('data-playing', '');
  };
  return {
    /** Leads to the turn when another one is heard. */
    move: (seconds: number): void => {
      const section = find();
      const offset = section && turnHeardAt(section.node, seconds);
      place = section && offset !== null ? section.pos + 1 + offset : null;
      const drawn = place === null ? null : editor.nodeDOM(place);
      const turn = drawn instanceof Element ? drawn : null;
      if (turn && turn !== marked) scrollIntoViewFolded(turn, { block: 'center', behavior: 'smooth' });
      mark(turn);
    },
    clear: (): void => {
      mark(null);
      place = null;
    },
    /** Where the marked turn stands in the note. */
    position: (): number | null => place,
  };
}
