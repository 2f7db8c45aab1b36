import { afterEach, expect, test, vi } from 'vitest';
import { currentAttachmentStore } from '../../attachments/attachment-store';
import { listChatAttachments } from '../../attachments/chat-attachments';
import { type FilesMessage, generatedDeliveryContexts, registerFilesMessages } from '../../attachments/generated-files';
import { runCode } from './code-run-tool';
import type { CodeRunResult } from './run-request';

const made = ['one.txt', 'two.txt', 'three.txt'].map((name) => ({
  name,
  mime: '',
  bytes: new TextEncoder().encode(name),
}));
const run = async (): Promise<CodeRunResult> => ({ ok: true, resultJson: '1', files: made, stdout: '', durationMs: 1 });

const posted: FilesMessage[] = [];
registerFilesMessages((message) => `message ${posted.push(message)}`);

afterEach(() => {
  vi.restoreAllMocks();
  posted.length = 0;
});

/** Does something once so many files are stored. */
function afterFiles(count: number, step: () => void): void {
  const { put } = currentAttachmentStore;
  let stored = 0;
  vi.spyOn(currentAttachmentStore, 'put').mockImplementation(async (file) => {
    await put(file);
    stored += 1;
    if (stored === count) step();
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
  const context = { attachmentScope: `note:${how}`, deliverySessionId: 's', signal: controller.signal };
  await expect(runCode({ code: '1' }, context, run)).rejects.toThrow(told);
  expect((await listChatAttachments(`note:${how}`)).map(({ name }) => name)).toEqual(['one.txt', 'two.txt']);
  expect(posted).toMatchObject([
    {
      noteId: how,
      sessionId: 's',
      text: expect.stringContaining(how),
      files: [{ name: 'one.txt' }, { name: 'two.txt' }],
    },
  ]);
});

test('what a turn makes waits for its answer, and without a turn it is shown at once', async () => {
  const buffer: never[] = [];
  generatedDeliveryContexts.set('note:1', { buffer });
  const outcome = await runCode({ code: '1' }, { attachmentScope: 'note:1' }, run);
  expect([buffer, posted]).toEqual([(outcome as { files: unknown }).files, []]);
  generatedDeliveryContexts.delete('note:1');
  await runCode({ code: '1' }, { attachmentScope: 'note:1' }, run);
  await runCode({ code: '1' }, { attachmentScope: 'chat of no note' }, run);
  expect(posted).toMatchObject([{ noteId: '1', text: expect.stringMatching('^Generated files are ready') }]);
});
