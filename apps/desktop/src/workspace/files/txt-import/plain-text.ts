/** Plain text as Markdown that shows just that text, with its lines and its indentation. */
import { markdownTextLine } from '@/text/note-text/markdown-text';

const NO_BREAK_SPACE = '\u00a0';

export function plainTextToMarkdown(text: string): string {
  const paragraphs = text
    .replace(/\r\n?/g, '\n')
    // Nobody sees them, and a line of blanks alone is an empty one.
    .replace(/(?<![ \t])[ \t]+$/gm, '')
    .replace(/(?<!\n)\n+$/, '')
    .split(/\n{2,}/);
  return paragraphs.map(paragraphToMarkdown).join('\n\n');
}

function paragraphToMarkdown(paragraph: string): string {
  const lines = paragraph.split('\n');
  return lines
    .map((line, index) => (index < lines.length - 1 ? withBreak(line) : escapePlainTextLine(line)))
    .join('\n');
}

/** A backslash behind an address would become a part of it, so there the break is two blanks. */
function withBreak(line: string): string {
  const isAddressLast = /https?:\/\/|www\.|@/i.test(/(?<!\S)\S*$/.exec(line)?.[0] ?? '');
  return escapePlainTextLine(line) + (isAddressLast ? '  ' : '\\');
}

export function escapePlainTextLine(line: string): string {
  const [indentation = ''] = /^[ \t]*/.exec(line) ?? [];
  const text = line.slice(indentation.length).trimEnd();
  return indentation.replaceAll('\t', '    ').replaceAll(' ', NO_BREAK_SPACE) + (text && markdownTextLine(text));
}
