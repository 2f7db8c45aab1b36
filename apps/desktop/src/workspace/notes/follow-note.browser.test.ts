import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { ExternalSnapshot } from '../open-editors/open-editors';

const cloud = await connectToCloud();
const { getLiveBackendClient } = await import('@/foundation/cloud/backend/live-client');
const { documentsBackend } = await import('./documents-backend');
const { followNote } = await import('./follow-note');

const SOON = { timeout: 5_000 };
let people = 0;
let stop: () => void;

beforeEach(() => cloud.signIn(`person${++people}@example.org`));
afterEach(() => stop());

/** A note in an editor, which shows what is written here and what others bring. */
async function openNote(text: string) {
  const { id } = await documentsBackend.create({ title: 'Plans', content: text });
  const editor = {
    text,
    isDirty: false,
    async write(words: string) {
      Object.assign(editor, { text: words, isDirty: true });
      await documentsBackend.update(id, { content: words });
      editor.isDirty = false;
    },
  };
  stop = followNote(id, {
    isDirty: () => editor.isDirty,
    shownText: () => editor.text,
    applyExternalSnapshot: async ({ content }: ExternalSnapshot) => void (editor.text = content),
  });
  const reads = async () =>
    (await cloud.requests()).filter(({ call, body }) => call === 'documents:get' && body.includes(id));
  return { id, editor, reads, writeElsewhere: (content: string) => documentsBackend.update(id, { content }) };
}

test('an open note shows what others write, and reads it only then', async () => {
  const { editor, reads, writeElsewhere } = await openNote('Peas');
  await editor.write('Peas, beans');
  await writeElsewhere('Peas, beans, corn');
  await expect.poll(() => editor.text, SOON).toBe('Peas, beans, corn');
  expect(await reads()).toHaveLength(1);
});

test('what is written here stays until it is saved, and an answer from before it is none', async () => {
  const { editor, reads, writeElsewhere } = await openNote('Peas');
  editor.isDirty = true;
  await writeElsewhere('Leeks');
  await new Promise((waited) => setTimeout(waited, 500));
  expect([editor.text, await reads()]).toEqual(['Peas', []]);

  await cloud.order({ call: 'documents:get', delayMs: 500 });
  editor.isDirty = false;
  await expect.poll(async () => (await reads()).length, SOON).toBe(1);
  await editor.write('Leeks and beans');
  await new Promise((waited) => setTimeout(waited, 800));
  expect(editor.text).toBe('Leeks and beans');
});

test('a note that others archive keeps what is written on in its editor, and gets their words once it is back', async () => {
  const { id, editor, reads, writeElsewhere } = await openNote('Peas');
  await new Promise((waited) => setTimeout(waited, 300));
  // These words lie in a new note by now.
  editor.text = 'Peas, beans';
  await documentsBackend.archive(id);
  await expect.poll(async () => (await reads()).length, SOON).toBe(1);
  await new Promise((waited) => setTimeout(waited, 300));
  expect(editor.text).toBe('Peas, beans');

  await documentsBackend.restore(id);
  await writeElsewhere('Leeks');
  await expect.poll(() => editor.text, SOON).toBe('Leeks');
});

test('without a live line the note is looked at when the window comes to the front', async () => {
  const client = getLiveBackendClient();
  vi.spyOn(client ?? never(), 'connectionState').mockReturnValue({ isWebSocketConnected: false } as never);
  vi.spyOn(client ?? never(), 'watchQuery').mockImplementation(() => never());
  const { editor, writeElsewhere } = await openNote('Peas');
  await writeElsewhere('Leeks');
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => editor.text, SOON).toBe('Leeks');
  vi.restoreAllMocks();
});

function never(): never {
  throw new Error('There is no line.');
}
