/**
 * Columns are resized by their borders: with the mouse over one, or after a tap on it, a handle shows there. While it is
 * dragged the note stays as it is. The other columns keep the width that they have, or the border would run away.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { type PointerDrag, startPointerDrag } from '../../drag/pointer-drag';
import {
  type ColumnWidths,
  fitColumnOnDoubleClick,
  previewColumnWidths,
  tableAt,
  tableElement,
  withColumnWidths,
} from './column-widths';

const RESIZE_HANDLE_REACH = 6;
const FINGER_REACH = 16;
const MIN_DRAG_COLUMN_WIDTH = 25;

export const columnResizePlugin = $prose(() => {
  let overlay: ResizeOverlay | undefined;
  // The reach also tells which pointer is meant: a finger counts on pointerup alone, mouse and pen
  // on pointermove alone. False lets the editor go on with the event.
  const hover = (reach: number) => (_view: EditorView, event: PointerEvent) => {
    const isFinger = event.pointerType === 'touch';
    if (isFinger === (reach === FINGER_REACH)) overlay?.show(event, reach);
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-column-resize-overlay'),
    view: (view) => {
      overlay = createResizeOverlay(view);
      return { destroy: overlay.destroy };
    },
    props: {
      handleDOMEvents: {
        pointermove: hover(RESIZE_HANDLE_REACH),
        pointerup: hover(FINGER_REACH),
        pointerleave: (_view, { pointerType, relatedTarget }) => {
          // A finger that is lifted leaves as well.
          if (pointerType === 'mouse') overlay?.leave(relatedTarget);
          return false;
        },
        dblclick: fitColumnOnDoubleClick,
      },
    },
  });
});

interface ResizeOverlay {
  show(event: PointerEvent, reach: number): void;
  /** The pointer left the editor. */
  leave(target: EventTarget | null): void;
  destroy(): void;
}

/** A column by its right border; on pages that run right to left, by its left one. */
interface ResizeHandle {
  readonly tableStart: number;
  readonly column: number;
  readonly x: number;
  /**
   * 1 where a move to the right widens the column, -1 where a move to the left does.
   */
  readonly direction: 1 | -1;
}

/**
 * Keeps one element on the page's body for the whole life of the view. `handle` is the border it
 * stands at, `drag` the latest drag; while that is active, neither hovering nor scrolling may move
 * or hide the element.
 */
function createResizeOverlay(view: EditorView): ResizeOverlay {
  const element = document.createElement('div');
  element.className = 'qv-column-resize-overlay';
  element.ariaHidden = 'true';
  element.hidden = true;
  document.body.append(element);
  let handle: ResizeHandle | null = null;
  let drag: PointerDrag | undefined;

  const place = (next: ResizeHandle | null) => {
    handle = next;
    element.hidden = !next;
    const box = next && tableElement(view, next.tableStart)?.parentElement?.getBoundingClientRect();
    if (!next || !box) return;
    element.style.left = `${Math.round(next.x - RESIZE_HANDLE_REACH / 2)}px`;
    element.style.top = `${Math.round(box.top)}px`;
    element.style.height = `${Math.round(box.height)}px`;
  };
  const hide = () => {
    if (!drag?.isActive()) place(null);
  };

  // Measures all columns once at the press. Each move is reckoned from those widths and only
  // previewed; the drop writes them in a single transaction, so one undo takes the whole drag
  // back.
  const resize = (press: PointerEvent) => {
    if (press.button !== 0 || !handle) return;
    press.preventDefault();
    const { tableStart, column, x, direction } = handle;
    const table = tableAt(view, tableStart);
    const widths = shownWidths(tableElement(view, tableStart), table.map.width);
    // From a width of 100, a dx of -90 would leave 10 and gives 25. With direction -1, a dx of -30
    // adds 30.
    const widthsAt = (dx: number): ColumnWidths => {
      const width = Math.max(MIN_DRAG_COLUMN_WIDTH, (widths.get(column) ?? 0) + dx * direction);
      return new Map(widths).set(column, Math.round(width));
    };
    drag = startPointerDrag(press, {
      capture: element,
      cursor: 'col-resize',
      claimEscape: true,
      onMove: ({ dx }) => {
        const next = widthsAt(dx);
        previewColumnWidths(view, table, next);
        // The handle follows the width really gained, not the pointer: in the case of 100 and -90
        // it moves by -75 and stops with the border.
        const moved = (next.get(column) ?? 0) - (widths.get(column) ?? 0);
        element.style.left = `${Math.round(x + moved * direction - RESIZE_HANDLE_REACH / 2)}px`;
      },
      onDrop: ({ dx }) => {
        // Nodes are immutable, so the same object at the same place means that the table hasn't
        // changed since the press and its cell positions still hold. A press without a move writes
        // no widths.
        const isSameTable = view.state.doc.resolve(tableStart).parent === table.table;
        if (isSameTable && dx !== 0) view.dispatch(withColumnWidths(view.state.tr, table, widthsAt(dx)));
      },
      // With no new widths, the preview shows again those that the table's node holds.
      onCancel: () => previewColumnWidths(view, table, new Map()),
      onEnd: () => place(null),
    });
  };

  const listening = new AbortController();
  const { signal } = listening;
  element.addEventListener('pointerdown', resize, { signal });
  element.addEventListener('pointerleave', ({ pointerType }) => pointerType === 'mouse' && hide(), { signal });
  // Scroll events don't bubble, so only capturing hears those of inner panes. The handle is placed
  // by screen coordinates and would be left standing beside its border.
  window.addEventListener('scroll', hide, { capture: true, passive: true, signal });

  return {
    show: (event, reach) => {
      // With a button held, as when text is being selected, no handle comes up.
      if (!drag?.isActive()) place(event.buttons === 0 ? findResizeHandle(view, event, reach) : null);
    },
    leave: (target) => {
      // Moving onto the handle leaves the editor too, but must not hide what is about to be
      // pressed.
      if (target !== element) hide();
    },
    destroy: () => {
      drag?.cancel();
      listening.abort();
      element.remove();
    },
  };
}

function findResizeHandle(view: EditorView, { clientX, target }: PointerEvent, reach: number): ResizeHandle | null {
  const cell = target instanceof Element && view.editable ? target.closest('td, th') : null;
  if (!cell || !view.dom.contains(cell)) return null;
  // The position inside the cell less one lies right before it, in the row. That is why
  // `start(-1)`, one level further up, is the start of the table's content.
  const $cell = view.state.doc.resolve(view.posAtDOM(cell, 0) - 1);
  const { left, right } = cell.getBoundingClientRect();
  const isReversed = getComputedStyle(cell).direction === 'rtl';
  const [start, end] = isReversed ? [right, left] : [left, right];
  const tableStart = $cell.start(-1);
  const { map } = tableAt(view, tableStart);
  // A cell over columns 1 and 2 has left 1 and right 3: its end border resizes column 2, its start
  // border column 0. The table's own outer start border belongs to no column, hence `first > 0`.
  const { left: first, right: next } = map.findCell($cell.pos - tableStart);
  const direction = isReversed ? -1 : 1;
  if (Math.abs(end - clientX) <= reach) return { tableStart, column: next - 1, x: end, direction };
  const isAtStart = Math.abs(start - clientX) <= reach && first > 0;
  return isAtStart ? { tableStart, column: first - 1, x: start, direction } : null;
}

/** The widths of all columns on the screen. */
function shownWidths(table: HTMLTableElement | null, columns: number): Map<number, number> {
  const boxes = Array.from(table?.querySelectorAll('col') ?? [], (column) => column.getBoundingClientRect().width);
  return new Map(boxes.slice(0, columns).map((width, column) => [column, Math.round(width)]));
}
