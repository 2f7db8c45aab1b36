/**
 * What goes onto the clipboard when something is copied from a note: HTML, plain text and RTF for other programs, and the
 * name under which this page finds the blocks themselves again.
 */
import { DOMSerializer, Fragment, type Node, type Schema, type Slice } from '@milkdown/kit/prose/model';
import { noteTypes } from '../note-schema/note-types';
import { drawBoxes } from './check-lists';
import { flattenBlocksForClipboard, sanitizeClipboardHtml, wikiLinksToLabels } from './clipboard-html';
import { wrapRtfDocument } from './clipboard-rtf';
import { clipboardHtmlToText } from './clipboard-text';
import { showResults } from './shown-results';
import { CLIPBOARD_SLICE_ATTR, registerClipboardSlice, shareClipboardSlice, stripExcludedNodes } from './slice-store';

export interface ClipboardPayload {
  readonly text: string;
  readonly html: string;
  readonly rtf: string;
  /** The name of the copy in this page, if it was kept. */
  readonly internal: string | null;
}

interface ClipboardOptions {
  readonly document?: Document;
  /** The font of the note on the screen. */
  readonly fontFamily?: string;
  /** The whole of which a part is copied. */
  readonly note?: Node | undefined;
}

export const EMPTY_PAYLOAD: ClipboardPayload = { text: '', html: '', rtf: '', internal: null };

export function serializeSelectionForClipboard(
  slice: Slice,
  schema: Schema,
  options?: ClipboardOptions,
): ClipboardPayload {
  const copied = stripExcludedNodes(slice);
  if (copied.size === 0) return EMPTY_PAYLOAD;
  const container = serializeFragmentForClipboard(copied.content, schema, options);
  const internal = registerClipboardSlice(copied);
  if (internal) container.setAttribute(CLIPBOARD_SLICE_ATTR, internal);
  shareClipboardSlice(internal);
  return {
    text: clipboardHtmlToText(container),
    html: container.outerHTML,
    rtf: wrapRtfDocument(container),
    internal,
  };
}

/** The content in ordinary HTML. */
export function serializeFragmentForClipboard(
  fragment: Fragment,
  schema: Schema,
  { document: page = document, fontFamily = '', note }: ClipboardOptions = {},
): HTMLElement {
  const container = page.createElement('div');
  const isRows = fragment.firstChild?.type.spec['tableRole'] === 'row';
  // Selected cells come as rows, and in HTML a row without its table falls apart.
  const content = isRows ? Fragment.from(noteTypes({ schema }).table.create(null, fragment)) : fragment;
  container.append(DOMSerializer.fromSchema(schema).serializeFragment(content, { document: page }));
  flattenBlocksForClipboard(container);
  wikiLinksToLabels(container);
  sanitizeClipboardHtml(container);
  drawBoxes(container);
  if (note) showResults(container, content, note);
  if (fontFamily.trim() !== '') container.style.fontFamily = fontFamily.trim();
  return container;
}
