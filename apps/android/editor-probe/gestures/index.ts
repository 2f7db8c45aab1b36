/** Fingers on the note: most taps and long presses open something that the app has, and do nothing in the page. */
import type { SessionHandle } from '@/editor/session/session-handle';
import { sendClipboard } from '../page/clipboard-event';
import { leaveControlsToApp } from './controls';
import { watchPresses } from './held-press';
import { answerLongPresses } from './long-press';
import { answerTaps } from './taps';

export function answerGestures(handle: SessionHandle): void {
  const { view } = handle;
  watchPresses(view.dom);
  leaveControlsToApp(view);
  answerTaps(handle);
  answerLongPresses(view);
  view.dom.addEventListener('cut', (event) => leaveCutToApp(handle, event), true);
}

/** The app keeps what is cut, and takes it out of the note when it has it. */
function leaveCutToApp({ view }: SessionHandle, event: ClipboardEvent): void {
  if (view.state.selection.empty) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  sendClipboard(view, { isCut: true });
}
