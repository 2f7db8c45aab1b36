/**
 * The page that the phone app loads into its web view for one note. It asks the app for the note and its journal, shows
 * the editor, and obeys the app's commands through `__quenvarEditor`. It opens no connection but to its own origin.
 */
import { setDefaultImageDisplayResolver } from '@/editor/plugins/images/image-services';
import { mayHoldTranscript } from '@/editor/plugins/transcript/transcript-view';
import type { SessionHandle } from '@/editor/session/session-handle';
import { applyDocumentLocale } from '@/foundation/i18n/locales';
import { registerUiLanguage } from '@/foundation/i18n/translate';
import { buildPlainTranscriptSectionHtml, buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { deliveries } from './bridge/deliveries';
import { reportEditorError } from './bridge/events';
import { handleAppMessage } from './bridge/messages';
import { uiLanguage } from './page/language';
import { toMediaProxyUrl } from './page/media-url';
import { currentNote, textForEditor } from './page/note-text';
import { openEditor } from './page/open-editor';
import type { EditorPageMetrics } from './page/ready';
import { fetchRecovery } from './page/recovery';
import { page } from './page/state';
import './styles.css';

const openedAt = performance.now();

const pageObject = {
  command: (command: unknown): Promise<void> => runCommand(command).catch(reportEditorError),
  snapshot: () => {
    const { text, editorDocument } = currentNote();
    return { markdown: text, document: editorDocument.document, ...page.durable };
  },
  handle: () => page.handle,
  /** Writes transcripts in the form in which a note holds them, for notes that aren't open. */
  transcriptMarkdown: { diarized: buildTranscriptSectionHtml, plain: buildPlainTranscriptSectionHtml },
  metrics: undefined as EditorPageMetrics | undefined,
};

declare global {
  interface Window {
    __quenvarEditor?: typeof pageObject;
  }
}

/** All that a note needs beyond being seen. It comes while the person looks at the first lines. */
const loadReadyPage = () => import('./page/ready');

/** Commands run in the order in which the app gives them, also those that come before they are loaded. */
async function runCommand(command: unknown): Promise<void> {
  const { runEditorCommand } = await loadReadyPage();
  await runEditorCommand(command);
}

registerUiLanguage(() => uiLanguage);
applyDocumentLocale(uiLanguage);
setDefaultImageDisplayResolver(toMediaProxyUrl);
window.__quenvarEditor = pageObject;
window.addEventListener('error', (event) => reportEditorError(event.message));
window.addEventListener('unhandledrejection', (event) => reportEditorError(event.reason));

const root = document.getElementById('root');
if (root) {
  startEditorPage(root).catch((failure: unknown) => {
    root.textContent = String(failure);
    reportEditorError(failure);
  });
}

async function startEditorPage(element: HTMLElement): Promise<void> {
  const { documentId, title, revision, delivered, body, replay } = await fetchRecovery();
  page.documentId = documentId;
  page.title = title;
  page.durable = { ...page.durable, revision };
  for (const id of delivered) deliveries.delivered.add(id);
  const isLazy = new URLSearchParams(location.search).get('lazy') !== 'false';
  document.documentElement.dataset['lazy'] = String(isLazy);

  const content = textForEditor(body, replay?.editorDocument);
  if (window.QuenvarEditor) window.QuenvarEditor.onmessage = handleAppMessage;
  // What the note holds is to look right at once.
  if (mayHoldTranscript(content)) await import('@/editor/plugins/transcript/transcript-looks');
  const onReady = async (handle: SessionHandle) => {
    const { editorReady } = await loadReadyPage();
    pageObject.metrics = editorReady(handle, { at: openedAt, isReplayed: replay !== undefined });
  };
  openEditor(element, { content, replay, whenShown: loadReadyPage, onReady });
}
