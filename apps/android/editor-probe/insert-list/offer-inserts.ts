/** Shows the list of what can be inserted. It is loaded with the first "/" that asks for it, for most notes never need it. */
import { useSlashMenu } from '@/editor/plugins/slash/slash-menu';
import type { EditorHandle } from '@/editor/handle/editor-handle';
import { reportEditorError } from '../bridge/events';

export function offerInserts(handle: EditorHandle): void {
  const stop = useSlashMenu.subscribe(({ view }) => {
    if (!view) return;
    stop();
    import('./insert-list').then(({ showInsertList }) => showInsertList(handle)).catch(reportEditorError);
  });
}
