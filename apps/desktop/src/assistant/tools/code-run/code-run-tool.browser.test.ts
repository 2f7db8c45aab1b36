import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { CodeRunResult } from './run-request';

const cloud = await connectToCloud();
const { currentAttachmentStore } = await import('../../attachments/attachment-store');
const { listChatAttachments } = await import('../../attachments/chat-attachments');
const { generatedDeliveryContexts } = await import('../../attachments/generated-files');
const { loadAssistantState } = await import('../../conversation/note-chat/assistant-storage');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { runCode } = await import('./code-run-tool');
await import('../../actions/handlers');

const made = ['one.txt', 'two.txt', 'three.txt'].map((name) => ({
  name,
  mime: '',
  bytes: new TextEncoder().encode(name),
}));
const run = async (): Promise<CodeRunResult> => ({ ok: true, resultJson: '1', files: made, stdout: '', durationMs: 1 });

beforeAll(() => cloud.signIn('ana@example.org'));
afterEach(() => vi.restoreAllMocks());

const newNote = async () => (await documentsBackend.create({ title: 'Beans', content: '' })).id;
const messagesOf = (noteId: string) => loadAssistantState(noteId).sessions.flatMap(({ messages }) => messages);

/** Does something once so many files are stored. */
function afterFiles(count: number, step: () => unknown): void {
  const { put } = currentAttachmentStore;
  let stored = 0;
  vi.spyOn(currentAttachmentStore, 'put').mockImplementation(async (file) => {
    await put(file);
    stored += 1;
    if (stored === count) await step();
  });
}

test.each([
  [
    'stopped',
    'code.run cancelled after saving 2 file(s) ("one.txt", "two.txt"); "three.txt" and the rest were not started.',
  ],
  ['failed', 'code.run saved 2 file(s) ("one.txt", "two.txt") but failed before finishing: The disk is full.'],
] as const)('a turn that was %s keeps the files that are saved, and the chat shows them', async (how, told) => {
  const controller = new AbortController();
  afterFiles(2, () => {
    if (how === 'stopped') controller.abort();
    else vi.spyOn(currentAttachmentStore, 'put').mockRejectedValue(new Error('The disk is full.'));
  });
  const noteId = await newNote();
  const chatKey = `note:${noteId}`;
  await expect(runCode({ code: '1' }, { attachmentScope: chatKey, signal: controller.signal }, run)).rejects.toThrow(
    told,
  );
  const saved = [{ name: 'one.txt' }, { name: 'two.txt' }];
  expect(await listChatAttachments(chatKey)).toMatchObject(saved);
  expect(messagesOf(noteId)).toMatchObject([{ role: 'assistant', text: expect.stringContaining(how), files: saved }]);
});

test('what a turn makes waits for its answer, and without a turn it is shown at once', async () => {
  const noteId = await newNote();
  const attachmentScope = `note:${noteId}`;
  const buffer: never[] = [];
  generatedDeliveryContexts.set(attachmentScope, { buffer });
  const outcome = await runCode({ code: '1' }, { attachmentScope }, run);
  expect([buffer, messagesOf(noteId)]).toEqual([(outcome as { files: unknown }).files, []]);
  generatedDeliveryContexts.delete(attachmentScope);
  await runCode({ code: '1' }, { attachmentScope }, run);
  await runCode({ code: '1' }, { attachmentScope: 'chat of no note' }, run);
  expect(messagesOf(noteId)).toMatchObject([{ text: expect.stringMatching('^Generated files are ready') }]);
});

test('a run that another account interrupts leaves nothing in its chat', async () => {
  const noteId = await newNote();
  afterFiles(1, () => cloud.signIn('ben@example.org'));
  await expect(runCode({ code: '1' }, { attachmentScope: `note:${noteId}` }, run)).rejects.toThrow();
  expect([messagesOf(noteId), await listChatAttachments(`note:${noteId}`)]).toEqual([[], []]);
});
