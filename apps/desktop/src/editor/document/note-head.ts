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
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { exceedsParserLimits } from '../markdown/parser-limits';

/** A whole note text, taken apart. */
export interface ReadNote {
  /** As it came. */
  readonly text: string;
  readonly envelope: DocumentTextEnvelope;
  readonly prefs: DocTextPrefs;
  readonly body: string;
  /** The body is to be shown word for word: the Markdown parser can't take it. */
  readonly isPlainText: boolean;
  /** The text of a note that can only be read. */
  readonly lockedText: string | null;
}

export interface NoteHead {
  readonly prefs: () => DocTextPrefs;
  readonly setPrefs: (prefs: DocTextPrefs) => void;
  /** True for a note that can only be read; whatever happens, its text goes out as it came. */
  readonly isLocked: () => boolean;
  /** From now on texts go out with the head of this note. */
  keep(note: ReadNote): void;
  /** The whole note text with this body. */
  compose(body: () => string): string;
}

export function readNote(text: string): ReadNote {
  const { envelope, prefs, body } = splitDocumentText(text);
  const isPlainText = exceedsParserLimits(body);
  const isLocked = isPlainText || envelope.state === 'unterminated';
  return {
    text,
    envelope,
    prefs,
    body: isPlainText ? body : normalizeIncomingBody(body),
    isPlainText,
    lockedText: isLocked ? text : null,
  };
}

/** The same note, to be shown word for word. For one that the parser fails on, which nobody could foresee. */
export function asPlainText(note: ReadNote): ReadNote {
  return { ...note, body: splitDocumentText(note.text).body, isPlainText: true, lockedText: note.text };
}

/** `showPrefs` hears the reading preferences whenever they may have changed. */
export function createNoteHead(showPrefs: (prefs: DocTextPrefs) => void): NoteHead {
  let envelope: DocumentTextEnvelope = { bom: '', frontmatter: '', state: 'none' };
  let prefs = DEFAULT_DOC_TEXT_PREFS;
  let lockedText: string | null = null;
  return {
    prefs: () => prefs,
    setPrefs: (next) => {
      prefs = next;
      showPrefs(prefs);
    },
    isLocked: () => lockedText !== null,
    keep: (note) => {
      ({ envelope, prefs, lockedText } = note);
      showPrefs(prefs);
    },
    compose: (body) => lockedText ?? joinDocumentText(envelope, prefs, body()),
  };
}
