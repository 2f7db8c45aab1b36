import { connectToCloud } from '@dev/testing/cloud-page';
import { beforeAll, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { createAssistantMessage } from '../note-chat/assistant-state';
import { recordTurnStep } from '../turn-record/record-turn';
import { newTurnRecord } from '../turn-record/turn-record';
import type * as Backend from './assistant-chats-backend';
import type * as Chat from './workspace-chat';

const cloud = await connectToCloud();
const { backendMutation } = await import('@/foundation/cloud/backend/backend-client');
const { refreshStoresAfterWrite } = await import('../../actions/refresh-stores');
const { surfaceChat, useSpacesStore } = await import('../spaces-store');
const { assistantChatsBackend: chats } = await import('./assistant-chats-backend');
const { saveAssistantLiveReplyFloor } = await import('../note-chat/live-reply-floor');
const { addToChat, beginChatReply, openWorkspaceChat, useWorkspaceChat } = await import('./workspace-chat');

beforeAll(() => cloud.signIn('ana@example.org'));

const message = (text: string, fields: Partial<Parameters<typeof createAssistantMessage>[0]> = {}) =>
  createAssistantMessage({ role: 'assistant', speaker: 'Assistant', provider: 'internal', text, ...fields });
const file = (id: string) => ({ id, name: `${id}.pdf`, mime: 'application/pdf', size: 1 });
const playOlder = (isOlder: boolean) => fetch(`${cloud.url}/control/older`, { method: 'POST', body: String(isOlder) });

test('a message comes back as it was sent, with its turn, its quotes and its files', async () => {
  const quotes = [{ id: 'q', source: 'note' as const, text: 'Beans', noteId: 'n', from: 1, to: 6 }];
  const context = { source: 'selection' as const, preview: 'Be', chars: 2, from: 1, to: 3 };
  const sent = [
    message('One', {
      quotes,
      context,
      files: [file('a')],
      incomplete: 'length',
      turn: { ...newTurnRecord(1), status: 'done' },
    }),
    { ...message('Two'), toolCallsRaw: [{ name: 'odd' }] },
  ];
  const { id } = await chats.createChat({
    title: 'new  CHAT',
    messages: sent,
    scope: { module: 'notes', aggregatorId: 'f' },
  });
  const chat = await chats.getChat(id);
  expect(chat.messages).toEqual(sent);
  expect([chat.title, chat.origin.containerId, chat.messageCount]).toEqual(['', 'f', 2]);
  // Nothing is lost by saving a part.
  await chats.saveChat(id, { messages: [message('Three')] });
  expect((await chats.getChat(id)).messages.map(({ text }) => text)).toEqual(['One', 'Two', 'Three']);
});

/** By hand with 2000. */
const MANY = Number(import.meta.env['VITE_CHATS'] ?? 100);

test('many chats come page by page, empty pages are passed over, and a server that repeats a page is found out', async () => {
  await cloud.signIn('busy@example.org');
  for (let index = 0; index < MANY; index += 100) {
    const titles = Array.from({ length: 100 }, (_, place) => `Chat ${index + place}.`);
    await Promise.all(titles.map((title) => backendMutation('assistantChats:createThread', { title })));
  }
  const ids = new Set<string>();
  let cursor: string | null = null;
  let pages = 0;
  do {
    const page: Awaited<ReturnType<typeof chats.listThreads>> = await chats.listThreads({ limit: MANY / 20, cursor });
    for (const { id } of page.items) ids.add(id);
    cursor = page.continueCursor;
    pages += 1;
  } while (cursor !== null);
  expect([ids.size, pages]).toEqual([MANY, 20]);
  const { items } = await chats.listThreads({ limit: 20, search: 'chat 42.' });
  expect(items.map(({ title }) => title)).toEqual(['Chat 42.']);

  const value = { items: [], isDone: false, continueCursor: 'again' };
  const body = { status: 'success', value, logLines: [] };
  await cloud.order({ call: 'assistantChats:listThreads', times: 2, status: 200, body });
  await expect(chats.listThreads()).rejects.toThrow('Chat history pagination did not advance.');
});

test('the person hears once of each message of which the cloud keeps only a part of the files', async () => {
  const { id } = await chats.createChat({});
  const full = message('Many', { files: Array.from({ length: 12 }, (_, index) => file(`f${index}`)) });
  for (let time = 0; time < 2; time += 1) await chats.appendMessage(id, full);
  const { items } = useNotificationsStore.getState();
  expect(items.filter(({ context }) => context === 'assistant.attachments.cap')).toHaveLength(1);
});

test('a reply in a chat that a window has left unfinished is there afterwards, for every device', async () => {
  const { id } = await chats.createChat({});
  await openWorkspaceChat(id);
  await addToChat(id, message('What grows?', { role: 'user' }));
  const reply = { sessionId: id, messageId: 'cut', text: 'Beans and', speaker: 'Assistant', provider: 'internal' };
  saveAssistantLiveReplyFloor(`chat:${id}`, reply);
  await openWorkspaceChat(id);
  expect((await chats.getChat(id)).messages.map(({ text, incomplete }) => [text, incomplete?.reason])).toEqual([
    ['What grows?', undefined],
    ['Beans and', 'error'],
  ]);
});

test('a reply that still comes in isn’t unfinished for another window, which shows it once it is whole', async () => {
  const { id } = await chats.createChat({});
  await openWorkspaceChat(id);
  await addToChat(id, message('What grows?', { role: 'user' }));
  const reply = beginChatReply(id, 'Assistant');
  reply.tell('Beans and');
  const path = './workspace-chat.ts?another';
  const another: Pick<typeof Chat, 'openWorkspaceChat' | 'useWorkspaceChat'> = await import(/* @vite-ignore */ path);
  const shown = () => another.useWorkspaceChat.getState().chat?.messages.map(({ text }) => text);
  await another.openWorkspaceChat(id);
  expect(shown()).toEqual(['What grows?']);
  reply.end({ text: 'Beans and peas' });
  await vi.waitFor(async () => expect((await chats.getChat(id)).messages).toHaveLength(2));
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(shown()).toEqual(['What grows?', 'Beans and peas']));
});

test('an answer that came while the cloud was out of reach gets there later, whole', async () => {
  const { id } = await chats.createChat({});
  await openWorkspaceChat(id);
  const reply = beginChatReply(id, 'Assistant');
  reply.tell('Beans');
  await cloud.order({ call: 'assistantChats:appendMessage', status: 502, body: '' });
  reply.end({ text: 'Beans and peas' });
  await vi.waitFor(() => expect(useNotificationsStore.getState().items).not.toEqual([]));
  window.dispatchEvent(new Event('focus'));
  const stored = async () => (await chats.getChat(id)).messages.map(({ text, incomplete }) => [text, incomplete]);
  await vi.waitFor(async () => expect(await stored()).toEqual([['Beans and peas', undefined]]));
});

test('a turn that a window has left running is over for whoever lists the chats later', async () => {
  const { id } = await chats.createChat({});
  await chats.setGenerating(id, true, 'left');
  await fetch(`${cloud.url}/control/clock`, { method: 'POST', body: String(5 * 60_000) });
  const { chatsRevision } = useSpacesStore.getState();
  await chats.listThreads();
  await vi.waitFor(() => expect(useSpacesStore.getState().chatsRevision).toBeGreaterThan(chatsRevision));
  expect((await chats.getChat(id)).turnStatus).toBe('interrupted');
  await chats.trashChat(id);
});

test('whoever signs in again finds the chat open that was open', async () => {
  const spaces = useSpacesStore.getState;
  await cloud.signIn('ana@example.org');
  const { id } = await chats.createChat({});
  const stop = useSpacesStore.subscribe(({ activeChatId }, before) => {
    if (activeChatId !== before.activeChatId) void openWorkspaceChat(activeChatId);
  });
  spaces().enterSurface('signing in');
  spaces().setActiveChatId(id);
  await cloud.signIn('ben@example.org');
  expect(useWorkspaceChat.getState().chat).toBeNull();
  await cloud.signIn('ana@example.org');
  await vi.waitFor(() => expect(useWorkspaceChat.getState().chat?.id).toBe(id));
  stop();
});

test('a chat that the assistant renames is loaded again by the lists', async () => {
  const { chatsRevision } = useSpacesStore.getState();
  const action = { id: 'assistant_chats.merge', domain: 'assistant_chats', verb: 'merge', risk: 'reversible' } as const;
  await refreshStoresAfterWrite(action as never, { chatIds: ['a', 'b'] }, {});
  expect(useSpacesStore.getState()).toMatchObject({ chatsRevision: chatsRevision + 1, invalidatedChatIds: ['a', 'b'] });
});

test('an older backend is asked once, and gets no fields that it doesn’t know from then on', async () => {
  await playOlder(true);
  // A page that has not sent anything yet.
  const another = './assistant-chats-backend.ts?another';
  const { assistantChatsBackend: page }: Pick<typeof Backend, 'assistantChatsBackend'> = await import(
    /* @vite-ignore */ another
  );
  const { id } = await page.createChat({ title: 'Old' });
  for (const text of ['One', 'Two']) await page.appendMessage(id, message(text, { files: [file('a')] }));
  const sent = (await cloud.requests()).filter(({ call }) => call === 'assistantChats:appendMessage').slice(-3);
  expect(sent.map(({ body }) => body.includes('a.pdf'))).toEqual([true, false, false]);
  const failure = { detail: '', writesVerified: 0, writesPending: 0, notice: true };
  // One that takes files, but no failures.
  await chats.appendMessage(id, message('Three', { failure }));
  expect((await chats.getChat(id)).messages.map(({ text }) => text)).toEqual(['One', 'Two', 'Three']);
  await playOlder(false);
});

test('what an older backend refuses is not sent again in the name of the next account', async () => {
  await cloud.signIn('ana@example.org');
  await playOlder(true);
  const another = './assistant-chats-backend.ts?third';
  const { assistantChatsBackend: page }: Pick<typeof Backend, 'assistantChatsBackend'> = await import(
    /* @vite-ignore */ another
  );
  await cloud.order({ call: 'assistantChats:createThread', delayMs: 300 });
  const created = page.createChat({ title: 'Of Ana', messages: [message('Secret', { files: [file('a')] })] });
  const outcome = created.then(
    () => 'created',
    () => 'refused',
  );
  await cloud.signIn('ben@example.org');
  expect(await outcome).toBe('refused');
  await playOlder(false);
  expect((await chats.listThreads()).items).toEqual([]);
});

test('whoever comes back to a place finds its chat there, the latest 200 places also after a restart', async () => {
  const spaces = useSpacesStore.getState;
  await cloud.signIn('ana@example.org');
  for (let index = 0; index <= 200; index += 1) spaces().setSurfaceChat(`place ${index}`, `chat ${index}`);
  spaces().enterSurface('place 7');
  spaces().setActiveChatId('another', { pinned: true });
  await cloud.signIn('ben@example.org');
  expect([spaces().activeChatId, spaces().bySurface.size]).toEqual([null, 0]);
  await cloud.signIn('ana@example.org');
  expect([spaces().activeChatId, spaces().pinned, spaces().bySurface.size]).toEqual(['another', true, 200]);
  expect(['place 0', 'place 200'].map((key) => surfaceChat(spaces(), key).chatId)).toEqual([null, 'chat 200']);
});

test('other devices know what a turn has made before it answers, and have its answer once', async () => {
  const { id } = await chats.createChat({});
  await openWorkspaceChat(id);
  const call = { callId: 'cake', tool: 'run_registry_action', actionId: 'tasks.create' } as const;
  const started = recordTurnStep(newTurnRecord(), { type: 'action_started', ...call, input: {} });
  const turn = recordTurnStep(started, { type: 'action_finished', ...call, phase: 'ok' });
  const stored = async () => (await chats.getChat(id)).messages;
  const reply = beginChatReply(id, 'Assistant');
  reply.tell('', turn);
  reply.share();
  await vi.waitFor(async () =>
    expect(await stored()).toMatchObject([{ turn: { actions: [{ actionId: 'tasks.create' }] } }]),
  );
  // The part is slower than the whole.
  await cloud.order({ call: 'assistantChats:appendMessage', delayMs: 300 });
  reply.tell('The cake', turn);
  reply.share();
  reply.end({ text: 'The cake is planned', turn });
  await vi.waitFor(async () => expect(await stored()).toMatchObject([{ text: 'The cake is planned' }]));
  const [answer] = await stored();
  expect([answer?.incomplete, answer?.failure]).toEqual([undefined, undefined]);
  expect(useWorkspaceChat.getState().chat?.messages).toHaveLength(1);
});
