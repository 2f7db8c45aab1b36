/** A correction of dictated text that the person keeps as a note: its text, and a chat that goes on from the explanation. */
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { escapeHtmlText, textToHtmlParagraphs } from '@/text/note-text/text-to-html';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { currentUiLocale, t, translateNow } from '../translate';
import { createAssistantMessage, createAssistantState } from './note-chat/assistant-state';
import { changeNoteChat } from './note-chat/note-chat';
import { appendMessages } from './note-chat/session-memory';

interface TeacherReview {
  /** What was dictated. */
  readonly sourceText: string;
  /** What the person accepted. */
  readonly finalText: string;
  readonly briefExplanation: string;
  /** May be empty. */
  readonly detailedExplanation: string;
}

/** Reads a teacher's review from the request that opens its note. */
export function readTeacherReview(request: UnknownRecord): TeacherReview {
  const text = (name: keyof TeacherReview) => textOrNull(request[name]) ?? '';
  return {
    sourceText: text('sourceText'),
    finalText: text('finalText'),
    briefExplanation: text('briefExplanation'),
    detailedExplanation: text('detailedExplanation'),
  };
}

/** Gives the id of the new note. */
export async function createTeacherExplanationNote(review: TeacherReview): Promise<string> {
  const isOurs = followAccount();
  const title = translateNow('teacher.note.title');
  const content = buildTeacherExplanationNoteHtml(review);
  const { id } = await useDocumentsStore.getState().createDocument({ title, content });
  if (isOurs()) seedTeacherExplanationDebate(id, review, currentUiLocale());
  return id;
}

const detailsOf = ({ detailedExplanation, briefExplanation }: TeacherReview) => detailedExplanation || briefExplanation;

export function buildTeacherExplanationNoteHtml(review: TeacherReview): string {
  const quote = (text: string) => `<blockquote>${escapeHtmlText(text).replaceAll('\n', '<br>')}</blockquote>`;
  return [
    '<h2>Teacher review</h2>',
    '<h3>Original</h3>',
    quote(review.sourceText),
    '<h3>Accepted version</h3>',
    quote(review.finalText),
    '<h3>Short reason</h3>',
    textToHtmlParagraphs(review.briefExplanation),
    '<h3>Detailed explanation</h3>',
    textToHtmlParagraphs(detailsOf(review)),
  ].join('\n');
}

/** Takes the place of what was said about the note before. */
export function seedTeacherExplanationDebate(noteId: string, review: TeacherReview, language: string): void {
  const { sourceText, finalText, briefExplanation } = review;
  const request = [
    t('teacher.debate.intro', language),
    '',
    t('teacher.debate.original', language, { text: sourceText }),
    t('teacher.debate.accepted', language, { text: finalText }),
    t('teacher.debate.brief', language, { text: briefExplanation }),
    '',
    t('teacher.debate.outro', language),
  ].join('\n');
  const speaker = t('teacher.debate.you', language);
  const messages = [
    createAssistantMessage({ role: 'user', speaker, provider: 'internal', text: request }),
    createAssistantMessage({ role: 'assistant', speaker: 'Teacher', provider: 'openai', text: detailsOf(review) }),
  ];
  changeNoteChat(noteId, ({ sessions }) => {
    const before = sessions.flatMap((session) => session.messages.map(({ id }) => id));
    const fresh = { ...createAssistantState(noteId), open: true, ...(before.length > 0 && { deleted: before }) };
    return appendMessages(fresh, messages);
  });
}
