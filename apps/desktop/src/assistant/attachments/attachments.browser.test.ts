/*
 * Runs the attachment code in a browser, from saving a file through listing and reading it to the
 * error that the assistant gets. The store is the one the app uses, while the desktop side is a
 * recording host whose answers each test sets for itself. Files and host answers outlive a test,
 * so every test starts by signing in as the same account and emptying the store. The later tests
 * build on what the first ones show: the kind is found from the bytes, then a reader is chosen,
 * then its text or failure is kept with the file.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import numbers from '@dev/sound/numbers.wav?url';
import { connectToCloud } from '@dev/testing/cloud-page';
import { recordingHost } from '@dev/host/recording-host';
import type { PageActionContext } from '../actions/page-actions';

const cloud = await connectToCloud();
const host = recordingHost();
// The bridge has to be on the window before the modules below are loaded. Static imports run ahead
// of any line here, which is why those modules come in through `await import`.
Object.assign(window, { quenvarlis: host.bridge });
const { attachmentActions } = await import('../actions/handlers/attachments');
const { classifyAttachmentKind } = await import('./attachment-kind');
const { ATTACHMENT_MAX_BYTES, listChatAttachments, loadAttachment, saveAssistantAttachment } =
  await import('./chat-attachments');
const { currentAttachmentStore } = await import('./attachment-store');
const { extractAttachmentText } = await import('./reading/extract-text');
const { readAttachmentPage } = await import('./reading/read-attachment');

const bytesOf = (text: string) => new TextEncoder().encode(text);
/** Each letter is the byte of its code. */
const rawBytes = (text: string) => Uint8Array.from(text, (sign) => sign.charCodeAt(0));
/**
 * Without a type only the name and the bytes decide the kind, and the record gets
 * application/octet-stream.
 */
const attach = (name: string, bytes: Uint8Array<ArrayBuffer>, mime = '', chat = 'note:1') =>
  saveAssistantAttachment(chat, { name, mime, bytes });
/**
 * Calls an action the way a page would, with its prefix put on: `get_attachment` becomes
 * `quenvarlis_get_attachment`. The scope is note:1 unless a test passes another, and the input is
 * copied, so the handler gets an object of its own.
 */
const run = (action: string, input: object, context: PageActionContext = { attachmentScope: 'note:1' }) =>
  attachmentActions[`quenvarlis_${action}`]!.run({ ...input }, context);

beforeEach(async () => {
  // The first test ends signed in as another account, so the account is set again before each one.
  await cloud.signIn('ana@example.org');
  // Leftovers would break the list checks: `toMatchObject` wants arrays of equal length, so one
  // extra file fails them.
  for (const { id } of await currentAttachmentStore.listAllMeta()) await currentAttachmentStore.remove(id);
});

test('a file stays what it was, in its own chat and for its own account', async () => {
  // A thousand random bytes are practically never valid text, so the kind must come out as other,
  // and any change to the bytes on their way through the store would show.
  const bytes = crypto.getRandomValues(new Uint8Array(1_000));
  const { id, kind } = await attach('bean.bin', bytes);
  // The list of note:1 below must not contain this one.
  await attach('other.txt', bytesOf('Peas'), '', 'note:2');
  expect([kind, (await loadAttachment(id)).bytes]).toEqual(['other', bytes]);
  expect(await run('list_attachments', {})).toMatchObject({ attachments: [{ id, name: 'bean.bin', size: 1_000 }] });

  // The file belongs to note:1 and the scope says note:2, so knowing the id must not be enough.
  // These are functions, not promises, so each call starts only when the loop awaits it and no
  // rejection goes unhandled.
  const tools = [
    () => run('get_attachment', { id }, { attachmentScope: 'note:2' }),
    () => run('extract_attachment', { id }, { attachmentScope: 'note:2' }),
    () => run('run_code', { code: '1', attachments: [id] }, { attachmentScope: 'note:2' }),
  ];
  for (const tool of tools) await expect(tool()).rejects.toThrow('attachment_local_only, not found');
  // From here the scope is note:1 again, so only the change of account can be what hides the file.
  await cloud.signIn('ben@example.org');
  // A list leaves out the files of others without an error, while asking for one by its id throws.
  expect(await listChatAttachments('note:1')).toEqual([]);
  for (const action of ['get_attachment', 'extract_attachment'])
    await expect(run(action, { id })).rejects.toThrow('not found');
  await expect(run('run_code', { code: '1', attachments: [id] })).rejects.toThrow('not found');

  // One byte over the limit, as a file of exactly 26,214,400 bytes still passes. The message
  // divides that by 2 ** 20, which gives the 25.
  await expect(attach('large', new Uint8Array(ATTACHMENT_MAX_BYTES + 1))).rejects.toThrow(
    '"large" supera el tope de 25 MB por archivo.',
  );
});

test('names and types that mislead give way to what is in the file', () => {
  const text = bytesOf('beans');
  const binary = Uint8Array.of(0, 1, 2);
  // Each row is name, type, bytes and the kind expected. The same name and type can give two
  // results: code.ts as video/mp2t is text when its bytes are text, and a video when they aren't.
  // The rows with constructor catch a lookup in a plain object, which would find an inherited
  // member. In the last row 0xff 0xfe is the UTF-16 byte order mark, so the zeros after it don't
  // make the file binary.
  const cases = [
    ['x.bin', 'application/octet-stream', text, 'text'],
    ['x.bin', 'application/octet-stream', binary, 'other'],
    ['x.webm', 'audio/webm', binary, 'audio'],
    ['x.webm', '', binary, 'video'],
    ['x.ogg', 'video/ogg', binary, 'audio'],
    ['code.ts', 'video/mp2t', text, 'text'],
    ['film.ts', 'video/mp2t', binary, 'video'],
    ['slides.key', '', text, 'text'],
    ['slides.key', '', binary, 'document'],
    ['x.svg', 'image/svg+xml', text, 'text'],
    ['mail', 'message/rfc822; charset=x', text, 'document'],
    ['constructor', 'constructor', binary, 'other'],
    ['x.constructor', '', Uint8Array.of(0xff, 0xfe, 0, 0), 'text'],
  ] as const;
  expect(cases.map(([name, mime, bytes]) => classifyAttachmentKind({ name, mime, bytes }))).toEqual(
    cases.map(([, , , kind]) => kind),
  );
});

/**
 * Covers a sender in UTF-8, a subject in ISO-8859-1 and a body in windows-1251, besides a group of
 * addresses that must come out as a flat list. One attached part has a name and the other has
 * none. The line break before a boundary belongs to the boundary, so `beans;3` counts 7 bytes.
 */
const MAIL = [
  'From: =?utf-8?B?w5FhbmRh?= <nanda@example.org>',
  'To: Garden: ana@example.org, Ben <ben@example.org>;',
  'Subject: =?iso-8859-1?Q?Jud=EDas_verdes?=',
  'Content-Type: multipart/mixed; boundary=b',
  '',
  '--b',
  'Content-Type: text/plain; charset=windows-1251',
  '',
  '\xc1\xee\xe1\xfb',
  '--b',
  'Content-Type: text/csv; name=prices.csv',
  'Content-Disposition: attachment; filename=prices.csv',
  '',
  'beans;3',
  '--b',
  'Content-Type: application/pdf',
  'Content-Disposition: attachment',
  '',
  '%PDF',
  '--b--',
].join('\r\n');

test('a mail of three encodings, a notebook and a page of HTML become plain text', async () => {
  // `bytesOf` would turn each letter above 0x7f into two bytes of UTF-8, and the windows-1251 body
  // would be lost.
  const mail = await attach('mail.eml', rawBytes(MAIL));
  const read = await readAttachmentPage(mail.id);
  expect(read.text).toBe(
    `Email "mail.eml".
Subject: Judías verdes
From: Ñanda <nanda@example.org>
To: ana@example.org, Ben <ben@example.org>

## Message

Бобы

## Attached files (2)

- prices.csv (text/csv, 7 bytes): attach it on its own to read it
- (no name) (application/pdf, 4 bytes): attach it on its own to read it`,
  );
  // The script is never closed, and the title and the style have text of their own. The `$` in the
  // check below makes sure that nothing of the script follows the paragraph.
  const html =
    'Content-Type: text/html\n\n<head><title>x</title></head><style>p{}</style><p>Beans &amp; jud&iacute;as&nbsp;&#8364;</p><script>bad()';
  expect((await readAttachmentPage((await attach('page.eml', bytesOf(html))).id)).text).toMatch(
    /## Message\n\nBeans & judías €$/,
  );

  // A notebook may hold its source as a list of lines or as one string, so there is a cell of
  // each. The picture is only named in the text, not included.
  const notebook = {
    metadata: { language_info: { name: 'python' } },
    cells: [
      { cell_type: 'markdown', source: ['# Beans\n', 'and peas'] },
      {
        cell_type: 'code',
        execution_count: 2,
        source: 'plot()',
        outputs: [{ output_type: 'display_data', data: { 'image/png': 'AAAA' } }],
      },
    ],
  };
  const { id } = await attach('plot.ipynb', bytesOf(JSON.stringify(notebook)));
  // Reading 60 characters from offset 0 leaves some over, so the next page starts at 0 + 60.
  expect(await readAttachmentPage(id, 0, 60)).toMatchObject({ truncated: true, nextOffset: 60 });
  expect((await readAttachmentPage(id)).text).toBe(
    'Notebook "plot.ipynb" (python) with 2 cells.\n\n## Cell 1 (markdown)\n\n# Beans\nand peas\n\n## Cell 2 (code, run 2)\n\n```python\nplot()\n```\n\nOutput:\n```\n[image/png output, not included]\n```',
  );
});

test('a file that can’t be read says why in one sentence, and isn’t tried again', async () => {
  const binary = Uint8Array.of(0, 1, 2);
  // The bytes must be binary here: with readable bytes the name would give way and the file would
  // be read as text.
  const { id } = await attach('plan.numbers', binary);
  await expect(run('extract_attachment', { id })).rejects.toThrow(
    '"plan.numbers": Numbers files can’t be read. Export it as Excel or CSV. (code: attachment_unreadable, cause: numbers). Tell the person this plainly, in their language, and do not run attachments.extract on this file again.',
  );
  // The failure is kept with the file, so the list shows it as well.
  expect(await listChatAttachments('note:1')).toMatchObject([
    { status: 'error', error: expect.stringMatching('Numbers') },
  ]);

  const failWith = (message: string) =>
    host.answers.set('readAssistantAttachment', () => Promise.reject(new Error(message)));
  // What the host rejects with, and the cause that must be made of it. A reader that runs out of
  // time counts as a file that is too large.
  const causes = {
    'attachment-read:empty': 'empty',
    'The file is password protected': 'encrypted',
    'reader timeout': 'too-large',
    'pandoc-unavailable': 'engine-unavailable',
    'Unexpected end': 'corrupt',
  };
  // Each round attaches a new file, since one that has failed keeps its error. The closing bracket
  // in the expected text makes the cause match to its end.
  for (const [message, cause] of Object.entries(causes)) {
    failWith(message);
    const book = await attach('book.xlsx', binary);
    await expect(extractAttachmentText(book.id), message).rejects.toThrow(`cause: ${cause})`);
  }
  // A text with the wrong name is a text all the same.
  const table = await attach('table.xls', bytesOf('beans\t3'));
  // The host still answers with the last failure of the loop, so this text was decoded without it.
  expect(await extractAttachmentText(table.id)).toMatchObject({ via: 'local-text', text: 'beans\t3' });
});

test('who asks for a file that is being read waits for that, and its text is kept', async () => {
  const read = vi.fn(async () => ({ text: 'beans', via: 'local-slides' }));
  host.answers.set('readAssistantAttachment', read);
  const { id } = await attach('talk.pptx', Uint8Array.of(0, 1));
  // Both calls start before either has an answer, so the second has to join the read that is under
  // way. The third, below, comes after it and gets the kept text.
  const pages = await Promise.all([extractAttachmentText(id), extractAttachmentText(id)]);
  expect([...pages, await extractAttachmentText(id)]).toMatchObject(
    Array(3).fill({ text: 'beans', via: 'local-slides' }),
  );
  expect(read).toHaveBeenCalledTimes(1);
  // `force` passes over the kept text, so the host is asked a second time.
  await extractAttachmentText(id, undefined, { force: true });
  expect(read).toHaveBeenCalledTimes(2);
});

test('what is said in a recording or a film is written down', async () => {
  const sound = new Uint8Array(await (await fetch(numbers)).arrayBuffer());
  const recording = await attach('counting.wav', sound, 'audio/wav');
  const { text, via } = await extractAttachmentText(recording.id);
  expect([text, via]).toEqual([expect.stringMatching(/^zero one two/), 'api-dictate']);
  // The film itself is two meaningless bytes. Its words can only come from the sound that the host
  // hands back, which is that of the recording, so the same text is expected.
  host.answers.set('media.extractFile', { bytes: sound });
  const film = await attach('counting.mp4', Uint8Array.of(0, 1));
  expect(await extractAttachmentText(film.id)).toMatchObject({ text, via: 'local-audio-extract-plus-api-dictate' });
});

test('files of the first version of the database are taken over', async () => {
  const NAME = 'quenvarlis-assistant-attachments';
  // Waits for success only. A request that fails leaves the promise open, and the test then ends
  // by running out of time.
  const done = (request: IDBRequest) => new Promise((resolve) => request.addEventListener('success', resolve));
  // With the database gone, opening version 1 below fires `upgradeneeded`, where the old store can
  // be made. The deletion itself waits until open connections to the database are closed.
  await done(indexedDB.deleteDatabase(NAME));
  const old = indexedDB.open(NAME, 1);
  old.addEventListener('upgradeneeded', () => {
    const files = old.result.createObjectStore('files', { keyPath: 'id' });
    // There is no `ownerId` in these records, and a file without one counts as belonging to
    // whoever is signed in.
    const record = { chatKey: 'note:1', name: 'old.txt', kind: 'text', createdAt: '2026', extractedText: null };
    files.put({ ...record, id: 'att_1', bytes: bytesOf('Beans') });
    // This record has no bytes, and the list expected below leaves it out.
    files.put({ ...record, id: 'att_2' });
  });
  await done(old);
  // A connection left open would block opening the database with a higher version.
  old.result.close();
  expect(await listChatAttachments('note:1')).toMatchObject([{ id: 'att_1', name: 'old.txt' }]);
  expect((await readAttachmentPage('att_1')).text).toBe('Beans');
});
