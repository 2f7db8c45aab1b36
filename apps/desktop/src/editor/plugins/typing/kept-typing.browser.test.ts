/*
 * Checks in a browser that typed text without a place is never dropped between the local copy and
 * the new note. Creation is slowed by 200 ms, so the copy can be read while settling is still
 * under way.
 */
import { expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const cloud = await connectToCloud();
/**
 * Loaded dynamically because static imports would be evaluated before the cloud connection above
 * exists.
 */
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { keepTyping, registerTypingHome } = await import('./kept-typing');
const { keepTypingInNewNote } = await import('./typing-home');

const copies = () => Object.keys(localStorage).filter((key) => key.startsWith('qv.keptTyping.'));

test('text that lost its place lands in a new note, and waits on this device until it is there', async () => {
  await cloud.signIn('ana@example.org');
  registerTypingHome(keepTypingInNewNote);
  const kept = keepTyping();
  kept.store('lost wor');
  await cloud.order({ call: 'documents:create', delayMs: 200 });
  const settled = kept.settle('lost words');
  // Settling stores its text before its first await, so the copy already holds the final words.
  expect(copies().map((key) => localStorage.getItem(key))).toEqual(['lost words']);
  await settled;
  expect(copies()).toEqual([]);
  const [notice] = useNotificationsStore.getState().items;
  expect(notice?.message).toContain('new note');
  const id = notice?.actionId?.replace(/^.*?:/, '') ?? '';
  await vi.waitFor(async () => expect((await documentsBackend.get(id)).content).toBe('lost words'));
});
