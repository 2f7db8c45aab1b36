/**
 * Proposed and present texts as the note would show them, drawn for reading. A text is read once for each editor, until its
 * review is over: it stands in several places, and they are drawn again and again. Nothing is asked of strangers for a
 * proposal: with the address of a picture it could tell them what the note says.
 */
import { DOMSerializer, type Fragment, type Node as DocumentNode } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isForeignPicture } from '@/text/images/asset-references';
import { IMAGE_CROP_FRAME_ATTR } from '@/text/images/image-html';
import { readImageNode } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { imageElementMarkdown, type ImageMarkdown } from '../../../markdown/image-markdown';
import { resolveImageDisplaySrc } from '../../images/image-services';
import { parserOf, readMarkdown } from '../landing/proposal-markdown';
import { reviewCleared } from '../review-events';

const readTexts = new WeakMap<EditorView, Map<string, DocumentNode | null>>();
reviewCleared.listen((view) => readTexts.delete(view));

/** Null for a text that can't be read, or holds nothing. */
export function renderMarkdown(view: EditorView, text: string): DocumentFragment | null {
  const read = readOnce(view, text);
  return read && renderContent(view, read.content);
}

/** A text that stands in a line, with the blanks around it. Null for one that needs more than a line. */
export function renderInLine(view: EditorView, text: string): DocumentFragment | null {
  const read = readOnce(view, text);
  const line = read?.childCount === 1 && isNode(read.firstChild, 'paragraph') ? read.firstChild : null;
  if (!line) return null;
  const rendered = renderContent(view, line.content);
  rendered.prepend(/^\s*/.exec(text)?.[0] ?? '');
  rendered.append(/(?<!\s)\s*$/.exec(text)?.[0] ?? '');
  return rendered;
}

/** A proposed text without the signs of Markdown. */
export function plainTextOf(view: EditorView, text: string): string {
  const read = readOnce(view, text);
  return read ? read.textBetween(0, read.content.size, '\n') : text;
}

export function renderContent(view: EditorView, content: Fragment): DocumentFragment {
  // A picture is loaded as soon as an element of this page has its address, on the screen or not.
  const inert = document.implementation.createHTMLDocument();
  const rendered = inert.createDocumentFragment();
  DOMSerializer.fromSchema(view.state.schema).serializeFragment(content, { document: inert }, rendered);
  for (const picture of rendered.querySelectorAll('img')) showPicture(view, picture);
  for (const link of rendered.querySelectorAll('a')) showAddress(link);
  return document.adoptNode(rendered);
}

function readOnce(view: EditorView, text: string): DocumentNode | null {
  const texts = readTexts.get(view) ?? new Map<string, DocumentNode | null>();
  readTexts.set(view, texts);
  const known = texts.get(text);
  if (known !== undefined) return known;
  const read = readMarkdown(parserOf(view.state), text.replace(/\r\n?/g, '\n'));
  texts.set(text, read);
  return read;
}

/** A press would lead the whole page away. */
function showAddress(link: HTMLAnchorElement): void {
  link.title = link.getAttribute('href') ?? '';
  link.removeAttribute('href');
}

/** Where the page loads a picture from, the note may not know: its own address is kept beside it. */
export const STORED_SRC_ATTR = 'data-stored-src';

const STORED_ALT_ATTR = 'data-stored-alt';

/**
 * Shows a picture of the proposal. One from the web that the note doesn't hold yet appears as its address until it is
 * taken.
 */
function showPicture(view: EditorView, picture: HTMLImageElement): void {
  const src = picture.getAttribute('src') ?? '';
  picture.setAttribute(STORED_SRC_ATTR, src);
  picture.draggable = false;
  if (!isForeignPicture(src) || picturesOf(view.state.doc).has(withoutFragment(src))) {
    picture.src = resolveImageDisplaySrc(view, src);
    return;
  }
  picture.setAttribute(STORED_ALT_ATTR, picture.alt);
  picture.removeAttribute('src');
  picture.alt = src;
}

const picturesOfNotes = new WeakMap<DocumentNode, ReadonlySet<string>>();

function picturesOf(doc: DocumentNode): ReadonlySet<string> {
  const known = picturesOfNotes.get(doc);
  if (known) return known;
  const pictures = new Set<string>();
  doc.descendants((node) => {
    if (isNode(node, 'image')) pictures.add(withoutFragment(readImageNode(node).src));
  });
  picturesOfNotes.set(doc, pictures);
  return pictures;
}

/** The address without the size and crop of the picture, which stand behind the "#". */
function withoutFragment(address: string): string {
  return address.split('#', 1)[0] ?? '';
}

/** A rendered picture, or the first one inside an element, as the note would write it. */
export function renderedImageMarkdown(element: Element): ImageMarkdown | null {
  const picture = element.matches('img') ? element : element.querySelector('img');
  if (!picture) return null;
  // In a document of its own nothing is loaded.
  const copy = document.implementation
    .createHTMLDocument()
    .importNode(picture.closest(`[${IMAGE_CROP_FRAME_ATTR}]`) ?? picture, true);
  const own = copy.matches('img') ? copy : copy.querySelector('img');
  own?.setAttribute('src', picture.getAttribute(STORED_SRC_ATTR) ?? '');
  const alt = picture.getAttribute(STORED_ALT_ATTR);
  if (alt !== null) own?.setAttribute('alt', alt);
  return imageElementMarkdown(copy);
}
