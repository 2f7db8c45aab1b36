import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
const { tagsBackend } = await import('./tags-backend');
const { useTagsStore } = await import('./tags-store');

const store = useTagsStore.getState;
const shown = () => store().tags.map(({ name, count }) => `${name} ${count}`);

let people = 0;

beforeEach(async () => {
  await cloud.signIn(`person${++people}@example.org`);
  await vi.waitFor(() => expect(store().loading).toBe(false));
});

test('a name makes one tag however it is written, attached once, and each new tag has its own colour', async () => {
  const assigned = await tagsBackend.assignNames('note', 'n1', ['Work', ' work ', '', 'Home']);
  expect(assigned.map(({ name, color }) => [name, color])).toEqual([
    ['Work', 'indigo'],
    ['Home', 'violet'],
  ]);
  await tagsBackend.assignNames('note', 'n2', ['WORK']);
  await store().fetchTags();
  expect(shown()).toEqual(['Home 1', 'Work 2']);
  expect(await tagsBackend.listForEntity('note', 'n2')).toMatchObject([{ name: 'Work' }]);
  expect(await tagsBackend.listAllLinks()).toHaveLength(3);

  const requests = (await cloud.requests()).length;
  expect(await tagsBackend.assignNames('note', 'n3', [' '])).toEqual([]);
  expect(await cloud.requests()).toHaveLength(requests);
});

test('the list follows what is done to tags, and a refusal changes nothing', async () => {
  const [a, b] = [await store().createTag('Árbol'), await store().createTag('bean', 'sky')].map((tag) => tag?.id ?? '');
  if (!a || !b) throw new Error('No tags');
  await store().attachTag(a, 'note', 'n1');
  await store().detachTag(b, 'note', 'n1');
  expect(shown()).toEqual(['Árbol 1', 'bean 0']);
  await store().renameTag(a, 'Tree');
  expect(shown()).toEqual(['bean 0', 'Tree 1']);

  const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };
  await cloud.order({ call: 'tags:mergeTags', ...refusal });
  expect(await store().mergeTags(a, b)).toBe(false);
  expect([shown(), store().error]).toEqual([['bean 0', 'Tree 1'], 'Not now']);
  expect(await store().mergeTags(a, b)).toBe(true);
  expect([shown(), store().error]).toEqual([['bean 1'], null]);
  await store().deleteTag(b);
  expect(shown()).toEqual([]);
});

test('the assistant chooses a colour that no tag has; without its answer the palette does, and never for another account', async () => {
  const { id = '' } = (await store().createTag('Work', 'sky')) ?? {};
  const assigned = async () => {
    await store().assignAiColor(id);
    return store().tags[0]?.color;
  };
  const first = await assigned();
  expect(first).toMatch(/^#[\da-f]{6}$/);
  expect(await assigned()).not.toBe(first);

  const call = '/v1/assistant/chat';
  const answers = [
    { text: 'I would take a warm one.' },
    { text: '#db27' },
    {},
    { text: '#db2777', finish_reason: 'length' },
  ];
  for (const fault of [{ status: 500 }, ...answers.map((body) => ({ status: 200, body }))]) {
    await store().setTagColor(id, 'sky');
    await cloud.order({ call, ...fault });
    expect(await assigned()).toBe('orange');
  }

  await cloud.order({ call, delayMs: 200 });
  const assigning = store().assignAiColor(id);
  await cloud.signIn('another@example.org');
  await assigning;
  expect([store().tags, store().error]).toEqual([[], null]);
});

test('a list that was asked for by one account is not shown to the next', async () => {
  await store().createTag('Secret');
  await cloud.order({ call: 'tags:listTags', delayMs: 200 });
  const listing = store().fetchTags();
  await cloud.signIn('next@example.org');
  await listing;
  expect(shown()).toEqual([]);
});
