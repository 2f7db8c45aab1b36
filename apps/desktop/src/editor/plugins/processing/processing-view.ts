/**
 * Blocks of running processes as a person meets them: each shows its process, stays in the note whatever is done around it, and
 * leaves its place behind when the note closes.
 */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { NodeView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import type { ProcessingKind } from '@/recordings/inline-processing/background-store';
import { placeForBlock } from '@/recordings/inline-processing/block-place';
import { attributesOf, noteTypes } from '@/text/note-schema/note-types';
import { noteMarkdown, noteWriter } from '../../markdown/note-markdown';
import { originOf } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';
import { followPlaces } from './anchor-places';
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

/** Leaves one block for each process: only `removeProcessingBlock` takes the last one out. Null when all is well. */
function mend(state: EditorState): Transaction | null {
  const { surplus = [], lost = [] } = KEY.getState(state) ?? {};
  if (surplus.length + lost.length === 0) return null;
  const { tr } = state;
  for (const { pos, node } of surplus.toReversed()) tr.delete(pos, pos + node.nodeSize);
  const type = noteTypes(tr.doc.type).processing_block;
  for (const { pos, node } of lost) tr.insert(placeForBlock(tr.doc, tr.mapping.map(pos, -1), type), node);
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
          anchorsOf: (state) => KEY.getState(state)?.anchors ?? [],
        }),
    }),
);

export const processingViewPlugin = [guardPlugin, undoGuardPlugin, viewPlugin];

const processingBlockView: NodeViewConstructor = (node, editor): NodeView => {
  const { processId, kind, label } = attributesOf(node, 'processing_block');
  const dom = document.createElement('section');
  dom.className = 'qv-processing-block';
  dom.contentEditable = 'false';
  dom.dataset['processId'] = String(processId);
  dom.dataset['kind'] = String(kind);

  let isGone = false;
  let unmount = () => {};
  // The phone never shows one, so its page starts without them.
  void import('./mount-processing-card').then(({ mountProcessingCard }) => {
    const block = { processId: String(processId), kind: kind as ProcessingKind, label: String(label) };
    if (!isGone) unmount = mountProcessingCard(dom, { ...block, view: editor });
  });
  return {
    dom,
    update: (next) => next.type === node.type && next.attrs['processId'] === processId,
    stopEvent: () => true,
    ignoreMutation: () => true,
    destroy: () => {
      isGone = true;
      unmount();
    },
  };
};
