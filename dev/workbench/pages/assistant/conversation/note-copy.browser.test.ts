import { expect, test } from 'vitest';
import { editing } from '@dev/cloud/rest/assistant/conversations/list';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
const { openNote } = await import('@dev/testing/editor');
const { acceptReviewHunk } = await import('@/editor/plugins/review/landing/apply-review');
const { reviewStateOf } = await import('@/editor/plugins/review/review-model');
const { registerOpenNoteEditor } = await import('@/workspace/open-editors/note-editors');
const { pendingContentOrigin, syncContentOriginWithBody } = await import('@/assistant/actions/content-origin');
const { runAgentTurn } = await import('@/assistant/turn/run-agent-turn');
const { workOnCopy } = await import('./note-copy');

test('an assistant that only rereads a note is asked to finish, and its changes wait there for a yes', async () => {
  await cloud.signIn('ana@example.org');
  const content = 'The beans and the peas grow behind the shed.';
  const note = await openNote(content);
  registerOpenNoteEditor('note', { view: () => note.view, persist: async () => undefined });
  const turn = {
    system: 'Help.',
    instruction: editing.rereads.request,
    ...workOnCopy({ id: 'note', content }, 'turn:1'),
  };
  const { text, messages } = await runAgentTurn(turn);
  expect(text).toBe('It is tidy.');
  expect(JSON.stringify(messages)).toMatch(/Progress note:.*call finish now/);
  expect(note.text().trim()).toBe(content);
  // The mark wakes with the first text that has words of the assistant.
  syncContentOriginWithBody('note', note.text());
  expect(pendingContentOrigin('note')).toBeUndefined();
  const hunks = reviewStateOf(note.view.state)?.hunks ?? [];
  for (const { id } of hunks) acceptReviewHunk(note.view, id);
  expect(note.text().trim()).toBe('The beans as well as the peas grow behind the shed, and all is tidy.');
  syncContentOriginWithBody('note', note.text());
  expect(pendingContentOrigin('note')).toMatchObject({ aiTurnId: 'turn:1' });
});
