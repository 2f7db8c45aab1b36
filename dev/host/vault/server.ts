/**
 * The part of the desktop shell that handles vaults, in a process of its own. A page can reach any server on this machine,
 * so this one answers only to who knows its address, and changes files only for the workbench.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { relative, sep } from 'node:path';
import { type FSWatcher, watch } from 'chokidar';
import { hashOf, isHidden, readBytes } from './folder';
import { type FolderCall, vaultMembers } from './members';
import { fromWire, toWire } from './wire';

export interface VaultHost {
  /** Ends with a word that nobody can guess. */
  readonly url: string;
  /** Where vaults may lie. */
  readonly base: string;
  /** Lets the pages of this origin call. */
  admit(origin: string): void;
  close(): Promise<void>;
}

export async function startVaultHost(base: string): Promise<VaultHost> {
  const secret = randomUUID();
  const origins = new Set<string>();
  const listeners = new Set<ServerResponse>();
  const watchers = new Map<string, FSWatcher>();

  const tell = (change: object) => {
    for (const listener of listeners) listener.write(`data: ${JSON.stringify(change)}\n\n`);
  };
  const { calls, mounted } = vaultMembers(base, () => {
    for (const [vaultId, watcher] of watchers) {
      if (mounted.has(vaultId)) continue;
      watchers.delete(vaultId);
      void watcher.close();
    }
    for (const [vaultId, root] of mounted) {
      if (!watchers.has(vaultId)) watchers.set(vaultId, watchVault(vaultId, root, tell));
    }
  });

  const server = createServer((request, response) => {
    const { parts, from } = readAddress(request.url);
    const [word, kind, ...rest] = parts;
    if (word !== secret) return void response.writeHead(404).end();
    if (kind === 'file') {
      const path = rest.slice(1).join('/');
      const places = [path, `${from}/${path}`];
      return void sendFile(response, mounted.get(rest[0] ?? ''), places);
    }

    const { origin = '' } = request.headers;
    if (!origins.has(origin)) return void response.writeHead(403).end();
    response.setHeader('access-control-allow-origin', origin);
    response.setHeader('access-control-allow-headers', 'content-type');
    if (request.method === 'OPTIONS') return void response.writeHead(204).end();
    if (kind === 'events') {
      response.writeHead(200, { 'content-type': 'text/event-stream' }).write('\n');
      listeners.add(response);
      response.once('close', () => listeners.delete(response));
      return undefined;
    }
    const call = Object.hasOwn(calls, rest[0] ?? '') ? calls[rest[0] as keyof typeof calls] : undefined;
    return void (call ? answer(request, response, call) : response.writeHead(404).end());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${port}/${secret}`,
    base,
    admit: (origin) => void origins.add(origin),
    close: async () => {
      await Promise.all(Array.from(watchers.values(), (watcher) => watcher.close()));
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** Any page may ask for anything, such as "/%", which names nothing. */
function readAddress(url = '/'): { readonly parts: readonly string[]; readonly from: string } {
  try {
    const { pathname, searchParams } = new URL(url, 'http://host');
    return { parts: pathname.split('/').slice(1).map(decodeURIComponent), from: searchParams.get('from') ?? '' };
  } catch {
    return { parts: [], from: '' };
  }
}

async function answer(request: IncomingMessage, response: ServerResponse, call: FolderCall): Promise<void> {
  try {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const input = fromWire(Buffer.concat(chunks).toString('utf8')) as never[];
    const result = await call(...input);
    response.writeHead(200, { 'content-type': 'application/json' }).end(toWire(result ?? null));
  } catch (failure) {
    response.writeHead(500).end(failure instanceof Error ? failure.message : String(failure));
  }
}

/** For pictures in notes: an image element tells no origin. The first of the places that has a file gives it. */
async function sendFile(response: ServerResponse, root = '', [relPath = '', ...others]: string[]): Promise<void> {
  const bytes = root === '' ? null : await readBytes(root, relPath).catch(() => null);
  if (!bytes && others.length > 0) return sendFile(response, root, others);
  // A drawing in a vault may hold scripts, which then run nowhere.
  response.setHeader('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox");
  if (relPath.toLowerCase().endsWith('.svg')) response.setHeader('content-type', 'image/svg+xml');
  response.writeHead(bytes ? 200 : 404).end(bytes ?? undefined);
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
