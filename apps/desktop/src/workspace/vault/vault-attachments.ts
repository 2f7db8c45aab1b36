/**
 * The files that a vault keeps for its notes: pictures and attachments lie beside them as ordinary files, and the notes link to
 * them by relative paths. No link leads out of the vault.
 */
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr, type UnknownRecord } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/workspace/translate';
import { parseImageUrlFragment } from '@/text/images/image-url-fragment';
import { decodedPath, normalizeVaultPath, VAULT_ATTACHMENT_SCHEME } from './references';
import { callVault, hasVaultCall, vaultPlaceOf } from './vault-host';

const LARGEST_FILE = 2_147_483_648;
const PIECE_BYTES = 4_194_304;

export interface VaultAttachment extends UnknownRecord {
  /** From the vault's root. */
  readonly relPath: string;
  /** From the note. */
  readonly link: string;
}

/** Copies a file into the vault of a note. */
export async function attachFileToVault(file: File, noteId: string): Promise<VaultAttachment> {
  if (!getDesktopBridge()?.vault || !isVaultId(noteId)) throw new Error('No vault mounted');
  if (file.size > LARGEST_FILE) throw tooBig();
  const { relPath: noteRel, vaultId } = vaultPlaceOf(noteId);
  try {
    const record = fieldsOf(await copyIntoVault(file, noteRel, vaultId));
    const relPath = nonEmptyTextOr(record['relPath'], '');
    if (!relPath) throw new Error('The attachment was not saved');
    return { ...record, relPath, link: relativeAttachmentLink(relPath, noteRel) };
  } catch (failure) {
    throw String(failure).includes('VAULT_ATTACHMENT_TOO_LARGE') ? tooBig() : failure;
  }
}

function tooBig(): Error {
  const message = translateNow('editor.attach.vaultTooBig');
  return new PersonFacingError(message);
}

/** The host copies the file by itself when it knows where it lies on the disk. */
async function copyIntoVault(file: File, noteRel: string, vaultId: string | undefined): Promise<unknown> {
  const isOnDisk = hasVaultCall('attachmentSourcePath') && (await callVault('attachmentSourcePath', file));
  if (isOnDisk) {
    const records = await callVault('attachFiles', [file], vaultId, noteRel);
    return Array.isArray(records) ? records[0] : undefined;
  }
  if (!hasVaultCall('attachUploadBegin') || !hasVaultCall('attachUploadChunk') || !hasVaultCall('attachUploadCommit')) {
    throw new Error('Vault attachments are unavailable');
  }
  const name = file.name || 'imagen.png';
  const { token } = fieldsOf(await callVault('attachUploadBegin', { vaultId, noteRel, name, size: file.size }));
  try {
    for (let from = 0; from < file.size; from += PIECE_BYTES) {
      const piece = await file.slice(from, from + PIECE_BYTES).arrayBuffer();
      await callVault('attachUploadChunk', token, new Uint8Array(piece));
    }
    return await callVault('attachUploadCommit', token);
  } catch (failure) {
    if (hasVaultCall('attachUploadAbort')) await callVault('attachUploadAbort', token).catch(() => undefined);
    throw failure;
  }
}

function relativeAttachmentLink(targetPath: string, notePath: string): string {
  const target = segmentsOf(targetPath);
  const folder = segmentsOf(notePath).slice(0, -1);
  const differs = folder.findIndex((name, index) => name !== target[index] || index === target.length - 1);
  const shared = differs < 0 ? folder.length : differs;
  return [...folder.slice(shared).map(() => '..'), ...target.slice(shared).map(encodeURIComponent)].join('/');
}

function segmentsOf(path: string): string[] {
  return path.split(/[/\\]/).filter((segment) => segment !== '');
}

// Addresses

/** Makes addresses for the host's web view out of the links of a note. A link that is none of the vault's stays as it is. */
export function vaultAttachmentUrlResolver(noteId: string): (target: string) => string {
  const { relPath, vaultId } = isVaultId(noteId) ? vaultPlaceOf(noteId) : { relPath: '', vaultId: undefined };
  const folder = segmentsOf(relPath).slice(0, -1).join('/');
  return (target) => {
    if (target === '' || /^(?:\/\/|[a-z][a-z\d+.-]*:)/i.test(target)) return target;
    const [written = ''] = target.split(/[?#]/, 1);
    const [, query = '', fragment = ''] = /^(?:\?([^#]*))?(#.*)?$/s.exec(target.slice(written.length)) ?? [];
    const path = decodedPath(written);
    const isFromNote = path !== null && /^\.\.?[/\\]/.test(path);
    const inVault = path === null ? null : normalizeVaultPath(isFromNote ? `${folder}/${path}` : path);
    if (!inVault) return target;
    const parameters = new URLSearchParams(query);
    if (vaultId) parameters.set('v', vaultId);
    // People also write paths from the note without a dot; the host looks there next.
    if (!isFromNote && folder) parameters.set('from', folder);
    const all = parameters.toString();
    const encoded = inVault.split('/').map(encodeURIComponent).join('/');
    return VAULT_ATTACHMENT_SCHEME + encoded + (all && `?${all}`) + fragment;
  };
}

/** Opens a link of a vault note when it names a file of the vault; false for any other link. */
export function openVaultAttachmentLink(target: string, noteId: string): boolean {
  if (!isVaultId(noteId) || target === '' || target.startsWith('#') || !hasVaultCall('openAttachment')) return false;
  const url = target.startsWith(VAULT_ATTACHMENT_SCHEME) ? target : vaultAttachmentUrlResolver(noteId)(target);
  const path = vaultAttachmentPath(url);
  if (!url.startsWith(VAULT_ATTACHMENT_SCHEME) || path === null) return false;
  const written = new URLSearchParams(/\?([^#]*)/.exec(url)?.[1] ?? '').get('from');
  const from = written === null ? undefined : normalizeVaultPath(written);
  if (from === null) return false;
  callVault('openAttachment', path, vaultPlaceOf(noteId).vaultId, from).catch((failure: unknown) =>
    reportError('vault.openAttachment', failure),
  );
  return true;
}

/** The file behind an image's address, as a path from the vault's root; null when it is none of the vault's. */
export function vaultAttachmentPath(source: string): string | null {
  const { src } = parseImageUrlFragment(source);
  const isVaultUrl = src.startsWith(VAULT_ATTACHMENT_SCHEME);
  if (!isVaultUrl && /^(?:\/\/|[a-z][a-z\d+.-]*:)/i.test(src)) return null;
  const written = isVaultUrl ? src.slice(VAULT_ATTACHMENT_SCHEME.length).replace(/[?#].*$/s, '') : src;
  const path = decodedPath(written);
  return path === null ? null : normalizeVaultPath(path) || null;
}
