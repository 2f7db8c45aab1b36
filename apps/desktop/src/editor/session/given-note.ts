/**
 * What a text that the host gives is to the one on screen. Hosts give back what they got from the editor, rename notes
 * that are open, and open another note in the same editor; only the last takes journal and undo history away.
 */
import type { PlainFile } from '../document/note-head';

export interface GivenNote {
  /** Missing for a new note that has no id yet. */
  readonly documentId?: string;
  /** A changed `documentId` is the same note at another place. */
  readonly identityMovesKeepDocument?: boolean;
  /** The file behind it holds lines of plain text. A note stays what it was when it was opened. */
  readonly plainFile?: PlainFile | undefined;
  /** The whole note text. A later value replaces what is on screen, unless it came from there. */
  readonly content: string;
}

/** `named`: a new note got its id, if its text is still the same; else another note took its place. */
export type Relation = 'same' | 'named' | 'other';

export function relationTo(shown: GivenNote, given: GivenNote): Relation {
  const [before = '', now = ''] = [shown.documentId, given.documentId];
  if (before === now) return 'same';
  if (before === '') return 'named';
  return given.identityMovesKeepDocument && now !== '' ? 'same' : 'other';
}

/** Whether two bodies make the same note. Empty lines are written in more than one way and don't count. */
export function isSameBody(a: string, b: string): boolean {
  const plain = (body: string) => body.replaceAll('<br />', '').trim();
  return plain(a) === plain(b);
}
