/**
 * The buttons that blocks have in the note, which on a phone mostly open something of the app. They leave caret, focus and
 * keyboard as they are, and work in a note that is only read, too.
 */
import { NodeSelection, Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import { isNode } from '@/text/note-schema/note-types';
import { blockInfo } from '../blocks/at-selection';
import { moveBlockGroup } from '../blocks/move-group';
import { reportEditorError, sendEditorEvent } from '../bridge/events';

/** Works on the selected block, which is the one that has the button. */
type Action = (view: EditorView, block: Element) => void;

/** By what their icons show. */
const ATTACHMENT_ACTIONS: ReadonlyMap<string, Action> = new Map<string, Action>([
  ['keyboard_arrow_up', (view) => moveBlockGroup(view, 'up')],
  ['keyboard_arrow_down', (view) => moveBlockGroup(view, 'down')],
  ['drag_indicator', ({ state }) => sendEditorEvent('context', { kind: 'block', ...blockInfo(state) })],
  ['zoom_out_map', (view) => sendAttachment(view, { isShown: true })],
  ['download', (view) => sendAttachment(view, { isShown: false })],
]);

export function leaveControlsToApp(view: EditorView): void {
  const press = (event: Event) => {
    const control = event.target instanceof Element ? event.target.closest('.qv-attachment-act') : null;
    const block = control?.closest('.qv-attachment-tile');
    const isOtherKey = event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== ' ';
    if (!control || !block || isOtherKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The button itself would act now.
    if (event.type === 'mousedown') return;
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(view.posAtDOM(block, 0)))));
    ATTACHMENT_ACTIONS.get(control.textContent)?.(view, block);
  };
  for (const type of ['mousedown', 'click', 'keydown']) view.dom.addEventListener(type, press, true);
}

/** The app fetches files from the web alone. What lies on another device is out of its reach. */
function sendAttachment({ state: { selection } }: EditorView, { isShown }: { readonly isShown: boolean }): void {
  const file = selection instanceof NodeSelection && isNode(selection.node, 'attachment_block') ? selection.node : null;
  const { url, name, mime } = file?.attrs ?? {};
  if (/^https:/i.test(String(url))) {
    sendEditorEvent('attachment', { url, name: name ?? '', mime: mime ?? '', view: isShown });
  } else {
    reportEditorError(translateNow('editor.attach.notOnPhone'));
  }
}
