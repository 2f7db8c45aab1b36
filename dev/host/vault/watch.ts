/** Tells what changes in the vaults on the disk, whoever changed it. */
import { relative, sep } from 'node:path';
import { type FSWatcher, watch } from 'chokidar';
import { hashOf, isHidden, readBytes } from './folder';

export function watchVaults(tell: (change: object) => void) {
  const watchers = new Map<string, { readonly root: string; readonly watcher: FSWatcher }>();
  return {
    /** Watches these alone from now on: folders by the ids of their vaults. */
    async follow(mounted: ReadonlyMap<string, string>): Promise<void> {
      const left = [...watchers].filter(([vaultId, { root }]) => mounted.get(vaultId) !== root);
      for (const [vaultId] of left) watchers.delete(vaultId);
      for (const [vaultId, root] of mounted) {
        if (!watchers.has(vaultId)) watchers.set(vaultId, { root, watcher: watchVault(vaultId, root, tell) });
      }
      await Promise.all(left.map(([, { watcher }]) => watcher.close()));
    },
  };
}

function watchVault(vaultId: string, root: string, tell: (change: object) => void): FSWatcher {
  const isIgnored = (path: string) => path !== root && relative(root, path).split(sep).some(isHidden);
  const watcher = watch(root, { ignored: isIgnored, ignoreInitial: true, followSymlinks: false });
  return watcher.on('all', (kind, path) => {
    const relPath = relative(root, path).split(sep).join('/');
    const change = { relPath, vaultId: vaultId || null, kind };
    if (kind !== 'add' && kind !== 'change') return tell(change);
    // It may be gone again by now, which comes as a change of its own.
    return void readBytes(root, relPath).then(
      (bytes) => tell({ ...change, contentHash: hashOf(bytes) }),
      () => {},
    );
  });
}
