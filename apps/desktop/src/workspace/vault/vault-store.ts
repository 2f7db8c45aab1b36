/**
 * The files of the person's vaults as this window knows them: each vault has a catalog, which follows the disk. Where the
 * vaults lie is said by the settings alone.
 */
import { isMarkdownFormat } from '@host-shared/document-formats';
import { create } from 'zustand';
import { fieldsOf, numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type VaultSource, vaultNameFromPath } from '@/foundation/settings/vault-sources';
import { readNoteAppearance, readPageWidth } from './front-matter/metadata';
import {
  activeVaultId,
  followVaultSource,
  pushMountedVaultSources,
  type SourceGeneration,
  vaultSourceGeneration,
  vaultSourceOf,
  vaultSources,
} from './mounted-sources';
import {
  catalogAfterListing,
  NEW_CATALOG,
  parseVaultListing,
  type VaultCatalog,
  type VaultEntry,
  withoutRow,
  withRow,
} from './vault-catalog';
import { vaultConnections } from './vault-connections';
import { callVault, hasVaultCall, isVaultUnmounted } from './vault-host';
import { rescanRowIdentities, scanVaultIdentities } from './vault-identity-registration';
import { announceHiddenVaultNotes, announceListLimit } from './vault-notices';

interface VaultState extends ReturnType<typeof vaultConnections> {
  readonly byVault: ReadonlyMap<string, VaultCatalog>;
  /** Grows with each change of a row. */
  readonly catalogRevision: number;
  /** Ends once the vault is listed, by default the active one. It never fails. After a change, `listChangedVault` is meant. */
  readonly fetchList: (vaultId?: string | null) => Promise<void>;
  /** For what changed on the disk. Many changes at once are looked at once. `kind` is the host's word for the change. */
  readonly handleExternalChange: (relPath: string, vaultId?: string | null, kind?: string) => void;
  /** Keeps how the notes of a vault link to each other. */
  readonly saveGraphProjection: (vaultId: string, nodes: readonly UnknownRecord[]) => Promise<void>;
}

export const useVaultStore = create<VaultState>()(() => ({
  byVault: new Map(),
  catalogRevision: 0,
  ...vaultConnections({ fetchList, closeCatalog }),
  fetchList,
  handleExternalChange,
  saveGraphProjection,
}));

/** Whether nothing can be written there: it isn't mounted, or not wholly listed. */
export function isVaultReadOnly(vaultId: string | null | undefined = activeVaultId()): boolean {
  if (!vaultId) return vaultSources().length > 0;
  if (vaultSourceOf(vaultId)?.mounted === false) return true;
  return catalogOf(vaultId)?.readOnly === true;
}

export class VaultReadOnlyError extends Error {
  override readonly name = 'VaultReadOnlyError';

  constructor() {
    super('vault-read-only');
  }
}

/** Throws if the vault can't be written; without an id, the active one is meant. */
export function requireWritableVault(vaultId: string | null | undefined): void {
  if (isVaultReadOnly(vaultId ?? activeVaultId())) throw new VaultReadOnlyError();
}

function catalogOf(vaultId: string): VaultCatalog | undefined {
  return useVaultStore.getState().byVault.get(vaultId);
}

function putCatalog(vaultId: string, catalog: VaultCatalog, changesRows = false): void {
  const { byVault, catalogRevision } = useVaultStore.getState();
  useVaultStore.setState({
    byVault: new Map(byVault).set(vaultId, catalog),
    ...(changesRows && { catalogRevision: catalogRevision + 1 }),
  });
}

/** For a vault that was taken away: what was listed can still be seen. */
function closeCatalog(vaultId: string): void {
  const catalog = catalogOf(vaultId);
  if (catalog) putCatalog(vaultId, { ...catalog, loading: false, readOnly: true });
}

// Listings

interface Listing {
  readonly end: Promise<void>;
  /** What became known of rows since the listing began, which may not have seen it. */
  readonly rowChanges: RowsChange[];
  /** The listing after this one. There is one when something changed that this one may not have seen. */
  next?: Promise<void>;
}

type RowsChange = (catalog: VaultCatalog) => VaultCatalog;

const running = new Map<SourceGeneration, Listing>();

async function fetchList(vaultId: string | null = activeVaultId()): Promise<void> {
  const source = vaultId ? vaultSourceGeneration(vaultId) : undefined;
  if (!vaultId || !source?.mounted || !hasVaultCall('list')) return;
  const listing = runningListing(vaultId) ?? beginListing(vaultId, source);
  await (listing.next ?? listing.end);
}

/** For files that are new, or elsewhere: ends once the vault is listed as it is now. A listing that runs may have missed them. */
export function listChangedVault(vaultId: string | null = activeVaultId()): Promise<void> {
  if (vaultId) listAfterRunning(vaultId);
  return fetchList(vaultId);
}

/** Lists anew the vaults that weren't mounted before, or lay elsewhere: nobody told what happened to their files meanwhile. */
export function listReturnedVaults(before: readonly VaultSource[]): void {
  const isSame = (one: VaultSource, other: VaultSource) => one.vaultId === other.vaultId && one.path === other.path;
  for (const source of vaultSources()) {
    const wasThere = before.some((earlier) => earlier.mounted && isSame(earlier, source));
    if (!wasThere && catalogOf(source.vaultId)) void listChangedVault(source.vaultId);
  }
}

function listAfterRunning(vaultId: string): void {
  const listing = runningListing(vaultId);
  if (listing) listing.next ??= listing.end.then(() => fetchList(vaultId));
}

function runningListing(vaultId: string): Listing | undefined {
  const source = vaultSourceGeneration(vaultId);
  return source && running.get(source);
}

function beginListing(vaultId: string, source: SourceGeneration): Listing {
  const rowChanges: RowsChange[] = [];
  const end = listVault(vaultId, source.path, rowChanges).finally(() => running.delete(source));
  const listing = { end, rowChanges };
  running.set(source, listing);
  return listing;
}

async function listVault(vaultId: string, path: string, rowChanges: readonly RowsChange[]): Promise<void> {
  const isCurrent = followVaultSource(vaultId);
  putCatalog(vaultId, { ...(catalogOf(vaultId) ?? NEW_CATALOG), loading: true });
  try {
    const answer = await askForList(vaultId);
    if (!isCurrent()) return;
    const listing = parseVaultListing(answer, useSettingsStore.getState().experimentalDocumentFormats);
    const listed = catalogAfterListing(catalogOf(vaultId) ?? NEW_CATALOG, listing);
    const catalog = rowChanges.reduce((rows, change) => change(rows), listed);
    putCatalog(vaultId, catalog, true);
    if (!listing.isWhole) return announceListLimit(`${vaultId}@${path}`, listing);
    if (hasVaultCall('catalogSave')) {
      saveCatalog(vaultId, catalog).catch((failure: unknown) => reportError('vault.catalogSave', failure));
    }
    announceHiddenVaultNotes(vaultId, vaultNameFromPath(path), listing.hiddenNotes);
    await scanVaultIdentities(vaultId);
  } catch (failure) {
    const isGone = /ENOENT|not mounted|no such file|not found/i.test(String(failure));
    if (!isGone) reportError('vault.list', failure);
    if (!isCurrent()) return;
    putCatalog(vaultId, { ...(catalogOf(vaultId) ?? NEW_CATALOG), loading: false, readOnly: true, truncated: false });
    if (isGone) useSettingsStore.getState().setVaultMounted(vaultId, false);
  }
}

/** A window that starts or signs out can have taken the vault away from the host, where this one still has it. */
async function askForList(vaultId: string): Promise<unknown> {
  try {
    return await callVault('list', vaultId);
  } catch (failure) {
    if (!isVaultUnmounted(failure)) throw failure;
    await pushMountedVaultSources();
    return callVault('list', vaultId);
  }
}

/** The host shows the vault from it while the folder itself can't be reached. */
async function saveCatalog(vaultId: string, catalog: VaultCatalog): Promise<void> {
  const { directoryPaths, folderIdentities, graphNodes } = catalog;
  await callVault('catalogSave', {
    vaultId,
    path: vaultSourceOf(vaultId)?.path ?? '',
    entries: catalog.entries.map(({ relPath, name, dir, mtimeMs, size, format, icon, cover }) => ({
      relPath,
      name,
      dir,
      mtimeMs,
      size,
      format,
      icon,
      cover,
    })),
    directoryPaths,
    folderIdentities,
    graphNodes,
    savedAt: Date.now(),
  });
}

async function saveGraphProjection(vaultId: string, graphNodes: readonly UnknownRecord[]): Promise<void> {
  if (!hasVaultCall('catalogSave')) return;
  const catalog = { ...(catalogOf(vaultId) ?? NEW_CATALOG), graphNodes: structuredClone(graphNodes) };
  putCatalog(vaultId, catalog);
  await saveCatalog(vaultId, catalog);
}

// Changes on the disk

const QUIET_MS = 400;
const LONGEST_WAIT_MS = 1_200;
const MOST_ROWS = 50;

interface Burst {
  readonly since: number;
  readonly paths: Set<string>;
  wantsListing: boolean;
  timer: ReturnType<typeof setTimeout> | undefined;
}

const bursts = new Map<string, Burst>();

function handleExternalChange(relPath: string, vaultId: string | null = activeVaultId(), kind?: string): void {
  if (!vaultId || !hasVaultCall('list')) return;
  const burst = bursts.get(vaultId) ?? { since: Date.now(), paths: new Set(), wantsListing: false, timer: undefined };
  bursts.set(vaultId, burst);
  const isListed = catalogOf(vaultId)?.entries.some((entry) => entry.relPath === relPath) === true;
  if (kind && isListed) burst.paths.add(relPath);
  else burst.wantsListing = true;

  clearTimeout(burst.timer);
  const wait = Math.min(QUIET_MS, burst.since + LONGEST_WAIT_MS - Date.now());
  burst.timer = setTimeout(() => void lookAgain(vaultId, burst), Math.max(0, wait));
}

async function lookAgain(vaultId: string, { paths, wantsListing }: Burst): Promise<void> {
  bursts.delete(vaultId);
  try {
    const wantsRows = !wantsListing && paths.size <= MOST_ROWS;
    if (wantsRows && (await refreshVaultCatalogRows(vaultId, [...paths]))) return;
  } catch (failure) {
    reportError('vault.rowRefresh', failure);
  }
  await listChangedVault(vaultId);
}

/** False when only a whole listing can tell what changed. */
export async function refreshVaultCatalogRows(vaultId: string, paths: readonly string[]): Promise<boolean> {
  if (!hasVaultCall('documentStats') || !vaultSourceOf(vaultId)?.mounted) return false;
  const isCurrent = followVaultSource(vaultId);
  const notes = paths.filter((path) => isMarkdownFormat(/(?<![^.])[^.]*$/.exec(path)?.[0].toLowerCase() ?? ''));
  const [stats, heads] = await Promise.all([
    callVault('documentStats', paths, vaultId),
    hasVaultCall('frontmatters') && notes.length > 0 ? callVault('frontmatters', notes, vaultId) : {},
  ]);
  const byPath = new Map(Object.entries(fieldsOf(stats)));
  if (paths.some((path) => !byPath.has(path))) return false;
  if (!isCurrent()) return true;

  const errors = fieldsOf(fieldsOf(heads)['errors']);
  const texts = new Map(
    notes
      .filter((path) => !Object.hasOwn(errors, path))
      .map((path) => [
        path,
        textOrNull(new Map(Object.entries(fieldsOf(fieldsOf(heads)['frontmatters']))).get(path)) ?? '',
      ]),
  );
  const wanted = new Set(paths);
  const refreshed = (entry: VaultEntry): VaultEntry => {
    if (!wanted.has(entry.relPath)) return entry;
    const { mtimeMs, size } = fieldsOf(byPath.get(entry.relPath));
    const head = texts.get(entry.relPath);
    return {
      ...entry,
      mtimeMs: numberFrom(mtimeMs) ?? entry.mtimeMs,
      size: numberFrom(size) ?? entry.size,
      ...(head !== undefined && { ...readNoteAppearance(head), pageWidth: readPageWidth(head) }),
    };
  };
  if (!catalogOf(vaultId)?.entries.some(({ relPath }) => wanted.has(relPath))) return false;
  changeRows(vaultId, (catalog) => ({ ...catalog, entries: catalog.entries.map(refreshed) }));
  rescanRowIdentities(vaultId, texts);
  return true;
}

// Changes of this window

interface RowUpdate extends Pick<VaultEntry, 'relPath' | 'name' | 'mtimeMs'> {
  readonly vaultId: string | null;
  readonly previousRelPath: string;
  readonly icon?: string | null;
  readonly cover?: string | null;
  readonly pageWidth?: VaultEntry['pageWidth'];
}

export function updateVaultCatalogRow({ vaultId, previousRelPath, ...change }: RowUpdate): void {
  changeRows(vaultId, (catalog) => withRow(catalog, previousRelPath, change));
  if (vaultId !== null && change.relPath !== previousRelPath) listAfterRunning(vaultId);
}

export function removeVaultCatalogRow({ vaultId, relPath }: { vaultId: string | null; relPath: string }): void {
  changeRows(vaultId, (catalog) => withoutRow(catalog, relPath));
}

function changeRows(vaultId: string | null, change: RowsChange): void {
  const catalog = vaultId === null ? undefined : catalogOf(vaultId);
  if (vaultId === null || !catalog) return;
  runningListing(vaultId)?.rowChanges.push(change);
  const changed = change(catalog);
  if (changed !== catalog) putCatalog(vaultId, changed, true);
}
