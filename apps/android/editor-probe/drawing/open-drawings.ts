/**
 * Waits for the first drawing that the note asks for. Until then only this small module is there: the screen, and React with
 * it, would keep the note waiting.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type DrawingRequest, requestDrawingOpen } from '@/editor/plugins/drawing/open-request';
import { useHostInserts } from '@/editor/plugins/host-inserts';
import { setDrawingOpener } from '@/editor/plugins/images/image-services';
import { reportEditorError } from '../bridge/events';

export function offerDrawings(view: EditorView): void {
  setDrawingOpener(view, (pos) => requestDrawingOpen(view, pos));
  useHostInserts.setState({ drawing: (note) => void requestDrawingOpen(note) });
  view.dom.addEventListener('qv-drawing-open', (event) => {
    event.preventDefault();
    if (view.editable) openDrawing(event.detail).catch(reportEditorError);
  });
}

async function openDrawing(request: DrawingRequest): Promise<void> {
  const screen = await import('./drawing-screen');
  await screen.openDrawing(request);
}
