/** Whether a note is at hand with its whole text: lists and metadata carry notes without it. */
import { fieldsOf } from './json';

export type DocumentContentState = 'loaded' | 'empty' | 'not_loaded';

/** Takes a record of the backend or a row of the client. */
export function documentContentState(record: unknown): DocumentContentState {
  const { content, contentBodyId, content_state: state } = fieldsOf(record);
  if (typeof content !== 'string' || contentBodyId != null || (state != null && state !== 'full')) return 'not_loaded';
  return /\S/.test(content) ? 'loaded' : 'empty';
}

/** Throws when the text isn't there, so that nobody takes an unread note for an empty one. */
export function requireLoadedContent(record: unknown, id: string): string {
  if (documentContentState(record) !== 'not_loaded') return String(fieldsOf(record)['content']);
  throw new Error(`source_not_loaded: The full content of note ${id} is not loaded. Read it again to continue.`);
}
