/** Which part of a note is on the screen, for what is drawn only there. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { findScrollContainer } from './editor-caret-scroll';

/** The area in which the editor scrolls: the window's where that is the page. */
export function scrollPaneBox({ dom }: EditorView): Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'> {
  const scroller = findScrollContainer(dom);
  if (scroller && scroller !== dom.ownerDocument.scrollingElement) return scroller.getBoundingClientRect();
  return { top: 0, bottom: window.innerHeight, left: 0, right: window.innerWidth };
}

/** Null when nothing of the note is in sight. */
export function visibleDocRange(view: EditorView): TextRange | null {
  const pane = scrollPaneBox(view);
  const editor = view.dom.getBoundingClientRect();
  const [top, bottom] = [Math.max(pane.top, editor.top) + 1, Math.min(pane.bottom, editor.bottom) - 1];
  if (bottom <= top) return null;
  const left = (editor.left + editor.right) / 2;
  const [first, last] = [top, bottom].map((height) => view.posAtCoords({ left, top: height })?.pos);
  if (first === undefined || last === undefined) return null;
  return { from: Math.min(first, last), to: Math.max(first, last) };
}

/** Whether the screen shows mostly what it showed before. */
export function isSameSight(before: TextRange | null, now: TextRange | null): boolean {
  if (!before || !now) return before === now;
  const least = Math.max(1, (before.to - before.from) / 2);
  return Math.abs(now.from - before.from) < least && Math.abs(now.to - before.to) < least;
}

/** Calls `look` in the frame after something scrolled, or the editor or the window changed its size. Answers how to stop. */
export function watchSight({ dom }: EditorView, look: () => void): () => void {
  let frame = 0;
  const schedule = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(look);
  };
  const { ownerDocument } = dom;
  const sizes = new ResizeObserver(schedule);
  sizes.observe(dom);
  ownerDocument.addEventListener('scroll', schedule, true);
  window.addEventListener('resize', schedule);
  return () => {
    cancelAnimationFrame(frame);
    sizes.disconnect();
    ownerDocument.removeEventListener('scroll', schedule, true);
    window.removeEventListener('resize', schedule);
  };
}
