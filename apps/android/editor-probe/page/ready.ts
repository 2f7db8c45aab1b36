/**
 * What happens once, when the note can be read and its journal is armed. The page can take commands from then on. All that
 * only an edited note needs comes with this module.
 */
import './settings';
import '@/editor/session/editing';
import { setCompletionAssistant } from '@/editor/plugins/autocomplete/completion-assistant';
import { tickTasksWhileReading } from '@/editor/plugins/tasks/task-access';
import type { SessionHandle } from '@/editor/session/session-handle';
import { sendEditorEvent } from '../bridge/events';
import { offerDrawings } from '../drawing/open-drawings';
import { answerGestures } from '../gestures';
import { leaveBlockMenuToApp } from '../gestures/block-menu';
import { offerImageRetries } from '../images/load-retry';
import { offerInserts } from '../insert-list/offer-inserts';
import { reportMarkTaps } from '../marks';
import { scheduleSpellCheck } from '../marks/spelling';
import { appAssistant } from '../suggestions/app-assistant';
import { keepCaretVisible, setCaretBounds } from './caret-visible';
import { watchDeletions } from './deletions';
import { currentNote } from './note-text';
import { reportSelection } from './selection-events';
import { page } from './state';

export { runEditorCommand } from '../commands';

// Runs while the module loads, so the assistant is set before anybody can call `editorReady`.
setCompletionAssistant(appAssistant);

export interface EditorPageMetrics {
  readonly openMs: number;
  readonly chars: number;
  readonly replayed: boolean;
  readonly domNodes: number;
}

/**
 * Expects `opened.at` to be an earlier `performance.now()` reading, because `openMs` is the plain
 * difference. The metrics go to the app with the `ready` event and to the caller as well.
 */
export function editorReady(handle: SessionHandle, opened: { at: number; isReplayed: boolean }): EditorPageMetrics {
  const { view } = handle;
  // Until this is set, `readyHandle` throws `editor_not_ready`, and with it every command that
  // goes through it.
  page.handle = handle;
  // Nothing can be undone yet, so sources whose id and editor text are both missing from the body
  // can go. After the first edit, an undo might need them again.
  page.blocks.forgetUnused(handle.getBodyMarkdown());
  // The desktop's blocks remember how they read before anybody changes them.
  currentNote();
  setCaretBounds(view, { top: 0, bottom: 0 });
  // Waits for the next frame, so that the caret is measured against the resized page.
  window.addEventListener('resize', () => requestAnimationFrame(() => keepCaretVisible(view)));
  const metrics: EditorPageMetrics = {
    openMs: performance.now() - opened.at,
    chars: handle.getText().length,
    replayed: opened.isReplayed,
    domNodes: document.getElementsByTagName('*').length,
  };
  // The listeners below are attached in the same run of the script, so no input from the person
  // comes between this event and them.
  sendEditorEvent('ready', { ...metrics });
  reportSelection(view.dom);
  watchDeletions(view.dom);
  leaveBlockMenuToApp(view);
  offerImageRetries(view.dom);
  reportMarkTaps(view);
  answerGestures(handle);
  offerDrawings(view);
  tickTasksWhileReading(view);
  scheduleSpellCheck(view);
  offerInserts(handle);
  return metrics;
}
