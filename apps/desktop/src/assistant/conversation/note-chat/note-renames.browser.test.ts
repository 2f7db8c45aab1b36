/*
 * Runs one rename from end to end against a connected vault and cloud: a note gets a chat, an
 * unsent draft, a question and a reply that is still coming in, and then a new title. The update
 * changes its id, and the rest checks that all of this is found under the new id. The modules come
 * through `await import`, because static imports would be evaluated before the two connections are
 * made.
 */
import { connectToCloud } from '@dev/testing/cloud-page';
import { connectToVault } from '@dev/testing/vault-page';
import { expect, test, vi } from 'vitest';

await connectToVault({ 'Draft.md': 'Beans' });
const cloud = await connectToCloud();
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { startVaults } = await import('@/workspace/vault/start-vaults');
const { activeVaultId } = await import('@/workspace/vault/mounted-sources');
const { useVaultStore } = await import('@/workspace/vault/vault-store');
const { assistantChatsBackend } = await import('../chats/assistant-chats-backend');
const { entitySurfaceKey, surfaceChat, useSpacesStore } = await import('../spaces-store');
const { createAssistantMessage, getActiveSession } = await import('./assistant-state');
const { loadAssistantState } = await import('./assistant-storage');
const { beginNoteReply, changeNoteChat, openNoteChat, useNoteChat } = await import('./note-chat');
const { appendMessages } = await import('./session-memory');
const { assistantDraftKey } = await import('./storage-keys');

/**
 * Reads the active vault at each call, so it is used only after the vault is mounted.
 */
const vaultNote = (path: string) => `vault:@${activeVaultId()}:${path}`;

test('a note that is renamed in its vault while an answer comes keeps the chat, the unsent message and its place', async () => {
  await cloud.signIn('ana@example.org');
  startVaults();
  await useVaultStore.getState().mount();
  const before = vaultNote('Draft.md');
  const chat = await assistantChatsBackend.createChat({ surface: { entityType: 'note', entityId: before } });
  useSpacesStore.getState().setSurfaceChat(entitySurfaceKey('note', before), chat.id, { pinned: true });
  localStorage.setItem(assistantDraftKey(before), 'Shorten it');
  openNoteChat(before);
  const request = createAssistantMessage({ role: 'user', speaker: 'Ana', provider: 'internal', text: 'What grows?' });
  changeNoteChat(before, (state) => appendMessages(state, [request]));
  const reply = beginNoteReply(before, 'Assistant');
  reply.tell('Beans');

  // The reply began under the old id. Its followed note gets the new one during the rename, so
  // what it tells and ends with from here on lands there.
  const { id } = await documentsBackend.update(before, { title: 'Final' });
  expect(id).toBe(vaultNote('Final.md'));
  reply.tell('Beans and');
  reply.end({ text: 'Beans and peas' });
  const texts = getActiveSession(loadAssistantState(id)).messages.map(({ text }) => text);
  expect(texts).toEqual(['What grows?', 'Beans and peas']);
  expect(useNoteChat.getState().state?.noteId).toBe(id);
  // Moved, not copied: the old keys are removed from local storage.
  expect(getActiveSession(loadAssistantState(before)).messages).toEqual([]);
  expect([assistantDraftKey(id), assistantDraftKey(before)].map((key) => localStorage.getItem(key))).toEqual([
    'Shorten it',
    null,
  ]);
  const place = entitySurfaceKey('note', id);
  expect(surfaceChat(useSpacesStore.getState(), place)).toEqual({ chatId: chat.id, pinned: true });
  // The rename doesn't wait for the cloud to rebind the chat, hence the polling.
  await vi.waitFor(async () => {
    const { origin, scope } = await assistantChatsBackend.getChat(chat.id);
    expect([origin.entityId, scope.entityIds]).toEqual([id, [id]]);
  });
});
