import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { answers, plans } from '@dev/cloud/rest/assistant/conversations/list';
import { connectToCloud } from '@dev/testing/cloud-page';
import { show } from '@dev/testing/show';

const cloud = await connectToCloud();
const { Conversation } = await import('./Conversation');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { useDocumentsStore } = await import('@/workspace/notes/documents-store');
const { assistantDraftKey } = await import('@/assistant/conversation/note-chat/storage-keys');

const answer = (index: number) => page.getByLabelText('Answer', { exact: true }).nth(index);

async function ask(text: string): Promise<void> {
  await userEvent.fill(page.getByRole('textbox', { name: 'Your request' }), text);
  await userEvent.keyboard('{Enter}');
}

test('a long task shows its plan, and one press begins the next turn, or stops it', async () => {
  await cloud.signIn('ana@example.org');
  show(<Conversation />);
  await ask(plans.party.request);
  await expect.element(page.getByRole('list', { name: 'Plan' })).toHaveTextContent('Find the garden');
  await expect.element(answer(0)).toHaveTextContent('The party is on Sunday');
  expect(page.getByRole('button', { name: 'transcribe file' }).elements()).toHaveLength(1);

  await userEvent.click(page.getByRole('button', { name: 'Find the notes' }));
  await expect.element(answer(1)).toHaveTextContent('I read what I found.');
  await ask(answers.story.request);
  await expect.element(answer(2)).toHaveTextContent('Then came');
  await ask('With a dragon');
  window.dispatchEvent(new Event('beforeunload'));
  await expect.element(page.getByRole('textbox', { name: 'Your request' })).toHaveValue('With a dragon');
  await userEvent.keyboard('{Enter}');
  await userEvent.fill(page.getByRole('textbox', { name: 'Your request' }), 'and a');
  await userEvent.click(page.getByRole('button', { name: 'Stop' }));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Cancelled.');
  await expect.element(answer(2)).toHaveTextContent('Then came');
  // What wasn't heard is there for the next request, also after a restart.
  await expect.element(page.getByRole('textbox', { name: 'Your request' })).toHaveValue('With a dragon and a');
  expect(localStorage.getItem(assistantDraftKey('workspace'))).toBe('With a dragon and a');
});

test('who clears a chat while an answer comes has an empty one', async () => {
  await cloud.signIn('ben@example.org');
  useDocumentsStore.setState({ currentDocument: await documentsBackend.create({ title: 'Party', content: '' }) });
  show(<Conversation />);
  await ask(answers.story.request);
  await expect.element(answer(0)).toHaveTextContent('Then came');
  await userEvent.click(page.getByRole('button', { name: 'Clear it' }));
  await expect.element(page.getByRole('button', { name: 'Stop' })).not.toBeInTheDocument();
  expect(answer(0).elements()).toEqual([]);
});
