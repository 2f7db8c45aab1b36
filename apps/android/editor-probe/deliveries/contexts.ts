/** What the app needs to know of the note and of the person's place in it, before it listens or asks the assistant. */
import { nonEmptyTextOr, type UnknownRecord } from '@/domain/unknown-value';
import type { SessionHandle } from '@/editor/session/session-handle';
import { touchesTranscriptBlocks } from '@/text/transcript/touches-transcript';
import { flushDurableNote } from '../bridge/durability';
import { sendEditorEvent } from '../bridge/events';
import { currentNote } from '../page/note-text';
import { rememberPlace } from './places';
import { caretInText, selectionInText, type SelectedText } from './positions';

/** The place at the caret is remembered: whatever is heard lands there, however the note changes meanwhile. */
export async function sendCaptureContext({ value }: UnknownRecord, handle: SessionHandle): Promise<void> {
  await flushDurableNote();
  const { view } = handle;
  const { text: body } = currentNote();
  const slot = crypto.randomUUID();
  if (view.editable) rememberPlace(view, slot, view.state.selection.head);
  const anchor = view.editable ? caretInText(handle, body) : -1;
  sendEditorEvent('captureContext', { anchor, slot, route: nonEmptyTextOr(value, 'dictate'), body });
}

export async function sendAssistantContext(command: UnknownRecord, handle: SessionHandle): Promise<void> {
  const action = nonEmptyTextOr(command['action'], '');
  const inspector = command['inspector'] === true;
  const saved = !inspector || command['save'] === true;
  if (saved) await flushDurableNote();

  const { doc, selection } = handle.view.state;
  const isCrossing = !selection.empty && touchesTranscriptBlocks(doc, selection.from, selection.to);
  if (isCrossing && action) throw new Error('selection_crosses_transcript');
  const { text: body } = currentNote();
  const range = saved && !selection.empty && !isCrossing ? rangeFor(action, handle, body) : null;
  sendEditorEvent('assistantContext', {
    body,
    selection: handle.getSelectedText(),
    prompt: String(command['value']),
    action,
    range,
    inspector,
    saved,
  });
}

/** An action changes the range. Without one the app only shows what is selected, and can do without. */
function rangeFor(action: string, handle: SessionHandle, body: string): SelectedText | null {
  try {
    return selectionInText(handle, body);
  } catch (failure) {
    if (action) throw failure;
    return null;
  }
}
