import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { startCloud } from '@dev/cloud/server';
import { fieldsOf } from '@/domain/unknown-value';

const MAX_PART_BYTES = 256_000;

let cloud: Cloud;

beforeEach(async () => {
  cloud = await startCloud();
  // Node knows no names below "localhost".
  vi.stubEnv('VITE_BACKEND_URL', cloud.url.replace('cloud.localhost', '127.0.0.1'));
  vi.resetModules();
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await cloud.close();
});

async function signIn() {
  const { setBackendAuthToken } = await import('@/foundation/cloud/backend/backend-client');
  const account = cloud.accounts.add('ana@example.org');
  setBackendAuthToken(await cloud.accounts.issueToken(account));
  const { documentsBackend } = await import('./documents-backend');
  return { notes: documentsBackend, db: cloud.databaseOf(account) };
}

const calls = (name: string) => cloud.requests.filter(({ call }) => call === name);
const argsOf = ({ body }: { readonly body: string }) => fieldsOf(JSON.parse(body).args[0]);

/** Emoji at every offset, addresses that are longer than the blanks around them allow, and a long stretch without a blank. */
function longNote(bytes: number): string {
  const address = `https://example.org/${'a🌱'.repeat(20_000)}`;
  const stretch = '語🌱é'.repeat(40_000);
  const block = `# Garden\n\n[plan](${address}) ${stretch}\n\n${'Tomatoes 🍅 and beans. '.repeat(5_000)}\n\n`;
  return block.repeat(Math.ceil(bytes / Buffer.byteLength(block)));
}

test('a very long note is saved in parts and opened as it was, or not at all', async () => {
  const { notes, db } = await signIn();
  const content = longNote(20_000_000);
  const { id } = await notes.create({ title: 'Garden', content: '' });
  const saved = await notes.update(id, { content });
  expect(saved.content === content).toBe(true);
  const sizes = calls('documentBodies:putPart').map((request) => Buffer.byteLength(String(argsOf(request)['text'])));
  expect(sizes.length).toBeGreaterThanOrEqual(20_000_000 / MAX_PART_BYTES);
  expect(Math.max(...sizes)).toBeLessThanOrEqual(MAX_PART_BYTES);
  // What went up needn't come down again.
  expect(calls('documentBodies:readPage')).toEqual([]);

  const opened = await notes.get(id);
  expect([opened.content === content, opened.content_state]).toEqual([true, 'full']);

  const parts = db.table<{ text: string }>('documentBodyParts');
  const part = parts.all().findLast(({ text }) => text.includes('beans'));
  parts.patch(part!._id, { text: part!.text.replace('beans', 'beams') });
  const reading = notes.get(id).then(({ title }) => title);
  await expect(reading).rejects.toThrow('Document content integrity check failed');
});

test('a save whose answer was lost, sent again, changes the note once and leaves one version', async () => {
  const { notes } = await signIn();
  for (const content of ['Beans', longNote(300_000)]) {
    const { id, updated_at: before } = await notes.create({ title: 'Plan', content: 'Peas' });
    const save = () =>
      notes.update(id, { content, save_session_id: 'sitting' }, Date.parse(before), `operation ${content.length}`);
    cloud.order({ call: 'documents:update', cutAfterBytes: 0 });
    await expect(save()).rejects.toThrow();
    const changed = await notes.get(id);
    const again = await save();
    expect([again.content === content, again.updated_at]).toEqual([true, changed.updated_at]);
    expect(await notes.get(id)).toEqual(changed);
    expect((await notes.listVersions(id)).map((version) => version.content)).toEqual(['Peas']);
    expect((await notes.editReceipt(id, `operation ${content.length}`))?.updated_at).toBe(changed.updated_at);
    expect(await notes.editReceipt(id, 'another operation')).toBeNull();
  }
});

test('a save that is based on an older note replaces nothing', async () => {
  const { notes } = await signIn();
  const { DocumentSaveConflictError } = await import('./cloud-documents');
  const { EntityRevisionError } = await import('@/workspace/entities/entity-revision-error');
  const old = await notes.create({ title: 'Plan', content: 'Peas' });
  const current = await notes.update(old.id, { content: 'Beans' });

  const byRevision = notes.update(old.id, { content: 'Leeks' }, Date.parse(old.updated_at), 'one');
  await expect(byRevision).rejects.toThrow(EntityRevisionError);
  expect(await notes.listVersions(old.id)).toHaveLength(1);

  const patch = { content: 'Leeks', expected_content_hash: old.content_hash };
  const failure = await notes.update(old.id, patch, undefined, 'two').catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(DocumentSaveConflictError);
  const { recoveryVersionId } = failure as InstanceType<typeof DocumentSaveConflictError>;
  expect((await notes.getVersion(old.id, recoveryVersionId)).content).toBe('Leeks');
  // Sent again, it leaves no second version.
  await expect(notes.update(old.id, patch, undefined, 'two')).rejects.toThrow(
    expect.objectContaining({ recoveryVersionId }),
  );
  expect(await notes.listVersions(old.id)).toHaveLength(2);
  expect(await notes.get(old.id)).toEqual(current);
});

test('thousands of notes are listed page by page without their texts, whatever some of them look like', async () => {
  const { notes, db } = await signIn();
  const table = db.table<object>('notes');
  for (let i = 0; i < 5_000; i++) {
    table.insert({ title: `Note ${i}`, content: `Text of ${i} ${'with many words '.repeat(20)}`, updatedAt: i });
  }
  const strange = [
    { content: '' },
    { content: 'x', title: 7, tags: 'garden', updatedAt: '2020-01-01T00:00:00.000Z', createdAt: {} },
    { content: 'x', updatedAt: 1e300, mediaSizes: [], propertyFields: [null], cover: 5, folderId: 3 },
  ];
  for (const record of strange) table.insert(record);

  const told: number[] = [];
  const rows = await notes.list(null, { forDisplay: true, onPage: (page) => told.push(page.length) });
  expect(rows).toHaveLength(5_000 + strange.length);
  expect(told).toEqual(Array.from({ length: 25 }, (_, page) => 200 * (page + 1)));
  expect(rows.filter(({ content }) => content !== '')).toEqual([]);
  const plain = rows.filter(({ title }) => title.startsWith('Note '));
  expect(plain.slice(0, 2).map(({ title }) => title)).toEqual(['Note 4999', 'Note 4998']);
  expect(plain[0]?.listing?.preview).toMatch(/^Text of 4999 with many words/);
  expect(await notes.listMeta()).toHaveLength(rows.length);
  expect(cloud.requests.map(({ call }) => call)).not.toContain('documentBodies:readPage');
});

test('notes are found by their words, and those that hold only some of them are left out', async () => {
  const { notes } = await signIn();
  const { id } = await notes.create({ title: 'Canción de cuna', content: 'Duérmete, niño' });
  await notes.create({ title: 'Letras', content: 'una canción' });
  const found = { id, title: 'Canción de cuna', excerpt: 'Duérmete, niño' };
  expect(await notes.searchContent('cancion niño')).toEqual([expect.objectContaining(found)]);
});

test('a list that nobody waits for any more ends, and so does one that would never', async () => {
  const { notes, db } = await signIn();
  for (let i = 0; i < 500; i++) db.table<object>('notes').insert({ title: '', content: '' });
  let asked = 0;
  expect(await notes.list(null, { forDisplay: true, isCurrent: () => ++asked < 3 })).toEqual([]);
  expect(calls('documents:listDisplayPage')).toHaveLength(2);
  await expect(notes.listMeta(null, { signal: AbortSignal.abort(new Error('gone')) })).rejects.toThrow('gone');

  const value = { page: [], isDone: false, continueCursor: 'same' };
  for (const call of ['documents:listDisplayPage', 'documents:listPage', 'documents:listMetaPage']) {
    cloud.order({ call, status: 200, body: { status: 'success', value }, times: 2 });
  }
  await expect(notes.list(null, { forDisplay: true })).rejects.toThrow('Document list cursor did not advance');
  await expect(notes.list()).rejects.toThrow('Document list cursor did not advance');
  await expect(notes.listMeta()).rejects.toThrow('Metadata cursor did not advance');
});

test('an older backend sends whole notes, and the previews are made here', async () => {
  const { notes } = await signIn();
  const missing = {
    status: 560,
    body: { status: 'error', errorMessage: 'Could not find public function', logLines: [] },
  };
  for (const [index, title] of ['A', 'B', 'C'].entries()) {
    const { id } = await notes.create({ title, content: `About **${title}**` });
    if (index < 2) await notes.archive(id);
  }
  cloud.order({ call: 'documents:listDisplayPage', ...missing });
  const [row] = await notes.list(null, { forDisplay: true });
  expect(row).toMatchObject({ title: 'C', content: '', content_state: 'preview', listing: { preview: 'About **C**' } });
  const archived = await notes.listArchived({ forDisplay: true });
  expect(archived.map(({ title }) => title)).toEqual(['B', 'A']);
  cloud.order({ call: 'documents:listMetaByIds', ...missing });
  expect(await notes.listMetaByIds(['x'])).toBeNull();
  expect(await notes.listMetaByIds(['x'])).toEqual({ rows: [], missing: ['x'] });
});

test('a note whose preview the backend lacks is completed once', async () => {
  const { notes, db } = await signIn();
  const { id } = await notes.create({ title: 'Long', content: longNote(300_000) });
  const [body] = db.table<{ listing?: object }>('documentBodies').all();
  db.table<{ listing?: object }>('documentBodies').patch(body!._id, { listing: undefined });
  expect((await notes.list(null, { forDisplay: true }))[0]).toMatchObject({ content_state: 'metadata', content: '' });
  expect((await notes.completeListing(id)).listing?.preview).toMatch(/^# Garden/);
  expect((await notes.list(null, { forDisplay: true }))[0]?.listing?.preview).toMatch(/^# Garden/);
  const told = calls('documents:setBodyListing').length;
  await notes.completeListing(id);
  expect(calls('documents:setBodyListing')).toHaveLength(told);
});

test('a removed source is gone from all that the history holds', async () => {
  const { notes } = await signIn();
  const section = (id: string) =>
    `<section data-type="transcription" data-block-id="${id}" data-label="secret" data-provenance="{&quot;u&quot;:&quot;secret&quot;}">Hi</section>`;
  const { id } = await notes.create({ title: 'Talk', content: '' });
  const provenance = { schema_version: 1, source_type: 'url', captured_at: '2026-03-01T10:00:00.000Z' };
  const transcript = {
    language: 'en',
    diarization: false,
    text: longNote(200_000),
    segments: [{ start: 0, text: 'Hi' }],
  };
  const entry = await notes.createTranscription(id, { ...transcript, block_id: 't1', provenance });
  expect(entry.text === transcript.text).toBe(true);
  for (const text of ['Short', longNote(300_000), longNote(600_000), 'End']) {
    await notes.update(id, { content: `${section('t1')}\n\n${section('t2')}\n\n${text}` });
  }

  const removed = { ...provenance, removed_at: '2026-03-02T10:00:00.000Z' };
  await notes.updateTranscription(id, entry.id, { provenance: removed });
  const versions = (await notes.listVersions(id)).map(({ content }) => content).filter((content) => content !== '');
  expect(versions).toHaveLength(3);
  for (const content of versions) {
    const [first = '', second] = content.split('\n\n');
    expect(first).toContain('data-label="" data-provenance="{&quot;schema_version&quot;:1,');
    expect(first).toContain('&quot;removed_at&quot;:&quot;2026-03-02T10:00:00.000Z&quot;}">Hi');
    expect(second).toBe(section('t2'));
  }
});

test('an editorial pass keeps the text before it, and never writes over what came meanwhile', async () => {
  const { notes } = await signIn();
  const { registerEditorialPass } = await import('./cloud-documents');
  const head = '---\ntags: [a]\n---\n';
  const { id } = await notes.create({ title: 'Plan', content: `${head}peas and beans` });
  let meanwhile = async () => {};
  registerEditorialPass(async ({ text }) => {
    await meanwhile();
    return { title: '', markdown: String(text).toUpperCase() };
  });
  expect(await notes.editorialPass(id)).toMatchObject({ applied: false, markdown: 'PEAS AND BEANS' });
  expect((await notes.get(id)).content).toBe(`${head}peas and beans`);
  await notes.editorialPass(id, { apply_to_document: true });
  expect(await notes.get(id)).toMatchObject({ title: 'Plan', content: `${head}PEAS AND BEANS` });
  expect((await notes.listTranscriptions(id)).map(({ text }) => text)).toEqual([`${head}peas and beans`]);

  meanwhile = async () => {
    await notes.update(id, { content: 'written meanwhile' });
  };
  await expect(notes.editorialPass(id, { apply_to_document: true })).rejects.toThrow('version history');
  expect((await notes.get(id)).content).toBe('written meanwhile');
});

test('a polished text that lacks a passage isn’t applied, and the person reads which', async () => {
  const { notes } = await signIn();
  const { registerEditorialPass } = await import('./cloud-documents');
  const { useNotificationsStore } = await import('@/foundation/failures/notifications');
  const content = 'We walked to the lake and swam.\n\nThen it rained.';
  const { id } = await notes.create({ title: 'Plan', content });
  registerEditorialPass(async () => ({ title: 'Rain', markdown: '## Rain\n\nThen it rained.' }));
  expect(await notes.editorialPass(id, { apply_to_document: true })).toMatchObject({ applied: false });
  expect(await notes.get(id)).toMatchObject({ title: 'Plan', content });
  expect(useNotificationsStore.getState().items[0]?.message).toContain('“We walked to the lake and swam”');
});

test('what is too large besides its text is not sent, and a note without a title gets one', async () => {
  const { notes } = await signIn();
  await expect(notes.create({ title: 'x', content: '', icon: 'x'.repeat(1_040_000) })).rejects.toThrow('too large');
  expect(calls('documents:create')).toEqual([]);
  expect((await notes.create({ title: '  ', content: '' })).title).toBe('Untitled');
});

test('notes of a vault never reach the cloud', async () => {
  const { notes } = await signIn();
  await expect(notes.get('vault:plan.md')).rejects.toThrow('not available here');
  await expect(notes.create({ title: 'Plan', content: '', folder_id: 'vaultdir:' })).rejects.toThrow('not available');
  expect(await notes.touchViewed('vault:plan.md')).toBeNull();
  expect(cloud.requests).toEqual([]);
});
