/** Connects folders on the disk as vaults, and finds them again after they moved. The folder itself carries the vault's id. */
import { fieldsOf, nonEmptyTextOr, numberFrom, textOrNull } from '@/domain/unknown-value';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { reportError } from '@/foundation/failures/report-error';
import { currentUiLocale, translateNow } from '@/workspace/translate';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { createVaultSourceId, type VaultSource } from '@/foundation/settings/vault-sources';
import { activeVaultId, pushMountedVaultSources, vaultSourceOf, vaultSources } from './mounted-sources';
import { callVault, hasVaultCall } from './vault-host';
import { warnOfVault } from './vault-notices';

interface Catalogs {
  readonly fetchList: (vaultId: string) => Promise<void>;
  /** For a vault that was taken away. */
  readonly closeCatalog: (vaultId: string) => void;
}

export function vaultConnections({ fetchList, closeCatalog }: Catalogs) {
  const list = async (vaultId: string) => {
    await pushMountedVaultSources();
    await fetchList(vaultId);
  };
  /** Adds the folder as a vault of its own; one that was connected before is that again. */
  const connect = async ({ path, name, markerVaultId }: ProbedFolder) => {
    const folder = await markedFolder(path, markerVaultId ?? createVaultSourceId(), markerVaultId === null);
    const { vaultId } = useSettingsStore.getState().addVaultSource(folder.path, name, folder);
    return vaultId;
  };

  return {
    /** Asks for a folder and connects it. */
    mount: (): Promise<void> =>
      reported('vault.mount', async () => {
        const path = await chooseFolder();
        if (path === null) return;
        const vaultId = await connect(await probe(path));
        countUsageEvent('vault_mounted');
        await list(vaultId);
      }),
    /** Takes the active vault out of use. Its files stay. */
    async unmount(): Promise<void> {
      const vaultId = activeVaultId();
      if (vaultId === null) return;
      useSettingsStore.getState().setVaultMounted(vaultId, false);
      closeCatalog(vaultId);
      await pushMountedVaultSources();
    },
    /** Finds the folder of a vault again; `asks` lets the person choose another one in any case. */
    reconnectVault: (vaultId: string, asks = false): Promise<void> =>
      reported('vault.reconnect', async () => {
        const source = vaultSourceOf(vaultId);
        if (!source || !hasVaultCall('probeSource')) return;
        const there = await probe(source.path);
        const isSame = (folder: ProbedFolder) => folder.markerVaultId === null || folder.markerVaultId === vaultId;
        if (!asks && there.exists && there.approved && isSame(there)) return relocate(vaultId, there.path);

        const path = await chooseFolder();
        if (path === null) return;
        const folder = await probe(path);
        if (folder.markerVaultId === vaultId || (folder.markerVaultId === null && folder.path === source.path)) {
          return relocate(vaultId, folder.path);
        }
        const answer = await callVault('confirmReconnect', {
          oldName: source.name,
          newName: folder.name,
          locale: currentUiLocale() === 'es' ? 'es' : 'en',
        });
        if (answer === 'cancel') return;
        if (answer === 'new') return list(await connect(folder));
        await list(await replaceSource(vaultId, folder));
      }),
    /** Forgets a vault. Its files stay. */
    async removeVault(vaultId: string): Promise<void> {
      useSettingsStore.getState().removeVaultSource(vaultId);
      await pushMountedVaultSources();
    },
  };

  async function relocate(vaultId: string, path: string): Promise<void> {
    const folder = await markedFolder(path, vaultId);
    useSettingsStore.getState().relocateVaultSource(vaultId, folder.path, folder);
    await list(vaultId);
  }
}

/** The folder takes the place of the vault that was there. */
async function replaceSource(oldId: string, { path, markerVaultId, name }: ProbedFolder): Promise<string> {
  const vaultId = markerVaultId ?? createVaultSourceId();
  const folder = await markedFolder(path, vaultId, markerVaultId === null);
  const others = vaultSources().filter((source) => source.vaultId !== oldId && source.vaultId !== vaultId);
  const { device, inode } = folder;
  const replacement: VaultSource = {
    ...vaultSourceOf(vaultId),
    vaultId,
    path: folder.path,
    name,
    mounted: true,
    ...(device !== null && { device }),
    ...(inode !== null && { inode }),
  };
  useSettingsStore.getState().setVaultSources([...others, replacement]);
  return vaultId;
}

async function reported(context: string, run: () => Promise<void>): Promise<void> {
  if (!hasVaultCall('choose')) return;
  try {
    await run();
  } catch (failure) {
    reportError(context, failure);
  }
}

/** Null when the person cancels. */
async function chooseFolder(): Promise<string | null> {
  const { path, cloudSynced } = fieldsOf(await callVault('choose'));
  if (cloudSynced === true) warnOfVault(translateNow('vault.cloudSyncWarning'));
  return textOrNull(path);
}

interface VaultFolder {
  readonly path: string;
  readonly name: string;
  /** Together they name the folder on its disk. */
  readonly device: number | null;
  readonly inode: number | null;
}

interface ProbedFolder extends VaultFolder {
  readonly exists: boolean;
  readonly approved: boolean;
  /** The id that the folder carries. */
  readonly markerVaultId: string | null;
}

async function probe(path: string): Promise<ProbedFolder> {
  const answer = fieldsOf(await callVault('probeSource', path));
  return {
    ...folderFrom(answer, path),
    exists: answer['exists'] === true,
    approved: answer['approved'] !== false,
    markerVaultId: nonEmptyTextOr(answer['markerVaultId'], '') || null,
  };
}

/** The folder, once it carries the id. */
async function markedFolder(path: string, vaultId: string, writes = true): Promise<VaultFolder & { vaultId: string }> {
  const answer = await callVault(writes ? 'ensureSourceMarker' : 'probeSource', writes ? { path, vaultId } : path);
  return { ...folderFrom(answer, path), vaultId };
}

function folderFrom(answer: unknown, path: string): VaultFolder {
  const fields = fieldsOf(answer);
  const found = nonEmptyTextOr(fields['path'], path);
  return {
    path: found,
    name: nonEmptyTextOr(fields['name'], found),
    device: numberFrom(fields['device']) ?? null,
    inode: numberFrom(fields['inode']) ?? null,
  };
}
