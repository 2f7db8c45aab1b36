/**
 * Some desktop blocks hold their text as HTML paragraphs. The editor reads Markdown between a block's tags when each tag
 * stands apart, so such a block is written that way before it opens here.
 */
import { escapeBlockAttribute } from '@/text/note-text/html-code';
import { parseHtml } from '@/text/note-text/parse-html';
import { TAG_REST } from './find-blocks';

const OPENING_TAG = new RegExp(`^\\s*<[a-z][a-z\\d-]*${TAG_REST}`, 'i');

/** Text in HTML. Behind a tag that an empty line follows stands Markdown, which HTML rules would damage. */
const HTML_TEXT = new RegExp(`^\\s*<(?:p|div|h[1-6])${TAG_REST}(?![ \\t]*\\r?\\n[ \\t]*\\r?\\n)`, 'i');

export function toEditableBlockSource(raw: string): string {
  const [opening] = OPENING_TAG.exec(raw) ?? [];
  if (!opening || !HTML_TEXT.test(raw.slice(opening.length, raw.lastIndexOf('</')))) return raw;
  const element = parseHtml(raw).firstElementChild;
  if (!element) return raw;

  const body = [...element.children].find((child) => child.matches('.qv-transcription-body'));
  const text = [...(body ?? element).childNodes].map(editableText).join('').trim();
  const tag = body ? withLabel(opening, element) : opening;
  return `${tag}\n\n${text}\n\n</${element.localName}>`;
}

/** Adds the label of an older transcript, which has it as a heading above its turns. */
function withLabel(opening: string, section: Element): string {
  const title = [...section.children].find((child) => child.matches('h3'))?.textContent.trim();
  if (!title || section.hasAttribute('data-label')) return opening;
  return opening.replace(/>$/, () => ` data-label="${escapeBlockAttribute(title)}">`);
}

/** What stands apart from the text around it. */
const TEXT_BLOCK = 'h1, h2, h3, h4, h5, h6, div, ul, ol, table, pre, blockquote';

function editableText(node: Node): string {
  if (!(node instanceof Element) || !node.matches('.qv-turn, [data-quenvarlis-block="turn"]')) {
    const text = withoutParagraphTags(htmlOf(node));
    return node instanceof Element && node.matches(TEXT_BLOCK) ? `\n\n${text}\n\n` : text;
  }
  const closing = `</${node.localName}>`;
  const opening = htmlOf(node.cloneNode(false)).slice(0, -closing.length);
  return `${opening}\n\n${withoutParagraphTags(node.innerHTML).trim()}\n\n${closing}\n\n`;
}

/** Text stays escaped, so that nothing in it becomes a tag. The node stays in its own document, where nothing runs. */
function htmlOf(node: Node): string {
  const holder = node.ownerDocument?.createElement('div');
  holder?.append(node.cloneNode(true));
  return holder?.innerHTML ?? '';
}

function withoutParagraphTags(html: string): string {
  const text = html
    .replace(/<p(?:\s[^>]*)?>/gi, '')
    .replace(/<\/p>/gi, '\n\n')
    .replace(/<br(?:\s[^>]*)?>/gi, '\n');
  // Indented lines would read as code, and in HTML an indent means nothing but inside code.
  return /<pre\b/i.test(text) ? text : text.replace(/^[ \t]+/gm, '');
}
