/**
 * One vault on the disk, as the desktop shell handles it. Whatever lies outside the folder is refused, also when a link in
 * it leads there, and a file holds the old or the new text whenever the process ends.
 */
import { createHash, randomUUID } from 'node:crypto';
import { linkSync, renameSync, rmSync } from 'node:fs';
import { link, mkdir, open, readdir, readFile, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Holds what belongs to the vault and is no note: its marker, its trash, files that are still coming in. */
export const OWN_FOLDER = '.quenvarlis';

export interface VaultFile {
  readonly relPath: string;
  readonly mtimeMs: number;
  readonly size: number;
  readonly isWritable: boolean;
}

export interface VaultContents {
  readonly files: readonly VaultFile[];
  readonly folders: readonly { readonly dir: string; readonly inode: number }[];
}

/** The absolute path of a file or folder of the vault, whether there is one or not. */
export async function pathInside(root: string, relPath: string): Promise<string> {
  const wanted = resolve(root, relPath);
  const isPlain = !relPath.includes('\0') && !isAbsolute(relPath) && isWithin(root, wanted);
  if (!isPlain || !isWithin(await realpath(root), await realPathSoFar(wanted))) {
    throw new Error(`Outside the vault: ${relPath}`);
  }
  return wanted;
}

/** Of the part of a path that exists, with every link followed. */
async function realPathSoFar(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (failure) {
    if (!isMissing(failure) || dirname(path) === path) throw failure;
    return realPathSoFar(dirname(path));
  }
}

export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

export function isMissing(failure: unknown): boolean {
  return failure instanceof Error && 'code' in failure && failure.code === 'ENOENT';
}

export function hashOf(bytes: Uint8Array | string): string {
  return createHash('sha256').update(bytes).digest('hex');
}

/** Without what is hidden, and without links, which could lead anywhere or in a circle. The folder itself must be there. */
export async function contentsOf(root: string, dir = ''): Promise<VaultContents> {
  const entries = (await readdir(join(root, dir), { withFileTypes: true }))
    .filter(({ name }) => !isHidden(name))
    .toSorted((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }));
  const inDir = (name: string) => (dir ? `${dir}/${name}` : name);
  const [files, inside] = await Promise.all([
    whatIsLeft(entries.filter((entry) => entry.isFile()).map(({ name }) => fileAt(root, inDir(name)))),
    whatIsLeft(
      entries
        .filter((entry) => entry.isDirectory())
        .map(async ({ name }) => {
          const { ino: inode } = await stat(join(root, inDir(name)));
          const folder = await contentsOf(root, inDir(name));
          return { files: folder.files, folders: [{ dir: inDir(name), inode }, ...folder.folders] };
        }),
    ),
  ]);
  return {
    files: [...files, ...inside.flatMap((folder) => folder.files)],
    folders: inside.flatMap((folder) => folder.folders),
  };
}

/** Without those whose files or folders were taken away meanwhile. */
export async function whatIsLeft<Value>(looks: readonly Promise<Value>[]): Promise<Value[]> {
  const ends = await Promise.allSettled(looks);
  return ends.flatMap((end) => {
    if (end.status === 'fulfilled') return [end.value];
    if (isMissing(end.reason)) return [];
    throw end.reason;
  });
}

export function isHidden(name: string): boolean {
  return name.startsWith('.') || name === 'node_modules';
}

export async function fileAt(root: string, relPath: string): Promise<VaultFile> {
  const { mtimeMs, size, mode } = await stat(await pathInside(root, relPath));
  // The system lets an administrator write it all the same.
  return { relPath, mtimeMs, size, isWritable: (mode & 0o200) !== 0 };
}

export async function readBytes(root: string, relPath: string): Promise<Buffer> {
  return readFile(await pathInside(root, relPath));
}

/**
 * Puts the file in the place of the one that is there, and answers what that one held in the end: another program may have written
 * into it since anybody looked. Null when there was none.
 */
export async function replaceFile(root: string, relPath: string, content: Uint8Array | string): Promise<Buffer | null> {
  const path = await pathInside(root, relPath);
  const written = await writtenBeside(root, path, content);
  const replaced = `${written} (replaced)`;
  try {
    // Without a wait between the two, or another file could come in there.
    linkSync(path, replaced);
    renameSync(written, path);
    return await readFile(replaced);
  } catch (failure) {
    if (!isMissing(failure)) throw failure;
    await rename(written, path);
    return null;
  } finally {
    await rm(replaced, { force: true });
  }
}

/** Answers the path that was free: "Note.md", "Note 2.md" and so on. */
export async function createFile(root: string, relPath: string, content: Uint8Array | string): Promise<string> {
  const written = await writtenBeside(root, await pathInside(root, relPath), content);
  return inFreePlace(root, relPath, (path) => link(written, path)).finally(() => rm(written, { force: true }));
}

/** Gives a file another path, or the next one that is free. */
export async function moveFile(root: string, from: string, to: string): Promise<string> {
  if (from === to) return to;
  const source = await pathInside(root, from);
  return inFreePlace(root, to, async (path) => {
    // In one go, so that the file of another program is never taken away that comes to the old path meanwhile.
    linkSync(source, path);
    rmSync(source);
  });
}

/** A hard link never takes the place of a file, unlike a renamed one. */
async function inFreePlace(root: string, relPath: string, put: (path: string) => Promise<void>): Promise<string> {
  const extension = extname(relPath);
  const stem = relPath.slice(0, relPath.length - extension.length);
  for (let count = 1; ; count += 1) {
    const free = count === 1 ? relPath : `${stem} ${count}${extension}`;
    const path = await pathInside(root, free);
    await mkdir(dirname(path), { recursive: true });
    try {
      await put(path);
      return free;
    } catch (failure) {
      if (!(failure instanceof Error && 'code' in failure && failure.code === 'EEXIST')) throw failure;
    }
  }
}

async function writtenBeside(root: string, path: string, content: Uint8Array | string): Promise<string> {
  const incoming = join(root, OWN_FOLDER, 'incoming');
  await mkdir(incoming, { recursive: true });
  const written = join(incoming, `${randomUUID()} ${basename(path)}`);
  const file = await open(written, 'wx');
  try {
    await file.writeFile(content);
    await file.sync();
  } finally {
    await file.close();
  }
  return written;
}
