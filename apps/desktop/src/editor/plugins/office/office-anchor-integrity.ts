/**
 * Keeps the anchors of an office document where they are. A person writes between them as anywhere; what would take one
 * away, add or move one, or join or part source paragraphs, leaves the note as it was, and a notice says so.
 */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { Mapping, StepMap } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { clamp } from '@/domain/numbers';
import type { TextRange } from '@/domain/text-ranges';
import { EXTERNAL_SYNC_META, PROCESSING_ANCHOR_REFRESH_META } from '@/domain/transaction-meta';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/foundation/i18n/translate';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { clampRange, stepsStayInTextblocks, widenToTextblocks } from '../../document/changed-ranges';
import {
  isFarFromAnchors,
  type OfficeAnchor,
  officeAnchorsIn,
  officeEditableRange,
  officeSegmentAt,
  officeSegmentsBetween,
} from './office-segments';

export const officeAnchorIntegrityPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-office-anchor-integrity'),
      filterTransaction: (tr) => {
        const isKept = !tr.docChanged || isWholeNote(tr) || keepsAnchors(tr);
        if (!isKept) showRefusal();
        return isKept;
      },
      props: {
        transformCopied: withoutAnchors,
        transformPasted: withoutAnchors,
        handleTextInput: (view, from, to, text) => replaceInside(view, { from, to }, text),
        handleKeyDown,
        handleClick: (view, position, { shiftKey }) => !shiftKey && putCaretInside(view, position),
        // A keyboard writes its word where the caret is, and can't be sent elsewhere with it.
        handleDOMEvents: { compositionstart: caretBeforeWord },
      },
    }),
);

/** Before the plugins that take every paste. */
export const officePastePlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-office-paste'),
      props: { handleDOMEvents: { paste: pasteInside } },
    }),
);

// Changes

/** Undo and redo replace the whole note only where the host has done so. */
function isWholeNote(tr: Transaction): boolean {
  if (tr.getMeta(EXTERNAL_SYNC_META) === true || tr.getMeta(PROCESSING_ANCHOR_REFRESH_META) === true) return true;
  if (!isHistoryTransaction(tr)) return false;
  let isWhole = false;
  tr.mapping.maps[0]?.forEach((from, to) => (isWhole ||= from === 0 && to === tr.before.content.size));
  return isWhole;
}

function keepsAnchors(tr: Transaction): boolean {
  if (stepsStayInTextblocks(tr, isFarFromAnchors)) return true;
  const changed = changedTextblocks(tr);
  if (!changed) return true;
  const before = officeAnchorsIn(tr.before, changed.before);
  const now = officeAnchorsIn(tr.doc, changed.now);
  if (before.length !== now.length || before.some(({ value }, index) => value !== now[index]?.value)) return false;
  if (now.length === 0) return true;
  // What undo joins was one before.
  return officeSegmentsBetween(tr.doc, now) !== null && (isHistoryTransaction(tr) || !joinsParagraphs(tr, before, now));
}

interface ChangedTextblocks {
  readonly before: TextRange;
  readonly now: TextRange;
}

/** The whole textblocks from the first change to the last. An anchor that moved is between them. */
function changedTextblocks({ before, doc, mapping }: Transaction): ChangedTextblocks | null {
  // A format over a long note is thousands of steps, which move nothing.
  const maps = mapping.maps.filter((map) => map !== StepMap.empty);
  let old: TextRange | null = null;
  maps.forEach((map, index) => {
    const earlier = new Mapping(maps.slice(0, index)).invert();
    map.forEach((start, end) => {
      const [from, to] = [earlier.map(start, -1), earlier.map(end, 1)];
      old = { from: Math.min(old?.from ?? from, from), to: Math.max(old?.to ?? to, to) };
    });
  });
  if (!old) return null;
  const widened = whole(before, old);
  const all = new Mapping(maps);
  const now = whole(doc, { from: all.map(widened.from, -1), to: all.map(widened.to, 1) });
  return { before: widened, now };
}

function whole(doc: Node, { from, to }: TextRange): TextRange {
  const range = clampRange(doc, from, to);
  return widenToTextblocks(doc, [range])[0] ?? range;
}

/** Whether a change joined two source paragraphs. Both lists hold the same anchors in the same order. */
function joinsParagraphs(tr: Transaction, before: readonly OfficeAnchor[], now: readonly OfficeAnchor[]): boolean {
  const sources = new Map<number, number>();
  return now.some(({ edge, pos }, index) => {
    if (edge?.edge !== 'p') return false;
    const textblock = tr.doc.resolve(pos).start();
    const source = tr.before.resolve(before[index]?.pos ?? 0).start();
    const known = sources.get(textblock) ?? source;
    sources.set(textblock, known);
    return known !== source;
  });
}

const NOTICE_PAUSE_MS = 1_200;
let lastNotice = -NOTICE_PAUSE_MS;

function showRefusal(): void {
  const now = performance.now();
  if (now - lastNotice < NOTICE_PAUSE_MS) return;
  lastNotice = now;
  const message = translateNow('editor.officeBoundaryRejected');
  useNotificationsStore.getState().push({ message, context: 'editor.officeBoundary' }, 'warning');
}

/** True: whoever asked has nothing more to do. */
function refuse(): true {
  showRefusal();
  return true;
}

// Copying

/** A copy of a text has no source. */
function withoutAnchors(slice: Slice): Slice {
  return holdsAnchor(slice.content) ? new Slice(strip(slice.content), slice.openStart, slice.openEnd) : slice;
}

function strip(content: Fragment): Fragment {
  if (!holdsAnchor(content)) return content;
  return Fragment.from(content.content.flatMap((node) => (isOfficeNode(node) ? [] : [node.copy(strip(node.content))])));
}

function holdsAnchor({ content }: Fragment): boolean {
  return content.some((node) => !node.isText && (isOfficeNode(node) || holdsAnchor(node.content)));
}

function isOfficeNode(node: Node | null): boolean {
  return isNode(node, 'office_anchor') || isNode(node, 'office_empty_paragraph');
}

// Writing

/** False leaves the change to the editor. */
function replaceInside(view: EditorView, range: TextRange, text: string): boolean {
  const { doc, schema, tr } = view.state;
  const editable = officeEditableRange(doc, range);
  if (!editable) return refuse();
  const isOwn = editable.from === range.from && editable.to === range.to;
  if (isOwn && !text.includes('\n')) return false;
  const { hardbreak } = noteTypes({ schema });
  const marks = doc.resolve(editable.from).marks();
  const lines = text
    .split('\n')
    .flatMap((line, index) => [
      ...(index > 0 ? [hardbreak.create()] : []),
      ...(line ? [schema.text(line, marks)] : []),
    ]);
  tr.replaceWith(editable.from, editable.to, lines);
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(editable.to)));
  view.dispatch(tr.scrollIntoView());
  return true;
}

/** Pastes plain text into a source paragraph. Several lines stay in it, as with Enter. */
function pasteInside(view: EditorView, event: ClipboardEvent): boolean {
  const { selection, doc } = view.state;
  if (!view.editable || !touchesAnchors(doc, selection)) return false;
  const text = event.clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n').trimEnd() ?? '';
  const isTaken = text !== '' && replaceInside(view, selection, text);
  if (isTaken) event.preventDefault();
  return isTaken;
}

function touchesAnchors(doc: Node, range: TextRange): boolean {
  return officeAnchorsIn(doc, whole(doc, range)).length > 0;
}

const KEYS: Readonly<Record<string, (view: EditorView, event: KeyboardEvent) => boolean>> = {
  ArrowLeft: (view, { shiftKey }) => passAnchors(view, -1, shiftKey),
  ArrowRight: (view, { shiftKey }) => passAnchors(view, 1, shiftKey),
  Enter: (view, { ctrlKey, metaKey, altKey }) => !ctrlKey && !metaKey && !altKey && breakLine(view),
  Backspace: (view) => deleteInside(view, 'Backspace'),
  Delete: (view) => deleteInside(view, 'Delete'),
};

function handleKeyDown(view: EditorView, event: KeyboardEvent): boolean {
  const handle = Object.hasOwn(KEYS, event.key) && !view.composing ? KEYS[event.key] : undefined;
  const { doc, selection } = view.state;
  return handle !== undefined && touchesAnchors(doc, selection) && handle(view, event);
}

function breakLine(view: EditorView): boolean {
  const { doc, selection, schema, tr } = view.state;
  const segment = officeSegmentAt(doc, selection.from);
  if (!segment || selection.from < segment.from || selection.from > segment.to) return false;
  view.dispatch(tr.replaceSelectionWith(noteTypes({ schema }).hardbreak.create(), false).scrollIntoView());
  return true;
}

function deleteInside(view: EditorView, key: 'Backspace' | 'Delete'): boolean {
  const { doc, selection, tr } = view.state;
  if (!selection.empty) {
    const editable = officeEditableRange(doc, selection);
    if (!editable) return refuse();
    if (editable.from === selection.from && editable.to === selection.to) return false;
    view.dispatch(tr.delete(editable.from, editable.to).scrollIntoView());
    return true;
  }
  const segment = officeSegmentAt(doc, selection.from);
  if (!segment) return false;
  const direction = key === 'Backspace' ? -1 : 1;
  let place = clamp(selection.from, segment.from, segment.to);
  while (isOfficeNode(nodeBeside(doc, place, direction))) place += direction;
  if (place <= segment.from - 1 || place >= segment.to + 1) return refuse();
  if (place === selection.from) return false;
  // Chromium would take the anchor between the caret and the letter along.
  const end = place + direction * letterSize(nodeBeside(doc, place, direction), direction);
  view.dispatch(tr.delete(Math.min(place, end), Math.max(place, end)).scrollIntoView());
  return true;
}

function nodeBeside(doc: Node, position: number, direction: 1 | -1): Node | null {
  const $position = doc.resolve(position);
  return direction < 0 ? $position.nodeBefore : $position.nodeAfter;
}

/** The size of the next letter that a person sees, which may be several characters long. */
function letterSize(node: Node | null, direction: 1 | -1): number {
  if (!node?.isText) return node?.nodeSize ?? 0;
  const text = node.text ?? '';
  const near = direction < 0 ? text.slice(-LONGEST_LETTER) : text.slice(0, LONGEST_LETTER);
  const letters = Array.from(new Intl.Segmenter().segment(near), ({ segment }) => segment.length);
  return letters.at(direction < 0 ? -1 : 0) ?? 0;
}

const LONGEST_LETTER = 64;

/** Moves the caret into the text of a source paragraph: nobody can write beside it. */
function putCaretInside(view: EditorView, position: number): boolean {
  const { doc, tr } = view.state;
  const segment = officeSegmentAt(doc, position);
  const place = segment ? clamp(position, segment.from, segment.to) : position;
  if (place === position) return false;
  view.dispatch(tr.setSelection(TextSelection.create(doc, place)));
  return true;
}

function caretBeforeWord(view: EditorView): false {
  const { selection } = view.state;
  if (view.editable && selection.empty) putCaretInside(view, selection.from);
  return false;
}

/** An arrow key shall not stop on both sides of an anchor: nobody sees one. */
function passAnchors(view: EditorView, direction: 1 | -1, keepsAnchor: boolean): false {
  const { doc, selection, tr } = view.state;
  let place = selection.head;
  while (isOfficeNode(nodeBeside(doc, place, direction))) place += direction;
  if (place !== selection.head && (selection.empty || keepsAnchor)) {
    view.dispatch(tr.setSelection(TextSelection.create(doc, keepsAnchor ? selection.anchor : place, place)));
  }
  return false;
}
