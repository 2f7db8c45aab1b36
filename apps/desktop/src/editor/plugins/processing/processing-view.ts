/**
 * Blocks of running processes as a person meets them: each shows its process, stays in the note whatever is done around it, and
 * leaves its place behind when the note closes. That of a meeting stays in the same way.
 */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import type { ProcessingKind } from '@/recordings/inline-processing/background-store';
import { placeForBlock } from '@/recordings/inline-processing/block-place';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { noteMarkdown, noteWriter } from '../../markdown/note-markdown';
import { originOf } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';
import { followPlaces } from './anchor-places';
import { liveBlockView } from './live-block-view';
import { findAnchors, followAnchors, type ProcessingAnchors } from './processing-anchors';

const KEY = new PluginKey<ProcessingAnchors>('qv-processing-view');

const guardPlugin = $prose(() => {
  const upkeep = upkeepPlugin(KEY, ({ transactions, state }) =>
    transactions.some((change) => isHistoryTransaction(originOf(change))) ? null : mend(state),
  );
  return new Plugin<ProcessingAnchors>({
    ...upkeep.spec,
    state: {
      init: (_config, { doc }) => findAnchors(doc),
      apply: (tr, anchors) => followAnchors(anchors, tr),
    },
  });
});

/** The history doesn't follow what is added to an undo: the next one would miss its place. So this comes right after it. */
const undoGuardPlugin = $prose(
  () =>
    new Plugin({
      view: () => ({
        update: (editor, before) => {
          const isDue = editor.state.doc !== before.doc && !editor.composing;
          const repair = isDue ? mend(editor.state) : null;
          if (repair) editor.dispatch(repair);
        },
      }),
    }),
);

/** Leaves one block for each process and meeting: only who ends the work takes the last one out. Null when all is well. */
function mend(state: EditorState): Transaction | null {
  const { surplus = [], lost = [] } = KEY.getState(state) ?? {};
  if (surplus.length + lost.length === 0) return null;
  const { tr } = state;
  for (const { pos, node } of surplus.toReversed()) tr.delete(pos, pos + node.nodeSize);
  for (const { pos, node } of lost) tr.insert(placeForBlock(tr.doc, tr.mapping.map(pos, -1), node.type), node);
  return tr.setMeta(TRANSIENT_ANCHOR_META, true).setMeta('addToHistory', false);
}

const viewPlugin = $prose(
  (ctx) =>
    new Plugin({
      props: { nodeViews: { processing_block: processingBlockView } },
      view: (editor) =>
        followPlaces(editor, {
          read: (text) => noteMarkdown(ctx).read(text, 'insertion'),
          write: noteWriter(ctx),
          anchorsOf: processesIn,
        }),
    }),
);

/** Where the blocks of processes stand. */
function processesIn(state: EditorState) {
  const { anchors = [] } = KEY.getState(state) ?? {};
  return anchors.flatMap(({ id, node, pos }) => (isNode(node, 'processing_block') ? [{ processId: id, pos }] : []));
}

const processingBlockView = liveBlockView(async () => {
  const { mountProcessingCard } = await import('./mount-processing-card');
  return (dom, node, view) => {
    const { processId, kind, label } = attributesOf(node, 'processing_block');
    const block = { processId: String(processId), kind: kind as ProcessingKind, label: String(label) };
    return mountProcessingCard(dom, { ...block, view });
  };
});

export const processingViewPlugin = [guardPlugin, undoGuardPlugin, viewPlugin];
