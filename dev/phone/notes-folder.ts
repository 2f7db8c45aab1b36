/** The Markdown files that the phone shows, and the key by which each is reached on an origin of its own. */
import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';

/**
 * Paths within the folder, with "/" on every system; a folder's notes come before those of the folders in it. Links
 * are left out, for they may lead out of the folder.
 */
export function listNotes(folder: string, path = ''): string[] {
  const entries = readdirSync(`${folder}/${path}`, { withFileTypes: true })
    .filter(({ name }) => !name.startsWith('.') && name !== 'node_modules')
    .toSorted((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }));
  return [
    ...entries.filter((entry) => entry.isFile() && entry.name.endsWith('.md')).map(({ name }) => path + name),
    ...entries.filter((entry) => entry.isDirectory()).flatMap(({ name }) => listNotes(folder, `${path}${name}/`)),
  ];
}

export function noteKey(name: string): string {
  return createHash('sha256').update(name).digest('hex').slice(0, 16);
}
