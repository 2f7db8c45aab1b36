/*
 * Checks how a path yields a known extension and a stem, which names a converter takes, and how
 * the format table fills in what its rows leave out.
 */
import { expect, test } from 'vitest';
import {
  DOCUMENT_FORMATS,
  DOCUMENT_MIME_BY_EXTENSION,
  fileStemOf,
  formatExtensionOf,
  isConvertibleDocumentName,
} from './document-formats';

// Only the table's own keys count, so "constructor" gives null. An xlsx is no note format, yet it
// converts as an extra import.
test.each([
  ['Report.DOCX', 'docx', 'Report', true],
  ['dir\\sub\\a.b.md', 'md', 'a.b', true],
  ['archive.tar.gz', null, 'archive.tar.gz', false],
  ['my.notes/README', null, 'README', false],
  ['ends.', null, 'ends.', false],
  ['x.constructor', null, 'x.constructor', false],
  ['budget.xlsx', null, 'budget.xlsx', true],
  ['book.pdf', 'pdf', 'book', false],
])('%s', (path, extension, stem, isConvertible) => {
  expect([formatExtensionOf(path), fileStemOf(path), isConvertibleDocumentName(path)]).toEqual([
    extension,
    stem,
    isConvertible,
  ]);
});

test('every format says all of itself, and what is usual only where nothing else is known', () => {
  expect(Object.keys(DOCUMENT_FORMATS)).toHaveLength(34);
  // The folder formats rtfd and textbundle drop out and four extras join: 34 - 2 + 4 = 36.
  expect(DOCUMENT_MIME_BY_EXTENSION.size).toBe(36);
  expect(DOCUMENT_FORMATS.docm).toMatchObject({
    extension: 'docm',
    binary: true,
    roundTrip: 'translated',
    inbound: 'poi',
    outbound: 'poi',
    encrypted: true,
    macros: 'inert-preserve',
    features: {
      wikilink: { native: false, compatibleAs: 'hyperlink', choices: ['quenvarlis', 'compatible', 'cancel'] },
    },
  });
  // The row's own outbound must win over the default, which copies inbound.
  expect(DOCUMENT_FORMATS.html).toMatchObject({ binary: false, inbound: 'pandoc', outbound: 'html', macros: 'none' });
});
