/*
 * Checks how stored records become the rows that lists and history show, and how rows and patches
 * go back to the backend's form. The converters run on plain objects, with no backend set up.
 * Damaged records must still give a usable row, whereas provenance without a readable capture date
 * throws on its way out. The last tests follow a row into its list preview and into the sum of its
 * files' sizes.
 */
import { expect, test } from 'vitest';
import { buildDocumentListing } from '@quenvarlis/api-client';
import { type DocumentRow, toDocumentRow, toDocumentUpdateArgs } from './document-row';
import { documentImageSources, listingWeight, toListingPreview } from './listing-row';
import { toProvenanceRecord, toProvenanceRow, toTranscriptionRecord } from './transcription-row';
import { toDocumentVersionRow } from './version-row';

const EPOCH = '1970-01-01T00:00:00.000Z';
const note = (fields: Partial<DocumentRow>): DocumentRow => ({
  ...toDocumentRow({ _id: 'n1', content: '' }),
  ...fields,
});

test('a record becomes a row that knows whether its text is there', () => {
  const record = { _id: 'n1', userId: 'ana', title: 'Plan', folderId: 'f1', createdAt: 1_000, contentOrigin: 'voice' };
  // An empty text counts as present, so `content: ''` gives `full`. The stored origin `voice`
  // comes out as `manual`, and without `updatedAt` the row takes `createdAt`: 1000 ms is one
  // second past the epoch.
  expect(toDocumentRow({ ...record, content: '' })).toMatchObject({
    content_state: 'full',
    content_origin: 'manual',
    folder_id: 'f1',
    tags: [],
    updated_at: '1970-01-01T00:00:01.000Z',
  });
  expect(toDocumentRow(record).content_state).toBe('metadata');
  // With a `contentBodyId` the same empty text no longer counts as the whole text.
  expect(toDocumentRow({ ...record, content: '', contentBodyId: 'b1' }).content_state).toBe('metadata');
  expect(toDocumentRow({ ...record, archivedAt: 0 })).not.toHaveProperty('archived_at');
});

test.each([
  null,
  [],
  { id: 7, title: 7, tags: 'garden', propertyFields: [null], mediaSizes: [], createdAt: 1e300, updatedAt: {} },
  { _id: 'n1', tags: [null, 1], archivedAt: 'soon', cover: {}, createdAt: Number.NaN },
])('a damaged record %j is a row all the same', (record) => {
  const row = toDocumentRow(record);
  // `1e300` is a number but lies beyond the 8.64e15 ms that a Date can hold, so it ends at the
  // epoch like `NaN` and a missing date.
  expect(row).toMatchObject({ tags: [], property_fields: [], media_sizes: null, cover: null, created_at: EPOCH });
  expect([typeof row.id, typeof row.title, typeof row.content]).toEqual(['string', 'string', 'string']);
});

test('a patch sends only what it holds, and null empties a field', () => {
  expect(toDocumentUpdateArgs({ title: 'Plan', folder_id: null, icon: undefined, save_session_id: 's' })).toEqual({
    title: 'Plan',
    folderId: null,
    saveSessionId: 's',
  });
});

test('where audio came from survives the way to the backend and back', () => {
  const row = {
    schema_version: 1,
    source_type: 'url',
    captured_at: '2026-03-01T10:00:00.000Z',
    original_url: null,
    provider_host: 'example.org',
    removed_at: '',
    sensitivity_reasons: null,
  };
  const record = toProvenanceRecord(row);
  // The null `original_url` and the empty `removed_at` drop out, while the null
  // `sensitivity_reasons` has to arrive as null.
  expect(record).toEqual({
    schemaVersion: 1,
    sourceType: 'url',
    capturedAt: Date.parse(row.captured_at),
    providerHost: 'example.org',
    sensitivityReasons: null,
  });
  expect(toProvenanceRow(record)).toMatchObject({ captured_at: row.captured_at, provider_host: 'example.org' });
  const transcript = { language: 'en', diarization: false, text: 'Hello', segments: [] };
  expect(toTranscriptionRecord({ ...transcript, provenance: null })).toMatchObject({ linked: true, provenance: null });
  expect(() => toTranscriptionRecord({ ...transcript, provenance: { ...row, captured_at: 'soon' } })).toThrow(
    'Invalid transcription provenance capture date',
  );
});

test('a version says why it was kept', () => {
  const kindOf = (record: object) => toDocumentVersionRow({ createdAt: 0, ...record }).recovery_kind;
  // The `restore:` prefix wins over the stored kind, but only where a kind is stored: the last
  // case has the prefix alone and gives undefined.
  expect(kindOf({ saveSessionId: 'restore:1', recoveryKind: 'conflict' })).toBe('restore');
  expect(kindOf({ saveSessionId: 's1', recoveryKind: 'conflict' })).toBe('conflict');
  expect(kindOf({ saveSessionId: 'restore:1' })).toBeUndefined();
});

test('a row of a list has no text, and a vault note keeps it', () => {
  const row = toListingPreview(note({ content: 'Hello **garden**' }));
  expect(row).toMatchObject({
    content: '',
    content_state: 'preview',
    listing: { preview: 'Hello **garden**', words: 2, weight: { bytes: 16, complete: true } },
  });
  // `toBe` asks for the same object: a row that is already a preview isn't built again.
  expect(toListingPreview(row)).toBe(row);
  const vaultNote = note({ id: 'vault:a.md', content: 'Hello' });
  expect(toListingPreview(vaultNote)).toBe(vaultNote);
});

test('each file of a note is counted once, with the size that is known for it', () => {
  const picture = 'https://files.example.org/a.png';
  const row = note({
    cover: `qv-cover:v1:1,0.5,0.5|${picture}`,
    icon: '🌱',
    audio_url: 'https://files.example.org/a.mp3',
    content: `![Garden](${picture}#w=300) ![Other](./b.png)`,
    media_sizes: { [picture]: 1_000, 'https://files.example.org/a.mp3': 500 },
  });
  // The cover's part before `|` and the link's `#w=300` are cut off, so the picture in cover and
  // text is one entry. The emoji is no file.
  expect(documentImageSources(row)).toEqual([picture, 'https://files.example.org/a.mp3', './b.png']);
  const listing = { ...buildDocumentListing(''), refs: [picture] };
  expect(listingWeight(row, listing)).toEqual({ bytes: 1_500, complete: true });
  expect(listingWeight(row, { ...listing, refsComplete: false }).complete).toBe(false);
  // The cover's 1000 and the audio's 500 still add up, but `./b.png` has no entry in
  // `media_sizes`, so the sum isn't complete.
  expect(listingWeight(row, { ...listing, refs: ['./b.png'] })).toEqual({ bytes: 1_500, complete: false });
});
