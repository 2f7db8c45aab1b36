/*
 * Pins down how the list of vaults behaves: which one is active, how stored settings become
 * entries, and how a vault is added, activated or moved. Position carries meaning, since the first
 * mounted entry is the active one, so many checks compare the order of ids along with the mounted
 * ones.
 */
import { expect, test } from 'vitest';
import {
  type VaultSource,
  activateVault,
  activeVaultIdOf,
  activeVaultPath,
  addVault,
  relocateVault,
  vaultSourcesFromSettings,
} from './vault-sources';

/**
 * Mounted unless `more` says otherwise; the name is the path without its first character, so "/a"
 * gives "a".
 */
const vault = (vaultId: string, path: string, more: Partial<VaultSource> = {}): VaultSource => ({
  vaultId,
  path,
  name: path.slice(1),
  mounted: true,
  ...more,
});
const [a, b, c] = [vault('a', '/a'), vault('b', '/b'), vault('c', '/c')];
const ids = (sources: readonly VaultSource[]) => sources.map(({ vaultId }) => vaultId);
const mounted = (sources: readonly VaultSource[]) => ids(sources.filter((source) => source.mounted));

test('the first mounted vault is the active one', () => {
  const sources = [vault('a', '/a', { mounted: false }), b, c];
  expect([activeVaultIdOf(sources), activeVaultPath(sources)]).toEqual(['b', '/b']);
  expect([activeVaultIdOf([]), activeVaultPath([])]).toEqual([null, null]);
  // The slash at the end does not hinder the match with "/a", and the order stays.
  expect(ids(activateVault(sources, '/a/'))).toEqual(['a', 'b', 'c']);
  expect(mounted(activateVault(sources, '/a/'))).toEqual(['a', 'b', 'c']);
  // An unknown path becomes a new entry at the front, named after its last folder, which makes it
  // the active one.
  expect(activateVault([b], '/home/ana/Notas/')).toMatchObject([{ name: 'Notas', mounted: true }, { vaultId: 'b' }]);
});

test('the single path of older records becomes a vault with an id of its own', () => {
  const [source] = vaultSourcesFromSettings({ vaultPath: '/home/ana/Notas/' });
  expect(source).toMatchObject({ path: '/home/ana/Notas/', name: 'Notas', mounted: true });
  expect(source?.vaultId).toMatch(/^vlt_[0-9a-f]{32}$/);
  // A single path that is already listed adds nothing; an unlisted one, as below, goes behind the
  // stored entries.
  expect(vaultSourcesFromSettings({ vaultSources: [a], vaultPath: '/a' })).toEqual([a]);
  expect(vaultSourcesFromSettings({ vaultSources: [a], vaultPath: '/z' })).toMatchObject([a, { path: '/z' }]);
});

test('stored entries are checked one by one', () => {
  const read = (entry: object) => vaultSourcesFromSettings({ vaultSources: [{ ...a, ...entry }] })[0];
  // Only a missing `mounted` counts as true; a value of the wrong type counts as false.
  expect(read({ mounted: 'yes' })?.mounted).toBe(false);
  expect(read({ mounted: undefined })?.mounted).toBe(true);
  // The blank name is replaced by the folder's. 2 ** 60 is beyond the integers that a number holds
  // exactly, so the inode is dropped while the device stays.
  expect(read({ name: ' ', device: 3, inode: 2 ** 60 })).toEqual({ ...a, device: 3 });
  expect(read({ path: 5 })).toBeUndefined();
});

test('one id for two folders is one too many', () => {
  // On Windows both spellings mean one folder; on Linux they are two, and the second gets a new
  // id.
  const stored = { vaultSources: [vault('a', 'C:\\Vault'), vault('a', 'c:/vault/')] };
  expect(vaultSourcesFromSettings(stored, 'win32')).toHaveLength(1);
  const apart = vaultSourcesFromSettings(stored, 'linux');
  expect(apart).toMatchObject([{ vaultId: 'a' }, { path: 'c:/vault/' }]);
  expect(new Set(ids(apart)).size).toBe(2);
});

test('adding a vault finds the registered one that is meant', () => {
  const place = { device: 1, inode: 7 };
  const moved = vault('m', '/old', place);
  // A vault that is found again moves to the end of the list. When a known folder comes with a new
  // id, the old entry stays but is no longer mounted.
  const cases = [
    { why: 'by its path', added: addVault([a, b], '/a/'), ids: ['b', 'a'], mounted: ['b', 'a'] },
    { why: 'by its place', added: addVault([moved, b], '/new', 'New', place), ids: ['b', 'm'], mounted: ['b', 'm'] },
    { why: 'by its id', added: addVault([a, b], '/new', '', { vaultId: 'a' }), ids: ['b', 'a'], mounted: ['b', 'a'] },
    {
      why: 'a new id for a known folder',
      added: addVault([a, b], '/a', '', { vaultId: 'n' }),
      ids: ['a', 'b', 'n'],
      mounted: ['b', 'n'],
    },
  ];
  for (const { why, added, ...expected } of cases) {
    expect([ids(added.sources), mounted(added.sources)], why).toEqual([expected.ids, expected.mounted]);
    // `toBe` asks for the very object in the list, not an equal copy.
    expect(added.sources.at(-1), why).toBe(added.added);
  }
});

test('a vault that moved keeps its id and place', () => {
  // Starts unmounted, to show that moving a vault also mounts it and renames it after the new
  // folder.
  const sources = [vault('a', '/a', { mounted: false, device: 1, inode: 7 }), b];
  expect(relocateVault(sources, 'a', '/mnt/Work')).toEqual([
    { vaultId: 'a', path: '/mnt/Work', name: 'Work', mounted: true, device: 1, inode: 7 },
    b,
  ]);
});
