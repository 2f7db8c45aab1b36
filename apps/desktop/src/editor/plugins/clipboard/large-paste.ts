/**
 * Pastes a text so long that reading and drawing it would hold up the page for seconds: it comes in piece by piece, while the
 * person goes on writing. Undo knows nothing of the pieces. Once all are there, it takes them for one change.
 */
import { closeHistory, isHistoryTransaction } from '@milkdown/kit/prose/history';
import { type Node, Slice } from '@milkdown/kit/prose/model';
import { EditorState, Plugin, PluginKey, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { noteTypes } from '@/text/note-schema/note-types';
import { endComposition } from '../../document/changes';
import { isTypingArea } from '../../markdown/empty-lines';
import type { NoteMarkdown } from '../../markdown/note-markdown';

/** Reading a piece is a turn, and so is showing a few: neither may be felt. */
const PIECES_AT_ONCE = 2;

/** Where a text comes in. Its pieces stand from `from` on, and the next one follows at `gap`. */
interface Opening {
  readonly from: number;
  readonly gap: number;
  /** The pieces end there: behind the gap, if a paragraph was parted for them. */
  readonly to: number;
  /** What was selected stands from `to` until there, and goes in the end. */
  readonly selectedTo: number;
}

const KEY = new PluginKey<ReadonlyMap<symbol, Opening>>('qv-large-paste');
const BUSY = { 'aria-busy': 'true', style: 'cursor: progress' };

export const largePastePlugin = $prose(
  () =>
    new Plugin<ReadonlyMap<symbol, Opening>>({
      key: KEY,
      state: { init: () => new Map(), apply: follow },
      props: { attributes: (state) => (KEY.getState(state)?.size ? BUSY : {}) },
    }),
);

type Change = readonly [id: symbol, opening: Opening | null];

function follow(tr: Transaction, openings: ReadonlyMap<symbol, Opening>): ReadonlyMap<symbol, Opening> {
  const change = tr.getMeta(KEY) as Change | undefined;
  if (!change && (openings.size === 0 || !tr.docChanged)) return openings;
  const next = new Map(Array.from(openings, ([id, opening]) => [id, moved(opening, tr)]));
  if (change?.[1]) next.set(change[0], change[1]);
  else if (change) next.delete(change[0]);
  return next;
}

/** Follows the places of a running paste. What the person writes right before or behind it isn't a part of it. */
function moved({ from, gap, to, selectedTo }: Opening, { mapping }: Transaction): Opening {
  const start = mapping.map(from);
  const next = Math.max(start, mapping.map(gap, -1));
  const end = Math.max(next, mapping.map(to, -1));
  return { from: start, gap: next, to: end, selectedTo: Math.max(end, mapping.map(selectedTo, -1)) };
}

/** The text comes in where the selection is now, wherever that place moves meanwhile. */
export async function pasteLargeText(view: EditorView, text: string, markdown: NoteMarkdown): Promise<void> {
  const id = Symbol('paste');
  if (view.composing) endComposition(view);
  const { tr } = view.state;
  const { $from } = tr.selection;
  view.dispatch(tr.setMeta(KEY, [id, makeRoom(tr)] satisfies Change).setMeta('addToHistory', false));
  try {
    // Whoever pastes has it already; a note opens without it.
    const { inPieces } = await import('./pasted-text');
    await nextTurn();
    const { pieces, read } = inPieces(text, $from, markdown);
    for (let index = 0; index < pieces.length; index += PIECES_AT_ONCE) {
      const blocks: Node[] = [];
      for (const piece of pieces.slice(index, index + PIECES_AT_ONCE)) {
        await nextTurn();
        blocks.push(...read(piece));
      }
      await nextTurn();
      insert(view, id, blocks);
    }
    finish(view, id);
  } catch (failure) {
    const message = translateNow(openingOf(view, id) ? 'largePaste.notInserted' : 'largePaste.closed');
    takeBack(view, id);
    reportError('editor.paste.large', failure, { message });
  }
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}

function openingOf(view: EditorView, id: symbol): Opening | null {
  return view.isDestroyed ? null : (KEY.getState(view.state)?.get(id) ?? null);
}

/** Parts the paragraph at the caret, unless the caret stands at its beginning. */
function makeRoom(tr: Transaction): Opening {
  const { $from, $to, empty } = tr.selection;
  const at = (from: number, parted = 0): Opening => {
    const to = from + 2 * parted;
    return { from, gap: from + parted, to, selectedTo: empty ? to : $to.pos + 2 * parted };
  };
  if (!$from.parent.isTextblock) return at($from.pos);
  const container = $from.node(-1);
  const { heading } = noteTypes(container.type);
  const takesBlockAt = (index: number) => container.canReplaceWith(index, index, heading);
  if ($from.parentOffset === 0 && takesBlockAt($from.index(-1))) return at($from.before());
  if (!takesBlockAt($from.indexAfter(-1))) return at($from.after(1));
  tr.split($from.pos);
  return at($from.pos, 1);
}

function insert(view: EditorView, id: symbol, blocks: readonly Node[]): void {
  const opening = openingOf(view, id);
  if (!opening) throw new Error('markdown paste: the note closed or changed while the text was read');
  const tr = view.state.tr.insert(opening.gap, blocks);
  const size = tr.doc.content.size - tr.before.content.size;
  const { from, gap, to, selectedTo } = opening;
  const next: Opening = { from, gap: gap + size, to: to + size, selectedTo: selectedTo + size };
  view.dispatch(tr.setMeta(KEY, [id, next] satisfies Change).setMeta('addToHistory', false));
  if (view.state.doc === tr.before) throw new Error('markdown paste: the text could not be inserted');
}

/**
 * The undo history only heard that the note grew. It is told anew: first that all of it went again, then that it came in as
 * one change.
 */
function finish(view: EditorView, id: symbol): void {
  const { state } = view;
  const opening = openingOf(view, id);
  const history = state.plugins.find((plugin) => isHistoryTransaction(state.tr.setMeta(plugin, true)));
  if (!opening || !history?.spec.state) throw new Error('markdown paste: the note changed while the text was read');
  const { from, to } = opening;
  const without = state.tr.step(new ReplaceStep(from, to, Slice.empty)).setMeta('addToHistory', false);
  const before = EditorState.create({ doc: without.doc, selection: Selection.near(without.doc.resolve(from)) });
  const paste = tidy(closeHistory(before.tr).step(new ReplaceStep(from, from, state.doc.slice(from, to))), opening);

  const { apply } = history.spec.state;
  const told = [without, paste].reduce(
    (known, tr) => apply.call(history, tr, known, tr === paste ? before : state, state),
    history.getState(state),
  );
  view.dispatch(
    tidy(state.tr.step(new ReplaceStep(to, to, Slice.empty)), opening)
      // To all others this is a redo.
      .setMeta(history, { historyState: told, redo: true })
      .setMeta(KEY, [id, null] satisfies Change),
  );
  view.dispatch(closeHistory(view.state.tr));
}

/** Removes what was selected, and the line in which the text was pasted if nothing is left of it. */
function tidy(tr: Transaction, { to, selectedTo }: Opening): Transaction {
  if (selectedTo > to) tr.deleteRange(to, selectedTo);
  const place = tr.doc.resolve(to);
  const start = place.parent.isTextblock ? place.before() : to;
  const line = tr.doc.nodeAt(start);
  const isLast = start + 2 === tr.doc.content.size;
  if (!isTypingArea(line) || isLast) return tr;
  const hasCaret = tr.selection.head === start + 1;
  tr.delete(start, start + 2);
  return hasCaret ? tr.setSelection(Selection.near(tr.doc.resolve(start), -1)) : tr;
}

function takeBack(view: EditorView, id: symbol): void {
  const opening = openingOf(view, id);
  if (!opening) return;
  const { from, to } = opening;
  view.dispatch(view.state.tr.step(new ReplaceStep(from, to, Slice.empty)).setMeta('addToHistory', false));
  view.dispatch(view.state.tr.setMeta(KEY, [id, null] satisfies Change));
}
