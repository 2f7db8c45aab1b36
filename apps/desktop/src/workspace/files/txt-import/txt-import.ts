/** Takes plain text files into notes. The same text shows, or the file stands beside the note, whole. */
import { utf8Bytes } from '@quenvarlis/api-client';
import { randomHexId } from '@/domain/random-id';
import type { StoredFile } from '@/foundation/cloud/backend/backend-storage';
import { uploadFileToBackendStorage } from '@/foundation/cloud/backend/backend-storage';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { reportError } from '@/foundation/failures/report-error';
import {
  appendAttachmentHtml,
  isHttpUrl,
  parseVaultTextAssetUrl,
  TXT_MAX_BYTES,
  TXT_NOTE_MAX_BYTES,
  type TxtArtifact,
  txtAttachmentHtml,
  TxtImportError,
  vaultTextAssetUrl,
} from './artifact';
import { forgetTxtArtifact, keepTxtArtifactForNow, loadTxtArtifact, rememberTxtArtifact } from './artifact-store';
import { decodeTextBytes, detectTextEncoding, type TextEncoding } from './detect-encoding';
import { compactPlan, planTxtInsertion, type TxtInsertionPlan } from './insertion-plan';
import { plainTextToMarkdown } from './plain-text';

export function isTxtFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return name.toLowerCase().endsWith('.txt') || type.toLowerCase() === 'text/plain';
}

/** In the form in which the cloud answers for other documents. */
export interface TextConversion {
  readonly mode: ConversionMode;
  readonly kind: 'text';
  /** Markdown. */
  readonly text: string;
  readonly rich_html: null;
  readonly pages: 1;
  readonly needs_ocr: false;
  readonly ocr_pages: 0;
  readonly title: string;
  /** Why the text isn't in the note. */
  readonly warning?: string | null;
  readonly originalArtifact?: TxtArtifact;
}

type ConversionMode = 'estimate' | 'commit';

export async function importTxtFile(file: File, mode: ConversionMode): Promise<TextConversion> {
  const conversion = (text: string): TextConversion => ({
    mode,
    kind: 'text',
    text,
    rich_html: null,
    pages: 1,
    needs_ocr: false,
    ocr_pages: 0,
    title: file.name.replace(/\.txt$/i, '') || 'note',
  });
  if (file.size * 2 < TXT_NOTE_MAX_BYTES) {
    const text = decodeTextBytes(await readBytes(file));
    if (text.trim() === '') throw new TxtImportError('TXT_EMPTY', 'txtImport.empty');
    const markdown = plainTextToMarkdown(text);
    if (utf8Bytes(markdown) <= TXT_NOTE_MAX_BYTES) return conversion(markdown);
  }
  const { insertion, attachmentHtml, artifact } = await readTxtImport(file);
  countUsageEvent('import', 'document');
  const markdown = plainTextToMarkdown(insertion.noteText);
  if (markdown !== '' && utf8Bytes(markdown) <= TXT_NOTE_MAX_BYTES) return conversion(markdown);
  // With its signs escaped the text may be too large after all, and without that it would be read as Markdown.
  const { warning } = insertion.warning === null ? compactPlan() : insertion;
  return { ...conversion(attachmentHtml), warning, originalArtifact: artifact };
}

interface TxtImportResult {
  readonly text: string;
  readonly encoding: TextEncoding;
  readonly artifact: TxtArtifact;
  readonly attachmentHtml: string;
  readonly insertion: TxtInsertionPlan;
}

type Upload = (blob: Blob, mime: string) => Promise<Partial<StoredFile>>;

interface ImportOptions {
  /** Null keeps the file on this device. */
  readonly upload?: Upload | null;
}

export async function readTxtImport(
  file: File,
  { upload = uploadFileToBackendStorage }: ImportOptions = {},
): Promise<TxtImportResult> {
  if (!isTxtFile(file)) throw new TxtImportError('TXT_INVALID', 'txtImport.onlyTxt');
  if (file.size > TXT_MAX_BYTES) {
    throw new TxtImportError('TXT_TOO_LARGE', 'txtImport.overLimit', { mb: TXT_MAX_BYTES / 1_048_576 });
  }
  const bytes = await readBytes(file);
  const encoding = detectTextEncoding(bytes);
  const text = decodeTextBytes(bytes, encoding);
  const artifact = await keptArtifact(file, bytes, encoding, upload);
  try {
    const attachmentHtml = txtAttachmentHtml(artifact);
    const insertion = planTxtInsertion(text, attachmentHtml);
    if (utf8Bytes(appendAttachmentHtml(insertion.noteText, attachmentHtml)) > TXT_NOTE_MAX_BYTES) {
      throw new TxtImportError('TXT_NOTE_TOO_LARGE', 'txtImport.bodyTooLarge');
    }
    return { text, encoding, artifact, attachmentHtml, insertion };
  } catch (failure) {
    forgetTxtArtifact(artifact.id);
    throw failure;
  }
}

async function readBytes(file: File): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await file.arrayBuffer().then(
    (buffer) => new Uint8Array(buffer),
    (failure: unknown) => {
      reportError('txt.import.read', failure);
      throw new TxtImportError('TXT_INVALID', 'txtImport.unreadable');
    },
  );
  if (bytes.length === 0) throw new TxtImportError('TXT_EMPTY', 'txtImport.empty');
  return bytes;
}

/** The file, once a copy of it is safe in the cloud or on this device. */
async function keptArtifact(
  { name, type }: File,
  bytes: Uint8Array<ArrayBuffer>,
  encoding: TextEncoding,
  upload: Upload | null,
): Promise<TxtArtifact> {
  const id = `txt_${randomHexId()}`;
  const mime = type || 'text/plain';
  const stored = await upload?.(new Blob([bytes], { type: mime }), mime).catch((failure: unknown) => {
    reportError('txt.import.upload', failure);
    return undefined;
  });
  const artifact: TxtArtifact = {
    id,
    filename: name.split(/[/\\]/).at(-1) || name || 'note.txt',
    mime,
    bytes,
    encoding,
    createdAt: new Date().toISOString(),
    storageId: stored?.storageId ?? null,
    url: stored?.url || vaultTextAssetUrl(id),
  };
  if (await rememberTxtArtifact(artifact)) return artifact;
  if (!isHttpUrl(artifact.url)) throw new TxtImportError('TXT_NOT_DURABLE', 'txtImport.notDurable');
  keepTxtArtifactForNow(artifact);
  return artifact;
}

// Opening such a file again

const LONGEST_DATA_URL = 64_000;

interface TextAsset {
  readonly url: string;
  readonly artifactId?: string | null;
}

/** An address from which the file can be opened or saved. One that begins with "blob:" is the caller's to release. */
export async function resolveTextAssetUrl({ url: written, artifactId }: TextAsset): Promise<string | null> {
  const url = written.trim();
  const id = artifactId?.trim() || parseVaultTextAssetUrl(url);
  const artifact = id ? await loadTxtArtifact(id) : null;
  if (artifact && isHttpUrl(artifact.url)) return artifact.url;
  if (artifact) return URL.createObjectURL(new Blob([artifact.bytes], { type: artifact.mime }));
  const isGone = url === '' || parseVaultTextAssetUrl(url) !== null;
  return isGone || (/^data:/i.test(url) && url.length > LONGEST_DATA_URL) ? null : url;
}
