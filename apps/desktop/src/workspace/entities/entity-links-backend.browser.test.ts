import { expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
const { entityLinksBackend, registerVaultRelations, subscribeEntityLinkChanges } =
  await import('./entity-links-backend');

const task = { entityType: 'task', entityId: 't1' };
const note = { entityType: 'note', entityId: 'n1' };

test('a link shows at both ends until it is removed at one, and listeners hear of it', async () => {
  await cloud.signIn('ana@example.org');
  const heard = vi.fn();
  const stop = subscribeEntityLinkChanges(heard);
  await entityLinksBackend.link(note, task);
  const [link] = await entityLinksBackend.listLinked('note', 'n1');
  expect(link).toMatchObject(task);
  expect(await entityLinksBackend.listLinked('task', 't1')).toMatchObject([note]);
  await entityLinksBackend.unlinkById(link?.linkId ?? '');
  expect(await entityLinksBackend.listLinked('task', 't1')).toEqual([]);
  stop();
  expect(heard.mock.calls).toEqual([[{ endpoints: [note, task] }], [{ endpoints: [] }]]);
});

test('a note of a vault is linked under its present place, and gets an id for that only when it is linked', async () => {
  const id = 'vault:old.md';
  await expect(entityLinksBackend.link(task, { entityType: 'note', entityId: id })).rejects.toThrow(
    'relation endpoint',
  );
  const identity = { entityId: 'vault:new.md', quenvarlisId: 'q1' };
  const ensure = vi.fn(async () => identity);
  registerVaultRelations({ read: async () => (ensure.mock.calls.length > 0 ? identity : null), ensure });
  expect(await entityLinksBackend.listLinked('note', id)).toEqual([]);
  expect(ensure).not.toHaveBeenCalled();
  await entityLinksBackend.link(task, { entityType: 'note', entityId: id });
  expect(await entityLinksBackend.listLinked('task', 't1')).toMatchObject([{ entityId: 'vault:new.md' }]);
  expect(await entityLinksBackend.listLinked('note', id)).toMatchObject([task]);
});
