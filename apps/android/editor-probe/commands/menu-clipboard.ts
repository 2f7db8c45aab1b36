/** The app's menu for copying, and for the files behind images and attachments. The app does both with what it is told. */
import type { Node } from '@milkdown/kit/prose/model';
import { NodeSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { nonEmptyTextOr } from '@/domain/unknown-value';
import { applyAtCaret } from '@/editor/document/changes';
import { titleWithoutMarkers } from '@/text/images/image-title';
import { nearestNodeOfType } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import { sendClipboard } from '../page/clipboard-event';
import type { CommandTable } from './command-table';

export const menuClipboardCommands: CommandTable = {
  'AND-114': (_command, { view }) => sendClipboard(view, { isCut: true }),
  'AND-115': (_command, { view }) => sendClipboard(view),
  'AND-116': (_command, { view }) => sendClipboard(view, { isPlain: true }),
  'AND-117': (_command, { view }) => sendFile(view, { copy: true }),
  'AND-1265': (_command, { view }) => sendFile(view, { copy: false }),
  'AND-119': (_command, handle) => handle.selectAll(),
  'AND-120': ({ value }, { view }) => applyAtCaret(view, ({ tr }) => tr.insertText(String(value)).scrollIntoView()),
};

/**
 * Tells the app which file stands behind a node. Nothing is copied or opened here; `copy` only
 * goes along in the event.
 */
function sendFile({ state }: EditorView, { copy }: { readonly copy: boolean }): void {
  const { selection } = state;
  // A selected node is taken whatever its type, so it is judged by its own attributes. With any
  // other selection the nearest image is used.
  const { attrs }: Node = selection instanceof NodeSelection ? selection.node : nearestNodeOfType(state, 'image').node;
  const url = nonEmptyTextOr(attrs['src'], nonEmptyTextOr(attrs['url'], ''));
  // A selected node that has neither `src` nor `url` ends here, before an event goes out.
  if (!url) throw new Error('select_block_first');
  const title = titleWithoutMarkers(nonEmptyTextOr(attrs['title'], ''));
  // The first one with text wins: `name`, then the title without its markers, then `alt`. With no
  // name, a title of "Plan" and an `alt` of "photo", the app gets "Plan".
  const name = nonEmptyTextOr(attrs['name'], nonEmptyTextOr(title, nonEmptyTextOr(attrs['alt'], '')));
  sendEditorEvent('noteFile', { url, name, mime: nonEmptyTextOr(attrs['mime'], ''), copy });
}
