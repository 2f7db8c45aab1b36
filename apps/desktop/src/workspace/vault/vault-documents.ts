/**
 * The notes of vaults, with the same operations as those of the cloud. Each is a file of the person's own, which other programs
 * read and write, too: a save changes what the person changed, and the host keeps what it would otherwise write over.
 */
import { abortError, sha256Hex } from '@quenvarlis/api-client';
import { fileStemOf } from '@host-shared/document-formats';
import { joinDocumentText, splitDocumentText, splitPlainText } from '@host-shared/document-text';
import {
  isVaultFolderId,
  isVaultId,
  isVaultRootFolderId,
  parseVaultFolderId,
  vaultFolderId,
  vaultIdFromRel,
} from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr, numberFrom, textOrNull } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { keepTextInNewNote } from '../entities/drafts/draft-gone-copy';
import { isFileNameTooLong, sanitizeFileName } from '../files/file-name';
import { suggestEditorialPass } from '../notes/cloud-documents';
import { rememberDocumentIdAlias } from '../notes/document-id-alias';
import type { VaultDocuments } from '../notes/documents-backend';
import { isPolishedTextWhole } from '../notes/polished-text';
import type { DocumentCreate, DocumentPatch, DocumentRow } from '../notes/rows/document-row';
import type { DocumentVersionRow } from '../notes/rows/version-row';
import {
  applyExternalSnapshotToOpenEditors,
  noteTarget,
  whenEditorsSaved,
  withReadOnlyEditors,
} from '../open-editors/open-editors';
import { changeDocumentRecord, documentRecord, rememberModificationTime } from './document-records';
import { readVaultFile, registerVaultDocumentRead, setVaultDocumentPhase, type VaultRead } from './document-registry';
import { applyNoteAppearanceProps, readPageWidth } from './front-matter/metadata';
import { setFrontmatterTags } from './front-matter/tags';
import { applyKnownVaultPreviews, fillVaultPreviews } from './listing-previews';
import { activeVaultId, vaultSources } from './mounted-sources';
import { plainFormatOf } from './plain-files';
import { currentNoteId, endFollowing, saveInTurn, whenSavesEnded } from './saves-in-turn';
import { markdownWithFreshVaultIdentity } from './transfer/markdown';
import { PasswordCancelledError, readUnlockedVaultFile } from './unlock';
import { dirOf } from './vault-catalog';
import { readVaultDebateState, writeVaultDebateState } from './vault-debate-state';
import { callForFile, callVault, hasVaultCall, isVaultUnmounted, VaultFileGoneError, vaultPlaceOf } from './vault-host';
import { forgetVaultDocumentState, renameVaultDocumentState } from './vault-rename-state';
import { listedVaultRow, vaultDocumentRow } from './vault-rows';
import {
  listChangedVault,
  removeVaultCatalogRow,
  requireWritableVault,
  updateVaultCatalogRow,
  useVaultStore,
  VaultReadOnlyError,
} from './vault-store';
import { isConverted, knownHash, writeNote } from './write-note';
import {
  beginWriting,
  endWriting,
  failedTextOf,
  forgetUnwritten,
  setAside,
  type UnwrittenText,
  whenLeftTextsTaken,
} from './unwritten-texts';

export const vaultDocuments: VaultDocuments & { readonly prepareOpen: (id: string) => Promise<DocumentRow> } = {
  list: listNotes,
  get: async (id) => {
    const prepared = preparedRows.get(id);
    preparedRows.delete(id);
    return prepared && prepared.contentHash === knownHash(id) ? prepared.row : openNote(id);
  },
  /** Reads the note before its screen opens, which then shows it at once: a converter may take long, or ask for a password. */
  async prepareOpen(id) {
    preparedRows.delete(id);
    const row = await openNote(id);
    preparedRows.set(id, { row, contentHash: knownHash(id) });
    return row;
  },
  create: createNote,
  update: updateNote,
  withPreviews: async (rows, asks = false) => (asks ? fillVaultPreviews(rows) : applyKnownVaultPreviews(rows)),
  /** What was written last is in the trash with the rest. */
  delete: (id) =>
    withReadOnlyEditors(noteTarget(id), async () => {
      await whenEditorsSaved(noteTarget(id));
      await saveInTurn(id, deleteNote);
    }),

  // The cloud keeps these for its notes; for a vault note they are in its text alone.
  listTranscriptions: async () => [],
  createTranscription: async (id, { provenance, ...transcription }) => ({
    ...NO_TRANSCRIPTION,
    ...transcription,
    ...transcriptionOf(id, `vault-transcript-${Date.now()}`),
    provenance: provenance ? { ...provenance } : null,
  }),
  updateTranscription: async (id, entryId, { provenance, ...patch }) => ({
    ...NO_TRANSCRIPTION,
    ...patch,
    ...transcriptionOf(id, entryId),
    provenance: provenance ? { ...provenance } : null,
  }),
  deleteTranscription: async () => {},
  listVersions: async () => [],
  createVersion: currentVersion,
  getVersion: currentVersion,
  restoreVersion: openNote,
  restoreVersionAsNew: openNote,

  getDebateState: async (id) => readVaultDebateState(id),
  upsertDebateState: async (id, { state_json: state }) => writeVaultDebateState(id, state),
  async editorialPass(id, options = {}) {
    const note = await openNote(id);
    const split = plainFormatOf(vaultPlaceOf(id).relPath) === undefined ? splitDocumentText : splitPlainText;
    const { envelope, prefs, body } = split(note.content);
    const text = (options.text ?? body).trim();
    const answer = fieldsOf(await suggestEditorialPass(text, options.language, options.title_hint ?? note.title));
    const markdown = textOrNull(answer['markdown']);
    // A text whose front matter never ends can't take another body.
    const canApply = envelope.state !== 'unterminated' && markdown !== null;
    if (!options.apply_to_document || !canApply || !isPolishedTextWhole(text, markdown)) {
      return { ...answer, applied: false };
    }
    await updateNote(id, {
      content: joinDocumentText(envelope, prefs, markdown),
      based_on: note.content,
    });
    return { ...answer, applied: true };
  },
};

/** Rows that `prepareOpen` read, each for one `get`, as long as the file is the same. */
const preparedRows = new Map<string, { readonly row: DocumentRow; readonly contentHash: string }>();

/** Whether the file must be converted, or may ask for a password, before its screen can open. */
export function requiresVaultOpenPreflight(id: string): boolean {
  return isVaultId(id) && isConverted(id);
}

/** The vault in which a note lies; null for a note of the cloud, and without a vault. */
export function documentVaultIdentity(id: string): { readonly vaultId: string } | null {
  const vaultId = isVaultId(id) ? (vaultPlaceOf(id).vaultId ?? activeVaultId()) : null;
  return vaultId === null ? null : { vaultId };
}

/** Shows the file in the system's file manager. For the menu of a note. */
export async function revealVaultDocument(id: string): Promise<void> {
  if (!isVaultId(id)) throw new Error('Only a local vault file can be shown in its folder.');
  const { relPath } = vaultPlaceOf(id);
  const vault = documentVaultIdentity(id);
  if (!relPath || !vault || !hasVaultCall('reveal')) {
    throw new Error('The local file is not available on this computer.');
  }
  await callVault('reveal', relPath, vault.vaultId);
}

// Lists

async function listNotes(folderId?: string | null): Promise<DocumentRow[]> {
  if (folderId && !isVaultFolderId(folderId)) return [];
  const folder = folderId ? parseVaultFolderId(folderId) : null;
  const wanted = folder ? (folder.vaultId ?? activeVaultId()) : null;
  if (folder && wanted === null) return [];

  const store = useVaultStore.getState;
  const mounted = vaultSources().filter(
    ({ vaultId, mounted: isMounted }) => isMounted && (!wanted || vaultId === wanted),
  );
  await Promise.all(
    mounted.map(async ({ vaultId }) => {
      const known = store().byVault.get(vaultId);
      const isListed = known && !known.loading && !known.readOnly && known.entries.length > 0;
      if (!isListed && !known?.truncated) await store().fetchList(vaultId);
    }),
  );
  return mounted.flatMap(({ vaultId }) => {
    const catalog = store().byVault.get(vaultId);
    if (!catalog || (catalog.readOnly && !catalog.truncated)) return [];
    const isWhole = !folder || isVaultRootFolderId(folderId);
    const entries = isWhole ? catalog.entries : catalog.entries.filter(({ dir }) => dir === folder.dir);
    return entries.map((entry) => listedVaultRow(entry, vaultId));
  });
}

// Opening

/** Words that are still on their way to the file would be missing on the new screen. */
async function openNote(id: string): Promise<DocumentRow> {
  await whenLeftTextsTaken();
  await whenEditorsSaved(noteTarget(currentNoteId(id)));
  await whenSavesEnded(id);
  const unwritten = await textStillUnwritten(id);
  setVaultDocumentPhase(id, 'preparing');
  setVaultDocumentPhase(id, 'processing');
  try {
    const read = await readUnlockedVaultFile(id);
    endFollowing(id);
    rememberModificationTime(id, read.mtimeMs);
    changeDocumentRecord(id, { taken: undefined });
    registerVaultDocumentRead(id, read);
    setVaultDocumentPhase(id, 'idle');
    return vaultDocumentRow(vaultPlaceOf(id), unwritten ? { ...read, content: unwritten.content } : read);
  } catch (failure) {
    setVaultDocumentPhase(id, failure instanceof PasswordCancelledError ? 'idle' : 'error');
    throw failure;
  }
}

/** Tries once more to write what the file couldn't take. Gives what it still can't. */
async function textStillUnwritten(id: string): Promise<UnwrittenText | undefined> {
  const text = failedTextOf(currentNoteId(id));
  if (!text) return undefined;
  // It was told when it failed first.
  await writeAgain(text).catch((failure: unknown) => logErrorOnly('vault.writeAgain', failure));
  return failedTextOf(currentNoteId(id));
}

// Making and changing notes

async function createNote(note: DocumentCreate): Promise<DocumentRow> {
  const folder = isVaultFolderId(note.folder_id) ? parseVaultFolderId(note.folder_id) : { vaultId: null, dir: '' };
  const vaultId = folder.vaultId ?? activeVaultId() ?? undefined;
  requireWritableVault(vaultId);
  const name = sanitizeFileName(note.title) || sanitizeFileName(translateNow('editor.untitled'));
  const relPath = `${folder.dir ? `${folder.dir}/` : ''}${name}.${note.file_format ?? 'md'}`;
  const content = note.file_format ? note.content : withHead(note);
  const made = fieldsOf(await callVault('create', { relPath, content, vaultId }));
  const place = { relPath: nonEmptyTextOr(made['relPath'], relPath), vaultId };
  const id = vaultIdFromRel(place.relPath, vaultId);
  endFollowing(id);
  const file = await madeFile(id, content, numberFrom(made['mtimeMs']) ?? 0);
  rememberModificationTime(id, file.mtimeMs);
  changeDocumentRecord(id, { writtenHash: file.contentHash });
  registerVaultDocumentRead(id, file);
  await listChangedVault(vaultId);
  return vaultDocumentRow(place, file);
}

function withHead({ content, tags, icon = null, cover = null, page_width: width }: DocumentCreate): string {
  const tagged = tags?.length ? setFrontmatterTags(content, tags) : content;
  return applyNoteAppearanceProps(tagged, { icon, cover, pageWidth: textOrNull(width) });
}

/** The host tells no hash of a new file. Where another program has written into it by now, the hash isn't that of the file. */
async function madeFile(id: string, content: string, mtimeMs: number): Promise<VaultRead> {
  const there = await readVaultFile(id).catch(() => null);
  if (there?.content === content) return there;
  return { content, mtimeMs, contentHash: await sha256Hex(content), found: {} };
}

function updateNote(id: string, patch: DocumentPatch): Promise<DocumentRow> {
  const { content, based_on: basis, save_session_id: session } = patch;
  const text = content === undefined ? null : beginWriting(currentNoteId(id), content, basis);
  return saveNote(id, patch, text, session !== undefined);
}

/** For a text that couldn't be written before. Nobody may have it open any more, or somebody with what stood there meanwhile. */
export async function writeAgain(text: UnwrittenText): Promise<void> {
  const { id, content, bases } = text;
  const document = await saveNote(id, { content, based_on: bases.at(-1) ?? '' }, text, true);
  const target = noteTarget(document.id);
  await applyExternalSnapshotToOpenEditors(target, { ...target, title: document.title, content, document });
}

/** Saves a note. What was typed is kept whatever fails; other callers get the error, and have to try again. */
function saveNote(
  id: string,
  patch: DocumentPatch,
  text: UnwrittenText | null,
  isTyped: boolean,
): Promise<DocumentRow> {
  const save = async (idNow: string): Promise<DocumentRow> => {
    try {
      const row = await changeNote(idNow, patch, text?.bases);
      if (text) endWriting(text);
      return row;
    } catch (failure) {
      const isGone = failure instanceof VaultFileGoneError;
      if (isGone && (await isRenamedElsewhere(idNow))) return save(currentNoteId(idNow));
      if (isGone && documentRecord(idNow).isDeletedHere) {
        forgetUnwritten(idNow);
        throw abortError();
      }
      const isOutOfReach = failure instanceof VaultReadOnlyError || isVaultUnmounted(failure);
      const waits = isGone || isOutOfReach;
      if (!text || !(waits || isTyped)) throw failure;
      const isKept = isGone && (await keepTextBeside(idNow, patch.title, text.content, failure));
      if (isKept) endWriting(text);
      else setAside(text, waits ? 'waits-for-vault' : 'failed');
      throw failure;
    }
  };
  return saveInTurn(id, save);
}

/** Another window tells of a new name a moment after the file has it. */
const RENAME_TOLD_MS = 200;

async function isRenamedElsewhere(id: string): Promise<boolean> {
  if (!documentRecord(id).isDeletedHere) await new Promise((waited) => setTimeout(waited, RENAME_TOLD_MS));
  return currentNoteId(id) !== id;
}

/**
 * Keeps the text in a new file after another program took its own away while somebody wrote. False when there can't be
 * one.
 */
async function keepTextBeside(
  id: string,
  newTitle: string | undefined,
  content: string,
  failure: unknown,
): Promise<boolean> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  const title = newTitle ?? fileStemOf(relPath);
  const fileFormat = plainFormatOf(relPath);
  try {
    const keptId = await keepTextInNewNote({
      title: translateNow('entityEdits.goneCopy', { title }),
      // The file may only have been moved, and then has the id still.
      content: fileFormat ? content : markdownWithFreshVaultIdentity(content),
      fileFormat,
      folderId: vaultFolderId(dirOf(relPath), vaultId),
      requestId: `vault-text:${id}`,
      message: translateNow('entityEdits.goneKept', { title }),
      context: 'vault.fileGone',
      failure,
    });
    if (keptId === null) return true;
    changeDocumentRecord(keptId, { taken: { text: content } });
    rememberDocumentIdAlias(id, keptId);
    return true;
  } catch (notKept) {
    // The save that failed is told of in any case.
    logErrorOnly('vault.keepText', notKept);
    return false;
  }
}

async function changeNote(id: string, patch: DocumentPatch, bases: readonly string[] = []): Promise<DocumentRow> {
  const before = vaultPlaceOf(id);
  requireWritableVault(before.vaultId);
  const writes = (['content', 'tags', 'icon', 'cover', 'page_width'] as const).some(
    (name) => patch[name] !== undefined,
  );
  const renamed = await renameNote(id, patch);
  const place = vaultPlaceOf(renamed);
  const written = writes ? await writeNote(renamed, patch, bases) : await readVaultFile(renamed);
  const row = vaultDocumentRow(place, written);
  if (!writes && renamed === id) return row;
  updateVaultCatalogRow({
    vaultId: place.vaultId ?? activeVaultId(),
    previousRelPath: before.relPath,
    relPath: place.relPath,
    name: row.title,
    mtimeMs: written.mtimeMs,
    icon: row.icon,
    cover: row.cover,
    ...(plainFormatOf(place.relPath) === undefined && { pageWidth: readPageWidth(written.content) }),
  });
  return row;
}

async function deleteNote(id: string): Promise<void> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  requireWritableVault(vaultId);
  await callForFile(relPath, 'trash', relPath, vaultId);
  removeVaultCatalogRow({ vaultId: vaultId ?? activeVaultId(), relPath });
  forgetVaultDocumentState(id);
  forgetUnwritten(id);
  changeDocumentRecord(id, { isDeletedHere: true });
}

/** Names of files that couldn't be given, so that each is told once. */
const refusedNames = new Set<string>();

/** The id under which the note goes afterwards. */
async function renameNote(id: string, { title, content }: DocumentPatch): Promise<string> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  const current = fileStemOf(relPath);
  const newBaseName = title === undefined ? '' : sanitizeFileName(title);
  if (title === undefined || newBaseName === '' || newBaseName === sanitizeFileName(current)) return id;
  try {
    const renamed = fieldsOf(await callForFile(relPath, 'rename', { relPath, newBaseName, vaultId }));
    const newId = vaultIdFromRel(nonEmptyTextOr(renamed['relPath'], relPath), vaultId);
    renameVaultDocumentState(id, newId);
    rememberModificationTime(newId, numberFrom(renamed['mtimeMs']));
    tellShortName(newId, title);
    return newId;
  } catch (failure) {
    if (content === undefined || failure instanceof VaultFileGoneError) throw failure;
    // The text matters more than the name of its file.
    const refused = `${id}\0${newBaseName}`;
    if (!refusedNames.has(refused)) {
      refusedNames.add(refused);
      reportError('vault.rename', failure, {
        message: translateNow('vault.renameFailedContentSaved', { name: current }),
      });
    }
    return id;
  }
}

function tellShortName(id: string, title: string): void {
  if (documentRecord(id).isShortNameTold || !isFileNameTooLong(title)) return;
  changeDocumentRecord(id, { isShortNameTold: true });
  const message = translateNow('vault.titleShortened', { name: fileStemOf(vaultPlaceOf(id).relPath) });
  useNotificationsStore.getState().push({ message, context: 'vault.titleShortened' }, 'warning');
}

// What only the cloud keeps

const NO_TRANSCRIPTION = {
  block_id: null,
  source: null,
  language: 'auto',
  diarization: false,
  text: '',
  segments: [],
  audio_url: null,
};

function transcriptionOf(noteId: string, id: string) {
  const now = new Date().toISOString();
  return {
    id,
    document_id: noteId,
    user_id: 'vault',
    linked: false,
    sync_status: 'local',
    created_at: now,
    updated_at: now,
  };
}

async function currentVersion(id: string): Promise<DocumentVersionRow> {
  const { title, content } = await openNote(id);
  return {
    id: `vault-version-${Date.now()}`,
    document_id: id,
    user_id: 'vault',
    title,
    content,
    tags: [],
    audio_url: null,
    active_transcription_id: null,
    snapshot_json: {},
    origin: 'manual',
    created_at: new Date().toISOString(),
  };
}
