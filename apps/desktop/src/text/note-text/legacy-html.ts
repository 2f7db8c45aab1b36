/**
 * What a text goes through before it is read as a note: older notes were stored as HTML, and other tools still send it.
 * Text that is Markdown already, or that holds blocks the editor itself stores as HTML, comes back as it is.
 */
import { convertHtmlHead } from './html-head';
import { convertLegacyTranscriptionSections } from './legacy-transcripts';

export function normalizeIncomingBody(text: string): string {
  if (isEmptyBody(text)) return '';
  const converted = convertLegacyTranscriptionSections(text);
  return converted === text ? convertHtmlHead(text) : converted;
}

/** Whether a note was saved empty: as mere line breaks, or as one code block without code. */
function isEmptyBody(text: string): boolean {
  return (!LINE_WITH_TEXT.test(text) && /<br/i.test(text)) || /^```[^`\r\n]*\r?\n\s*```$/.test(text.trim());
}

const LINE_WITH_TEXT = /^(?! {0,3}<br[ \t]*\/?>[ \t]*$)[^\S\r\n\u2028\u2029]*\S/im;
