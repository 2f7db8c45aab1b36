/** While a modifier is held for selecting, the wheel would zoom the page: here it scrolls. That holds beside the text, too. */
import { Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { clamp } from '@/domain/numbers';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { findScrollContainer } from '../../scroll/editor-caret-scroll';

export const wheelWhileSelectingPlugin = $prose(() => new Plugin({ view: scrollInsteadOfZoom }));

function scrollInsteadOfZoom({ dom }: EditorView) {
  const scroll = (event: WheelEvent) => {
    // The note may have come into another pane.
    const scroller = findScrollContainer(dom);
    if (event.defaultPrevented || !scroller || !(hasCommandModifier(event) || event.shiftKey)) return;
    const isSideways = event.shiftKey && Math.abs(event.deltaX) > Math.abs(event.deltaY);
    const pixels = (isSideways ? event.deltaX : event.deltaY) * (PIXELS_BY_MODE[event.deltaMode] ?? 1);
    const room = Math.max(0, scroller.scrollHeight - scroller.clientHeight);
    scroller.scrollTop = clamp(scroller.scrollTop + pixels, 0, room);
    event.preventDefault();
  };
  const listening = new AbortController();
  const { signal } = listening;
  const listen = (element: HTMLElement) => element.addEventListener('wheel', scroll, { passive: false, signal });
  listen(dom);
  // To find it the page must be styled, which nobody who opens a note should wait for.
  requestAnimationFrame(() => {
    const pane = findScrollContainer(dom);
    if (!signal.aborted && pane instanceof HTMLElement && pane !== dom) listen(pane);
  });
  return { destroy: () => listening.abort() };
}

/** A wheel counts in pixels, lines or pages. */
const PIXELS_BY_MODE: readonly number[] = [1, 16, 800];
