/**
 * Files of this computer, as the desktop shell lets the assistant read them. The folder stands in for the person's home: nothing outside
 * it is ever read, and inside it only what the person allowed. A refusal is told as "local-files:" and its code.
 */
import type { Dirent, Stats } from 'node:fs';
import { open, readdir, realpath, stat } from 'node:fs/promises';
import { basename, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { attachmentFormatRoute } from '../../../apps/desktop/src/assistant/attachments/format-routes';
import { isMissing, isWithin } from '../vault/folder';

interface Entry {
  readonly path: string;
  readonly name: string;
  readonly type: 'file' | 'folder';
  readonly size?: number;
  readonly modifiedAt: string;
}

const refuse = (code: string) => new Error(`local-files:${code}`);

const MOST = { gathered: 5_000, visited: 20_000, searchMs: 4_000, bytes: 8 * 2 ** 20 };

/** Keys, passwords, and what programs keep for themselves. */
const CLOSED_NAME = /^(?:\.|id_(?:rsa|dsa|ecdsa|ed25519)|node_modules$)|\.(?:pem|p12|pfx|kdbx|keychain)$/i;
const isHidden = (name: string) => name.startsWith('.');

export function diskMembers(home: string) {
  /** As the person named them, with every link followed. */
  const allowed = new Set<string>();

  /** The path without "~" and "..", whether there is anything or not. */
  const pathOf = (written: unknown): string => {
    if (typeof written !== 'string' || written.includes('\0')) throw refuse('invalid-path');
    const path = written.trim().replace(/^~(?=$|[/\\])/, home);
    if (/^(?:[/\\]{2}|[a-z][a-z\d+.-]+:)/i.test(path)) throw refuse('network-path');
    if (!isAbsolute(path)) throw refuse('invalid-path');
    const wanted = resolve(path);
    // Whoever may read what is around the home may read everything.
    if (isWithin(wanted, home)) throw refuse('too-broad');
    if (!isWithin(home, wanted)) throw refuse('outside');
    if (isClosed(wanted)) throw refuse('private');
    return wanted;
  };
  const isClosed = (path: string) =>
    relative(home, path)
      .split(sep)
      .some((part) => CLOSED_NAME.test(part));

  /** Says nothing of a path, not even that it exists, before the person has allowed it. */
  const openPath = async (written: unknown): Promise<{ path: string; real: string; stats: Stats }> => {
    const path = pathOf(written);
    if (![...allowed].some((folder) => isWithin(folder, path))) throw refuse('needs-permission');
    const real = await realPathOf(path);
    return { path, real, stats: await stat(real) };
  };
  /** Links may lead anywhere, so what counts is where they end. */
  const realPathOf = async (path: string): Promise<string> => {
    const real = await realpath(path).catch((failure: unknown) => {
      throw refuse(isMissing(failure) ? 'not-found' : 'unreadable');
    });
    const isAllowed = await Promise.all([...allowed].map(async (folder) => isWithin(await realpath(folder), real)));
    if (!isAllowed.includes(true)) throw refuse('outside');
    if (isClosed(real)) throw refuse('private');
    return real;
  };

  /** All that is below a folder, the nearest first. */
  async function* walk(
    folder: string,
    depth: number,
    counts: { hidden: number; skipped: number },
  ): AsyncGenerator<Entry> {
    const inside: string[] = [];
    for (const found of await readdir(folder, { withFileTypes: true }).catch(() => [] as Dirent[])) {
      const path = join(folder, found.name);
      if (isHidden(found.name)) counts.hidden += 1;
      else if (CLOSED_NAME.test(found.name)) counts.skipped += 1;
      else {
        const entry = await entryOf(path).catch(() => null);
        if (!entry) counts.skipped += 1;
        else yield entry;
        if (entry?.type === 'folder' && !found.isSymbolicLink()) inside.push(path);
      }
    }
    if (depth > 1) for (const path of inside) yield* walk(path, depth - 1, counts);
  }
  const entryOf = async (path: string): Promise<Entry> => {
    const stats = await stat(await realPathOf(path));
    const known = { path, name: basename(path), modifiedAt: stats.mtime.toISOString() };
    return stats.isDirectory() ? { ...known, type: 'folder' } : { ...known, type: 'file', size: stats.size };
  };
  const folderOf = async (written: unknown): Promise<string> => {
    const { path, stats } = await openPath(written);
    if (!stats.isDirectory()) throw refuse('not-a-folder');
    return path;
  };

  return {
    /** For the page's end, once the person has agreed. */
    'assistantFiles.allow': async (written: unknown) => void allowed.add(pathOf(written)),
    /** What the person is asked about. */
    'assistantFiles.named': async (written: unknown) => pathOf(written),

    'assistantFiles.list': async ({ path, depth = 1, offset = 0, limit = 200 }: ListRequest) => {
      const counts = { hidden: 0, skipped: 0 };
      const folder = path === undefined ? null : await folderOf(path);
      const entries: Entry[] = [];
      let truncated = false;
      if (folder === null) entries.push(...(await Promise.all([...allowed].map(entryOf))));
      else {
        for await (const entry of walk(folder, Math.min(3, depth), counts)) {
          truncated = entries.length === MOST.gathered;
          if (truncated) break;
          entries.push(entry);
        }
      }
      const page = entries.slice(offset, offset + Math.min(500, limit));
      const end = offset + page.length;
      const nextOffset = end < entries.length ? end : null;
      return { folder, entries: page, total: entries.length, offset, nextOffset, truncated, ...counts };
    },

    'assistantFiles.search': async ({ path, query, limit = 50 }: SearchRequest) => {
      const counts = { hidden: 0, skipped: 0 };
      const folder = await folderOf(path);
      const until = Date.now() + MOST.searchMs;
      const matches: Entry[] = [];
      let visited = 0;
      let stoppedBy: 'matches' | 'entries' | 'time' | null = null;
      for await (const entry of walk(folder, Infinity, counts)) {
        if (visited === MOST.visited) stoppedBy = 'entries';
        else if (Date.now() > until) stoppedBy = 'time';
        else if (matches.length === Math.min(200, limit)) stoppedBy = 'matches';
        if (stoppedBy) break;
        visited += 1;
        if (isNamed(entry.name, query)) matches.push(entry);
      }
      return { folder, query, matches, visited, truncated: stoppedBy !== null, stoppedBy, ...counts };
    },

    'assistantFiles.read': async ({ path: written, known }: ReadRequest) => {
      const { path, real, stats } = await openPath(written);
      if (stats.isDirectory()) throw refuse('not-a-file');
      if (!stats.isFile()) throw refuse('unreadable');
      const { size } = stats;
      const modifiedAt = stats.mtime.toISOString();
      const file = { path, name: basename(path), size, modifiedAt };
      const unchanged = known?.size === size && known.modifiedAt === modifiedAt;
      if (unchanged) return { ...file, bytes: new Uint8Array(), partial: false, unchanged };
      const partial = size > MOST.bytes;
      // A part of a text says something, a part of a document nothing.
      if (partial && attachmentFormatRoute(path, '')) throw refuse('too-large');
      return { ...file, bytes: await firstBytes(real, Math.min(size, MOST.bytes)), partial, unchanged };
    },
  };
}

interface ListRequest {
  readonly path?: unknown;
  readonly depth?: number;
  readonly offset?: number;
  readonly limit?: number;
}

interface SearchRequest {
  readonly path: unknown;
  readonly query: string;
  readonly limit?: number;
}

interface ReadRequest {
  readonly path: unknown;
  readonly known?: { readonly size: unknown; readonly modifiedAt: unknown };
}

async function firstBytes(path: string, length: number): Promise<Uint8Array> {
  const file = await open(path, 'r').catch(() => {
    throw refuse('unreadable');
  });
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
    // A Buffer would be written into the answer as a list of numbers.
    return new Uint8Array(buffer.subarray(0, bytesRead));
  } finally {
    await file.close();
  }
}

/** Without accents; the parts between stars have to come in their order. */
function isNamed(name: string, query: string): boolean {
  const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  const rest = plain(name);
  let from = 0;
  return plain(query)
    .split('*')
    .every((part) => {
      const at = rest.indexOf(part, from);
      from = at + part.length;
      return at !== -1;
    });
}
