/**
 * The text of a note as people read it, in which the assistant names its passages. An open note gives what stands in its editor; any
 * other one is read, and loses its Markdown.
 */
import { requireLoadedContent } from '@quenvarlis/api-client';
import { documentBodyText } from '@host-shared/document-text';
import { flattenDocText } from '@/text/note-text/flat-text';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { findWikiLinks } from '@/text/note-text/wiki-links';
import { applyTextReplacements } from '@/text/note-text/url-refs';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { findOpenNoteEditor } from '@/workspace/open-editors/note-editors';

export async function readableNoteText(noteId: string): Promise<string> {
  const open = findOpenNoteEditor(noteId);
  if (open) return flattenDocText(open.view.state.doc).text;
  const content = requireLoadedContent(await documentsBackend.get(noteId), noteId);
  return withoutMarkdown(normalizeIncomingBody(documentBodyText(content)));
}

const FENCE = /^\s*(?:`{3}|~{3})/;
const BLOCK_MARKS = /^\s*(?:(?:#{1,6}|>|[-*+]|\d+[.)])\s+)*(?:\[[ xX]\]\s+)?/;

/** Line by line, as a model copies it. */
export function withoutMarkdown(markdown: string): string {
  return markdown
    .split('\n')
    .filter((line) => !FENCE.test(line))
    .map((line) => withoutInlineMarks(line.replace(BLOCK_MARKS, '')))
    .filter((line) => line !== '')
    .join('\n');
}

// No class takes the character that begins what it is part of, so that hostile lines are read once.
const IMAGE = /!\[(?:\\.|[^\\[\]])*\]\((?:\\.|[^\\()]|\([^()]*\))*\)/g;
const LINK = /\[((?:\\.|[^\\[\]])*)\]\((?:\\.|[^\\()]|\([^()]*\))*\)/g;
const TAG = /<!--(?:(?!-->|<!--)[^])*-->|<\/?[a-z][^<>]*>/gi;
const PAIRS = /\*\*|__|~~|`/g;
const EMPHASIS = /(?<![\p{L}\p{N}\\*_])([*_])(?=[^\s*_])([^*_]*)\1(?![\p{L}\p{N}])/gu;
const REFERENCES: Readonly<Record<string, string>> = { '&nbsp;': ' ', '&lt;': '<', '&gt;': '>', '&amp;': '&' };

function withoutInlineMarks(line: string): string {
  const linked = line.replace(IMAGE, '').replace(LINK, '$1');
  const links = findWikiLinks(linked).map(({ from, to, label, target, inner }) => {
    return { start: from, end: to, value: inner.includes('|') ? label : target };
  });
  return applyTextReplacements(linked, links)
    .replace(TAG, '')
    .replace(PAIRS, '')
    .replace(EMPHASIS, '$2')
    .replace(/\\([!-/:-@[-`{-~])/g, '$1')
    .replace(/&(?:nbsp|lt|gt|amp);/g, (reference) => REFERENCES[reference] ?? reference)
    .replace(/\s+/g, ' ')
    .trim();
}
