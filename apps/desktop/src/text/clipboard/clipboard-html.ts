/**
 * Turns what the editor draws into HTML that any program can show: our own blocks become ordinary ones, and nothing
 * stays that could run or load from elsewhere. All functions change the container that they are given.
 */
import { translateNow } from '@/foundation/i18n/translate';
import { cropFrameAttributes, readCropFrame } from '../images/image-html';
import { findWikiLinks } from '../note-text/wiki-links';
import { parseSpeakerOrdinalLabel } from '../transcript/speaker-labels';

/**
 * The blank at the end of the first half matters: the names are split at single blanks, so without
 * it `p` and `pre` would join to `ppre`, and neither would count as a block. Plain text and RTF
 * ask this same list where a paragraph ends, so a new name changes them as well as what the HTML
 * may keep.
 */
const BLOCKS =
  'address article aside blockquote caption div figcaption figure footer h1 h2 h3 h4 h5 h6 header hr li main nav ol p ' +
  'pre section table tbody td tfoot th thead tr ul';
const BLOCK_ELEMENTS: ReadonlySet<string> = new Set(BLOCKS.split(' '));
const INLINE = 'a b br code col colgroup del em i img ins kbd label mark s small span strong sub sup time u';
const ALLOWED_ELEMENTS: ReadonlySet<string> = new Set([...BLOCK_ELEMENTS, ...INLINE.split(' ')]);

export function isBlockElement({ localName }: Element): boolean {
  return isBlockName(localName);
}

export function isBlockName(name: string): boolean {
  return BLOCK_ELEMENTS.has(name);
}

// Our own blocks

export function flattenBlocksForClipboard(container: Element): void {
  for (const element of all(container, `.qv-processing-block, .qv-live-block, ${block('html-comment')}`))
    element.remove();
  // An `input` isn't among the allowed elements and would end as an empty span, so its state has
  // to become text here.
  for (const box of all(container, 'input[type="checkbox"]')) {
    box.replaceWith(taskPrefix(box.hasAttribute('checked')));
  }
  // Word processors know the line, but not the element.
  for (const struck of all(container, 'del')) struck.setAttribute('style', 'text-decoration: line-through');
  // The language moves to the class because `sanitizeClipboardHtml` drops `data-language` from
  // `pre`, but keeps a class such as `language-py` on `code`.
  for (const code of all(container, 'pre[data-language] > code')) {
    code.className = `language-${code.parentElement?.dataset['language']}`;
  }
  // Blocks are found by their class or data, which `withElementName` doesn't carry over. Whatever
  // needs these must read them from the old element.
  for (const turn of all(container, `.qv-turn, ${block('turn')}`)) flattenTurn(turn);
  for (const section of all(container, `section.qv-transcription-block, ${block('transcription')}`)) {
    const label = dataOf(section, 'label');
    const plain = withElementName(section, 'section');
    if (label) plain.prepend(paragraph(plain, label));
  }
  for (const attachment of all(container, `.qv-attachment, ${block('attachment')}`)) flattenAttachment(attachment);
  for (const callout of all(container, `aside.qv-callout, ${block('callout')}`)) withElementName(callout, 'blockquote');
  // A `div` has no closed state, so the folded part of a toggle is shown, too.
  for (const toggle of all(container, `details.qv-toggle, ${block('toggle')}, .qv-transcription-body`)) {
    withElementName(toggle, 'div');
  }
}

function block(kind: string): string {
  return `[data-quenvarlis-block="${kind}"]`;
}

function all(container: Element, selector: string): Element[] {
  // The array is made beforehand, so the loops can replace and remove elements while they run. Of
  // nested matches the outer one comes first.
  return Array.from(container.querySelectorAll(selector));
}

function dataOf(element: Element, name: string): string {
  return element.getAttribute(`data-${name}`)?.trim() ?? '';
}

export function taskPrefix(isDone: boolean): string {
  return isDone ? '[x] ' : '[ ] ';
}

/** The same content in a plain element. */
function withElementName(element: Element, name: string): Element {
  const plain = element.ownerDocument.createElement(name);
  // The children are moved, not copied, so a nested match that a caller has already collected
  // still stands in the container when it is reached. The attributes stay on the old element.
  plain.append(...element.childNodes);
  element.replaceWith(plain);
  return plain;
}

/** A bold text with what follows it. */
function paragraph({ ownerDocument }: Element, bold: string, behind = ''): Element {
  const strong = ownerDocument.createElement('strong');
  strong.textContent = bold;
  const element = ownerDocument.createElement('p');
  element.append(strong, behind);
  return element;
}

function flattenTurn(turn: Element): void {
  const speaker = translateNow('editor.meeting.speaker');
  // A turn without a name is called by its number: `data-ord="2"` gives the translated word for a
  // speaker and 2. With neither number it becomes 1.
  const number = dataOf(turn, 'ord') || dataOf(turn, 'speaker') || '1';
  const name = parseSpeakerOrdinalLabel(dataOf(turn, 'name') || `${speaker} ${number}`, speaker);
  const time = dataOf(turn, 'time');
  const plain = withElementName(turn, 'div');
  // A missing time is an empty text, and `&&` passes that on, so no empty brackets appear.
  plain.prepend(paragraph(plain, name, time && ` (${time})`));
}

function flattenAttachment(attachment: Element): void {
  const [name, url] = [dataOf(attachment, 'name'), dataOf(attachment, 'url')];
  const plain = attachment.ownerDocument.createElement('p');
  if (isSafeLink(url)) {
    const link = attachment.ownerDocument.createElement('a');
    link.setAttribute('href', url);
    link.textContent = name || url;
    plain.append(link);
  } else {
    // Without a link that other programs can open, the name has to do, and then the address. A
    // `data:` address would spill the whole file into the text, so `Attachment` stands there
    // instead.
    plain.textContent = name || (/^data:/i.test(url) ? '' : url) || 'Attachment';
  }
  attachment.replaceWith(plain);
}

/** Turns links between notes into plain labels for other programs. In code such a text is no link. */
export function wikiLinksToLabels(container: Element): void {
  for (const text of textsIn(container)) {
    if (text.parentElement?.closest('code, pre')) continue;
    const links = findWikiLinks(text.data);
    // From the last link to the first, since a replacement moves all that follows it. In `[[a]]
    // [[b|c]]` the links begin at 0 and 6; if the first shrank to `a` beforehand, the second would
    // begin at 2 and its offsets would be wrong. A blank label gives way to the target.
    for (const { from, to, label, target } of links.toReversed())
      text.replaceData(from, to - from, label.trim() || target);
  }
}

function textsIn(container: Element): Text[] {
  const texts: Text[] = [];
  const walker = container.ownerDocument.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts;
}

// What may leave

const REMOVED_ELEMENTS = 'script, style, iframe, object, embed, link, meta, base, form, textarea, select, button';

export function isSafeLink(url: string): boolean {
  // Names what may stay, so a relative address fails just as `javascript:` does. The pattern
  // begins at the first character; `dataOf` and `valueOf` have trimmed the address by then.
  return /^(?:https?|mailto|tel):/i.test(url);
}

function isSafeImageSource(url: string): boolean {
  // Of `data:` images just these bitmap kinds pass, as an SVG can hold scripts. A `blob:` address
  // means nothing outside the browser that made it, so it fails, too.
  return /^(?:https?:|data:image\/(?:png|jpe?g|gif|webp);base64,)/i.test(url);
}

export function sanitizeClipboardHtml(container: Element): void {
  // These go with their content, while other elements that aren't allowed lose just their name in
  // the loop below and leave their text.
  for (const element of all(container, REMOVED_ELEMENTS)) element.remove();
  for (const image of all(container, 'img')) {
    if (!isSafeImageSource(valueOf(image, 'src'))) image.replaceWith(imageTextLabel(image));
    else if (valueOf(image, 'alt') === '') image.setAttribute('alt', imageTextLabel(image));
  }
  for (const link of all(container, 'a')) if (!isSafeLink(valueOf(link, 'href'))) link.replaceWith(...link.childNodes);

  // Must come before the loop, which takes attributes away and may swap a frame for a span.
  const crops = clipboardCropFrames(container);
  for (const element of all(container, '*')) {
    const isAllowed = ALLOWED_ELEMENTS.has(element.localName);
    if (isAllowed && !element.hasAttributes() && !crops.has(element)) continue;
    const plain = isAllowed ? element : withElementName(element, 'span');
    // `element` is still the key for the crop and the source of the attributes when a span has
    // taken its place. The crop comes last, so a `style` in it replaces the filtered one as a
    // whole.
    const attributes = { ...allowedAttributes(element), ...crops.get(element) };
    // Everything is taken off and the permitted part set again, so an unknown attribute can't slip
    // through. An empty value means no attribute; an open task keeps `data-checked`, because
    // `false` is a text here.
    for (const name of plain.getAttributeNames()) plain.removeAttribute(name);
    for (const [name, value] of Object.entries(attributes)) if (value) plain.setAttribute(name, value);
  }
}

function valueOf(element: Element, name: string): string {
  return element.getAttribute(name)?.trim() ?? '';
}

const ATTRIBUTES: ReadonlyMap<string, readonly string[]> = new Map([
  ['a', ['href', 'title']],
  ['img', ['src', 'alt', 'title', 'width', 'height']],
  ['td', ['colspan', 'rowspan', 'scope']],
  ['th', ['colspan', 'rowspan', 'scope']],
]);

function allowedAttributes(element: Element): Record<string, string> {
  const names = ATTRIBUTES.get(element.localName) ?? [];
  const attributes = Object.fromEntries(names.map((name) => [name, valueOf(element, name)]));
  const start = valueOf(element, 'start');
  if (element.localName === 'ol' && /^\d+$/.test(start)) attributes['start'] = start;
  // The class must be one language name and nothing else: `language-py` passes, `language-py wide`
  // gives an empty text and so no class.
  if (element.localName === 'code') attributes['class'] = /^language-\S+$/.exec(element.className)?.[0] ?? '';
  if (isTask(element)) {
    attributes['data-item-type'] = 'task';
    attributes['data-checked'] = String(isDoneTask(element));
  }
  return { style: sanitizeInlineStyle(element), ...attributes };
}

export function isTask(element: Element): boolean {
  return element.localName === 'li' && element.getAttribute('data-item-type') === 'task';
}

export function isDoneTask(task: Element): boolean {
  return task.getAttribute('data-checked') === 'true';
}

const KEPT_STYLES = [
  'background-color',
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'line-height',
  'margin-inline-start',
  'margin-left',
  'text-align',
  'text-decoration',
  'white-space',
  'width',
];

export function sanitizeInlineStyle(element: Element): string {
  if (!(element instanceof HTMLElement) || !element.hasAttribute('style')) return '';
  // The style of a span that is never attached collects what may stay: `color:red;position:fixed`
  // comes out as `color: red;`. A property that isn't set reads as an empty text, and setting that
  // adds nothing.
  const kept = element.ownerDocument.createElement('span').style;
  for (const name of KEPT_STYLES) {
    const value = element.style.getPropertyValue(name);
    if (!/expression|url\s*\(/i.test(value)) kept.setProperty(name, value);
  }
  return kept.cssText;
}

/** The attributes for each cropped image and its frame, so that other programs crop it, too. */
function clipboardCropFrames(container: Element): ReadonlyMap<Element, Readonly<Record<string, string>>> {
  return new Map(
    all(container, 'img').flatMap((image) => {
      const [geometry, frame] = [readCropFrame(image), image.parentElement];
      // An image that isn't cropped adds nothing; a cropped one adds two entries, one for its
      // frame and one for itself.
      if (!geometry || !frame) return [];
      const attributes = cropFrameAttributes(geometry);
      return [[frame, attributes.frame] as const, [image, attributes.image] as const];
    }),
  );
}

/** The text in place of an image that can't be shown: its description, its title or its file. */
export function imageTextLabel(image: Element): string {
  const source = valueOf(image, 'src');
  // In `pics/cat%20one.png?x=1` the query is cut off, the last part that isn't empty is
  // `cat%20one.png`, and `decoded` makes it `cat one.png`. A `data:` source has no file name, so
  // without a description or title `Image` remains.
  const [path = ''] = /^data:/i.test(source) ? [] : source.split(/[?#]/, 1);
  const file = path.split(/[/\\]/).findLast((segment) => segment !== '') ?? '';
  return valueOf(image, 'alt') || valueOf(image, 'title') || decoded(file) || 'Image';
}

function decoded(text: string): string {
  try {
    // Throws on a stray percent sign, as in `100%.png`; such a name is shown as it is written.
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
