/**
 * The Markdown through which a Word file is edited. It stands for one state of the file, and the host needs it to find out what
 * the person changed.
 */
import { formatExtensionOf } from '@host-shared/document-formats';
import { waitWhile } from '@/foundation/failures/abort';
import { changeDocumentRecord, documentRecord, type OfficeBaseline } from './document-records';
import { vaultDocumentCompatibility } from './document-registry';
import { failedTextOf } from './unwritten-texts';
import { vaultPlaceOf } from './vault-host';

const MARKER = '<!-- quenvarlis-office:v2 -->';

/** False for one that doesn't belong to the file as it was last read. */
export function rememberVaultOfficeEditorProjectionBaseline(id: string, baseline: OfficeBaseline): boolean {
  const isKept =
    isWordDocument(id) &&
    baseline.sourceHash !== '' &&
    vaultDocumentCompatibility(id)?.contentHash === baseline.sourceHash &&
    baseline.projectionVersion === 1 &&
    baseline.editorMarkdown.includes(MARKER);
  if (isKept) changeDocumentRecord(id, { officeBaseline: baseline });
  return isKept;
}

/**
 * Takes the text that an editor has before anybody edits it. True in any case: without the baseline the host still writes the file, and the
 * note isn't kept from being edited for that.
 */
export async function takeOfficeBaseline(id: string, baseline: OfficeBaseline): Promise<true> {
  // The registry hears of a changed file a moment after the editor.
  await waitWhile(() => vaultDocumentCompatibility(id)?.contentHash !== baseline.sourceHash, REGISTERED_WITHIN_MS);
  // The file never got the text that waits to be written. After a save, the text that was written is the baseline.
  const isKnown = vaultOfficeEditorProjectionBaseline(id)?.sourceHash === baseline.sourceHash;
  if (!isKnown && failedTextOf(id) === undefined) rememberVaultOfficeEditorProjectionBaseline(id, baseline);
  return true;
}

const REGISTERED_WITHIN_MS = 1_000;

export function vaultOfficeEditorProjectionBaseline(id: string): OfficeBaseline | null {
  return documentRecord(id).officeBaseline ?? null;
}

export function invalidateVaultOfficeEditorProjectionBaseline(id: string): void {
  changeDocumentRecord(id, { officeBaseline: undefined });
}

/** The text with which later edits of a Word document are compared. After a save it is the one that was written. */
export function officeBaselineOf(id: string, sourceHash: string, text: string): OfficeBaseline | undefined {
  if (!isWordDocument(id) || !text.includes(MARKER)) return undefined;
  return { sourceHash, projectionVersion: 1, editorMarkdown: text };
}

function isWordDocument(id: string): boolean {
  const extension: string | null = formatExtensionOf(vaultPlaceOf(id).relPath);
  return extension !== null && ['docx', 'docm', 'dotx', 'dotm'].includes(extension);
}
