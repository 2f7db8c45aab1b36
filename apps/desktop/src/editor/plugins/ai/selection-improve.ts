/**
 * Hands a selected passage to whoever rewrites it, when the person presses the key for that, and follows the passage until the
 * answer is there. Where nobody rewrites, or the selection holds more than text, the key keeps its usual meaning.
 */
import type { Node } from '@milkdown/kit/prose/model';
import {
  AllSelection,
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { randomHexId } from '@/domain/random-id';
import { hashText36 } from '@/domain/text-hash';
import type { TextRange } from '@/domain/text-ranges';
import { defaultBindingsOf, isWritingKey, matchesAnyShortcut } from '@/foundation/shortcuts/bindings';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { looksSensitive, protectedTokens } from '@/text/spellcheck/text-checks';
import { pendingReviewCount } from '../review/review-model';
import { mapRangeInward } from '../../document/changed-ranges';
import { perView } from '../../document/per-view';

export interface ImproveSelectionRequest extends TextRange {
  /** The passage is tracked by it. */
  readonly id: string;
  /** Which framework the positions belong to. */
  readonly adapter: 'milkdown';
  /** The id of the note. */
  readonly ownerId: string | null;
  readonly text: string;
  /** Another one means that the note, or the passage, has changed since. */
  readonly documentFingerprint: string;
  readonly selectionFingerprint: string;
  /** What the rewritten text must keep letter by letter. */
  readonly protectedTokens: readonly string[];
  /** The text holds what people don't like to send anywhere. */
  readonly sensitive: boolean;
  /** In milliseconds. */
  readonly createdAt: number;
}

/** Answers false when it doesn't take the request. */
export type ImproveSelectionHandler = (request: ImproveSelectionRequest) => boolean | void;

export interface TrackedSelection extends TextRange {
  /** All of its text was deleted. */
  readonly stale: boolean;
}

type TrackedSelections = ReadonlyMap<string, TrackedSelection>;
type TrackChange =
  | ({ readonly kind: 'track' } & TextRange & { readonly id: string })
  | { readonly kind: 'forget'; id: string };

const KEY = new PluginKey<TrackedSelections>('selection-improve-tracker');

export const selectionImprovePlugin = $prose(
  () =>
    new Plugin<TrackedSelections>({
      key: KEY,
      state: { init: () => new Map(), apply: followSelections },
      props: {
        handleKeyDown: (view, event) => {
          if (view.composing || isWritingKey(event)) return false;
          const isMeant = matchesAnyShortcut(event, defaultBindingsOf('editor.improveSelection'));
          return isMeant && requestImprovement(view);
        },
      },
    }),
);

interface Improver {
  readonly handle: ImproveSelectionHandler;
  readonly ownerId: string | null;
}

const improvers = perView<Improver>();

/** `ownerId` is the id of the note that the editor shows. Gives the function that ends this. */
export function registerImproveSelectionHandler(
  view: EditorView,
  handle: ImproveSelectionHandler,
  ownerId: string | null = null,
): () => void {
  return improvers.register(view, { handle, ownerId });
}

export function trackedSelection(state: EditorState, id: string): TrackedSelection | undefined {
  return KEY.getState(state)?.get(id);
}

/** Stops following a selection. For the screen that shows the improved text, once that is taken or refused. */
export function forgetTrackedSelection(view: EditorView, id: string): void {
  tell(view, { kind: 'forget', id });
}

function requestImprovement(view: EditorView): boolean {
  const improver = improvers.get(view);
  const isFree = view.editable && pendingReviewCount(view.state) === 0;
  const range = improver && isFree ? improvableRange(view.state) : null;
  if (!improver || !range) return false;
  const { doc } = view.state;
  const text = doc.textBetween(range.from, range.to, '\n', (leaf) => (isNode(leaf, 'hardbreak') ? '\n' : ''));
  if (text.trim() === '') return false;
  const id = randomHexId();
  tell(view, { kind: 'track', id, ...range });
  const answer = improver.handle({
    id,
    adapter: 'milkdown',
    ownerId: improver.ownerId,
    ...range,
    text,
    documentFingerprint: hashText36(JSON.stringify(doc.toJSON())),
    selectionFingerprint: hashText36(text),
    protectedTokens: protectedTokens(text),
    sensitive: looksSensitive(text),
    createdAt: Date.now(),
  });
  return answer !== false;
}

function tell(view: EditorView, change: TrackChange): void {
  view.dispatch(view.state.tr.setMeta(KEY, change).setMeta('addToHistory', false));
}

// Which selections can be rewritten

const STRUCTURED: ReadonlySet<string> = new Set<KnownNodeName>([
  'table',
  'bullet_list',
  'ordered_list',
  'attachment_block',
  'image',
  'processing_block',
  'meeting_recording_block',
  'transcription_block',
  'code_block',
]);

/** Null where nothing is selected, or more than plain text. */
function improvableRange({ doc, selection }: EditorState): TextRange | null {
  const range = selection.empty ? null : selectedText(doc, selection);
  if (!range || range.from >= range.to) return null;
  let isPlain = true;
  doc.nodesBetween(range.from, range.to, (node) => {
    const isOtherLeaf = node.isLeaf && !node.isText && !node.isTextblock && !isNode(node, 'hardbreak');
    const isCode = node.marks.some(({ type }) => type.spec.code === true);
    if (STRUCTURED.has(node.type.name) || isOtherLeaf || isCode) isPlain = false;
    return isPlain;
  });
  return isPlain ? range : null;
}

/** A selection dragged to the start of the next block, or from the end of the one before, means no letter of it. */
function selectedText(doc: Node, selection: Selection): TextRange | null {
  if (selection instanceof AllSelection) {
    return { from: Selection.atStart(doc).from, to: Selection.atEnd(doc).to };
  }
  if (!(selection instanceof TextSelection)) return null;
  const { $from, $to, from, to } = selection;
  const isBeforeText = $to.parentOffset === 0 && $to.parent.content.size > 0;
  const isBehindText = $from.parentOffset === $from.parent.content.size && $from.parent.content.size > 0;
  const end = isBeforeText ? Selection.findFrom(doc.resolve($to.before()), -1, true)?.to : undefined;
  const start = isBehindText ? Selection.findFrom(doc.resolve($from.after()), 1, true)?.from : undefined;
  const trimmed = end !== undefined && end > from ? end : to;
  return { from: start !== undefined && start < trimmed ? start : from, to: trimmed };
}

// Where the passages are now

function followSelections(tr: Transaction, before: TrackedSelections): TrackedSelections {
  const change: TrackChange | undefined = tr.getMeta(KEY);
  const isMoved = tr.docChanged && before.size > 0;
  if (!change && !isMoved) return before;
  const tracked = new Map(isMoved ? [...before].map(([id, range]) => [id, moved(range, tr)] as const) : before);
  if (change?.kind === 'track') tracked.set(change.id, { from: change.from, to: change.to, stale: false });
  if (change?.kind === 'forget') tracked.delete(change.id);
  return tracked;
}

function moved({ stale, ...range }: TrackedSelection, { mapping }: Transaction): TrackedSelection {
  const { isDeleted, ...now } = mapRangeInward(range, mapping);
  return { ...now, stale: stale || isDeleted };
}
