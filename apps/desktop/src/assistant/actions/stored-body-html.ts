/**
 * The text of a task or a card as an editor takes it. The assistant has stored transcripts there whose tags were escaped, which would
 * show as markup in the middle of the words; these become tags again, and nothing else does.
 */
import { openingTagsOf } from '@/text/note-text/html-tags';
import { textToHtmlParagraphs } from '@/text/note-text/text-to-html';

/** Stored text may be HTML or plain. */
export function editorHtmlForStoredBody(body: string | null | undefined): string {
  if (!body || body.trim() === '') return '';
  if (escapedTagsOf(body).some(opensTranscript)) return repairEscapedTranscriptionHtml(body);
  const isHtml = holdsTranscript(body) || BLOCK_START.test(body);
  return isHtml ? body : textToHtmlParagraphs(body);
}

const BLOCK_START = /^\s*<(?:p|h[1-6]|ul|ol|section|div|blockquote|pre|table|aside|details)\b/i;

// What marks a transcript

const MARKS = new Map([
  ['section', { className: 'qv-transcription-block', block: 'transcription' }],
  ['div', { className: 'qv-turn', block: 'turn' }],
]);

function isTranscriptTag(name: string, attributes: string): boolean {
  const mark = MARKS.get(name);
  const [tag] = mark ? openingTagsOf(`<${name} ${attributes}>`) : [];
  const valueOf = (wanted: string) => tag?.attributes.find((attribute) => attribute.name === wanted)?.value ?? '';
  return (
    mark !== undefined &&
    (valueOf('class').split(/\s+/).includes(mark.className) ||
      valueOf('data-quenvarlis-block').toLowerCase() === mark.block)
  );
}

function holdsTranscript(html: string): boolean {
  return [...html.matchAll(/<\s*(section|div)\b([^>]*)>/gi)].some(([, name = '', attributes = '']) =>
    isTranscriptTag(name.toLowerCase(), attributes),
  );
}

// Escaped tags

interface EscapedTag {
  readonly start: number;
  readonly end: number;
  readonly name: string;
  readonly isClosing: boolean;
  readonly attributes: string;
}

function escapedTagsOf(text: string): readonly EscapedTag[] {
  // Behind the last end of a tag every start would look for one in vain.
  const end = text.toLowerCase().lastIndexOf('&gt;') + 4;
  const tags = text.slice(0, end).matchAll(/&lt;(?:(\/)|\s*)([a-z][\w:-]*)\b(.*?)&gt;/gis);
  return [...tags].map(({ 0: tag, 1: slash, 2: name = '', 3: attributes = '', index }) => ({
    start: index,
    end: index + tag.length,
    name: name.toLowerCase(),
    isClosing: slash !== undefined,
    attributes,
  }));
}

function opensTranscript({ name, isClosing, attributes }: EscapedTag): boolean {
  return !isClosing && [attributes, decoded(attributes)].some((written) => isTranscriptTag(name, written));
}

function decoded(attributes: string): string {
  return attributes.replace(/&lt;/gi, '<').replace(/&gt;/gi, '>').replace(/&amp;/gi, '&');
}

/** Gives the escaped tags of transcripts back, without the paragraphs and line breaks into which they were put. */
function repairEscapedTranscriptionHtml(text: string): string {
  const isWrapped = /^\s*<p\b[^>]*>/i.test(text) && /<\/p>/i.test(text);
  const repaired = unescapeTranscriptionTags(isWrapped ? unwrapParagraphs(text) : text)
    .replace(/^(?:[ \t]*&lt;br\s*\/?&gt;[ \t]*[\r\n]*)+/i, '')
    .replace(/(?:[\r\n]+[ \t]*&lt;br\s*\/?&gt;[ \t]*)+$/i, '');
  const isStillWrapped = /^<p\b[^>]*>/i.test(repaired) && /<\/p>/i.test(repaired) && holdsTranscript(repaired);
  const unwrapped = isStillWrapped ? unwrapParagraphs(repaired) : repaired;
  return holdsTranscript(unwrapped) ? unwrapped : repaired;
}

/** The texts of paragraphs, with empty lines between them. HTML with anything else beside them stays as it is. */
function unwrapParagraphs(html: string): string {
  const paragraphs = [...html.matchAll(/<p\b[^>]*>(.*?)<\/p>/gis)];
  const isAllInParagraphs = html.replace(/<p\b[^>]*>.*?<\/p>/gis, '').trim() === '';
  const texts = paragraphs
    .map(([, text = '']) =>
      text
        .replace(/<br\s*\/?>/gi, '\n')
        .replace(/&nbsp;/gi, ' ')
        .trim(),
    )
    .filter((text) => text !== '');
  return isAllInParagraphs && texts.length > 0 ? texts.join('\n\n') : html.trim() && html;
}

/**
 * Restores escaped tags of transcripts and turns, each with the one that closes it. All other text stays, byte for
 * byte.
 */
function unescapeTranscriptionTags(text: string): string {
  const tags = escapedTagsOf(text);
  const replacements = new Map<EscapedTag, string>();
  for (const [index, tag] of tags.entries()) {
    const closing = opensTranscript(tag) ? closingTagOf(text, tags, index) : undefined;
    if (!closing || replacements.has(closing)) continue;
    replacements.set(tag, `<${tag.name}${decoded(tag.attributes)}>`);
    replacements.set(closing, `</${tag.name}>`);
  }
  let [repaired, place] = ['', 0];
  for (const tag of tags.filter((one) => replacements.has(one))) {
    repaired += text.slice(place, tag.start) + (replacements.get(tag) ?? '');
    place = tag.end;
  }
  return repaired + text.slice(place);
}

/** The last that stands alone before the next transcript or turn begins; words of a turn may hold tags, too. */
function closingTagOf(text: string, tags: readonly EscapedTag[], opening: number): EscapedTag | undefined {
  const name = tags[opening]?.name;
  let closing: EscapedTag | undefined;
  for (const tag of tags.slice(opening + 1)) {
    if (!tag.isClosing) {
      if (tag.name === name && opensTranscript(tag)) break;
      continue;
    }
    if (tag.name !== name && !(name === 'div' && tag.name === 'section')) continue;
    if (!standsAlone(text, tag)) continue;
    if (tag.name !== name) break;
    closing = tag;
  }
  return closing;
}

/** Whether the tag stands in a paragraph or a line of its own. */
function standsAlone(text: string, { start, end }: EscapedTag): boolean {
  const isParagraph =
    /<p\b[^>]*>\s*$/i.test(text.slice(Math.max(0, start - 24), start)) && /^\s*<\/p>/i.test(text.slice(end, end + 12));
  const line = text.slice(text.lastIndexOf('\n', start - 1) + 1, start);
  const [rest = ''] = text.slice(end).split('\n', 1);
  return isParagraph || (line.trim() === '' && rest.trim() === '');
}
