/** Taps that the app answers: on pictures and links, and on a note that is only read, which can be written in from then on. */
import type { SessionHandle } from '@/editor/session/session-handle';
import { sendEditorEvent } from '../bridge/events';
import { page } from '../page/state';
import { PICTURE, placeCaretAt, placeCaretIn, selectDrawnNode } from './drawn-nodes';

export function answerTaps(handle: SessionHandle): void {
  const { view } = handle;
  view.dom.addEventListener('click', (event) => {
    const { target, defaultPrevented } = event;
    if (!(target instanceof Element)) return;
    const picture = target.closest('img')?.closest(PICTURE);
    const wikiLink = target.closest('[data-wikilink]');
    const link = target.closest('a');
    if (picture || wikiLink || link) event.preventDefault();

    if (picture) {
      selectDrawnNode(view, picture);
      sendEditorEvent('context', { kind: 'image' });
    } else if (wikiLink) {
      sendEditorEvent('wikilink', { target: wikiLink.getAttribute('data-wikilink') });
    } else if (link) {
      sendLink(handle, link);
    } else if (!view.editable && !defaultPrevented && !isControl(target, view.dom)) {
      beginToWrite(handle, event);
    }
  });
}

function sendLink({ view, getLinkContext }: SessionHandle, link: Element): void {
  placeCaretIn(view, link);
  const { top, bottom } = link.getBoundingClientRect();
  const shown = { href: link.getAttribute('href'), title: link.textContent, top, bottom };
  sendEditorEvent('link', { ...getLinkContext(), ...shown });
}

/** Whether a tap meets a button, a picture or the like, and no text to write in. */
function isControl(target: Element, editor: HTMLElement): boolean {
  const control = target.closest(
    `button, input, label, .qv-task-check, .qv-spoiler, ${PICTURE}, [contenteditable="false"]`,
  );
  return control !== null && control !== editor;
}

/** Words that were just selected stay selected. */
function beginToWrite({ view, focus }: SessionHandle, event: MouseEvent): void {
  if (document.getSelection()?.isCollapsed === false || !placeCaretAt(view, event)) return;
  page.setEditable(true);
  focus();
  sendEditorEvent('editAt');
}
