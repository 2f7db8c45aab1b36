import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
const { say, useConversation } = await import('./conversation');
const { chatKeyOfRequest } = await import('./chat-files');
const { mentionOf, quote, useQuotes } = await import('./quotes');
const { addressesOfChat } = await import('@/assistant/tools/given-addresses');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');

async function ask(text: string): Promise<string> {
  const { length } = useConversation.getState().turns;
  say(text, { isTyped: true });
  await expect.poll(() => useConversation.getState().turns[length]?.isRunning).toBe(false);
  return useConversation.getState().turns[length]?.answer ?? '';
}

test('what is quoted goes along with one request, whole, and from then on the chat knows something of the person', async () => {
  await cloud.signIn('ana@example.org');
  expect(await ask('What did I quote?')).toBe('Nothing.');
  const knowsMore = async () => addressesOfChat(await chatKeyOfRequest()).knowsMore;
  expect(await knowsMore()).toBe(false);

  const passage = 'The key lies under the pot. '.repeat(100).trim();
  quote({ source: 'note', text: ` ${passage} `, noteId: 'n1', noteTitle: 'House' });
  quote({ source: 'note', text: passage, noteId: 'n1', noteTitle: 'House' });
  quote(
    mentionOf({ title: 'Party', category: 'folders', internalRef: { kind: 'folder', id: 'f1' } }) ?? {
      source: 'note',
      text: '',
    },
  );
  expect(await ask('What did I quote?')).toBe(`${passage} and folder "Party" id=f1`);
  expect([useQuotes.getState().quotes, await knowsMore()]).toEqual([[], true]);
  expect(await ask('What did I quote?')).toBe('Nothing.');
});

test('who quotes more than a request holds is told', () => {
  for (let count = 1; count <= 11; count += 1) quote({ source: 'note', text: `Passage ${count}` });
  expect(useQuotes.getState().quotes).toHaveLength(10);
  expect(useNotificationsStore.getState().items[0]?.message).toContain('no room');
  useQuotes.setState({ quotes: [] });
});
