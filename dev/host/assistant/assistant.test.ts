/*
 * Checks three things done for the assistant: reading the disk, fetching pages and reading a
 * workbook. The disk part works on real files and links in a temporary folder, built once when the
 * module loads and removed at the end. The web part gets its sites from a table, and the workbook
 * is written in memory. Refusals are compared by their code or message, because the cause matters
 * as much as the refusal.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ExcelJS from 'exceljs';
import { afterAll, expect, test } from 'vitest';
import { diskMembers } from './disk';
import { documentMembers } from './documents';
import { PLAYED_SITES } from './played-sites';
import { webLines, webMembers } from './web';

/**
 * The home lies one level down, so that there is room beside it for a file that is outside the
 * home and yet removed with the rest.
 */
const around = mkdtempSync(join(tmpdir(), 'home-'));
const home = join(around, 'ana');
afterAll(() => rmSync(around, { recursive: true }));

const files = {
  'Papers/Plan.md': 'Beans',
  'Papers/Old/Año nuevo 2026.txt': 'Peas',
  'Papers/.hidden': 'x',
  'Papers/id_rsa': 'key',
  'Papers/.ssh/config': 'x',
  'Diary.md': 'Dear diary',
  '../secret.txt': 'secret',
};
// Joining ".." to a file's path gives its folder. The last entry climbs out of the home and lands
// next to it.
for (const [path, text] of Object.entries(files)) {
  mkdirSync(join(home, path, '..'), { recursive: true });
  writeFileSync(join(home, path), text);
}
// Three links inside the folder that will be allowed: one leaves the home, one stays in the home
// but leaves the folder, and one leads to a closed name under a harmless one.
symlinkSync(join(around, 'secret.txt'), join(home, 'Papers/out.txt'));
symlinkSync(join(home, 'Diary.md'), join(home, 'Papers/diary.md'));
symlinkSync(join(home, 'Papers/.ssh'), join(home, 'Papers/open'));

/**
 * Gives "ok" or the bare code, so that a table can hold both outcomes.
 */
const codeOf = (answer: Promise<unknown>) =>
  answer.then(
    () => 'ok',
    (failure: Error) => failure.message.replace('local-files:', ''),
  );

test('nothing outside the allowed folder is read, whatever way leads there', async () => {
  const disk = diskMembers(home);
  const read = (path: unknown) => codeOf(disk['assistantFiles.read']({ path }));
  expect(await read('~/Papers/Plan.md')).toBe('needs-permission');
  // A missing file gets the same code as the existing one above, so the answer doesn't tell what
  // is there.
  expect(await read('~/Papers/nothing.md')).toBe('needs-permission');
  expect((await disk['assistantFiles.list']({})).total).toBe(0);
  await disk['assistantFiles.allow']('~/Papers');
  const papers = join(home, 'Papers');
  // The order of the checks shows here. "/" contains the home, so it is too broad before it could
  // be outside. The name ending in "-2" begins like the allowed folder but isn't within it. ".."
  // is resolved before anything is compared, so it can't borrow the permission of the folder it
  // starts from.
  const cases = {
    [`${papers}/Plan.md`]: 'ok',
    '~/Papers/Old/../Plan.md': 'ok',
    '~/Papers/nothing.md': 'not-found',
    '~/Papers': 'not-a-file',
    '~/Diary.md': 'needs-permission',
    '~/Papers/../Diary.md': 'needs-permission',
    [`${papers}/../../secret.txt`]: 'outside',
    [`${papers}-2/Plan.md`]: 'needs-permission',
    '/etc/passwd': 'outside',
    '/': 'too-broad',
    [home]: 'too-broad',
    'Papers/Plan.md': 'invalid-path',
    '~ana/Plan.md': 'invalid-path',
    [`${papers}/Plan.md\0.png`]: 'invalid-path',
    '\\\\server\\share\\x': 'network-path',
    '//server/share': 'network-path',
    'file:///etc/passwd': 'network-path',
    // Links count by where they end.
    '~/Papers/out.txt': 'outside',
    '~/Papers/diary.md': 'outside',
    '~/Papers/open/config': 'private',
    '~/Papers/id_rsa': 'private',
    '~/Papers/.ssh/config': 'private',
  };
  const codes = await Promise.all(Object.keys(cases).map(async (path) => [path, await read(path)]));
  expect(Object.fromEntries(codes)).toEqual(cases);
  // The home can't be allowed either, so one careless yes doesn't open everything.
  expect(await codeOf(disk['assistantFiles.allow'](home))).toBe('too-broad');

  const listing = await disk['assistantFiles.list']({ path: '~/Papers', depth: 3 });
  // The folder's own entries come before those of "Old", since a level is finished before the next
  // is entered.
  expect(listing.entries.map(({ name }) => name)).toEqual(['Old', 'Plan.md', 'Año nuevo 2026.txt']);
  // Hidden are ".hidden" and ".ssh". Skipped are "id_rsa" and the three links, whose ends are
  // refused.
  expect(listing).toMatchObject({ hidden: 2, skipped: 4, total: 3, nextOffset: null });
  // Accents and case are dropped: "ano" is found at 0 and "2026" at 10, after it, as the star
  // demands.
  const found = await disk['assistantFiles.search']({ path: '~/Papers', query: 'ano*2026' });
  expect(found.matches.map(({ name }) => name)).toEqual(['Año nuevo 2026.txt']);

  const plan = await disk['assistantFiles.read']({ path: '~/Papers/Plan.md' });
  expect(new TextDecoder().decode(plan.bytes)).toBe('Beans');
  // Size and time of change are the same as in the first answer, so the bytes are not sent again.
  const again = await disk['assistantFiles.read']({ path: '~/Papers/Plan.md', known: plan });
  expect([again.unchanged, again.bytes.length]).toEqual([true, 0]);
});

test('no line is opened to an address of the house, whoever leads there', async () => {
  const sites = {
    ...PLAYED_SITES,
    'odd.example': {
      address: '93.184.215.14',
      // A redirect may change the protocol too, so the target has to be checked as the first
      // address was.
      answer: () => ({ status: 302, headers: { location: 'file:///etc/passwd' } }),
    },
  };
  const web = webMembers(webLines(sites));
  const load = async (url: string) => {
    const answer = await web['assistantWeb.fetch']({ url, requestId: url });
    // Gives the page or the reason there is none, so both kinds of outcome are compared alike.
    return answer.page?.raw ?? answer.message;
  };
  const closed = /on this device, a local network or an internal address/;
  // The first five are numeric or local names in unusual spellings: 2130706433 is 127 × 2^24 + 1,
  // the loopback address as one number. The others look like ordinary names and have to be caught
  // by where they lead.
  for (const url of [
    'http://127.1',
    'http://2130706433/',
    'http://0x7f.0.0.1/',
    'http://[::ffff:192.168.1.1]',
    'http://localhost.:80/',
    'http://inside.example/',
    'https://stairs.example/0',
    'https://stairs.example/4',
  ]) {
    // The address is passed along as the message, to tell which one of the loop failed.
    expect(await load(url), url).toMatch(closed);
  }
  expect(await load('https://stairs.example/9')).toBe('web.fetch exceeded 5 redirects at stairs.example.');
  expect(await load('https://odd.example')).toBe('web.fetch refuses redirect to protocol "file:".');
  expect(await load('https://garden.example/beans')).toContain('They want sun.');
  const lines = await web['assistantWeb.opened']();
  // Looks at the connections themselves, not at what was reported: a refusal that came after
  // connecting would show up here. The space after the address keeps a longer one with the same
  // beginning from passing.
  expect(lines.filter((line) => !line.startsWith('93.184.215.14 '))).toEqual([]);
});

test('a workbook gives its cells, and one with a password says so', async () => {
  const book = new ExcelJS.Workbook();
  // The formula cell carries its stored result: B1 is 3, so the text shows 6 and not the formula.
  book.addWorksheet('Prices').addRows([
    ['Beans', 3],
    ['Peas', { formula: 'B1*2', result: 6 }],
  ]);
  const bytes = new Uint8Array(await book.xlsx.writeBuffer());
  const read = (content: Uint8Array<ArrayBuffer>, filename = 'Prices.xlsx') =>
    documentMembers.readAssistantAttachment({ bytes: content, filename, reader: 'spreadsheet', closed: false });
  expect(await read(bytes)).toMatchObject({ text: '## Sheet "Prices"\n\nBeans\t3\nPeas\t6' });
  // Five bytes are enough for this answer, so the beginning of the content decides it, in spite of
  // the file's name.
  await expect(read(Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, 0xa1))).rejects.toThrow('attachment-read:encrypted');
  // The start is that of a real workbook but the end is missing. A zip archive keeps its directory
  // there, so it can't be unpacked.
  await expect(read(bytes.slice(0, 900))).rejects.toThrow('attachment-read:corrupt');
});
