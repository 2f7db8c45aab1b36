/*
 * Checks in a real browser what becomes of a correction in both places where it ends up: as a note
 * opened in the editor, and as a conversation in storage. The second half saves, seeds and loads
 * the state of the same note id in that order.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { createAssistantMessage } from './note-chat/assistant-state';
import { loadAssistantState, saveAssistantState } from './note-chat/assistant-storage';
import { appendMessages } from './note-chat/session-memory';
import { buildTeacherExplanationNoteHtml, seedTeacherExplanationDebate } from './teacher-review';

/**
 * The source holds tags, an ampersand, asterisks and a line break, so it comes back unchanged only
 * if none of them is read as markup.
 */
const review = {
  sourceText: 'a <b>bold</b> & *big*\nplan',
  finalText: 'A bold plan',
  briefExplanation: 'One.\n\nTwo\nlines.',
  detailedExplanation: '',
};

test('a correction stands in its note as it was, and its chat goes on from the explanation', async () => {
  const note = await openNote(buildTeacherExplanationNoteHtml(review));
  const { dom } = note.view;
  expect([...dom.querySelectorAll<HTMLElement>('blockquote')].map(({ innerText }) => innerText)).toEqual([
    review.sourceText,
    review.finalText,
  ]);
  expect(dom.innerText.match(/One\.\s+Two\nlines\./g)).toHaveLength(2);

  // This earlier message must be gone after seeding: one session is left, with just request and
  // answer.
  const before = createAssistantMessage({ role: 'user', speaker: 'Ana', provider: 'internal', text: 'Before' });
  saveAssistantState(appendMessages(loadAssistantState('n'), [before]));
  seedTeacherExplanationDebate('n', review, 'es');
  const { sessions, open } = loadAssistantState('n');
  expect([sessions.length, open]).toEqual([1, true]);
  const [request, answer, ...others] = sessions[0]?.messages ?? [];
  expect([request?.speaker, answer?.text, others]).toEqual(['Tú', review.briefExplanation, []]);
  expect(request?.text).toContain(review.sourceText);
});
