/**
 * Writes an edited note into its file, which other programs and other windows write, too. What each side changed since the text that
 * both know stands in the file afterwards. Only where both changed the same words the edit alone does, and the host keeps the other
 * text in a file beside it.
 */
import { sha256Hex } from '@quenvarlis/api-client';
import { formatExtensionOf, isMarkdownFormat, isTextFormat } from '@host-shared/document-formats';
import { vaultIdFromRel } from '@host-shared/vault-ids';
import { readVaultNoteId, setVaultNoteId } from '@host-shared/vault-note-identity';
import { mergeTexts } from '@/domain/merging/merge-texts';
import { fieldsOf, nonEmptyTextOr, numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { withLock } from '@/foundation/storage/held-lock';
import { translateNow } from '@/workspace/translate';
import type { DocumentPatch } from '../notes/rows/document-row';
import { continueInOpenEditors, noteTarget } from '../open-editors/open-editors';
import { changeDocumentRecord, documentRecord } from './document-records';
import {
  changeVaultDocument,
  lifecycleOf,
  readVaultFile,
  registerVaultDocumentRead,
  setVaultDocumentPhase,
  vaultDocumentCompatibility,
  type VaultRead,
  withVaultSavingPhase,
} from './document-registry';
import { applyNoteAppearanceProps, readPageWidth } from './front-matter/metadata';
import { normalizePageWidth } from './front-matter/page-width';
import { setFrontmatterTags } from './front-matter/tags';
import { vaultFileOf } from './mounted-sources';
import { officeBaselineOf } from './office-baselines';
import { callVault, vaultPlaceOf, writeVaultFile } from './vault-host';
import { warnOfVault } from './vault-notices';
import type { VaultText } from './vault-rows';

/** Between two looks at a file that somebody else has changed. */
const WRITING_MS = 50;
const MOST_LOOKS = 10;

/** `bases` are texts out of which the new one grew, the oldest first. The file held the first of them, and maybe later ones. */
export function writeNote(id: string, patch: DocumentPatch, bases: readonly string[]): Promise<VaultText> {
  return withVaultSavingPhase(id, async () => {
    const { relPath, vaultId = '' } = vaultFileOf(id);
    // Nothing that another window writes comes between reading the file and writing it.
    const writing = withLock(`quenvarlis:vault-file:${vaultId}/${relPath}`, () => writeFile(id, patch, bases));
    changeDocumentRecord(id, {
      pendingWrite: writing.then(
        ({ contentHash }) => contentHash,
        () => null,
      ),
    });
    try {
      return await writing;
    } finally {
      changeDocumentRecord(id, { pendingWrite: undefined });
    }
  });
}

async function writeFile(id: string, patch: DocumentPatch, bases: readonly string[]): Promise<VaultText> {
  const there = await readWhole(id);
  const basis = knownBasis(id, there.content, bases);
  const joined = joinedWith(id, there.content, patch, basis);
  const expected = joined === null ? await editedState(id, patch, bases) : there;
  // Until the file is written, what was edited is still based on the text that was known.
  registerVaultDocumentRead(id, { ...there, contentHash: knownHash(id) });
  const text = joined === null ? patch : { ...patch, content: joined };
  const first = await write(id, textToWrite(id, there.content, text), expected);
  const written = joined === null ? first : await withTextBetween(id, there.content, first);

  const { content, contentHash, mtimeMs, answer } = written;
  changeDocumentRecord(id, {
    mtimeMs,
    // Else the host tells of it in a moment, for editors that couldn't take it by then.
    writtenHash: patch.content === content ? contentHash : undefined,
    ...(patch.content !== undefined && { taken: { text: patch.content, contentHash, basis } }),
    officeBaseline: officeBaselineOf(id, contentHash, content),
  });
  saved(id, contentHash, answer);
  showElsewhere(id, content, there.content);
  return { content, mtimeMs, contentHash };
}

/** A program that is still writing may have emptied the file before. */
async function readWhole(id: string): Promise<VaultRead> {
  let read = await readVaultFile(id);
  if (isConverted(id)) return read;
  for (let looks = 0; looks < MOST_LOOKS && read.contentHash !== knownHash(id); looks += 1) {
    await new Promise((waited) => setTimeout(waited, WRITING_MS));
    const before = read.contentHash;
    read = await readVaultFile(id);
    if (read.contentHash === before) break;
  }
  return read;
}

/** The hash of the file as this window last read or wrote it. */
export function knownHash(id: string): string {
  return vaultDocumentCompatibility(id)?.contentHash ?? '';
}

/** Whether the file must be converted, or may ask for a password, before its screen can open. Its text is only a part of it. */
export function isConverted(id: string): boolean {
  return !isTextFormat(formatExtensionOf(vaultPlaceOf(id).relPath) ?? '');
}

// Joining

/** The last text of these that the file is known to have held. All that is new in a later one would count as deleted there. */
function knownBasis(id: string, there: string, bases: readonly string[]): string | undefined {
  const { taken } = documentRecord(id);
  const basis = bases.findLast((text) => text === taken?.text || text === there) ?? bases[0];
  return taken?.isSetAside && basis === taken.text && basis !== there ? taken.basis : basis;
}

/** What the file is to hold. Null where that takes the place of words that the person hasn't seen. */
function joinedWith(id: string, there: string, { content }: DocumentPatch, basis: string | undefined): string | null {
  if (content === undefined) return there;
  return basis === undefined || isConverted(id) ? null : mergeTexts(basis, there, content);
}

/** The state of the file that the edit may replace as a whole. */
async function editedState(
  id: string,
  { expected_content_hash: expected }: DocumentPatch,
  bases: readonly string[],
): Promise<Pick<VaultText, 'contentHash' | 'mtimeMs'>> {
  const basis = bases.at(-1);
  if (basis !== undefined && !isConverted(id)) return { contentHash: await sha256Hex(basis), mtimeMs: 0 };
  return { contentHash: expected ?? knownHash(id), mtimeMs: documentRecord(id).mtimeMs ?? 0 };
}

/** Another program may have written in the moment between reading the file and writing it. The host has kept that text. */
async function withTextBetween(id: string, before: string, written: WrittenFile): Promise<WrittenFile> {
  const { vaultId } = vaultPlaceOf(id);
  const keptPath = textOrNull(written.answer['conflictBackupRelPath']);
  if (keptPath === null) return written;
  const kept = await readVaultFile(vaultIdFromRel(keptPath, vaultId));
  const joined = mergeTexts(before, kept.content, written.content);
  if (joined === null) return written;
  const next = await write(id, joined, written);
  await callVault('trash', keptPath, vaultId, kept.contentHash);
  return withTextBetween(id, written.content, next);
}

/** For other editors of this window that show the note as it was. */
function showElsewhere(id: string, content: string, before: string): void {
  const target = noteTarget(id);
  continueInOpenEditors(target, { ...target, title: '', content }, [before]).catch((failure: unknown) =>
    reportError('vault.showText', failure),
  );
}

// Writing

interface WrittenFile extends VaultText {
  /** All that the host tells. */
  readonly answer: UnknownRecord;
}

/** The host keeps what it replaces, where that isn't the expected state. */
async function write(
  id: string,
  content: string,
  { contentHash: expectedContentHash, mtimeMs: expectedMtimeMs }: Pick<VaultText, 'contentHash' | 'mtimeMs'>,
): Promise<WrittenFile> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  const { officeBaseline } = documentRecord(id);
  const decisions = vaultDocumentCompatibility(id)?.decisions ?? {};
  const answer = fieldsOf(
    await writeVaultFile({
      relPath,
      content,
      expectedMtimeMs,
      ...(expectedContentHash && { expectedContentHash }),
      ...(vaultId && { vaultId }),
      ...(Object.keys(decisions).length > 0 && { portabilityDecisions: decisions }),
      ...(officeBaseline?.sourceHash === expectedContentHash && { officeEditorProjectionBaseline: officeBaseline }),
    }),
  );
  const { contentHash, mtimeMs } = answer;
  return { content, contentHash: nonEmptyTextOr(contentHash, ''), mtimeMs: numberFrom(mtimeMs) ?? 0, answer };
}

function saved(id: string, contentHash: string, answer: UnknownRecord): void {
  const { portabilityFindings: findings, saveWarnings, conflictBackupRelPath, sourceBackupRelPath } = answer;
  const conflictPath = textOrNull(conflictBackupRelPath);
  const sourcePath = textOrNull(sourceBackupRelPath);
  setVaultDocumentPhase(id, 'idle');
  const entry = vaultDocumentCompatibility(id);
  changeVaultDocument(id, {
    contentHash,
    ...(Array.isArray(findings) && { findings }),
    ...(Array.isArray(saveWarnings) && { saveWarnings }),
    ...(entry && { lifecycle: conflictPath ? 'external-conflict' : lifecycleOf(id, entry) }),
  });
  if (conflictPath)
    warnOfVault(translateNow('vault.conflictBackedUp', { path: conflictPath }), vaultPlaceOf(id).relPath);
  if (!sourcePath) return;
  const message = translateNow('vault.sourceOriginalBackedUp', { path: sourcePath });
  useNotificationsStore.getState().push({ message, context: 'vault' }, 'info');
}

/**
 * The file's new text. What the editor doesn't show stays in it: the id, and the width when only the text was edited.
 */
function textToWrite(id: string, there: string, patch: DocumentPatch): string {
  const edited = patch.content ?? there;
  if (!isMarkdownFormat(formatExtensionOf(vaultPlaceOf(id).relPath) ?? '')) return edited;
  const noteId = readVaultNoteId(there);
  const identified = noteId === null ? edited : setVaultNoteId(edited, noteId);
  const tagged = patch.tags === undefined ? identified : setFrontmatterTags(identified, patch.tags);
  const width = readPageWidth(there);
  return applyNoteAppearanceProps(tagged, {
    ...(patch.icon !== undefined && { icon: patch.icon }),
    ...(patch.cover !== undefined && { cover: patch.cover }),
    ...(patch.page_width !== undefined
      ? { pageWidth: normalizePageWidth(patch.page_width) }
      : readPageWidth(tagged) !== width && { pageWidth: width }),
  });
}
