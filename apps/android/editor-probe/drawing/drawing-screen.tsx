/** Shows a drawing over the whole page. Loaded with the first one; the whiteboard itself follows while the page says so. */
import { lazy, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import type { DrawingContext } from '@/editor/plugins/drawing/drawing-context';
import { setDrawingStoreHost } from '@/editor/plugins/drawing/drawing-journal';
import { setDrawingAnchor } from '@/editor/plugins/drawing/drawing-anchor';
import { loadDrawingPanel } from '@/editor/plugins/drawing/screen/load-drawing-panel';
import { DrawingErrorBoundary, NoteDrawingLoading } from '@/editor/plugins/drawing/screen/NoteDrawingSurface';
import { type DrawingRequest, registerDrawingCloser } from '@/editor/plugins/drawing/open-request';
import { isDrawingTitle } from '@/editor/plugins/images/drawing-title';
import { translateNow } from '@/foundation/i18n/translate';
import { readImageNode } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { flushDurableNote } from '../bridge/durability';
import { reportEditorError, sendEditorEvent } from '../bridge/events';
import { page, readyHandle } from '../page/state';
import { appFiles, fetchOwner, uploadDrawing } from './app-files';
import { createDrawingSessionStore } from './drawing-store';

/**
 * Null until the first drawing is opened, then the owner that was fetched last. The store asks
 * `identity` for it, so a change of account needs no new host.
 */
let accountId: string | null = null;

setDrawingStoreHost({ bridge: createDrawingSessionStore(appFiles), identity: () => accountId });

export async function openDrawing(request: DrawingRequest): Promise<void> {
  const { view } = request;
  accountId = await fetchOwner();
  // The panel puts its own way of closing in here through `takeClose`; until then the layer is
  // just hidden. The registered closer reads the variable when it runs, so it gets whichever is
  // current.
  let close = async () => hide();
  const release = await registerDrawingCloser(() => close());

  const layer = document.createElement('div');
  layer.className = 'qv-phone-drawing';
  const root = createRoot(layer);
  const note = document.getElementById('root');
  // Ends the drawing once: a second call finds the layer gone and returns. The observer stops
  // before the unmount, because React throws when an unmounted root is rendered again. `inert`
  // goes before the focus, as nothing inside an inert element can take it.
  const hide = () => {
    if (!layer.isConnected) return;
    editability.disconnect();
    root.unmount();
    layer.remove();
    note?.removeAttribute('inert');
    release();
    setDrawingAnchor(view, null);
    sendEditorEvent('drawing', { open: false });
    view.focus();
  };

  const isCurrent = () => layer.isConnected && view.editable;
  const context = { ...contextOf(request, accountId), close: hide, isCurrent };
  const takeClose = (given: () => Promise<void>) => {
    close = given;
  };
  // Made once for each opening and outside `render`, since a new lazy component in every render
  // would mount the panel afresh and lose its state. React also remembers a failed load, so the
  // next opening needs a new one to try again.
  const DrawingPanel = lazy(loadDrawingPanel);
  const render = () =>
    root.render(
      <DrawingErrorBoundary close={hide}>
        <Suspense fallback={<NoteDrawingLoading close={hide} />}>
          <DrawingPanel context={context} readOnly={!view.editable} onCloseReady={takeClose} />
        </Suspense>
      </DrawingErrorBoundary>,
    );
  // `view.editable` isn't React state, so the changed attribute is what makes the panel get its
  // new `readOnly`.
  const editability = new MutationObserver(render);
  editability.observe(view.dom, { attributeFilter: ['contenteditable'] });

  // Keys would go on into the note.
  note?.setAttribute('inert', '');
  document.body.append(layer);
  sendEditorEvent('drawing', { open: true });
  render();
}

function contextOf(request: DrawingRequest, account: string): Omit<DrawingContext, 'close' | 'isCurrent'> {
  const { documentId = '', title } = page;
  return {
    ...placeOf(request),
    owner: { accountId: account, kind: 'document', id: documentId, panelId: documentId },
    documentId,
    title: title || translateNow('editor.drawing.title'),
    view: request.view,
    // Flushes first, so the text it answers is read after the flush has succeeded. Publishing
    // looks for the picture in that text.
    persist: async () => {
      await flushDurableNote();
      return readyHandle().getDocumentMarkdown();
    },
    report: reportEditorError,
    download: false,
    upload: uploadDrawing,
  };
}

/**
 * Without a position, the start of the selection is taken and there is no source. At an image, its
 * address becomes the source, and `annotate` is true unless the title is that of a drawing.
 */
function placeOf({ view, pos }: DrawingRequest): Pick<DrawingContext, 'pos' | 'source' | 'annotate'> {
  const { doc, selection } = view.state;
  const node = pos === undefined ? null : doc.nodeAt(pos);
  if (!isNode(node, 'image')) return { pos: pos ?? selection.from, source: null, annotate: false };
  const { src, title } = readImageNode(node);
  return { pos: pos ?? selection.from, source: src, annotate: !isDrawingTitle(title) };
}
