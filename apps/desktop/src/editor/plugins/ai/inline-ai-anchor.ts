/**
 * Keeps an element of somebody else, such as a box for instructions, right below the block where the selection ended, and keeps
 * the selected range with it while the note changes.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { clampRange } from '../../document/changed-ranges';

interface InlineAiAnchor extends TextRange {
  readonly host: HTMLElement;
}

type AnchorChange = { readonly kind: 'open'; readonly host: HTMLElement } | { readonly kind: 'close' };

const KEY = new PluginKey<InlineAiAnchor | null>('qv-inline-ai-anchor');

export const inlineAiAnchorPlugin = $prose(
  () =>
    new Plugin<InlineAiAnchor | null>({
      key: KEY,
      state: { init: () => null, apply: followAnchor },
      props: { decorations: drawHost },
    }),
);

/** Shows the element at the selection, which may change afterwards. */
export function openInlineAiAnchor(view: EditorView, host: HTMLElement): void {
  tell(view, { kind: 'open', host });
}

export function closeInlineAiAnchor(view: EditorView): void {
  tell(view, { kind: 'close' });
}

/** The text that was selected when the element opened, wherever it stands now. */
export function inlineAiRange(state: EditorState): TextRange | null {
  return KEY.getState(state) ?? null;
}

function tell(view: EditorView, change: AnchorChange): void {
  view.dispatch(view.state.tr.setMeta(KEY, change).setMeta('addToHistory', false));
}

function followAnchor(tr: Transaction, anchor: InlineAiAnchor | null): InlineAiAnchor | null {
  const change: AnchorChange | undefined = tr.getMeta(KEY);
  if (change?.kind === 'close') return null;
  if (change) return { host: change.host, from: tr.selection.from, to: tr.selection.to };
  if (!anchor || !tr.docChanged) return anchor;
  const { from, to } = clampRange(tr.doc, tr.mapping.map(anchor.from, -1), tr.mapping.map(anchor.to, 1));
  return { ...anchor, from, to };
}

function drawHost(state: EditorState): DecorationSet | null {
  const anchor = KEY.getState(state);
  if (!anchor) return null;
  const widget = Decoration.widget(behindBlock(state.doc, anchor.to), anchor.host, {
    key: 'qv-inline-ai-composer',
    side: 1,
    ignoreSelection: true,
    stopEvent: () => true,
  });
  return DecorationSet.create(state.doc, [widget]);
}

/** The position behind the outermost block, so never in the middle of a list. */
function behindBlock(doc: Node, position: number): number {
  const $position = doc.resolve(position);
  return $position.depth > 0 ? $position.after(1) : doc.content.size;
}
