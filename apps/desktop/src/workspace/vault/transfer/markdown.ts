/** A note of the cloud as the text of a file, with all that only its row says in the front matter. */
import { newVaultNoteId, readVaultNoteId, setVaultNoteId } from '@host-shared/vault-note-identity';
import { translateNow } from '@/workspace/translate';
import { textOrNull } from '@/domain/unknown-value';
import { convertHtmlHead } from '@/text/note-text/html-head';
import { sanitizeFileName } from '../../files/file-name';
import type { DocumentRow } from '../../notes/rows/document-row';
import { applyNoteAppearanceProps } from '../front-matter/metadata';
import { applyFrontmatterProperties, parseFrontmatterPropertyFields } from '../front-matter/property-fields';
import { setFrontmatterTags } from '../front-matter/tags';

/** The title as the name of a file, never empty. */
export function fileSafeName(title: string): string {
  return sanitizeFileName(title) || sanitizeFileName(translateNow('editor.untitled'));
}

export function noteToVaultMarkdown(note: DocumentRow): string {
  const fields = parseFrontmatterPropertyFields(note.property_fields);
  const text = convertHtmlHead(note.content);
  const described = fields.length > 0 ? applyFrontmatterProperties(text, fields) : text;
  const shown = applyNoteAppearanceProps(setFrontmatterTags(described, note.tags), {
    icon: note.icon,
    cover: note.cover,
    pageWidth: textOrNull(note.page_width),
  });
  return /[\r\n]$/.test(shown) ? shown : `${shown}\n`;
}

/** For a copy, which is a note of its own. A text without an id gets none. */
export function markdownWithFreshVaultIdentity(text: string): string {
  return readVaultNoteId(text) === null ? text : setVaultNoteId(text, newVaultNoteId());
}
