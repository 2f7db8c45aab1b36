import { beforeEach, expect, test } from 'vitest';
import { createCloudDocumentsBackend } from './cloud-documents';
import { localVersionsOf } from './local-versions';

const KEY = 'quenvarlis-document-versions-fallback-v1';

beforeEach(() => localStorage.clear());

test('versions that lie on this device are shown among those of the cloud, and can be restored', async () => {
  const snapshotJson = { document: { icon: '🌱' } };
  const local = [
    { _id: 'v1', title: 'Plan', content: 'Peas', tags: ['a'], createdAt: 3_000, snapshotJson },
    { _id: 'v2', title: 'here', createdAt: 1_000 },
  ];
  localStorage.setItem(KEY, JSON.stringify({ n1: local }));
  const sent: [string, unknown][] = [];
  const notes = createCloudDocumentsBackend({
    query: async () => [{ _id: 'v2', title: 'in the cloud', createdAt: 2_000 }],
    mutation: async (name, args) => {
      sent.push([name, args]);
      return args;
    },
  });
  expect((await notes.listVersions('n1')).map(({ id, title }) => [id, title])).toEqual([
    ['v1', 'Plan'],
    ['v2', 'in the cloud'],
  ]);
  expect((await notes.getVersion('n1', 'v1')).content).toBe('Peas');
  await notes.restoreVersion('n1', 'v1');
  await notes.restoreVersionAsNew('n1', 'v1');
  const fields = { content: 'Peas', tags: ['a'], icon: '🌱' };
  expect(sent).toEqual([
    ['documents:update', { id: 'n1', title: 'Plan', audioUrl: null, ...fields }],
    ['documents:create', { title: 'Plan (restored)', source: 'version_restore', ...fields }],
  ]);
});

test('damaged versions are put aside once, and hide no others', () => {
  localStorage.setItem(KEY, '{"n1": [');
  expect([localVersionsOf('n1'), localVersionsOf('n1')]).toEqual([[], []]);
  const kept = Object.entries(localStorage).filter(([name]) => name.startsWith(KEY));
  expect(kept).toEqual([[expect.stringMatching(/\.corrupt-\d+$/), '{"n1": [']]);
});
