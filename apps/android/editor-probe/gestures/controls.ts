/**
 * The buttons that blocks have in the note, which on a phone mostly open something of the app. They leave caret, focus and
 * keyboard as they are, and work in a note that is only read, too.
 */
import { NodeSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import { isNode } from '@/text/note-schema/note-types';
import { blockInfo } from '../blocks/at-selection';
import { moveBlockGroup } from '../blocks/move-group';
import { reportEditorError, sendEditorEvent } from '../bridge/events';
import { toggleTranscriptPlayback, transcriptContextFields, transcriptSectionOfElement } from '../transcripts';
import { placeCaretIn } from './drawn-nodes';

type Action = (view: EditorView, control: Element) => void;

const BLOCKS = '.qv-turn, .qv-transcription-block, .qv-attachment-tile';

/** The app's menus work on the selected block: here the one that has the control. */
function onItsBlock(act: Action): Action {
  return (view, control) => {
    const block = control.closest(BLOCKS);
    if (!block) return;
    placeCaretIn(view, block);
    act(view, block);
  };
}

const CONTROLS: readonly (readonly [selector: string, action: Action])[] = [
  ['.qv-turn-play, .qv-transcript-player-toggle', toggleTranscriptPlayback],
  ['.qv-turn-rename', onItsBlock(() => sendEditorEvent('nativeAction', { id: 'AND-834' }))],
  ['.qv-transcript-source', onItsBlock(() => sendEditorEvent('nativeAction', { id: 'AND-840' }))],
  ['.qv-transcript-more, .qv-transcript-remove', onItsBlock(sendTranscriptMenu)],
  ['.qv-attachment-dl', onItsBlock((view) => sendAttachment(view, { isShown: false }))],
  ['.qv-attachment-view', onItsBlock((view) => sendAttachment(view, { isShown: true }))],
  [
    '.qv-attachment-drag',
    onItsBlock(({ state }) => sendEditorEvent('context', { kind: 'block', ...blockInfo(state) })),
  ],
  ['.qv-attachment-up', onItsBlock((view) => void moveBlockGroup(view, 'up'))],
  ['.qv-attachment-down', onItsBlock((view) => void moveBlockGroup(view, 'down'))],
  ['.qv-code-block-copy', sendCode],
];

export function leaveControlsToApp(view: EditorView): void {
  const press = (event: Event) => {
    const { target, type } = event;
    const isOtherKey = event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== ' ';
    if (!(target instanceof Element) || isOtherKey) return;
    const [selector = '', act] = CONTROLS.find(([each]) => target.closest(each)) ?? [];
    const control = act && target.closest(selector);
    if (!control) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The control itself would act now.
    if (type !== 'mousedown') act(view, control);
  };
  for (const type of ['mousedown', 'click', 'keydown']) view.dom.addEventListener(type, press, true);
}

function sendTranscriptMenu(view: EditorView, block: Element): void {
  const { top, bottom } = block.getBoundingClientRect();
  const status = transcriptContextFields(view.state, transcriptSectionOfElement(view, block));
  sendEditorEvent('context', { kind: 'transcription', ...status, top, bottom });
}

/** A web view lets no page write to the clipboard. */
function sendCode(view: EditorView, control: Element): void {
  const code = view.state.doc.resolve(view.posAtDOM(control, 0)).parent;
  sendEditorEvent('clipboard', { text: code.textContent, html: '' });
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
