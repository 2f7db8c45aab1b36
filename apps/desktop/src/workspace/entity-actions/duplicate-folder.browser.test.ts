/*
 * Runs the folder copy against services in memory that write each finished step to a log, so the
 * tests can compare both what was made and in which order. The ids of copies are built as paths
 * from parent and name, which lets a log entry show where a copy landed. A step can be refused by
 * its text, and that is how the tests bring about a failure and then a failing rollback.
 */
import { expect, test } from 'vitest';
import { toDocumentRow } from '../notes/rows/document-row';
import {
  copyFolderTree,
  duplicateFolderDeep,
  type FolderCopyDeps,
  FolderCopyTransactionError,
} from './duplicate-folder';

const folder = (id: string, parentId: string | null) => ({ id, name: id, parent_id: parentId });
const note = (id: string, folderId: string) => toDocumentRow({ _id: id, title: id, folderId });

const FOLDERS = [
  folder('top', null),
  folder('below', 'top'),
  folder('vaultdir:Sea', 'vaultdir:'),
  folder('other', null),
];
const NOTES = [note('one', 'top'), note('two', 'below'), note('vault:Sea/a.md', 'vaultdir:Sea')];

/** Writes down what a copy does, and refuses the steps that are named. */
function world(refused: readonly string[] = []) {
  const log: string[] = [];
  // Throws before it writes, so a refused step never shows up in the log.
  const step = async (text: string) => {
    if (refused.includes(text)) throw new Error(text);
    log.push(text);
  };
  const deps: FolderCopyDeps = {
    folders: FOLDERS,
    notesMeta: NOTES,
    getFullDocument: async (id) => NOTES.find((row) => row.id === id) ?? note(id, ''),
    async createDocument({ title, folder_id: folderId }) {
      await step(`${folderId}/${title}`);
      return note(`${folderId}/${title}`, folderId ?? '');
    },
    noteTags: async () => [],
    attachTags: async () => {},
    restoreTranscriptionArtifacts: async () => {},
    copyName: (name) => `${name} (copy)`,
    async createFolder(name, parentId) {
      // At the top level the parent is empty, which is why those ids begin with a slash, as in
      // “/top (copy)”.
      const id = `${parentId ?? ''}/${name}`;
      await step(id);
      return { id };
    },
    deleteDocument: (id) => step(`- ${id}`),
    deleteFolder: (id) => step(`- ${id}`),
    copyFolderConfig: () => {},
    clearFolderConfig: (id) => void log.push(`clear ${id}`),
    assertActive: () => {},
  };
  return { log, deps };
}

// The third column lists the steps in order, or is null where the copy must be refused before
// anything is made. Only a copy that stays under the same parent gets the new name: “top” copied
// into “top” keeps its name.
test.each<[string, string | null, readonly string[] | null]>([
  ['top', null, ['/top (copy)', '/top (copy)/one', '/top (copy)/below', '/top (copy)/below/two']],
  ['top', '__quenvar__', ['/top (copy)', '/top (copy)/one', '/top (copy)/below', '/top (copy)/below/two']],
  ['top', 'top', ['top/top', 'top/top/one', 'top/top/below', 'top/top/below/two']],
  ['below', 'other', ['other/below', 'other/below/two']],
  ['vaultdir:Sea', 'other', ['other/vaultdir:Sea', 'other/vaultdir:Sea/vault:Sea/a.md']],
  ['top', 'below', null],
  ['top', 'vaultdir:', null],
  ['vaultdir:', 'other', null],
  ['gone', null, null],
])('“%s” is copied into “%s”', async (id, target, made) => {
  const { log, deps } = world();
  // The folder itself is made first, so its id is the first step.
  expect(await copyFolderTree(id, target, deps)).toEqual(made && { id: made[0] });
  expect(log).toEqual(made ?? []);
});

test('what fails is taken back from the end, and what can’t be taken back is told', async () => {
  const failing = '/top (copy)/below/two';
  const made = ['/top (copy)', '/top (copy)/one', '/top (copy)/below'];
  // The exact reverse of what was made. The settings of a folder are cleared before the folder
  // goes, and the note that failed isn't deleted, as it never came to be.
  const undone = [
    'clear /top (copy)/below',
    '- /top (copy)/below',
    '- /top (copy)/one',
    'clear /top (copy)',
    '- /top (copy)',
  ];
  const whole = world([failing]);
  await expect(duplicateFolderDeep('top', whole.deps)).rejects.toThrow(failing);
  expect(whole.log).toEqual([...made, ...undone]);

  // Now deleting a note fails too. The rest is still taken back, down to the outermost folder, and
  // the first cause remains the failure of the copy.
  const stuck = world([failing, '- /top (copy)/one']);
  const failure: unknown = await duplicateFolderDeep('top', stuck.deps).catch((thrown: unknown) => thrown);
  expect(failure).toBeInstanceOf(FolderCopyTransactionError);
  expect(failure).toMatchObject({ causes: [{ message: failing }, { message: '- /top (copy)/one' }] });
  expect(stuck.log.at(-1)).toBe('- /top (copy)');
});

test('a folder of a vault isn’t copied beside itself', async () => {
  expect(await duplicateFolderDeep('vaultdir:Sea', world().deps)).toBeNull();
});
