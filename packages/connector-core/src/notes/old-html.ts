/**
 * Notes from the time when notes were HTML. The editor converts what a text begins with, as long as it holds none of the blocks that
 * the editor itself stores as HTML. So a change anywhere in such a note can change how its beginning is read.
 */
import { splitNoteHead } from './note-head';
import { markupMap } from './note-markup';

export function oldHtmlIn(text: string): 'none' | 'start' | 'all' {
  const { body } = splitNoteHead(text);
  if (!HTML_START.test(body) || OWN_BLOCK.test(body)) return 'none';
  // What looks like Markdown in the middle of code is none.
  return /\n[ \t]*\r?\n {0,3}[^<\s\0]/.test(markupMap(body).withoutCode) ? 'start' : 'all';
}

const HTML_START = /^\s*<(?:p|h[1-6]|ul|ol|table|blockquote|section|div|pre)[\s>]/i;
const OWN_BLOCK = /data-quenvarlis-block=|data-qv-collapsed=/i;
