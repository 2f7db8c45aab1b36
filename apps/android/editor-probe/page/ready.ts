/** What happens once, when the editor can be read and its journal is armed: the page measures itself and says "ready". */
import type { SessionHandle } from '@/components/editor/handle/editor-handle';
import { sendEditorEvent } from '../bridge/events';
import { type EditorPageMetrics, page } from './state';

export function editorReady(handle: SessionHandle): EditorPageMetrics {
  page.handle = handle;
  const metrics: EditorPageMetrics = {
    openMs: performance.now() - page.openedAt,
    chars: handle.getText().length,
    replayed: page.note?.replay !== undefined,
    domNodes: document.getElementsByTagName('*').length,
  };
  sendEditorEvent('ready', { ...metrics });
  return metrics;
}
