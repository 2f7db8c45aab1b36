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
import { exceedsParserLimits } from './markdown/parser-limits';

export interface OpenedBody {
  readonly body: string;
  /** The body is to be shown word for word: the Markdown parser can't take it. */
  readonly isPlainText: boolean;
}

export interface NoteHead {
  readonly prefs: () => DocTextPrefs;
  readonly setPrefs: (prefs: DocTextPrefs) => void;
  /** True for a note that can only be read; whatever happens, its text goes out as it came. */
  readonly isLocked: () => boolean;
  /** Keeps the head of a whole note text and answers its body. */
  open(text: string): OpenedBody;
  /** The whole note text with this body. */
  compose(body: () => string): string;
}

export function createNoteHead(): NoteHead {
  let envelope: DocumentTextEnvelope = { bom: '', frontmatter: '', state: 'none' };
  let prefs = DEFAULT_DOC_TEXT_PREFS;
  let lockedText: string | null = null;
  return {
    prefs: () => prefs,
    setPrefs: (next) => {
      prefs = next;
    },
    isLocked: () => lockedText !== null,
    open: (text) => {
      const parts = splitDocumentText(text);
      ({ envelope, prefs } = parts);
      const isPlainText = exceedsParserLimits(parts.body);
      lockedText = isPlainText || envelope.state === 'unterminated' ? text : null;
      return { body: parts.body, isPlainText };
    },
    compose: (body) => lockedText ?? joinDocumentText(envelope, prefs, body()),
  };
}
