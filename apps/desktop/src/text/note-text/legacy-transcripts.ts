/**
 * Transcripts of older notes: each a section of HTML with a title, a link to the recording and the text. They become the
 * section around Markdown that the editor stores today. The link stands behind it.
 */
import { openingTag } from './html-code';
import { htmlFragmentToMarkdown } from './html-converter';
import { convertHtmlHead } from './html-head';
import { parseHtml } from './parse-html';

/** A text without such sections, or with one that can't be read, comes back as it is. */
export function convertLegacyTranscriptionSections(text: string): string {
  if (!text.includes('qv-transcription-block')) return text;
  const parts: string[] = [];
  let end = 0;
  for (const { index } of text.matchAll(OLD_SECTION)) {
    // Inside of another one it was converted already.
    if (index < end) continue;
    const close = sectionEnd(text, index);
    if (close < 0) break;
    const section = convertLegacyTranscriptionSection(text.slice(index, close));
    if (section === null) return text;
    parts.push(convertAround(text.slice(end, index)), section);
    end = close;
  }
  if (end === 0) return text;
  return [...parts, convertAround(text.slice(end))].filter((part) => part !== '').join('\n\n');
}

const OLD_SECTION =
  /<section\b(?=[^<>]*qv-transcription-block)[^<>]*>\s*(?=<h3|<p\b[^<>]*\bclass="qv-transcription-(?:meta|link)"|<div class="qv-transcription-body")/gi;

function sectionEnd(text: string, start: number): number {
  let depth = 0;
  for (const { index, 0: tag } of text.slice(start).matchAll(/<\/?section\b[^<>]*>/gi)) {
    depth += tag.startsWith('</') ? -1 : 1;
    if (depth === 0) return start + index + tag.length;
  }
  return -1;
}

function convertAround(text: string): string {
  return convertHtmlHead(text.trim()).trim();
}

/** Null where there is no way to parse HTML. */
function convertLegacyTranscriptionSection(html: string): string | null {
  if (typeof DOMParser === 'undefined') return null;
  const section = parseHtml(html).querySelector('section');
  if (!section) return null;

  const heading = section.querySelector(':scope > h3');
  const title = heading?.textContent.trim() ?? '';
  const links = Array.from(
    section.querySelectorAll<HTMLAnchorElement>(':scope > p.qv-transcription-link a'),
    writeLink,
  );
  heading?.remove();
  section.querySelectorAll(':scope > p:is(.qv-transcription-meta, .qv-transcription-link)').forEach((p) => p.remove());

  const opening = openingTag('section', {
    class: 'qv-transcription-block',
    'data-quenvarlis-block': 'transcription',
    'data-source': section.dataset['source'] || 'audio',
    'data-block-id': section.dataset['blockId'] || null,
    'data-label': /^(?:(?:Mic|System|Audio) Transcription)?$/.test(title) ? null : title,
  });
  const body = htmlFragmentToMarkdown(section.innerHTML);
  return [opening, body, '</section>', ...links].filter((part) => part !== '').join('\n\n');
}

/** These lead nowhere outside of the page that made them, or run as a script. */
const DEAD_SCHEMES: ReadonlySet<string> = new Set(['javascript:', 'vbscript:', 'data:', 'blob:']);

function writeLink(link: HTMLAnchorElement): string {
  const href = link.getAttribute('href')?.trim();
  if (!href || DEAD_SCHEMES.has(link.protocol)) return '';
  const label = link.textContent.trim().replace(/[[\]]/g, '') || 'Audio';
  return `[${label}](<${href.replaceAll('<', '%3C').replaceAll('>', '%3E')}>)`;
}
