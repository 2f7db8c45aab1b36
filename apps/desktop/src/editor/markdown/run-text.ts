/**
 * Writes runs of new or changed blocks in the note's own style. What was written once is kept by its nodes, so a note
 * that changes in one place writes only that place again.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Serializer } from '@milkdown/kit/transformer';
import { isList } from '@/text/note-schema/note-types';
import { endsSerializedNote } from './empty-lines';
import type { Bullet, NoteMarkdownStyle, OrderedDelimiter } from './note-style';
import { withNoteStyle } from './serializer-options';
import { type NewPiece, type Piece, stretchOf } from './pieces';
import { blockText, sameObjects, type SourceRecord } from './source-record';

/** Markers of recorded lists right beside a run: written alike, the lists would become one. */
type TakenMarkers = ReadonlySet<string>;

/**
 * Held weakly by the run's first node, so an entry goes when that node is dropped. A longer or
 * shorter run that begins with the same node replaces it.
 */
const written = new WeakMap<Node, { readonly key: string; readonly nodes: readonly Node[]; readonly text: string }>();

export function writeRun(
  document: Node,
  nodes: readonly Node[],
  record: SourceRecord,
  taken: TakenMarkers,
  serialize: Serializer,
): string {
  const [first, last] = [nodes[0], nodes.at(-1)];
  if (!first || !last) return '';
  const style = freeStyle(record.style, taken);
  // The same nodes give another text when the free markers, the line ending or their place at the
  // note's end differ, so all three belong to the key.
  const key = JSON.stringify([style, record.eol, endsSerializedNote(last)]);
  const known = written.get(first);
  if (known?.key === key && sameObjects(known.nodes, nodes)) return known.text;

  const markdown = withNoteStyle(style, () => serialize(document.type.create(document.attrs, nodes)));
  // The lookbehind lets a match begin only at the first break of a row, so a long row inside the
  // text isn't tried again from each of its breaks. With "\r\n" as the note's ending, "a\nb\n"
  // becomes "a\r\nb".
  const text = markdown.replace(/(?<![\r\n])[\r\n]+$/, '').replace(/\r?\n/g, record.eol);
  written.set(first, { key, nodes, text });
  return text;
}

export function takenMarkers(before: Piece | undefined, { nodes }: NewPiece, after: Piece | undefined): TakenMarkers {
  const taken = new Set<string>();
  const [first, last] = [nodes[0], nodes.at(-1)];
  const [above, below] = [stretchOf(before), stretchOf(after)];
  if (above) addMarker(taken, first, above.record, above.last);
  if (below) addMarker(taken, last, below.record, below.first);
  return taken;
}

function addMarker(taken: Set<string>, edge: Node | undefined, record: SourceRecord, block: number): void {
  const neighbour = record.blocks[block]?.nodes[0];
  if (!isList(edge) || neighbour?.type !== edge?.type) return;
  // "3) x" gives ")" and "- x" gives "-". Without a match the empty string is added, which rules
  // out no marker.
  const marker = /^\s*(?:\d+([.)])|([-*+]))/.exec(blockText(record, block));
  taken.add(marker?.[1] ?? marker?.[2] ?? '');
}

function freeStyle(style: NoteMarkdownStyle, taken: TakenMarkers): NoteMarkdownStyle {
  // The note's own bullet comes first. At most two are taken, one from each side, so one remains:
  // with "-" and "*" taken it is "+".
  const bullets: readonly Bullet[] = [style.bullet ?? '*', '-', '*', '+'];
  const delimiters: readonly OrderedDelimiter[] = [style.bulletOrdered ?? '.', '.', ')'];
  return {
    ...style,
    bullet: bullets.find((bullet) => !taken.has(bullet)),
    bulletOrdered: delimiters.find((delimiter) => !taken.has(delimiter)),
  };
}
