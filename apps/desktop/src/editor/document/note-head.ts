/**
 * The part of a note's text that the editor doesn't show: byte-order mark, front matter and reading preferences. It is
 * taken off when a text comes in and put back on every text that goes out.
 */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import {
  DEFAULT_DOC_TEXT_PREFS,
  type DocTextPrefs,
  type DocumentTextEnvelope,
  joinDocumentText,
  splitDocumentText,
} from '@host-shared/document-text';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { exceedsParserLimits } from '@/text/note-text/parser-limits';

export interface HeadText {
  readonly envelope: DocumentTextEnvelope;
  readonly prefs: DocTextPrefs;
  /** The whole text of a note that can only be read. */
  readonly lockedText: string | null;
  /** Of a note that is a file of plain text. */
  readonly plainFile?: PlainFile;
}

/** What makes a document of a file of plain text, and the file again. Without it a note is one of Markdown. */
export interface PlainFile {
  readNote(text: string): ReadNote;
  read(schema: Schema, text: string, as: 'note' | 'insertion'): Node;
  write(document: Node): string;
  /** The same for all texts with the same lines, however these end. */
  writeAlike(document: Node): string;
  /** From now on what is shown is written as the text that was read just now, where nothing else is new in that. */
  takeOver(shown: Node, read: Node): void;
  /** Cuts a long one: what shows first, and the lines behind it. */
  cut(document: Node, letters: number): readonly [Node, ...(readonly Node[])[]];
}

/** A whole note text, taken apart. */
export interface ReadNote extends HeadText {
  /** As it came. */
  readonly text: string;
  readonly body: string;
  /** The body is to be shown word for word: the file is one of plain text, or the Markdown parser can't take it. */
  readonly isPlainText: boolean;
}

/** Why a note can only be read: its front matter never ends, or the Markdown parser can't take its body. */
export type LockReason = 'frontMatter' | 'body';

export interface NoteHead {
  readonly prefs: () => DocTextPrefs;
  readonly setPrefs: (prefs: DocTextPrefs) => void;
  /** True for a note that can only be read; whatever happens, its text goes out as it came. */
  readonly isLocked: () => boolean;
  readonly kept: () => HeadText;
  /** Another text for the same note. */
  read(text: string): ReadNote;
  /** From now on texts go out with this head. */
  keep(head: HeadText): void;
  /** The whole note text with this body. */
  compose(body: () => string): string;
}

export function readNote(text: string, plainFile?: PlainFile): ReadNote {
  if (plainFile) return plainFile.readNote(text);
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

/** `show` hears the reading preferences, and why nothing can be changed, whenever that may be new. */
export function createNoteHead(
  show: (prefs: DocTextPrefs, lock: LockReason | null) => void,
  plainFile?: PlainFile,
): NoteHead {
  let kept: HeadText = {
    envelope: { bom: '', frontmatter: '', state: 'none' },
    prefs: DEFAULT_DOC_TEXT_PREFS,
    lockedText: null,
  };
  const keep = (head: HeadText) => {
    kept = head;
    show(head.prefs, lockReasonOf(head));
  };
  return {
    prefs: () => kept.prefs,
    setPrefs: (prefs) => keep({ ...kept, prefs }),
    isLocked: () => kept.lockedText !== null,
    kept: () => kept,
    read: (text) => readNote(text, plainFile),
    keep,
    compose: (body) => kept.lockedText ?? joinDocumentText(kept.envelope, kept.prefs, body()),
  };
}

function lockReasonOf({ envelope, lockedText }: HeadText): LockReason | null {
  if (lockedText === null) return null;
  return envelope.state === 'unterminated' ? 'frontMatter' : 'body';
}
