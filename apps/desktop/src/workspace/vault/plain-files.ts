/**
 * Files of plain text in a vault. They hold lines and nothing else: no front matter, no id, and no Markdown, whatever they look
 * like. A note elsewhere says the same in Markdown.
 */
import { formatExtensionOf } from '@host-shared/document-formats';
import { isPlainTextFormat } from '@host-shared/document-editor-capabilities';
import { plainTextToMarkdown } from '../files/txt-import/plain-text';

/** The extension of such a file; undefined for all others. */
export function plainFormatOf(relPath: string): string | undefined {
  const format = formatExtensionOf(relPath);
  return format !== null && isPlainTextFormat(format) ? format : undefined;
}

/** The text of a file for a note of the cloud. */
export function textForCloud(relPath: string, text: string): string {
  return plainFormatOf(relPath) === undefined ? text : plainTextToMarkdown(text.replace(/^\uFEFF/, ''));
}
