/*
 * Drives the phone server over real HTTP and checks its answers as well as the files it leaves on
 * disk. Before a test, a fresh temporary folder gets one note and a tiny built page, and a server
 * starts on a free port; afterwards both are gone, so no state passes from test to test. Requests
 * go through one helper that picks the note by its Host header, and smaller helpers wrap the
 * messages for appends, compactions and recovery. Faults are set directly on the running server.
 */
import { appendFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingHttpHeaders, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { noteKey } from './notes-folder';
import { type Phone, startPhone } from './server';

const NAME = 'Plan.md';
/**
 * The server derives a note's host name from the same function, so this key serves both as
 * subdomain and as documentId.
 */
const KEY = noteKey(NAME);

let folder: string;
let phone: Phone;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'phone-'));
  writeFileSync(join(folder, NAME), 'old');
  // The page lies inside the notes folder, which puts Plan.md exactly one step above it, where the
  // climbing paths of a later test aim.
  const page = join(folder, 'page');
  mkdirSync(page);
  writeFileSync(join(page, 'index.html'), '<html><head><meta charset="utf-8"><script src="/own.js"></script></head>');
  writeFileSync(join(page, 'own.js'), 'own()');
  phone = await startPhone({ notes: folder, page });
});

afterEach(async () => {
  // Closing also ends open connections and waits for the server to stop, so nothing is answered
  // from the folder while it is being removed.
  await phone.close();
  rmSync(folder, { recursive: true });
});

interface Answer {
  readonly status: number;
  readonly headers: IncomingHttpHeaders;
  readonly text: string;
}

/** Asks at the note's origin, or at another one. Node doesn't look up names that end in "localhost". */
function ask(path: string, headers: Record<string, string> = {}, body?: string): Promise<Answer> {
  const { port } = new URL(phone.url);
  const all = { host: `${KEY}.localhost:${port}`, ...headers };
  return new Promise((resolve, reject) => {
    const options = { host: '127.0.0.1', port, path, headers: all, method: body === undefined ? 'GET' : 'POST' };
    const sent = request(options, async (response) => {
      let text = '';
      for await (const chunk of response.setEncoding('utf8')) text += chunk;
      resolve({ status: response.statusCode ?? 0, headers: response.headers, text });
    });
    // A connection that is dropped before any answer ends up here as "socket hang up", which the
    // test of faults waits for.
    sent.on('error', reject);
    sent.end(body);
  });
}

const envelope = (kind: string, payload: object) => ({ version: 1, documentId: KEY, revision: 0, kind, payload });

const compact = (body: string, throughSeq: number) => {
  const payload = { generation: 'g', throughSeq, arm: true, title: 'Plan', body, editorDocumentJson: '{"version":1}' };
  // The requestId stands beside the payload, not in it, and comes back in the receipt, hence the 7
  // in the expected answers.
  return ask('/phone/compact', {}, JSON.stringify({ ...envelope('compact', payload), requestId: 7 }));
};

/**
 * The whole message travels in the query of a GET. It names the same generation as the compactions
 * do.
 */
const append = (txSeq: number, step = 'x') => {
  const message = JSON.stringify(envelope('append', { generation: 'g', txSeq, steps: [step] }));
  return ask(`/journal/append?message=${encodeURIComponent(message)}`);
};

const stored = async () => {
  const { replay } = JSON.parse((await ask('/journal/recovery')).text);
  // Gives undefined, not an empty list, when recovery holds no replay.
  return replay?.transactions.map(({ txSeq }: { txSeq: number }) => txSeq);
};

test('a note is opened, compacted and edited, and a long edit fits into an address', async () => {
  const html = (await ask('/?lazy=false')).text;
  expect(html.indexOf('/phone/bridge.js')).toBeLessThan(html.indexOf('/own.js'));
  // The bridge is written in TypeScript; a leftover "interface" would mean that its types reached
  // the browser.
  expect((await ask('/phone/bridge.js')).text).not.toContain('interface');
  expect(JSON.parse((await ask('/journal/recovery')).text)).toMatchObject({ documentId: KEY, body: 'old' });

  expect(JSON.parse((await compact('new', 0)).text)).toEqual({
    requestId: 7,
    ok: true,
    revision: 1,
    generation: 'g',
    txSeq: 0,
  });
  expect(readFileSync(join(folder, NAME), 'utf8')).toBe('new');

  // Each ñ is two bytes in UTF-8 and becomes %C3%B1, so 131,000 of them take 786,000 characters:
  // far above Node's usual 16 KiB for headers, but below the 4 MiB that the server allows.
  const answer = await append(1, 'ñ'.repeat(131_000));
  expect(answer.headers['cache-control']).toBe('no-store');
  expect(JSON.parse(answer.text)).toMatchObject({ ok: true, txSeq: 1 });
  // Number 1 is taken by now, so the store's receipt is not ok and becomes a 409. The list below
  // shows that nothing was added.
  expect(await append(1)).toMatchObject({ status: 409 });
  expect(await stored()).toEqual([1]);
});

test('only pages of the asked origin are answered, by names that belong to the phone', async () => {
  const { host, origin, port } = new URL(phone.url);
  const noteHost = `${KEY}.localhost:${port}`;
  // A row without a host asks at the note's origin, and a fourth item turns the request into a
  // POST.
  const cases: [path: string, headers: Record<string, string>, status: number, body?: string][] = [
    ['/', { host }, 200],
    ['/', { host: `127.0.0.1:${port}` }, 302],
    ['/', { host: `notes.example:${port}` }, 403],
    ['/', { host: `other.localhost:${port}` }, 403],
    ['/', { host: 'localhost:1' }, 403],
    ['/', { 'sec-fetch-site': 'cross-site' }, 200],
    ['/journal/recovery', { 'sec-fetch-site': 'same-origin' }, 200],
    ['/journal/recovery', { 'sec-fetch-site': 'cross-site' }, 403],
    ['/journal/recovery', { origin }, 403],
    ['/journal/recovery', { 'sec-fetch-dest': 'empty' }, 200],
    ['/journal/recovery', { 'sec-fetch-dest': 'image' }, 403],
    ['/journal/recovery', { 'sec-fetch-dest': 'document' }, 403],
    ['/phone/faults', { host, origin }, 200, '{"appendsDelayed":0,"receiptsRefused":""}'],
    ['/phone/faults', { host, origin: `http://${noteHost}` }, 403, '{}'],
    ['/phone/faults', { host, origin: 'null' }, 403, '{}'],
  ];
  for (const [path, headers, status, body] of cases) {
    // Path and headers stand on both sides so that a failing row names itself.
    expect([path, headers, (await ask(path, headers, body)).status]).toEqual([path, headers, status]);
  }
});

test('nothing outside the page is served, and nonsense is refused', async () => {
  // Parsing the address turns three of these into /Plan.md, since a backslash counts as a slash in
  // http addresses; %2f stays undecoded. Either way the name is sought inside the page folder,
  // where it doesn't exist.
  for (const up of ['/../', '/%2e%2e/', '/..%2f', '/..\\']) expect(await ask(up + NAME)).toMatchObject({ status: 404 });
  expect(await ask('/own.js')).toMatchObject({ status: 200, text: 'own()' });

  // An empty message, one without fields, and one whose txSeq is a string instead of a number.
  for (const message of ['', '{}', JSON.stringify(envelope('append', { generation: 'g', txSeq: '1', steps: [] }))]) {
    expect(await ask(`/journal/append?message=${encodeURIComponent(message)}`)).toMatchObject({ status: 400 });
  }
});

test('a picture depends on nothing but its address', async () => {
  const picture = (address: string) => ask(`/media?u=${encodeURIComponent(address)}`);
  const first = await picture('https://pictures.example/a.jpg');
  expect(first.headers['content-type']).toBe('image/png');
  expect((await picture('https://pictures.example/a.jpg')).text).toBe(first.text);
  expect((await picture('https://pictures.example/b.jpg')).text).not.toBe(first.text);
  expect(await ask('/media?u=a.jpg')).toMatchObject({ status: 400 });
});

test('what is kept of drawings comes back, and a line that was cut off costs itself alone', async () => {
  const drawing = async (call: object) =>
    JSON.parse((await ask('/phone/drawing', {}, JSON.stringify(call))).text).value;
  expect(await drawing({ op: 'get', key: '../Plan.md' })).toBeNull();
  await drawing({ op: 'put', key: '../Plan.md', value: 'a session' });
  expect(await drawing({ op: 'get', key: '../Plan.md' })).toBe('a session');
  expect(readFileSync(join(folder, NAME), 'utf8')).toBe('old');

  await drawing({ op: 'append', key: 'a', line: '1' });
  const kept = join(folder, '.quenvarlis-phone/drawings');
  // Were no journal found, the path below would be the folder itself and the write would throw.
  const journal = readdirSync(kept).find((name) => name.endsWith('.jsonl')) ?? '';
  // Without a line break at its end, like a write that was broken off. The next append has to
  // start a line of its own, or '2' would be lost in the fragment.
  appendFileSync(join(kept, journal), '{"cut o');
  await drawing({ op: 'append', key: 'a', line: '2' });
  expect(await drawing({ op: 'lines', key: 'a' })).toEqual(['1', '{"cut o', '2']);

  const address = await drawing({ op: 'upload', name: 'a.png', data: btoa('a picture') });
  expect(await ask(`/media?u=${encodeURIComponent(address)}`)).toMatchObject({ text: 'a picture' });
  const outside = { op: 'upload', name: '../a.png', data: '' };
  expect(await ask('/phone/drawing', {}, JSON.stringify(outside))).toMatchObject({ status: 400 });
});

test('faults are switched on and off while it runs', async () => {
  await compact('old', 0);

  phone.setFaults({ appendsRefused: true });
  expect(await append(1)).toMatchObject({ status: 503 });
  // Setting a fault clears the earlier ones, so appends are no longer refused. The refused one was
  // never stored, which leaves number 1 free; this one is stored before the connection is cut, as
  // the recovery below shows.
  phone.setFaults({ appendsCutOff: true });
  await expect(append(1)).rejects.toThrow('socket hang up');
  expect(await stored()).toEqual([1]);

  phone.setFaults({ receiptsRefused: 'disk_full' });
  expect(JSON.parse((await compact('refused', 1)).text)).toEqual({ requestId: 7, ok: false, error: 'disk_full' });
  phone.setFaults({ receiptsMissing: true });
  // Here the compaction is carried out and only its receipt is held back, whereas receiptsRefused
  // answers before the store is touched.
  expect(await compact('stored', 1)).toMatchObject({ status: 204, text: '' });
  expect(readFileSync(join(folder, NAME), 'utf8')).toBe('stored');

  phone.setFaults({ recoveryMissing: true });
  expect(await ask('/journal/recovery')).toMatchObject({ status: 404 });
  phone.setFaults({ appendsDelayed: 60 });
  const asked = performance.now();
  expect(await append(2)).toMatchObject({ status: 200 });
  // The bound lies 5 ms under the delay of 60, which leaves room for the timer's inaccuracy.
  expect(performance.now() - asked).toBeGreaterThan(55);
});
