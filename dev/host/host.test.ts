/*
 * Runs the host's members against real files in a temporary folder, and once over HTTP against a
 * started process. Before each test the folder gets a vault `Notes` with two notes and, beside it,
 * a `secret.txt` that doesn't belong to the vault. Four tests call the vault through `members()`,
 * one starts the server and speaks its wire format, and the last two put logs and recordings into
 * folders beside the vault. Tests that list a whole folder rely on exactly this beginning, so a
 * file added to the setup changes what they expect.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { jobLogMembers } from './job-log';
import { recordingMembers } from './recordings';
import { vaultMembers } from './vault/members';
import { startHostProcess, type HostProcess } from './server';
import { fromWire, toWire } from './wire';

let base: string;
let root: string;
let host: HostProcess | undefined;

beforeEach(async () => {
  base = mkdtempSync(join(tmpdir(), 'vaults-'));
  root = join(base, 'Notes');
  await mkdir(join(root, 'Plans'), { recursive: true });
  writeFileSync(join(root, 'One.md'), '---\nicon: sun\n---\nFirst');
  writeFileSync(join(root, 'Plans/Trip.md'), 'Bags');
  writeFileSync(join(base, 'secret.txt'), 'not yours');
});
// The process is closed before its folder goes. `host` is emptied because most tests start none,
// and the next round would otherwise close the old one again.
afterEach(async () => {
  await host?.close();
  host = undefined;
  rmSync(base, { recursive: true });
});

/**
 * Makes new members at each call, with the vault mounted already, so nothing they remember passes
 * from one test to another.
 */
async function members() {
  const { calls } = vaultMembers(base);
  await calls.setMounted({ sources: [{ vaultId: 'vlt_1', path: root }], activeId: 'vlt_1' });
  return calls;
}

test('nothing outside the vault is read, written or listed, also not through a link', async () => {
  const vault = await members();
  // `out` leads to the folder above the vault, so `out/secret.txt` looks as if it lay inside, but
  // doesn't.
  symlinkSync(base, join(root, 'out'));
  symlinkSync(join(base, 'secret.txt'), join(root, 'secret.txt'));
  // In order: a climbing path, an absolute one, a file behind a linked folder, a linked file, a
  // new file behind a linked folder, and a name with a zero byte.
  for (const relPath of ['../secret.txt', '/etc/hosts', 'out/secret.txt', 'secret.txt', 'out/new.txt', 'a\0b']) {
    await expect(vault.read(relPath)).rejects.toThrow('Outside the vault');
    await expect(vault.create({ relPath, content: 'x' })).rejects.toThrow('Outside the vault');
    await expect(vault.write({ relPath, content: 'x' })).rejects.toThrow();
  }
  // The system's temporary folder lies above `base`, so it may not be mounted as a vault.
  await expect(vault.setMounted({ sources: [{ vaultId: 'vlt_2', path: tmpdir() }], activeId: null })).rejects.toThrow();
  expect((await (await members()).list()).entries.map(({ relPath }) => relPath)).toEqual(['One.md', 'Plans/Trip.md']);
  // Had `out/new.txt` been created through the link, `new.txt` would show up here.
  expect(readdirSync(base).toSorted()).toEqual(['Notes', 'secret.txt']);
});

test('what can’t be written as it was is only read', async () => {
  const vault = await members();
  // Latin-1 writes the é as a single byte, which is not valid UTF-8. The text can still be shown,
  // but saving it as UTF-8 would change the bytes.
  writeFileSync(join(root, 'Old.md'), Buffer.from('Café', 'latin1'));
  writeFileSync(join(root, 'Rules.md'), 'Shoes off', { mode: 0o444 });
  for (const [relPath, content] of Object.entries({ 'Old.md': 'Café', 'Rules.md': 'Shoes off' })) {
    const before = readFileSync(join(root, relPath));
    expect(await vault.read(relPath)).toMatchObject({ content, permissions: { modify: false } });
    // The disk itself would let `Old.md` be written, so for that file EACCES is the host's own
    // answer.
    await expect(vault.write({ relPath, content: 'x' })).rejects.toThrow('EACCES');
    await expect(vault.ensureId({ relPath })).rejects.toThrow('EACCES');
    // Compares bytes, not text, so a mere change of encoding would be noticed too.
    expect(readFileSync(join(root, relPath))).toEqual(before);
  }
  expect(await vault.read('One.md')).toMatchObject({ permissions: { modify: true } });
});

test('a file that another program changed is kept beside the one that is written', async () => {
  const vault = await members();
  // The hash stands for the text as it was read. The file changes after that, so the write below
  // finds another text than it expects.
  const { contentHash } = await vault.read('One.md');
  writeFileSync(join(root, 'One.md'), 'From elsewhere');
  const { conflictBackupRelPath } = await vault.write({
    relPath: 'One.md',
    content: 'Mine',
    expectedContentHash: contentHash,
  });
  expect(readFileSync(join(root, 'One.md'), 'utf8')).toBe('Mine');
  // Without a backup the path would be the vault's folder, and reading that throws, so the test
  // fails either way.
  expect(readFileSync(join(root, conflictBackupRelPath ?? ''), 'utf8')).toBe('From elsewhere');
});

test('no file takes the place of another, and the trash gives back what it took', async () => {
  const vault = await members();
  expect(await vault.create({ relPath: 'One.md', content: 'x' })).toMatchObject({ relPath: 'One 2.md' });
  // `One.md` is still there and `One 2.md` is the file's own present name, so the next free number
  // is 3.
  expect(await vault.rename({ relPath: 'One 2.md', newBaseName: 'One' })).toMatchObject({ relPath: 'One 3.md' });
  // `Plans` has no `One.md` yet, so the name stays without a number.
  expect(await vault.move({ relPath: 'One.md', targetDir: 'Plans' })).toMatchObject({ relPath: 'Plans/One.md' });
  const { trashedRelPath } = await vault.trash('Plans/Trip.md');
  // What lies in the trash is not listed.
  expect((await vault.list()).entries.map(({ relPath }) => relPath)).toEqual(['One 3.md', 'Plans/One.md']);
  expect(await vault.restoreTrash({ trashedRelPath, relPath: 'Plans/Trip.md' })).toMatchObject({
    relPath: 'Plans/Trip.md',
  });
});

test('only the workbench may call, and it hears what changes on the disk', async () => {
  host = await startHostProcess(base);
  host.admit('http://workbench');
  const call = (member: string, input: unknown[], origin = 'http://workbench') =>
    fetch(`${host?.url}/call/${member}`, { method: 'POST', headers: { origin }, body: toWire(input) });
  // The address is right here and the origin is wrong, which gives 403.
  expect((await call('vault.setMounted', [], 'http://elsewhere')).status).toBe(403);
  // Takes just the origin of the host's address, without any path that belongs to it, and this
  // gives 404.
  expect((await fetch(`${new URL(host.url).origin}/call/vault.list`, { method: 'POST' })).status).toBe(404);
  // A lone `%` is no valid escape, and decoding it throws in JavaScript. The process has to answer
  // all the same.
  expect((await fetch(`${new URL(host.url).origin}/%`)).status).toBe(404);
  await call('vault.setMounted', [{ sources: [{ vaultId: 'vlt_1', path: root }], activeId: 'vlt_1' }]);
  const { bytes } = fromWire(await (await call('vault.readBytes', ['One.md'])).text()) as { bytes: Uint8Array };
  expect(new TextDecoder().decode(bytes)).toContain('First');

  const events = await fetch(`${host.url}/events`, { headers: { origin: 'http://workbench' } });
  const reader = events.body?.pipeThrough(new TextDecoderStream()).getReader();
  // Gives the watching of the disk time to begin. A file written too early could go unheard, and
  // the loop below would wait for it until the test times out.
  await new Promise((resolve) => setTimeout(resolve, 300));
  writeFileSync(join(root, 'Plans/New.md'), 'x');
  let heard = '';
  // A piece of the stream may end in the middle of an event, so the pieces are gathered until the
  // name is there.
  while (!heard.includes('New.md')) heard += (await reader?.read())?.value ?? '';
  expect(heard).toContain('"relPath":"Plans/New.md","vaultId":"vlt_1","kind":"add"');

  // The vault lies elsewhere from now on.
  await call('vault.setMounted', [{ sources: [{ vaultId: 'vlt_1', path: join(root, 'Plans') }], activeId: 'vlt_1' }]);
  await new Promise((resolve) => setTimeout(resolve, 300));
  writeFileSync(join(root, 'Plans/Newer.md'), 'x');
  // Goes on with the same reader: a vault that moves must not need a new connection. `New.md`,
  // heard before, doesn't contain `Newer.md`, so the loop really waits.
  while (!heard.includes('Newer.md')) heard += (await reader?.read())?.value ?? '';
  // The path now counts from `Plans`; `Plans/Newer.md` would mean that the old place is still the
  // one that counts.
  expect(heard).toContain('"relPath":"Newer.md","vaultId":"vlt_1","kind":"add"');
});

test('the log of an account is its own, and a text that is written is whole', async () => {
  const { transcriptionCheckpoint, transcriptionCheckpointSave } = jobLogMembers(join(base, 'logs'));
  expect(await transcriptionCheckpoint('jobs', 'ana/../b')).toEqual({ ok: true, raw: null });
  // Both saves start at once. They are carried out in the order of the calls, so `new` has to be
  // what remains.
  await Promise.all(['old', 'new'].map((text) => transcriptionCheckpointSave('jobs', 'ana/../b', text)));
  // The last argument marks a text that couldn't be read. It goes to a file of its own and leaves
  // `new` in place.
  await transcriptionCheckpoint('jobs', 'ana/../b', 'unreadable', true);
  expect(await transcriptionCheckpoint('jobs', 'ana/../b')).toEqual({ ok: true, raw: 'new' });
  expect(await transcriptionCheckpoint('jobs', 'b')).toEqual({ ok: true, raw: null });
  // One file for the text and one for the unreadable one; nothing else may be left over from
  // writing.
  expect(readdirSync(join(base, 'logs'))).toHaveLength(2);
});

test('what a full disk refuses leaves a recording as it was, and no recording leaves its folder', async () => {
  const { calls, setTrouble } = recordingMembers(join(base, 'recordings'));
  const sound = (text: string) => ({ mimeType: 'audio/webm;codecs=opus', bytes: new TextEncoder().encode(text) });
  // Used as a path, this id would climb out of the recordings folder and leave something in
  // `base`, which is listed below.
  const say = (text: string) => calls.streamDictationChunk({ sessionId: '../ana', ...sound(text) });
  await say('one ');
  await setTrouble('full');
  await expect(say('two ')).rejects.toThrow('ENOSPC');
  await expect(calls.saveDictationAudio({ processId: '../ana', ...sound('whole') })).rejects.toThrow('ENOSPC');
  await setTrouble('none');
  await say('two');
  const [kept, ...others] = await calls.listRecoveryRecordings();
  // The refused piece ended with a blank and the accepted one doesn't, so `one two` shows that
  // nothing of the refused one stayed. The empty list shows that the refused whole recording left
  // nothing either.
  expect([readFileSync(kept?.path ?? '', 'utf8'), others, readdirSync(base)]).toEqual([
    'one two',
    [],
    ['Notes', 'recordings', 'secret.txt'],
  ]);
  expect(await calls.readRecoveryRecording('../secret.txt')).toBeNull();
  await calls.discardDictationStream('../ana');
  // After discarding there is nothing left to finish, which gives null and no error.
  expect(await calls.finalizeDictationStream('../ana')).toBeNull();
});
