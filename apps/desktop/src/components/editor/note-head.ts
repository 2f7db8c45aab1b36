/**
 * The part of a note's text that the editor doesn't show: byte-order mark, front matter and reading preferences. It is
 * taken off when a text comes in and put back on every text that goes out.
 */
import {
  DEFAULT_DOC_TEXT_PREFS,
  type DocTextPrefs,
  type DocumentTextEnvelope,
  joinDocumentText,
  splitDocumentText,
} from '@host-shared/document-text';

export interface NoteHead {
  readonly prefs: () => DocTextPrefs;
  /** True for a note whose front matter has no end: whatever happens, its text goes out as it came. */
  readonly isLocked: () => boolean;
  /** Keeps the head of a whole note text and answers its body. */
  open(text: string): string;
  /** The whole note text with this body. */
  compose(body: string): string;
}

export function createNoteHead(): NoteHead {
  let envelope: DocumentTextEnvelope = { bom: '', frontmatter: '', state: 'none' };
  let prefs = DEFAULT_DOC_TEXT_PREFS;
  return {
    prefs: () => prefs,
    isLocked: () => envelope.state === 'unterminated',
    open: (text) => {
      const parts = splitDocumentText(text);
      ({ envelope, prefs } = parts);
      return parts.body;
    },
    compose: (body) => joinDocumentText(envelope, prefs, body),
  };
}
