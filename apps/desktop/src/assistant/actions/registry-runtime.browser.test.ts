import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { UnknownRecord } from '@/domain/unknown-value';

const cloud = await connectToCloud();
const { createTurnReads } = await import('../turn/turn-reads');
const { backendMutation, backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { useDocumentsStore } = await import('@/workspace/notes/documents-store');
const { runAssistantRegistryAction: run } = await import('./registry-runtime');

await cloud.signIn('ana@example.org');

test('a write of which the answer is lost happens once', async () => {
  const titles = async () => ((await backendQuery('tasks:list')) as UnknownRecord[]).map(({ title }) => title);
  await cloud.order({ call: 'tasks:create', cutAfterBytes: 0 });
  const input = { title: 'Once', body: 'Text', request_id: 'a-request-1' };
  await run('tasks.create', input);
  await run('tasks.create', input);
  expect(await titles()).toEqual(['Once']);
});

test('reads and writes', async () => {
  const reads = createTurnReads();
  const note = await documentsBackend.create({ title: 'Plan', content: 'One' });
  await expect(run('notes.update', { id: note.id, content: 'Two' }, { reads })).rejects.toThrow('text_not_read');
  await run('notes.get', { id: note.id }, { reads });
  await run('notes.update', { id: note.id, content: 'Two' }, { reads, aiTurnId: 'turn:1' });
  expect((await documentsBackend.get(note.id)).content).toBe('Two');
  await run('notes.update', { id: note.id, content: 'Three' }, { reads, aiTurnId: 'turn:1' });
  await backendMutation('documents:update', { id: note.id, content: 'Three and mine' });
  await expect(run('notes.update', { id: note.id, content: 'Four' }, { reads })).rejects.toThrow('concurrent_edit');
  expect(useDocumentsStore.getState().documents.map(({ title }) => title)).toEqual(['Plan']);
});
