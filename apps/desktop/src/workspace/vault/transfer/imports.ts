/** Makes a note of the cloud out of a file of a vault, with its pictures, tags and transcripts. It is whole, or isn't made. */
import { formatExtensionOf, fileStemOf, isMarkdownFormat } from '@host-shared/document-formats';
import { splitFrontmatter } from '@host-shared/document-text';
import { vaultIdFromRel } from '@host-shared/vault-ids';
import { bytesFrom, fieldsOf, isRecord, textOrNull } from '@/domain/unknown-value';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/workspace/translate';
import { stripImportAnchors } from '@/text/note-text/import-anchors';
import { type OfficePart, preservedOfficePartsMarkdown } from '@/text/note-text/office-parts';
import { checkNativeNoteSize } from '@/text/note-text/size-checks';
import type { DocumentCreate, DocumentPatch, DocumentRow } from '../../notes/rows/document-row';
import { restorePortableTranscriptionArtifacts } from '../../notes/transcription-portability';
import { readVaultFile, type VaultRead } from '../document-registry';
import { applyNoteAppearanceProps, readNoteAppearance, readPageWidth } from '../front-matter/metadata';
import { describeFrontmatterFields, parseFrontmatterPropertyFields } from '../front-matter/property-fields';
import { frontmatterTags } from '../front-matter/tags';
import { type AssetInput, importVaultImageAsset, importVaultMarkdownAssets, type VaultFile } from '../import-assets';
import { plainFormatOf, textForCloud } from '../plain-files';
import { readUnlockedVaultFile } from '../unlock';
import { callVault, hasVaultCall, type VaultPlace } from '../vault-host';
import {
  accountBoundTransferExecution,
  type TransferContext,
  type TransferExecution,
  transferUploader,
} from './execution';
import { noteToVaultMarkdown } from './markdown';
import { attachLinkedTags, type LinkedTag, listLinkedNoteTags, withLinkedTagNames } from './tags';

/**
 * That is 100 × 1024 × 1024. `readAsset` hands it to the host with the path; nothing here compares
 * a size with it.
 */
const LARGEST_ASSET = 104_857_600;

/**
 * Missing and null count the same: `cloudFieldsOf` picks with `??`, so a picture named by the file
 * itself wins and these come second.
 */
interface Appearance {
  readonly icon?: string | null;
  readonly cover?: string | null;
}

interface VaultImport {
  readonly relPath: string;
  readonly vaultId?: string | undefined;
  /** In the cloud; none for the top level. */
  readonly folderId?: string | null;
  /** Where the file itself says nothing. */
  readonly visualFallback?: Appearance;
  /** The note under which tags know the file; by default the file's own id. */
  readonly sourceNoteId?: string;
  /**
   * Trimmed before use. A blank title counts as none, and the file's name without its extension
   * takes its place.
   */
  readonly title?: string;
  /**
   * Replaces the text of the file as the body only. Unless the file is of a plain format, tags,
   * properties, icon, cover and width are still read from the content of the file.
   */
  readonly markdown?: string;
  /** The file, when it was read already. */
  readonly read?: VaultRead;
}

/**
 * Everything that can refuse the import early, such as the account, the host or the permissions,
 * is asked before the first write. The row comes from `createNativeNoteFromMarkdown`, which
 * uploads, creates and checks it.
 */
export async function importVaultFileAsDocument(file: VaultImport, context?: TransferContext): Promise<DocumentRow> {
  const execution = accountBoundTransferExecution(context);
  execution.assertActive();
  if (!hasVaultCall('readBytes')) throw new Error('Vault bridge unavailable');
  const { relPath, vaultId, folderId, visualFallback } = file;
  const id = vaultIdFromRel(relPath, vaultId);
  // A move passes in its own read, and later trashes the file by the hash of that same read.
  // Reading again here could import a text that the hash doesn't stand for.
  const read = file.read ?? (await readUnlockedVaultFile(id));
  // Only an explicit `false` refuses. A file that says nothing about copying is imported.
  if (fieldsOf(read.found['permissions'])['copy'] === false) {
    throw new PersonFacingError(translateNow('vaultText.copyNotAllowed'));
  }
  const isMarkdown = isMarkdownFormat(formatExtensionOf(relPath) ?? '');
  const written = file.markdown ?? textForCloud(relPath, read.content);
  const sourceId = file.sourceNoteId ?? id;
  // Asked before the note exists, so a lookup that fails leaves no note to take back.
  const linkedTags = await listLinkedNoteTags(sourceId, execution);
  // Markdown goes in as written. Any other format loses its import anchors, gets its office parts
  // appended as text and keeps a `source_id` that points to where it came from.
  const note = await createNativeNoteFromMarkdown(
    {
      relPath,
      markdown: isMarkdown ? written : stripImportAnchors(written) + preservedOfficePartsMarkdown(officePartsOf(read)),
      ...(plainFormatOf(relPath) === undefined && { frontmatterSource: read.content }),
      title: file.title?.trim() || fileStemOf(relPath),
      folderId: folderId ?? null,
      readBytes: (path) => readAsset(path, vaultId),
      visualFallback: visualFallback ?? {},
      linkedTags,
      ...(!isMarkdown && { sourceId }),
    },
    execution,
  );
  // Reached only when the note is complete, so failed imports aren't counted.
  countUsageEvent('import', 'vault');
  return note;
}

function officePartsOf({ found }: VaultRead): OfficePart[] {
  const parts = Array.isArray(found['annotations']) ? found['annotations'] : [];
  // Returning `[]` from `flatMap` drops a part without a textual `kind`. Other fields are left out
  // one by one when they aren't text: `{ kind: 'note', author: 5, text: 'Hi' }` becomes `{ kind:
  // 'note', text: 'Hi' }`.
  return parts.filter(isRecord).flatMap(({ kind, author, text, imageDataUri }) =>
    typeof kind === 'string'
      ? {
          kind,
          ...(typeof author === 'string' && { author }),
          ...(typeof text === 'string' && { text }),
          ...(typeof imageDataUri === 'string' && { imageDataUri }),
        }
      : [],
  );
}

async function readAsset(path: string, vaultId: string | undefined): Promise<VaultFile> {
  // A host that lacks the bounded call is asked through `readBytes`, which
  // `importVaultFileAsDocument` requires from the start.
  const isBounded = hasVaultCall('readAttachmentBytes');
  const answer = isBounded
    ? await callVault('readAttachmentBytes', path, vaultId, LARGEST_ASSET)
    : await callVault('readBytes', path, vaultId);
  const file = fieldsOf(answer);
  const bytes = bytesFrom(file['bytes']);
  if (!bytes) throw new Error(`The host gave no bytes for ${path}`);
  const contentType = textOrNull(file['contentType']);
  return { bytes, ...(contentType && { contentType }) };
}

interface MarkdownNote extends VaultText {
  readonly folderId: string | null;
  readonly linkedTags: readonly LinkedTag[];
  readonly sourceId?: string;
}

/**
 * The order matters: uploads come first, since the content must already name the uploaded files
 * when the row is created. Then the stored text is compared, and only then do tags and transcripts
 * get attached to the new id.
 */
export async function createNativeNoteFromMarkdown(
  note: MarkdownNote,
  execution: TransferExecution,
): Promise<DocumentRow> {
  const { title, folderId, linkedTags, sourceId } = note;
  // Icon, cover and width are taken out of the rest because they are sent only when they say
  // something: null pictures and the width `narrow` are left out of the new row.
  const { icon, cover, page_width: width, ...fields } = await cloudFieldsOf(note, execution);
  const made = await createTransferDocument(
    {
      title,
      ...fields,
      source: 'manual',
      ...(sourceId && { source_id: sourceId }),
      ...(icon && { icon }),
      ...(cover && { cover }),
      ...(width !== 'narrow' && { page_width: width }),
      ...(folderId && { folder_id: folderId }),
    },
    execution,
  );
  const takeBack = () => execution.notes.delete(made.id);
  // The comparison is exact, so even one changed line ending deletes the new note. A move trashes
  // the vault file only after this function has returned, so the source is still there when this
  // fails.
  if (made.content !== fields.content) {
    await takeBack();
    throw new PersonFacingError(translateNow('vaultText.verifyFailed'));
  }
  // It calls `takeBack` itself when a tag fails, which is why no catch stands here.
  await attachLinkedTags(linkedTags, made.id, takeBack, execution);
  await restorePortableTranscriptionArtifacts(made.id, made.content, execution.ownerMutations);
  return made;
}

/** The text of a file with all that belongs to it. */
interface VaultText {
  /** Where the paths in the text begin. */
  readonly relPath: string;
  readonly markdown: string;
  /** Of the file itself, when the text was changed. */
  readonly frontmatterSource?: string;
  readonly title: string;
  readonly readBytes: AssetInput['readBytes'];
  readonly visualFallback: Appearance;
}

/** The fields of such a text in the cloud. Uploads its pictures and files. */
async function cloudFieldsOf(text: VaultText, execution: TransferExecution) {
  const { relPath, markdown, title, visualFallback } = text;
  // The body may have been converted and have lost its front matter, so the original text is
  // preferred for everything read from the head.
  const head = text.frontmatterSource ?? markdown;
  const assets: AssetInput = {
    readBytes: text.readBytes,
    upload: transferUploader(execution),
    validateMarkdown: (content) => checkNativeNoteSize({ title, content }),
  };
  const own = readNoteAppearance(head);
  const importImage = async (source: string | null | undefined) =>
    source ? importVaultImageAsset(source, relPath, assets) : null;
  // The three run side by side, and one rejection fails them all before any row is written.
  const [imported, icon, cover] = await Promise.all([
    importVaultMarkdownAssets(markdown, relPath, assets),
    importImage(own.icon ?? visualFallback.icon),
    importImage(own.cover ?? visualFallback.cover),
  ]);
  execution.assertActive();

  const fields = parseFrontmatterPropertyFields(describeFrontmatterFields(head).fields);
  const tags = frontmatterTags(head);
  // Icon, cover and width travel as fields, so the content is passed on with all three set to
  // null; `noteToVaultMarkdown` writes them back from the row. `icon` and `cover` are present even
  // when null, while empty tags and properties are omitted.
  return {
    content: applyNoteAppearanceProps(imported.markdown, { icon: null, cover: null, pageWidth: null }),
    icon,
    cover,
    page_width: readPageWidth(head),
    ...(imported.mediaSizes && { media_sizes: Object.fromEntries(imported.mediaSizes) }),
    ...(fields.length > 0 && { property_fields: fields.map((field) => ({ ...field })) }),
    ...(tags.length > 0 && { tags }),
  };
}

/**
 * What a note of the cloud becomes by the file that it was while it lay in a vault. Front matter that only the move had written
 * goes again.
 */
export async function fieldsFromVault(
  note: DocumentRow,
  { relPath, vaultId }: VaultPlace,
  execution: TransferExecution,
): Promise<DocumentPatch> {
  const { content: markdown } = await readVaultFile(vaultIdFromRel(relPath, vaultId));
  // Tags are dropped from the patch in either outcome. The empty fallback means that a file
  // without an icon or cover yields null for it.
  const { tags: _tags, ...fields } = await cloudFieldsOf(
    { relPath, markdown, title: note.title, readBytes: (path) => readAsset(path, vaultId), visualFallback: {} },
    execution,
  );
  // Rebuilds the front matter that the move would write for this note, linked tag names included,
  // because `moveNoteToVault` adds those before copying.
  const written = splitFrontmatter(noteToVaultMarkdown(await withLinkedTagNames(note, execution)));
  // A difference means that the front matter isn't just what the move wrote, so all fields read
  // from the file count.
  if (splitFrontmatter(markdown).frontmatter !== written.frontmatter) return fields;
  const { bom, frontmatter } = splitFrontmatter(note.content);
  const { media_sizes: mediaSizes } = fields;
  // With equal front matter only the body is taken from the file, and the head comes from the
  // archived note. Sizes are merged with the file's winning: `{ a: 1, b: 2 }` and `{ b: 3 }` give
  // `{ a: 1, b: 3 }`.
  return {
    content: bom + frontmatter + splitFrontmatter(fields.content).body,
    ...(mediaSizes && { media_sizes: { ...note.media_sizes, ...mediaSizes } }),
  };
}

/** The note is taken back when the account changed while it was being made. */
export async function createTransferDocument(note: DocumentCreate, execution: TransferExecution): Promise<DocumentRow> {
  // Failing here costs nothing, as no row exists yet.
  execution.assertActive();
  const made = await execution.notes.create(note);
  try {
    // Asked again because the account can change during the awaited `create`. The id is known by
    // now, so the row can be deleted before the failure goes on to the caller.
    execution.assertActive();
  } catch (failure) {
    await execution.notes.delete(made.id);
    throw failure;
  }
  return made;
}
