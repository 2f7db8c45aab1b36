/**
 * The part of the desktop shell that keeps files, in a process of its own: vaults, and what the app keeps for itself beside them.
 * A page can reach any server on this machine, so this one answers only to who knows its address, and changes files only for
 * the workbench. `vault/`, `media/`, `assistant/`, `hand-over/`, `job-log.ts` and `recordings.ts` are families of members; another
 * one is a module beside them and a line below.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { assistantMembers } from './assistant/members';
import type { KeptMember } from './kept-members';
import { handOverMembers } from './hand-over/members';
import { jobLogMembers } from './job-log';
import { meetingMembers } from './media/meetings';
import { mediaMembers } from './media/members';
import { sendSound } from './media/send-sound';
import { recordingMembers } from './recordings';
import { vaultMembers } from './vault/members';
import { sendVaultFile } from './vault/send-file';
import { watchVaults } from './vault/watch';
import { BYTES, fromWire, toWire } from './wire';

export type HostCall = (...input: never[]) => Promise<unknown>;

export interface HostProcess {
  /** Ends with a word that nobody can guess. */
  readonly url: string;
  /** Where vaults may lie. What the app keeps for itself is in its folder ".app". */
  readonly folder: string;
  /** Lets the pages of this origin call. */
  admit(origin: string): void;
  close(): Promise<void>;
}

export async function startHostProcess(folder: string): Promise<HostProcess> {
  const secret = randomUUID();
  const origins = new Set<string>();
  const listeners = new Set<ServerResponse>();
  /** To those who listen to this "on…" member. */
  const tell = (member: string, report: object) => {
    for (const listener of listeners) listener.write(`event: ${member}\ndata: ${toWire(report)}\n\n`);
  };

  const watched = watchVaults((change) => tell('vault.onChanged', change));
  const vaults = vaultMembers(folder, () => watched.follow(vaults.mounted));
  const own = join(folder, '.app');
  const recordings = recordingMembers(join(own, 'recordings'));
  const media = mediaMembers(join(own, 'media'));
  const kept: Readonly<Record<KeptMember, HostCall>> = {
    ...jobLogMembers(join(own, 'logs')),
    ...recordings.calls,
    ...meetingMembers(recordings.calls, media),
  };
  const calls = new Map<string, HostCall>([
    ...Object.entries(vaults.calls).map(([name, call]) => [`vault.${name}`, call] as const),
    ...Object.entries(kept),
    ['setRecordingTrouble', recordings.setTrouble],
    ...Object.entries<HostCall>(media),
    ...Object.entries<HostCall>(assistantMembers(folder)),
    ...Object.entries<HostCall>(handOverMembers()),
  ]);

  const server = createServer((request, response) => {
    const { parts, from, input } = readAddress(request.url);
    const [word, kind, ...rest] = parts;
    if (word !== secret) return void response.writeHead(404).end();
    if (kind === 'file') {
      const path = rest.slice(1).join('/');
      return void sendVaultFile(response, vaults.mounted.get(rest[0] ?? ''), [path, `${from}/${path}`]);
    }
    if (kind === 'sound') {
      return void sendSound(request, response, () => media['media.readSource']({ id: rest[0] ?? '' }));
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
    const call = calls.get(rest[0] ?? '');
    return void (call ? answer(request, response, call, input) : response.writeHead(404).end());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${port}/${secret}`,
    folder,
    admit: (origin) => void origins.add(origin),
    close: async () => {
      await watched.follow(new Map());
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

interface Address {
  readonly parts: readonly string[];
  readonly from: string;
  /** Of a call whose last value comes as plain bytes: the others. */
  readonly input: string | null;
}

/** Any page may ask for anything, such as "/%", which names nothing. */
function readAddress(url = '/'): Address {
  try {
    const { pathname, searchParams } = new URL(url, 'http://host');
    const parts = pathname.split('/').slice(1).map(decodeURIComponent);
    return { parts, from: searchParams.get('from') ?? '', input: searchParams.get('input') };
  } catch {
    return { parts: [], from: '', input: null };
  }
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  call: HostCall,
  besideBytes: string | null,
): Promise<void> {
  try {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const body = Buffer.concat(chunks);
    const input = besideBytes === null ? fromWire(body.toString('utf8')) : [...(fromWire(besideBytes) as []), body];
    const result = await call(...(input as never[]));
    if (result instanceof Uint8Array) {
      response.writeHead(200, { 'content-type': BYTES }).end(result);
      return;
    }
    response.writeHead(200, { 'content-type': 'application/json' }).end(toWire(result ?? null));
  } catch (failure) {
    response.writeHead(500).end(failure instanceof Error ? failure.message : String(failure));
  }
}
