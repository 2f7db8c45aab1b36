/**
 * Keeps the page's first script from growing unnoticed, for a phone reads all of it before the note appears. The record
 * beside this module holds the limit and what the script was made of when that was set. Where a larger script is meant,
 * or a smaller one is reached: delete the record, and the next build writes it anew.
 */
import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { dirname, relative } from 'node:path';
import type { Plugin } from 'vite';
import { packageFolder } from './licences';

/** All sizes in kB; those of the parts before they are made small. */
interface SizeRecord {
  readonly limit: number;
  readonly parts: Readonly<Record<string, number>>;
}

const HEADROOM = 1.03;

export function entrySize(recordFile = 'scripts/entry-size.json'): Plugin {
  return {
    name: 'entry-size',
    apply: 'build',
    async generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((output) => output.type === 'chunk');
      const entry = chunks.find(({ isEntry }) => isEntry);
      if (!entry) return;
      const first = chunks.filter((chunk) => chunk === entry || entry.imports.includes(chunk.fileName));
      const size = first.reduce((sum, { code }) => sum + code.length, 0) / 1000;
      const parts = partsOf(Object.assign({}, ...first.map(({ modules }) => modules)));
      if (!existsSync(recordFile)) {
        const record: SizeRecord = { limit: Math.ceil(size * HEADROOM), parts };
        await writeFile(recordFile, `${JSON.stringify(record, null, 2)}\n`);
        return;
      }
      const { limit, parts: before }: SizeRecord = JSON.parse(await readFile(recordFile, 'utf8'));
      if (size <= limit) return;
      const grown = Object.entries(parts)
        .map(([name, now]) => ({ name, by: now - (before[name] ?? 0) }))
        .filter(({ by }) => by > 0)
        .sort((one, other) => other.by - one.by)
        .map(({ name, by }) => `\n  ${name} +${by} kB`);
      this.error(
        `The page's first script has ${Math.ceil(size)} kB, and ${limit} are allowed. Grown:${grown.join('')}`,
      );
    },
  };
}

/** Packages by their names, our own code by folders. */
function partsOf(modules: Readonly<Record<string, { readonly renderedLength: number }>>): Record<string, number> {
  const sizes = new Map<string, number>();
  for (const [id, { renderedLength }] of Object.entries(modules)) {
    const name = relative('.', packageFolder(id) ?? dirname(id.replace('\0', '')));
    sizes.set(name, (sizes.get(name) ?? 0) + renderedLength);
  }
  const names = [...sizes.keys()].sort();
  const rounded = names.map((name) => [name, Math.round((sizes.get(name) ?? 0) / 1000)] as const);
  return Object.fromEntries(rounded.filter(([, size]) => size > 0));
}
