/**
 * Remembers where in the note an open drawing belongs, while others go on writing, and puts the finished picture there. A
 * drawing that was opened from a picture takes that picture's place.
 */
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import { translateNow } from '@/foundation/i18n/translate';
import { drawingError } from '@/text/images/drawing-error';
import { titleWithoutMarkers } from '@/text/images/image-title';
import { readImageNode, UNCROPPED } from '@/text/images/note-image';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { appendMeetingShotMarker } from '@/text/transcript/shots/marker';
import { applyBesideTyping, updateAttributes } from '../../document/changes';
import { drawingTitle } from '../images/drawing-title';
import { insertBlockNodes } from '../images/insert-block-nodes';

export interface DrawingAnchor {
  /** Where a new drawing goes, or where the picture lies that is drawn on. */
  readonly pos: number;
  /** The address of that picture; null for a new drawing. */
  readonly source: string | null;
  /** The place is lost: the note changed there, or was another one before. */
  readonly missing: boolean;
  /** The drawing is on its way into the note, and a placeholder says so. */
  readonly pending?: boolean;
}

const KEY = new PluginKey<DrawingAnchor | null>('qv-drawing-anchor');
const NEW_DRAWING_WIDTH = 640;

export const drawingAnchorPlugin = $prose(
  () =>
    new Plugin<DrawingAnchor | null>({
      key: KEY,
      state: { init: () => null, apply: follow },
      props: { decorations: showPending },
    }),
);

function follow(tr: Transaction, anchor: DrawingAnchor | null): DrawingAnchor | null {
  const given = tr.getMeta(KEY) as DrawingAnchor | null | undefined;
  if (given !== undefined) return given;
  if (!anchor || !tr.docChanged) return anchor;
  const { pos, deleted } = tr.mapping.mapResult(anchor.pos);
  return { ...anchor, pos, missing: anchor.missing || deleted };
}

function showPending(state: EditorState): DecorationSet | null {
  const anchor = KEY.getState(state);
  if (!anchor?.pending || anchor.missing) return null;
  const spec = { key: 'qv-drawing-pending', ignoreSelection: true, stopEvent: () => true };
  return DecorationSet.create(state.doc, [Decoration.widget(anchor.pos, pendingLabel, spec)]);
}

function pendingLabel(): HTMLElement {
  const label = document.createElement('span');
  label.className = 'qv-drawing-pending';
  label.contentEditable = 'false';
  label.textContent = translateNow('editor.drawing.pending');
  return label;
}

/** Null while no drawing is open. */
export function drawingAnchorOf(state: EditorState): DrawingAnchor | null {
  return KEY.getState(state) ?? null;
}

export function setDrawingAnchor(view: EditorView, anchor: DrawingAnchor | null): void {
  view.dispatch(view.state.tr.setMeta(KEY, anchor).setMeta('addToHistory', false));
}

/** Where in the note this picture stands, by its address. */
export function imagePositions({ state }: EditorView, src: string): number[] {
  const positions: number[] = [];
  state.doc.descendants((node, pos) => {
    if (isNode(node, 'image') && node.attrs.src === src) positions.push(pos);
  });
  return positions;
}

export function noteHasImage(view: EditorView, src: string): boolean {
  return imagePositions(view, src).length > 0;
}

/** Undo takes the drawing back alone. The id becomes part of the picture's title, which makes it a drawing. */
export function insertDrawingImage(view: EditorView, src: string, id: string): void {
  if (!view.editable) throw drawingError('readOnly');
  const anchor = drawingAnchorOf(view.state);
  if (!anchor || anchor.missing) throw drawingError('chooseAnchor', 'choose-anchor');
  const change = anchor.source === null ? withNewDrawing : withReplacedImage;
  applyBesideTyping(view, ({ tr }) =>
    change(tr, anchor, src, drawingTitle(id)).setMeta(KEY, null).setMeta(REVEAL_FOLDED_CHANGE_META, true),
  );
  if (!noteHasImage(view, src)) throw drawingError('insertRejected');
}

function withNewDrawing(tr: Transaction, { pos }: DrawingAnchor, src: string, title: string): Transaction {
  const alt = translateNow('editor.drawing.alt');
  const image = noteTypes(tr.doc.type).image.create({ src, alt, title, width: NEW_DRAWING_WIDTH });
  const inserted = insertBlockNodes(tr, pos, [image]);
  if (!inserted.docChanged) throw drawingError('chooseAnchor', 'choose-anchor');
  return inserted;
}

function withReplacedImage(tr: Transaction, { pos, source }: DrawingAnchor, src: string, title: string): Transaction {
  const node = tr.doc.nodeAt(pos);
  if (!isNode(node, 'image') || node.attrs.src !== source) throw drawingError('originalChanged', 'choose-anchor');
  const before = readImageNode(node);
  const words = titleWithoutMarkers(before.title);
  updateAttributes(tr, pos, node, {
    src,
    title: appendMeetingShotMarker(words ? `${title} ${words}` : title, before.title),
    // What was cut away of the old picture would be another part of the new one, which has other sides.
    ...UNCROPPED,
  });
  return tr;
}
