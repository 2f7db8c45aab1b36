/**
 * One note on screen, with all that ends when another takes its place in the same editor. Whoever waited for something
 * asks `note === session.note` before going on.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { createNoteHead, type NoteHead } from '../document/note-head';
import type { CrashJournalReplay, JournalHost } from '../journal/contract';
import { createNoteJournal, type NoteJournal } from '../journal/note-journal';
import type { GivenNote } from './given-note';
import type { NoteOpener } from './note-opener';

/** 'opening': pieces of it are still missing. 'arming': it is whole, but an edit couldn't be kept yet. */
export type NotePhase = 'opening' | 'arming' | 'live';

export interface ShownNote {
  /** What the host gave last. It is on screen, unless it can't be read. */
  given: GivenNote;
  /** The host's text that is on screen: what is typed goes on from there. */
  shownText: string;
  /** The text before is still there, and an edit of it would take the place of the new one. */
  isUnreadable: boolean;
  readonly phase: NotePhase;
  readonly head: NoteHead;
  readonly journal: NoteJournal;
  /** Another note was open in this editor before. */
  readonly isTakeover: boolean;
  /** A replay is for one time; a host may go on giving it. */
  usedReplay: CrashJournalReplay | undefined;
  /** The latest text that is to take the place of this one. Those before it may still wait for a composed word. */
  incoming: symbol | null;
  /** The latest attempt to arm the journal. It makes the ones before it void, which may still wait for the host. */
  arming: symbol | null;
}

export interface ShownNotePorts {
  readonly opener: NoteOpener;
  readonly host: () => JournalHost;
  readonly document: () => Node | null;
  readonly bodyOf: (document: Node) => string;
  readonly showHead: Parameters<typeof createNoteHead>[0];
}

/** `before` is the replay that the host gave with the note before, if there was one in this editor. */
export function showNote(
  given: GivenNote,
  { opener, host, document, bodyOf, showHead }: ShownNotePorts,
  before?: { readonly replay: CrashJournalReplay | undefined },
): ShownNote {
  const head = createNoteHead(showHead, given.plainFile);
  const noteText = (shown: Node) => head.compose(() => bodyOf(shown));
  const journal = createNoteJournal({ host, document, noteText });
  return {
    given,
    shownText: given.content,
    isUnreadable: false,
    get phase() {
      if (opener.isPending()) return 'opening';
      return journal.state.isArmed ? 'live' : 'arming';
    },
    head,
    journal,
    isTakeover: before !== undefined,
    usedReplay: before?.replay,
    incoming: null,
    arming: null,
  };
}
