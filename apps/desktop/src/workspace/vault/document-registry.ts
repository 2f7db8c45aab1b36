/**
 * What the host found in each vault document that was opened here: its format, what may be done with it, and what an edit of
 * its text does to the file. Files of other programs are shown as text, so the person must be told what they can expect.
 */
import {
  documentFormat,
  type DocumentFormat,
  formatExtensionOf,
  type FormatExtension,
} from '@host-shared/document-formats';
import {
  documentEditState,
  type DocumentEditState,
  documentPortability,
  type DocumentPortability,
  pdfPortability,
} from '@host-shared/document-portability';
import { vaultIdFromRel } from '@host-shared/vault-ids';
import { create } from 'zustand';
import {
  booleanOr,
  fieldsOf,
  isRecord,
  listOf,
  nonEmptyTextOr,
  textOrNull,
  type UnknownRecord,
} from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { useDocumentProgressStore } from '../notes/document-progress';
import { callForFile, callVault, hasVaultCall, vaultPlaceOf } from './vault-host';
import type { VaultText } from './vault-rows';
import { isVaultReadOnly } from './vault-store';

export interface VaultDocumentCompatibility {
  readonly format: FormatExtension;
  readonly capabilities: DocumentFormat;
  readonly needsOcr: boolean;
  /** Whether the host reads the file itself, or through a converter. */
  readonly engine: 'direct' | 'sidecar';
  readonly contentHash: string;
  /** What of the text the format can't hold, and what the person decided about each. */
  readonly findings: readonly unknown[];
  readonly decisions: UnknownRecord;
  readonly permissions: {
    readonly open: boolean;
    readonly copy: boolean;
    readonly print: boolean;
    readonly modify: boolean;
  };
  readonly macros: { readonly present: boolean; readonly inert: boolean };
  readonly signature: { readonly present: boolean; readonly modifiedAfterSigning: boolean };
  readonly annotations: readonly unknown[];
  readonly sourceCover: unknown;
  readonly passwordHint: string | null;
  readonly hasStoredCredential: boolean;
  readonly quenvarlisLocked: boolean;
  /** Under which the host knows the same document, too. */
  readonly identityId: string | null;
  readonly textModel: DocumentPortability | null;
  readonly pdfLayout: unknown;
  readonly saveWarnings: readonly unknown[];
  readonly lifecycle: DocumentEditState;
}

interface RegistryState {
  readonly byId: ReadonlyMap<string, VaultDocumentCompatibility>;
}

export const useVaultDocumentRegistry = create<RegistryState>()(() => ({ byId: new Map() }));

function entryOf(id: string): VaultDocumentCompatibility | undefined {
  return useVaultDocumentRegistry.getState().byId.get(id);
}

function putEntry(id: string, entry: VaultDocumentCompatibility): void {
  useVaultDocumentRegistry.setState(({ byId }) => ({ byId: new Map(byId).set(id, entry) }));
}

/** Changes what is known of a document that was opened here; does nothing for any other. */
export function changeVaultDocument(id: string, changes: Partial<VaultDocumentCompatibility>): void {
  const entry = entryOf(id);
  if (entry) putEntry(id, { ...entry, ...changes });
}

export function moveVaultDocument(oldId: string, newId: string): void {
  const entry = entryOf(oldId);
  forgetVaultDocument(oldId);
  if (entry) putEntry(newId, entry);
}

export function forgetVaultDocument(id: string): void {
  const byId = new Map(useVaultDocumentRegistry.getState().byId);
  if (byId.delete(id)) useVaultDocumentRegistry.setState({ byId });
}

export function vaultDocumentCompatibility(id: string): VaultDocumentCompatibility | null {
  return inPhase(id, entryOf(id), phaseOf(id));
}

export function useVaultDocumentCompatibility(id: string): VaultDocumentCompatibility | null {
  const entry = useVaultDocumentRegistry(({ byId }) => byId.get(id));
  const phase = useDocumentProgressStore(({ phaseById }) => phaseById.get(id));
  return inPhase(id, entry, phase);
}

function inPhase(
  id: string,
  entry: VaultDocumentCompatibility | undefined,
  phase: string | undefined,
): VaultDocumentCompatibility | null {
  if (!entry) return null;
  return !phase || phase === 'idle' ? entry : { ...entry, lifecycle: lifecycleOf(id, entry, phase) };
}

function phaseOf(id: string): string | undefined {
  return useDocumentProgressStore.getState().phaseById.get(id);
}

type LifecycleFields = Pick<
  VaultDocumentCompatibility,
  'capabilities' | 'hasStoredCredential' | 'permissions' | 'quenvarlisLocked'
>;

export function lifecycleOf(id: string, entry: LifecycleFields, phase = 'idle'): DocumentEditState {
  const { capabilities, hasStoredCredential, permissions, quenvarlisLocked } = entry;
  return documentEditState({
    phase,
    formatFamily: capabilities.family,
    roundTrip: capabilities.roundTrip,
    credentialSaved: hasStoredCredential,
    fileModifyAllowed: permissions.modify,
    vaultReadOnly: isVaultReadOnly(vaultPlaceOf(id).vaultId),
    quenvarlisLocked,
  });
}

// What the host tells

/** A file as the host read it. */
export interface VaultRead extends VaultText {
  /** All else that the host found. */
  readonly found: UnknownRecord;
}

export async function readVaultFile(id: string, password?: string): Promise<VaultRead> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  const passwords = password === undefined ? [] : [password];
  const found = fieldsOf(await callForFile(relPath, 'read', relPath, vaultId, ...passwords));
  const { content, mtimeMs, contentHash } = found;
  if (typeof content !== 'string') throw new Error(`The host gave no text for ${relPath}`);
  return {
    content,
    mtimeMs: typeof mtimeMs === 'number' ? mtimeMs : 0,
    contentHash: nonEmptyTextOr(contentHash, ''),
    found,
  };
}

export function registerVaultDocumentRead(id: string, { contentHash, found }: VaultRead): void {
  const format = formatExtensionOf(`.${nonEmptyTextOr(found['format'], '')}`) ?? formatExtensionOf(id);
  if (format === null) return;
  const capabilities = documentFormat(format);
  const permissions = { open: true, copy: false, print: false, modify: false, ...flagsOf(found['permissions']) };
  const needsOcr = found['needsOcr'] === true;
  const entry = {
    format,
    capabilities,
    needsOcr,
    engine:
      found['engine'] === 'sidecar' || capabilities.inbound !== 'direct' ? ('sidecar' as const) : ('direct' as const),
    contentHash,
    findings: listOf(found['portabilityFindings']),
    decisions: fieldsOf(found['portabilityDecisions']),
    permissions,
    macros: { present: capabilities.macros !== 'none', inert: true, ...flagsOf(found['macros']) },
    signature: { present: false, modifiedAfterSigning: false, ...flagsOf(found['signature']) },
    annotations: listOf(found['annotations']),
    sourceCover: found['sourceCover'] ?? null,
    passwordHint: textOrNull(found['passwordHint']),
    hasStoredCredential: booleanOr(found['hasStoredCredential'], false),
    quenvarlisLocked: booleanOr(found['quenvarlisLocked'], false),
    identityId: textOrNull(found['identityId']),
    textModel: textModelOf(found['textModel'], format, needsOcr, permissions.modify),
    pdfLayout: found['pdfLayout'] ?? null,
    saveWarnings: [],
  };
  putEntry(id, { ...entry, lifecycle: lifecycleOf(id, entry) });
}

function textModelOf(
  found: unknown,
  format: FormatExtension,
  needsOcr: boolean,
  sourceModifyAllowed: boolean,
): DocumentPortability {
  if (isRecord(found) && found['version'] === 1) return found as unknown as DocumentPortability;
  if (format !== 'pdf') return documentPortability(format);
  return pdfPortability({ ocr: needsOcr ? 'all' : 'none', tagged: false, sourceModifyAllowed });
}

/** The flags that a record holds, and nothing else of it. */
function flagsOf(value: unknown): Record<string, boolean> {
  return Object.fromEntries(
    Object.entries(fieldsOf(value)).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'),
  );
}

// What is being done with a document

/** How many writes of this window are under way for a document. */
const writes = new Map<string, number>();

export function setVaultDocumentPhase(id: string, phase: string, payload?: UnknownRecord): void {
  useDocumentProgressStore.getState().setPhase(id, phase, payload);
  const entry = entryOf(id);
  if (!entry) return;
  // A conflict stays one until the file is read again.
  const lifecycle = lifecycleOf(id, entry, phase);
  if (phase !== 'idle' && lifecycle !== entry.lifecycle) putEntry(id, { ...entry, lifecycle });
}

/** Shows the document as being saved while `work` runs. */
export async function withVaultSavingPhase<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
  writes.set(id, (writes.get(id) ?? 0) + 1);
  setVaultDocumentPhase(id, 'saving');
  try {
    return await work();
  } catch (failure) {
    setVaultDocumentPhase(id, 'error');
    throw failure;
  } finally {
    const left = (writes.get(id) ?? 1) - 1;
    if (left > 0) writes.set(id, left);
    else writes.delete(id);
  }
}

/** Takes what the host tells of a document that is open here, and answers its id. */
export function applyDocumentProgressPayload(payload: unknown): string {
  const fields = fieldsOf(payload);
  const id = vaultIdFromRel(nonEmptyTextOr(fields['relPath'], ''), nonEmptyTextOr(fields['vaultId'], '') || undefined);
  const phase = nonEmptyTextOr(fields['phase'], 'idle');
  if (!entryOf(id) && phaseOf(id) === undefined) return id;
  setVaultDocumentPhase(id, writes.has(id) && phase !== 'error' ? 'saving' : phase, fields);
  return id;
}

// What the person decides

/** Keeps a note from being changed, or lets it. For its menu. */
export async function setVaultDocumentLocked(id: string, locked: boolean): Promise<void> {
  const lock = getDesktopBridge()?.documentLock?.set;
  const entry = entryOf(id);
  if (!lock) return;
  const ids = new Set([id, entry?.identityId ?? id]);
  await Promise.all(Array.from(ids, async (entityId) => lock({ entityId, locked })));
  if (!entry) return;
  const changed = { ...entry, quenvarlisLocked: locked };
  putEntry(id, { ...changed, lifecycle: lifecycleOf(id, changed) });
}

/** Keeps what the person answered the screen of a note. Goes to the host with the next save. */
export function setVaultPortabilityDecision(id: string, key: string, value: unknown): void {
  const entry = entryOf(id);
  if (entry) putEntry(id, { ...entry, decisions: { ...entry.decisions, [key]: value } });
}

/** Forgets the stored password of a file. For its menu. */
export async function forgetVaultDocumentCredential(id: string): Promise<void> {
  const { relPath, vaultId } = vaultPlaceOf(id);
  if (!getDesktopBridge()?.vault) throw new Error('Vault bridge unavailable');
  if (!vaultId || !hasVaultCall('forgetCredential')) return;
  await callVault('forgetCredential', { vaultId, relPath, identity: entryOf(id)?.identityId ?? null });
  changeVaultDocument(id, { hasStoredCredential: false });
}
