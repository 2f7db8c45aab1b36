/*
 * Checks how an address written in a note becomes a file of the vault, and what then happens to
 * that file: it is shown, opened, attached or taken into the cloud. The tests of addresses are
 * pure tables of input and result. Those that reach the host put a fake one on window and record
 * what it was asked. The imports get their reading and uploading passed in, and log both, so that
 * the order of the steps can be compared as well.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type AssetInput, importVaultImageAsset, importVaultMarkdownAssets } from './import-assets';
import { createVaultImageResolver } from './image-resolver';
import { isNonPathSource, parseVaultReference, vaultPathCandidatesForUrl } from './references';
import {
  attachFileToVault,
  openVaultAttachmentLink,
  vaultAttachmentPath,
  vaultAttachmentUrlResolver,
} from './vault-attachments';

// The fake window of one test would otherwise still be the host in the next one.
afterEach(() => vi.unstubAllGlobals());

// The order of the paths is the order of the search: a plain address is tried in the folder of the
// note first, a qv-vault address at the root first. A reading that leaves the vault or starts at a
// drive is dropped by itself, so ../x.png keeps one path, and x/../C:/secret.png keeps only the
// one below notes. Escapes count as what they decode to, which is why %2e%2e%5C is a step upwards,
// and a broken escape gives no path at all.
test.each([
  ['img.png', ['notes/img.png', 'img.png']],
  ['qv-vault://img.png?v=1', ['img.png', 'notes/img.png']],
  ['./a%20b.png#w=20', ['notes/a b.png', 'a b.png']],
  ['../x.png', ['x.png']],
  ['../../x.png', []],
  ['%2e%2e%5C..%5Csecret.png', []],
  ['C%3A%5Csecret.png', []],
  ['x/../C:/secret.png', ['notes/C:/secret.png']],
  ['a%00.png', []],
  ['%E0%A4%A.png', []],
  ['/etc/passwd', []],
])('in a note of a folder, %s can be %j', (url, paths) => {
  expect(vaultPathCandidatesForUrl('notes/day.md', url)).toEqual(paths);
});

test('addresses elsewhere are no files of the vault', () => {
  for (const url of ['https://a.example', 'mailto:a@b', '#section', '//a.example', 'data:x', 'file:///x', '']) {
    // The address stands in both pairs so that a failure names the one that was misread.
    expect([url, parseVaultReference(url)]).toEqual([url, null]);
  }
  // An icon or cover field can hold an emoji, an icon name, a colour or a gradient instead of a
  // file. A bare word such as star is no path, while an ending, a slash or a backslash makes it
  // one.
  expect(['😀', 'star', '#ff0000', 'linear-gradient(red, blue)', 'https://a/b.png'].every(isNonPathSource)).toBe(true);
  expect(['a.png', './a', 'x/y', '..\\a', 'a.webp?v=1'].some(isNonPathSource)).toBe(false);
});

// Here one leading slash means the root of the vault, unlike in the candidates above, where
// /etc/passwd gives nothing. Two slashes name another host and give null.
test.each([
  ['qv-vault://a/b%20c.png?v=1#w=300', 'a/b c.png'],
  ['./a.png', 'a.png'],
  ['/a.png#w=20', 'a.png'],
  ['https://a.example/b.png', null],
  ['//a.example', null],
  ['qv-vault://..%5Cx', null],
  ['%', null],
])('the image %s is the file %s', (source, path) => {
  expect(vaultAttachmentPath(source)).toBe(path);
});

// A bare name may lie beside the note or at the root, so its address carries the folder in from
// and leaves the choice open. An address with dots has one meaning and is resolved at once: from
// a/b, two steps up reach the root, and a third would leave the vault, so that target comes back
// unchanged.
test.each([
  ['img.png', 'qv-vault://img.png?from=a%2Fb'],
  ['./my%20img.png#w=20', 'qv-vault://a/b/my%20img.png#w=20'],
  ['../../x.png?v=1', 'qv-vault://x.png?v=1'],
  ['../../../x.png', '../../../x.png'],
  ['https://a.example/x', 'https://a.example/x'],
  ['%E0%A4%A', '%E0%A4%A'],
])('in a note of the folder a/b, %s is shown from %s', (target, url) => {
  expect(vaultAttachmentUrlResolver('vault:a/b/n.md')(target)).toBe(url);
});

test('a link opens files of the vault alone', () => {
  const opened: unknown[][] = [];
  vi.stubGlobal('window', {
    quenvarlis: { vault: { openAttachment: async (...file: unknown[]) => opened.push(file) } },
  });
  // Only the first may open. The third names a harmless path, but its from leads out of the vault,
  // and that is enough to refuse it.
  const targets = [
    'a.pdf',
    'qv-vault://../../etc/hosts',
    'qv-vault://a.pdf?from=..%2F..',
    '#part',
    'https://a',
    '../../b',
  ];
  expect(targets.map((target) => openVaultAttachmentLink(target, 'vault:notes/n.md'))).toEqual([
    true,
    ...targets.slice(1).map(() => false),
  ]);
  // Nothing is awaited before this: the fake host records the call in the synchronous part of its
  // async function. The last value is the folder of the note.
  expect(opened).toEqual([['a.pdf', undefined, 'notes']]);
});

test('a large file travels in pieces, and a broken copy is taken back', async () => {
  const calls: string[] = [];
  const vault = {
    attachUploadBegin: async ({ size }: { size: number }) => ({ token: `t${size}` }),
    // Logs the size of each piece in MiB, so 10 MiB have to appear as 4, 4 and 2.
    attachUploadChunk: async (_: string, { length }: Uint8Array) => void calls.push(`${length / 1_048_576}`),
    attachUploadCommit: async () => ({ relPath: 'attachments/a b.bin' }),
    attachUploadAbort: async (token: string) => void calls.push(`abort ${token}`),
  };
  vi.stubGlobal('window', { quenvarlis: { vault } });
  const file = new File([new Uint8Array(10 * 1_048_576)], 'a b.bin');
  // The link is relative to the folder of the note, hence the step up from notes, and its space is
  // escaped.
  expect(await attachFileToVault(file, 'vault:notes/n.md')).toMatchObject({ link: '../attachments/a%20b.bin' });
  expect(calls).toEqual(['4', '4', '2']);
  // The stubbed window holds this same object, so the new commit takes effect without another
  // stub.
  vault.attachUploadCommit = async () => Promise.reject(new Error('VAULT_ATTACHMENT_TOO_LARGE'));
  await expect(attachFileToVault(file, 'vault:n.md')).rejects.toThrow('2 GB');
  // The second try has logged its pieces too, so only the last entry counts. The token is made of
  // the size, 10 × 1,048,576 = 10,485,760.
  expect(calls.at(-1)).toBe('abort t10485760');
});

test('the host is never asked for a file outside the vault, and one of another type ends the search', async () => {
  const asked: unknown[][] = [];
  // The type of b.png has capitals and a parameter, which must not keep it from counting as
  // image/png. The c.svg at the root claims to be a PNG, so it would be accepted if the search got
  // that far.
  const files = new Map([
    ['b.png', { bytes: new Uint8Array([1]), contentType: 'Image/PNG; x=1' }],
    ['notes/c.svg', { bytes: new Uint8Array([2]), contentType: 'image/svg+xml' }],
    ['c.svg', { bytes: new Uint8Array([3]), contentType: 'image/png' }],
  ]);
  // Serves both ways of reading, so a request is recorded whichever one the resolver takes.
  const read = async (...request: unknown[]) => {
    asked.push(request);
    return files.get(String(request[0])) ?? Promise.reject(new Error('missing'));
  };
  vi.stubGlobal('window', { quenvarlis: { vault: { readBytes: read, readAttachmentBytes: read } } });

  const atRoot = createVaultImageResolver({ vaultId: 'v' });
  const inRootNote = createVaultImageResolver({ vaultId: 'v', notePath: 'day.md' });
  for (const secret of [
    '..%5C..%5Csecret.png',
    '../secret.png',
    'C:\\secret.png',
    'C%3A/secret.png',
    '/secret.png',
    '%',
  ]) {
    expect([await atRoot(secret), await inRootNote(secret)]).toEqual([null, null]);
  }
  // A null alone proves little, as a missing file gives null too. The empty log shows that these
  // addresses were refused before the host was asked.
  expect(asked).toEqual([]);

  const inFolder = createVaultImageResolver({ vaultId: 'v', notePath: 'notes/day.md', maxBytes: 9 });
  expect(await inFolder('b.png')).toMatchObject({ ext: 'png', contentType: 'image/png' });
  expect(await inFolder('c.svg')).toBeNull();
  // The missing notes/b.png lets the search go on to the root. The SVG in notes was found but is
  // of a refused type, so c.svg at the root is never asked for.
  expect(asked).toEqual([
    ['notes/b.png', 'v', 9],
    ['b.png', 'v', 9],
    ['notes/c.svg', 'v', 9],
  ]);
});

/**
 * The bytes of each file are its own path, so an upload can tell from the content which file it
 * got. A failed read throws before it is logged, and refused.png stands for an upload that yields
 * no address.
 */
function vaultWith(...paths: string[]) {
  const done: string[] = [];
  const input: AssetInput = {
    readBytes: async (path) => {
      if (!paths.includes(path)) throw new Error(`no ${path}`);
      done.push(`read ${path}`);
      return { bytes: new TextEncoder().encode(path), contentType: 'image/png' };
    },
    upload: async (blob) => {
      const text = await blob.text();
      done.push(`upload ${text}`);
      return text === 'refused.png' ? null : `https://cloud.example/${text.replaceAll('/', '-')}`;
    },
  };
  return { done, input };
}

test('a note comes into the cloud with its files and what stands in its text', async () => {
  const markdown =
    '![a](img.png#w=300) ![b](<my file.png> "t") [doc](attachments/x.pdf) [note](other.md) <https://a.example>\n' +
    '<img src="img.png"> ![d](data:text/plain;base64,aGk=#w=20) ![d](data:text/plain;base64,aGk=)';
  // Two of the files lie only at the root, so they are found after the folder of the note has been
  // tried in vain.
  const { done, input } = vaultWith('notes/img.png', 'my file.png', 'attachments/x.pdf');
  const validated: string[] = [];
  const imported = await importVaultMarkdownAssets(markdown, 'notes/day.md', {
    ...input,
    // The validator gets a text whose new addresses end in 256 times x. They are shortened to URL
    // here to keep the comparison readable.
    validateMarkdown: (text) => void validated.push(text.replace(/https:\/\/[\w.]+\/x{256}/g, 'URL')),
  });
  expect(imported.markdown).toBe(
    '![a](https://cloud.example/notes-img.png#w=300) ![b](<https://cloud.example/my file.png> "t") ' +
      '[doc](https://cloud.example/attachments-x.pdf) [note](other.md) <https://a.example>\n' +
      '<img src="https://cloud.example/notes-img.png"> ![d](https://cloud.example/hi#w=20) ![d](https://cloud.example/hi)',
  );
  // Files are counted once however often they are used: img.png and the data address each occur
  // twice, which leaves two images, the PDF and the data.
  expect(imported.importedAssetCount).toBe(4);
  expect(imported.mediaSizes?.get('https://cloud.example/hi')).toBe(2);
  // All reading ends before the first upload. The data address carries its own bytes, so three
  // reads go with four uploads.
  expect(done.map((step) => step.split(' ', 1)[0]).join(' ')).toBe('read read read upload upload upload upload');
  expect(validated).toEqual([expect.stringMatching(/^!\[a\]\(URL#w=300\) !\[b\]\(<URL> "t"\)/)]);
});

// The first image of each note is fine and the second is not, so an import that uploaded as it
// went would leave the first one behind in the cloud.
test.each([
  ['![a](img.png) ![b](../gone.png)', 'Vault attachment is unavailable: ../gone.png'],
  ['![a](img.png) ![b](blob:x)', 'isn’t stored yet'],
  ['![a](img.png) ![b](data:text/html,x)', 'of a kind'],
  ['![a](img.png) ![b](data:image/png;base64,x)', 'incomplete'],
])('%s uploads nothing', async (markdown, message) => {
  const { done, input } = vaultWith('img.png');
  await expect(importVaultMarkdownAssets(markdown, 'day.md', input)).rejects.toThrow(message);
  // Reading img.png is allowed, so only uploads are looked for.
  expect(done.filter((step) => step.startsWith('upload'))).toEqual([]);
});

test('an icon or a cover comes along when it is a file', async () => {
  const { input } = vaultWith('b.png', 'refused.png');
  const importImage = (source: string) => importVaultImageAsset(source, 'notes/day.md', input);
  expect(await importImage(' b.png ')).toBe('https://cloud.example/b.png');
  // An empty field becomes null, and a value that is no path passes through as it is.
  expect([await importImage(''), await importImage('😀')]).toEqual([null, '😀']);
  // This file can be read, but its upload gives null. That has to fail with a message of its own,
  // apart from the one for a file that can't be found.
  await expect(importImage('refused.png')).rejects.toThrow('Vault visual asset could not be stored: refused.png');
  await expect(importImage('../../a.png')).rejects.toThrow('Vault visual asset is unavailable: ../../a.png');
  await expect(importImage('blob:x')).rejects.toThrow('isn’t stored yet');
});
