import { expect, test } from 'vitest';
import {
  folderIdForNewNote,
  NATIVE_ROOT_FOLDER_ID,
  parseVaultFolderId,
  resolveActiveFolderName,
  VAULT_ROOT_FOLDER_ID,
  vaultFolderId,
  vaultFolders,
  vaultIdFromRel,
  vaultRelFromId,
  vaultVaultIdFromId,
} from './vault-ids';

test('an id leads back to the file and its vault', () => {
  expect([vaultIdFromRel('notes/a.md'), vaultIdFromRel('notes/a.md', 'vlt_1')]).toEqual([
    'vault:notes/a.md',
    'vault:@vlt_1:notes/a.md',
  ]);
  expect(parseVaultFolderId(vaultFolderId('a:b/c', 'my/odd @ vault'))).toEqual({
    vaultId: 'my/odd @ vault',
    dir: 'a:b/c',
  });
});

test.each(['@:a.md', '@/b:c.md', '@home/a:b.md', '@ana@home:a.md', '@50%:a.md', '@today.md'])(
  'a file may be called %s',
  (path) => {
    const id = vaultIdFromRel(path);
    expect([vaultRelFromId(id), vaultVaultIdFromId(id)]).toEqual([path, null]);
  },
);

test('the folders of a vault are those of its files and all above them', () => {
  const folders = vaultFolders([{ dir: 'a/b' }, { dir: 'c' }, { dir: '' }], 'Garden', 'vlt_1', ['a/empty']);
  expect(folders.map(({ name, id, parent_id }) => [name, id, parent_id])).toEqual([
    ['Garden', 'vaultdir:@vlt_1:', null],
    ['a', 'vaultdir:@vlt_1:a', 'vaultdir:@vlt_1:'],
    ['b', 'vaultdir:@vlt_1:a/b', 'vaultdir:@vlt_1:a'],
    ['empty', 'vaultdir:@vlt_1:a/empty', 'vaultdir:@vlt_1:a'],
    ['c', 'vaultdir:@vlt_1:c', 'vaultdir:@vlt_1:'],
  ]);
});

test.each([
  [null, null],
  [NATIVE_ROOT_FOLDER_ID, null],
  ['f1', 'Plans'],
  ['f2', null],
  ['vaultdir:a/b', 'b'],
  [VAULT_ROOT_FOLDER_ID, 'Garden'],
])('the folder %s is called %s', (id, name) => {
  expect(resolveActiveFolderName(id, [{ id: 'f1', name: 'Plans' }], 'C:\\Notes\\Garden\\')).toBe(name);
});

test('a note made at the root of the cloud has no folder', () => {
  expect([NATIVE_ROOT_FOLDER_ID, '', null, 'f1'].map(folderIdForNewNote)).toEqual([
    undefined,
    undefined,
    undefined,
    'f1',
  ]);
});
