/**
 * How a note asks for something that lies over it, a drawing or the assistant: with an event, for the editor doesn't know what
 * the page around it can show. Of drawings only one is open at a time.
 */
import type { EditorView } from '@milkdown/kit/prose/view';

export interface DrawingRequest {
  readonly view: EditorView;
  /** Of the picture to draw on. Without it a new drawing goes where the selection is. */
  readonly pos: number | undefined;
}

declare global {
  interface HTMLElementEventMap {
    'qv-drawing-open': CustomEvent<DrawingRequest>;
  }
}

/** Whether something took the request. A drawing that is there can be looked at in a note that can't be edited. */
export function requestDrawingOpen(view: EditorView, pos?: number): boolean {
  if (!view.editable && pos === undefined) return false;
  return isTaken(view, new CustomEvent('qv-drawing-open', { ...REQUEST, detail: { view, pos } }));
}

/** Calls the assistant into the note, for a button. Answers whether something took the request. */
export function requestInlineAiOpen(view: EditorView | null): boolean {
  return view !== null && view.editable && isTaken(view, new CustomEvent('qv-inline-ai-open', REQUEST));
}

const REQUEST = { bubbles: true, cancelable: true };

/** Whether somebody took the request: whoever does cancels its event. */
function isTaken(view: EditorView, request: Event): boolean {
  return !view.dom.dispatchEvent(request);
}

type Closer = () => Promise<void>;

let closeCurrent: Closer | null = null;
let registrations: Promise<unknown> = Promise.resolve();

/** Resolves once the drawing that was open before is closed. The answer releases the closer again. */
export function registerDrawingCloser(closer: Closer): Promise<() => void> {
  const registration = registrations.then(async () => {
    await closeCurrent?.();
    closeCurrent = closer;
    return () => {
      if (closeCurrent === closer) closeCurrent = null;
    };
  });
  // Another drawing can be opened after one that could not.
  registrations = registration.catch(() => undefined);
  return registration;
}

/** False when none was open. */
export async function closeOpenDrawing(): Promise<boolean> {
  if (!closeCurrent) return false;
  await closeCurrent();
  return true;
}
