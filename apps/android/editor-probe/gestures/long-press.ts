/**
 * A long press asks for the menu of what lies under the finger, and the app shows it. On plain text and on links Chromium
 * selects a word instead, and brings up its own menu.
 */
import { NodeSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isDrawingTitle } from '@/editor/plugins/images/drawing-title';
import { readImageNode } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { blockInfo } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import { transcriptContextFields, transcriptSectionOfElement } from '../transcripts';
import { PICTURE, placeCaretAt, selectDrawnNode } from './drawn-nodes';
import { isHeld } from './held-press';

/** By then Chromium has selected what is under the finger, if it does, and the editor knows. */
const SELECTION_MS = 60;

export function answerLongPresses(view: EditorView): void {
  view.dom.addEventListener('contextmenu', (event) => {
    const { target } = event;
    if (!(target instanceof Element)) return;
    const wikiLink = target.closest('[data-wikilink]');
    const picture = target.closest(PICTURE);
    if (wikiLink && isHeld(wikiLink)) {
      event.preventDefault();
      sendEditorEvent('wikilinkBeside', { target: wikiLink.getAttribute('data-wikilink') });
    } else if (picture && isHeld(picture)) {
      event.preventDefault();
      setTimeout(() => {
        selectDrawnNode(view, picture);
        sendMenu(view, 'image', picture);
      }, SELECTION_MS);
    } else {
      askForBlockMenu(view, event, target);
    }
  });
}

function askForBlockMenu(view: EditorView, event: MouseEvent, target: Element): void {
  const kind = target.closest('table') ? 'table' : target.closest(TRANSCRIPT) ? 'transcription' : null;
  if (!kind) return;
  const isAlone = !view.editable && document.getSelection()?.isCollapsed !== false;
  if (isAlone) event.preventDefault();
  setTimeout(() => {
    // Chromium moves the caret only where something can be typed.
    if (isAlone) placeCaretAt(view, event);
    if (view.state.selection.empty) sendMenu(view, kind, target);
  }, SELECTION_MS);
}

const TRANSCRIPT = '.qv-transcription-block';

function sendMenu(view: EditorView, kind: 'image' | 'table' | 'transcription', pressed: Element): void {
  const { top, bottom } = (pressed.closest(TRANSCRIPT) ?? pressed).getBoundingClientRect();
  const status = transcriptContextFields(view.state, transcriptSectionOfElement(view, pressed));
  const { selection } = view.state;
  const picture = selection instanceof NodeSelection && isNode(selection.node, 'image') ? selection.node : null;
  const drawing = kind === 'image' && { drawing: picture !== null && isDrawingTitle(readImageNode(picture).title) };
  sendEditorEvent('context', { kind, ...status, top, bottom, ...blockInfo(view.state), ...drawing });
}
