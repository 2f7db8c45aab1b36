/**
 * The page that the phone app loads into its web view for one note. It asks the app for the note and its journal, shows
 * the editor, and obeys the app's commands through `__quenvarEditor`. It opens no connection but to its own origin.
 */
import { createRoot } from 'react-dom/client';
import { confirmedJournal } from './bridge/durability';
import { raiseRevision } from './bridge/envelope';
import { reportEditorError } from './bridge/events';
import { handleAppMessage } from './bridge/messages';
import { type EditorCommand, runEditorCommand } from './commands';
import { setImageDisplayUrlResolver } from '@/components/editor/plugins/image-resize/imageView';
import { AndroidEditorRoot } from './page/AndroidEditorRoot';
import { toMediaProxyUrl } from './page/media-url';
import { editorReady } from './page/ready';
import { type EditorPageMetrics, type JournalRecovery, page, readyHandle } from './page/state';
import './styles.css';

const pageObject = {
  // A failed command is reported and not thrown again, so the promise given to the caller is
  // fulfilled either way and doesn't tell whether the command worked.
  command: (command: EditorCommand): Promise<void> => runEditorCommand(command).catch(reportEditorError),
  snapshot: () => ({
    markdown: readyHandle().getDocumentMarkdown(),
    document: readyHandle().view.state.doc.toJSON() as unknown,
    ...confirmedJournal(),
  }),
  // Read anew at each call, because the handle is put into the page's state after this object is
  // made.
  handle: () => page.handle,
  metrics: undefined as EditorPageMetrics | undefined,
};

declare global {
  interface Window {
    __quenvarEditor?: typeof pageObject;
  }
}

async function startEditorPage(root: HTMLElement): Promise<void> {
  const response = await fetch('/journal/recovery');
  if (!response.ok) throw new Error('local_recovery_failed');
  const note = (await response.json()) as JournalRecovery;
  page.note = note;
  // The note and its revision are in place before the app's messages are let in and before
  // anything is drawn.
  raiseRevision(note.revision);
  // Without the app's bridge object the page still draws the editor, but no message handler is
  // set.
  if (window.QuenvarEditor) window.QuenvarEditor.onmessage = handleAppMessage;
  const onReady: Parameters<typeof AndroidEditorRoot>[0]['onReady'] = (handle) => {
    pageObject.metrics = editorReady(handle);
  };
  createRoot(root).render(<AndroidEditorRoot note={note} onReady={onReady} />);
}

// From here to the listeners everything is set before the note is fetched, so the first drawing
// already finds the image resolver, and errors during the start are reported.
setImageDisplayUrlResolver(toMediaProxyUrl);
window.__quenvarEditor = pageObject;
window.addEventListener('error', (event) => reportEditorError(event.message));
window.addEventListener('unhandledrejection', (event) => reportEditorError(event.reason));

const root = document.getElementById('root');
if (root) {
  // A failed fetch or a bad answer ends here: the page shows, for example, "Error:
  // local_recovery_failed" in place of the editor.
  startEditorPage(root).catch((failure: unknown) => {
    root.textContent = String(failure);
    reportEditorError(failure);
  });
}
