/**
 * HTML of other programs, in elements that a note knows. Office programs write lists as paragraphs with a painted bullet, and
 * a marker as the ground behind a text; browsers write down every style that an element has by itself.
 */
import { parseHtml } from '../note-text/parse-html';
import { makeTasks } from './check-lists';
import { dropPageLook } from './page-look';
import { hideResults } from './shown-results';

/** Whether a note wrote it, which needs none of this. */
export function isFromNote(html: string): boolean {
  return html.includes('data-pm-slice');
}

/** `text` stands on the clipboard beside it. */
export function readableHtml(html: string, text = ''): string {
  const content = parseHtml(html);
  const isOwn = isFromNote(html);
  if (!isOwn) makeReadable(content, html, text);
  hideResults(content);
  for (const code of content.querySelectorAll('pre > code[class*="language-"]')) nameLanguage(code);
  // Other programs have a sheet of styles in the head.
  return isOwn ? content.innerHTML : content.ownerDocument.head.innerHTML + content.innerHTML;
}

function makeReadable(content: HTMLElement, html: string, text: string): void {
  const isOffice = OFFICE.test(html);
  if (isOffice) {
    // First of all: whoever changes a style loses what only its own program understands.
    makeLists(content);
    writeOutSheets(content);
    for (const element of content.querySelectorAll<HTMLElement>('span[style*="background"]')) markHighlight(element);
    for (const line of content.querySelectorAll('p')) if (isBlank(line)) line.replaceChildren();
    for (const gap of content.querySelectorAll(':is(p, ul, ol, table, div) + br'))
      gap.replaceWith(content.ownerDocument.createElement('p'));
  }
  for (const element of content.querySelectorAll<HTMLElement>(MAYBE_UNSEEN)) if (isUnseen(element)) element.remove();
  for (const image of content.querySelectorAll('img')) if (EMOJI.test(image.alt)) image.replaceWith(image.alt);
  makeTasks(content, text);
  for (const details of content.querySelectorAll('details')) makeToggle(details);
  for (const struck of content.querySelectorAll<HTMLElement>('s, strike')) struck.style.textDecoration = 'line-through';
  for (const table of content.querySelectorAll('table')) if (isLongAndEmpty(table)) table.remove();
  for (const font of content.querySelectorAll<HTMLElement>('font')) keepFontAttributes(font);
  for (const element of content.querySelectorAll<HTMLElement>('[style]')) dropMeaninglessStyles(element);
  dropPageLook(content, isOffice);
  for (const row of content.querySelectorAll('[style*="flex"]')) keepGaps(row.children);
  keepGaps(content.querySelectorAll('span + [style*="margin-left"]:is(span, time, a, small)'));
  for (const block of content.querySelectorAll('pre:has(div, button)')) keepCode(block);
  for (const code of content.querySelectorAll('pre')) dropLastBreak(code);
}

/** A sheet of styles says for each kind of paragraph what the whole page looks like. Each element's own style goes before it. */
function writeOutSheets({ ownerDocument: page }: Element): void {
  const rules = Array.from(page.styleSheets).flatMap(({ cssRules }) => Array.from(cssRules));
  for (const rule of rules.toReversed()) {
    if (!(rule instanceof CSSStyleRule)) continue;
    for (const element of page.querySelectorAll<HTMLElement>(rule.selectorText)) {
      element.style.cssText = rule.style.cssText + element.style.cssText;
    }
  }
  for (const sheet of page.querySelectorAll('style')) sheet.remove();
}

/** Turns a `details` element into a foldable part of the note, or into a line if it hides nothing. */
function makeToggle(details: HTMLDetailsElement): void {
  const [summary] = details.children;
  if (summary?.localName !== 'summary') return;
  const line = details.ownerDocument.createElement('p');
  line.append(...summary.childNodes);
  summary.replaceWith(line);
  if (details.textContent.trim() === line.textContent.trim()) {
    details.replaceWith(line);
  } else {
    details.className = 'qv-toggle';
    details.dataset['collapsed'] = String(!details.open);
  }
}

/** What Chrome draws in place of a picture that it couldn't load, and copies along with it. */
const BROKEN_IMAGE = '#alttext-container';

/** What only programs read, and pictures that tell a stranger who opens the page, and would tell who opens the note. */
const MAYBE_UNSEEN = `[hidden]:not([hidden="until-found"]), [style*="display" i], img, ${BROKEN_IMAGE}`;

/** A picture without words for it, and no larger than this, is a face beside a name or an icon. */
const LARGEST_ICON = 48;

function isUnseen(element: HTMLElement): boolean {
  if (element.hidden || element.style.display === 'none' || element.matches(BROKEN_IMAGE)) return true;
  if (!(element instanceof HTMLImageElement)) return false;
  const { style } = element;
  const sides = [style.width || element.getAttribute('width'), style.height || element.getAttribute('height')];
  const largest = element.getAttribute('alt') === '' ? LARGEST_ICON : 1;
  const isSmall = (side: string | null) => /^\s*\d+(?:px)?\s*$/.test(side ?? '') && parseInt(side ?? '', 10) <= largest;
  return /^\s*file:/i.test(element.getAttribute('src') ?? '') || sides.some(isSmall);
}

/** A few empty rows may be there to be written in. */
const MOST_EMPTY_ROWS = 50;

function isLongAndEmpty(table: HTMLTableElement): boolean {
  return table.rows.length > MOST_EMPTY_ROWS && isBlank(table);
}

/** Many pages draw them as pictures. */
const EMOJI = /^(?=\P{ASCII})[\p{Emoji}\p{Emoji_Component}]+$/u;

/** Words that a page draws side by side may have no blank between them. */
function keepGaps(elements: Iterable<Element>): void {
  for (const element of elements) if (element.previousElementSibling) element.before(' ');
}

const OFFICE = /urn:schemas-microsoft-com:office|docs-internal-guid|content="(?:Libre|Open)Office/;

function keepFontAttributes(font: HTMLElement): void {
  const { style } = font;
  style.color ||= font.getAttribute('color') ?? '';
  style.fontFamily ||= font.getAttribute('face') ?? '';
}

/** Removes styles that say nothing: inherited ones, and those that the element has anyway. */
function dropMeaninglessStyles({ style, localName }: HTMLElement): void {
  for (const name of ['color', 'font-family', 'font-size']) {
    if (/^(?:inherit|initial|unset|revert|currentcolor|windowtext)$|var\(/i.test(style.getPropertyValue(name))) {
      style.removeProperty(name);
    }
  }
  if (/^(?:h[1-6]|th)$/.test(localName)) style.removeProperty('font-weight');
}

/** Chats draw the language and a button to copy the code into the block itself. */
function keepCode(block: Element): void {
  const [code, ...others] = block.querySelectorAll('code');
  if (code && others.length === 0) block.replaceChildren(code);
}

function nameLanguage(code: Element): void {
  const [, language = ''] = /(?:^|\s)language-(\S+)/.exec(code.className) ?? [];
  code.parentElement?.setAttribute('data-language', language);
}

/** Removes the line break at the end of a code block, which begins no other line. */
function dropLastBreak(code: Node): void {
  if (code.lastChild) dropLastBreak(code.lastChild);
  else if (code instanceof Text) code.data = code.data.replace(/\n$/, '');
}

function markHighlight(element: HTMLElement): void {
  const color = element.style.backgroundColor;
  if (/^(?:|transparent|white|rgb\(255, 255, 255\)|rgba\(.*, 0\))$/.test(color)) return;
  const mark = element.ownerDocument.createElement('mark');
  mark.style.backgroundColor = color;
  mark.append(...element.childNodes);
  element.append(mark);
}

function isBlank(line: Element): boolean {
  return line.textContent.trim() === '' && !line.querySelector('img');
}

interface OpenList {
  readonly element: Element;
  readonly key: string;
}

/** Each line says which list it belongs to, and how deep it stands there. Its bullet or number is a text that is ignored. */
function makeLists(content: Element): void {
  let open: OpenList[] = [];
  for (const line of content.querySelectorAll('p[style*="mso-list:"]')) {
    const [, level, id] = /mso-list:\s*l\d+\s+level(\d)\s+(lfo\d+)/.exec(line.getAttribute('style') ?? '') ?? [];
    if (!level || !id) continue;
    const bullet = line.querySelector('[style*="mso-list:Ignore"]');
    const sign = bullet?.textContent.trim() ?? '';
    const tag = /^\(?\w+[.)]/.test(sign) ? 'ol' : 'ul';
    bullet?.remove();

    if (line.previousElementSibling !== open[0]?.element) open = [];
    const depth = Math.min(Number(level) - 1, open.length);
    const key = `${id} ${tag}`;
    open = open.slice(0, open[depth]?.key === key ? depth + 1 : depth);
    if (!open[depth]) {
      const element = line.ownerDocument.createElement(tag);
      element.setAttribute('start', /\d+/.exec(sign)?.[0] ?? '');
      const item = open.at(-1)?.element.lastElementChild;
      if (item) item.append(element);
      else line.before(element);
      open.push({ element, key });
    }
    const item = line.ownerDocument.createElement('li');
    open[depth]?.element.append(item);
    item.append(line);
  }
}
