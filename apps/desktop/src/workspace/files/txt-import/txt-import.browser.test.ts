/*
 * Takes text files through the whole import, with a cloud that a person is signed in to, and
 * parses the resulting note to compare what a reader sees with what the file said. Small texts
 * must come back letter by letter, whatever their encoding or signs. Large ones must leave a tile
 * in the note that leads back to the same file. The last tests cover an upload that fails and
 * files that are refused.
 */
import { connectToCloud } from '@dev/testing/cloud-page';
import { noteMarkdown } from '@dev/testing/markdown';
import { utf8Bytes } from '@quenvarlis/api-client';
import { beforeAll, describe, expect, test } from 'vitest';
import { TXT_MAX_BYTES, TXT_NOTE_MAX_BYTES } from './artifact';
import { loadTxtArtifact } from './artifact-store';
import { detectTextEncoding } from './detect-encoding';
import { importTxtFile, readTxtImport, resolveTextAssetUrl } from './txt-import';

const cloud = await connectToCloud();
const { parse } = await noteMarkdown();

beforeAll(() => cloud.signIn('ana@example.com'));

function textFile(content: BlobPart, name = 'Notes.txt'): File {
  return new File([content], name, { type: 'text/plain' });
}

/** What somebody reads who opens the note. */
async function shownText(file: File): Promise<string> {
  const document = parse((await importTxtFile(file, 'commit')).text);
  // Paragraphs are joined by an empty line and breaks within them by a single line end, as in the
  // file. Indentation is stored as no-break spaces, so these are turned back before comparing.
  return document.textBetween(0, document.content.size, '\n\n', '\n').replaceAll('\u00a0', ' ');
}

const utf8 = (text: string) => new TextEncoder().encode(text);

function utf16(text: string, isLittleEndian: boolean): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(text.length * 2));
  // The byte order is given outright, because a Uint16Array would take that of the machine.
  for (let index = 0; index < text.length; index++) view.setUint16(index * 2, text.charCodeAt(index), isLittleEndian);
  return new Uint8Array(view.buffer);
}

/**
 * Works for codes up to 255 only, as higher ones would lose their upper bits. That is why the
 * Windows row spells its signs as bytes such as \x80.
 */
const oneByteALetter = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

describe('how the letters are written', () => {
  const text = 'El niño toma café';
  // Two rows differ only in what comes before a broken last letter. "Cafe y café" in Latin-1 has
  // nothing but plain letters before it, so it isn't taken for UTF-8. In the cut UTF-8 text the
  // whole "ñ" settles it, and the half letter is shown as a replacement sign.
  test.each([
    ['UTF-8', utf8(text), text, 'utf-8'],
    ['UTF-8 with a mark', utf8(`\ufeff${text}`), text, 'utf-8'],
    ['UTF-16, little end first', utf16(`\ufeff${text}`, true), text, 'utf-16le'],
    ['UTF-16, big end first', utf16(`\ufeff${text}`, false), text, 'utf-16be'],
    ['UTF-16 without a mark', utf16(text, true), text, 'utf-16le'],
    ['Latin-1', oneByteALetter(text), text, 'latin1'],
    ['Latin-1 that ends in an accent', oneByteALetter('Cafe y café'), 'Cafe y café', 'latin1'],
    ['Windows', oneByteALetter('5 \x80, \x93ya\x94'), '5 €, “ya”', 'latin1'],
    ['UTF-8 cut in a letter', utf8('El niño toma café').slice(0, -1), 'El niño toma caf\ufffd', 'utf-8'],
  ])('%s', async (_, bytes, shown, encoding) => {
    expect(detectTextEncoding(bytes)).toBe(encoding);
    expect(await shownText(textFile(bytes))).toBe(shown);
  });
});

test.each([
  ['signs of Markdown', '# x\n1. b\n- c\n> d\n| e |\n***\n[f](g) [[h]] $i$ <b>'],
  ['HTML of notes', '<div data-quenvarlis-block="attachment" data-name="x"></div>'],
  ['an indented block', 'if a:\n    b\n        c'],
  ['a line after an address', 'https://example.com/a\nb\nwww.example.com\nana@example.com\nc'],
  ['a long line', 'word '.repeat(20_000).trim()],
])('shows %s as it is', async (_, text) => expect(await shownText(textFile(text))).toBe(text));

// A tab inside a line stays, while one at the start becomes four blanks. A lone \r ends a line as
// well.
test('tabs, and the line ends of other systems', async () =>
  expect(await shownText(textFile('a\tb\r\n\tc\rd\r\n\r\ne\r\n'))).toBe('a\tb\n    c\nd\n\ne'));

// Blanks go first, which leaves "a\n\nb\n\n\n", and then the line ends at the close are dropped.
test('lines of blanks are empty lines, also at the end', async () =>
  expect(await shownText(textFile('a\n  \nb\n \t\n\n  '))).toBe('a\n\nb'));

// The break after an address is written as two blanks, since a backslash would end up in the link.
test('an address keeps to its line', async () => {
  const { text } = await importTxtFile(textFile('https://example.com/a\nb'), 'commit');
  const hrefs: unknown[] = [];
  parse(text).descendants(({ marks }) => void hrefs.push(...marks.map(({ attrs }) => attrs.href)));
  expect(hrefs).toEqual(['https://example.com/a']);
});

test('a text that is too large for a note stands beside it, whole', async () => {
  // Five bytes 300,000 times make 1,500,000, which is over the limit of a note but under that of a
  // file. The angle brackets in the name must survive being written into an attribute.
  const file = textFile('word\n'.repeat(300_000), 'Log <1>.txt');
  const { text, warning, originalArtifact } = await importTxtFile(file, 'commit');
  const tile = parse(text).firstChild;
  expect(tile?.type.name).toBe('attachment_block');
  expect(tile?.attrs).toMatchObject({ name: 'Log <1>.txt', size: file.size, artifactId: originalArtifact?.id });
  expect(warning).toContain('attached');
  const url = await resolveTextAssetUrl({ url: String(tile?.attrs.url), artifactId: String(tile?.attrs.artifactId) });
  expect(await (await fetch(url ?? '')).text()).toBe(await file.text());
});

test('signs that need a backslash count as they are stored', async () => {
  // The 998,000 stars would fit as they are, but a backslash before each doubles them to nearly
  // two million bytes. What remains in the note is the tile, well under a thousand bytes.
  const { text } = await importTxtFile(textFile('*'.repeat(TXT_NOTE_MAX_BYTES - 2_000)), 'commit');
  expect(utf8Bytes(text)).toBeLessThan(1_000);
  expect(text).toContain('data-artifact-id');
});

test('without the cloud the file is kept on this device', async () => {
  const { artifact } = await readTxtImport(textFile('hello'), { upload: () => Promise.reject(new Error('offline')) });
  expect(artifact.url).toBe(`quenvarlis-txt://${artifact.id}`);
  expect((await loadTxtArtifact(artifact.id))?.bytes).toEqual(utf8('hello'));
  // No artifact id is passed here, so the address alone has to lead to the file.
  const url = (await resolveTextAssetUrl({ url: artifact.url })) ?? '';
  expect(await (await fetch(url)).text()).toBe('hello');
  // An object URL holds on to its data until it is revoked or the page goes.
  URL.revokeObjectURL(url);
});

// A file of nothing but blanks and line ends counts as empty, though it has bytes.
test.each([
  ['TXT_EMPTY', textFile('')],
  ['TXT_EMPTY', textFile(' \n')],
  ['TXT_TOO_LARGE', textFile(new Uint8Array(TXT_MAX_BYTES + 1))],
])('%s', async (code, file) => expect(importTxtFile(file, 'commit')).rejects.toMatchObject({ code }));
