/**
 * Hides long folds with one rule of a style sheet in place of a mark on every block. The rule counts the drawn blocks, so it
 * holds only while there are as many of them as the note has; otherwise everything shows.
 */
import type { EditorState, PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { logErrorOnly } from '@/foundation/failures/report-error';

/** `id` is the editor's, as it stands in its attribute `data-qv-folds`. */
export function foldSheetView(
  editor: EditorView,
  id: string,
  rangesOf: (state: EditorState) => readonly TextRange[],
): PluginView {
  const style = document.createElement('style');
  style.dataset['qvFolds'] = id;
  let placed: PlacedRanges | null = null;

  const write = (rule: string) => {
    if (style.textContent === rule) return;
    style.textContent = rule;
    // Another sheet, even an empty one, makes the browser style the whole page anew.
    if (!style.isConnected) document.head.append(style);
  };

  const place = ({ dom, state }: EditorView) => {
    const ranges = rangesOf(state);
    if (placed && isStillPlaced(placed, ranges, dom)) return;
    const blocks = ranges.length > 0 ? [...dom.children].filter((child) => !child.matches(WIDGET)) : [];
    const isDrawn = ranges.length === 0 || blocks.length === state.doc.childCount;
    if (!isDrawn && placed?.isDrawn !== false) {
      const counts = `${blocks.length} blocks drawn for ${state.doc.childCount}`;
      logErrorOnly('editor.foldSheet', new Error(`fold_sheet_unplaced: ${counts}`));
    }
    const hidden = isDrawn ? ranges : [];
    write(hidden.length > 0 ? hidingRule(id, hidden) : '');
    placed = {
      ranges,
      isDrawn,
      count: dom.childElementCount,
      edges: hidden.flatMap((range) => edgesOf(blocks, range)),
    };
  };

  place(editor);
  return {
    update: place,
    destroy: () => style.remove(),
  };
}

const WIDGET = '.ProseMirror-widget';

function hidingRule(id: string, ranges: readonly TextRange[]): string {
  const blocks = ranges.map(({ from, to }) => {
    return `:nth-child(n + ${from + 1} of :not(${WIDGET})):nth-child(-n + ${to} of :not(${WIDGET}))`;
  });
  return `[data-qv-folds="${id}"] > :is(${blocks.join(', ')}) { display: none !important; }`;
}

interface PlacedRanges {
  readonly ranges: readonly TextRange[];
  readonly isDrawn: boolean;
  readonly count: number;
  readonly edges: readonly Edge[];
}

/** Two elements that stand side by side where hidden blocks begin or end. */
type Edge = readonly [Element | undefined, Element | undefined];

function edgesOf(blocks: readonly Element[], { from, to }: TextRange): Edge[] {
  return [
    [blocks[from - 1], blocks[from]],
    [blocks[to - 1], blocks[to]],
  ];
}

/** Looks at the edges alone, for this is asked after every key stroke. */
function isStillPlaced({ ranges, count, edges }: PlacedRanges, now: readonly TextRange[], editor: Element): boolean {
  if (ranges !== now) return false;
  if (now.length === 0) return true;
  if (count !== editor.childElementCount) return false;
  return edges.every(([above, below]) => !above || !below || above.nextElementSibling === below);
}
