/**
 * Decides what a text that the host gives is to the note on screen. Texts that came from the editor change nothing, those changed
 * elsewhere are joined with what the person writes, and another note begins anew.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { reportError } from '@/foundation/failures/report-error';
import type { ReadNote } from '../document/note-head';
import type { CrashJournalReplay } from '../journal/contract';
import { type GivenNote, isSameBody, relationTo } from './given-note';
import type { SessionParts } from './session-parts';

/** How soon after a composed word a text of the host comes in. */
export const COMPOSITION_CHECK_MS = 50;

/** 'later': a word is being composed, and a changed markup would break it off. */
export type Taken = 'known' | 'shown' | 'unreadable' | 'later';

/** `replayBefore` is the replay that the host gave with the text before. */
export function takeGiven(
  session: SessionParts,
  view: EditorView,
  given: GivenNote,
  replayBefore: CrashJournalReplay | undefined,
): Taken {
  const { emitter, bodyOf } = session;
  const { given: shown, isUnreadable } = session.note;
  const relation = relationTo(shown, given);
  const isKnown = (given.content === shown.content && !isUnreadable) || emitter.takeEcho(given.content);
  if (!isKnown && relation === 'same' && view.composing) {
    emitter.postpone();
    return 'later';
  }
  session.note.given = given;
  session.note.isUnreadable = false;
  if (isKnown && relation !== 'other') {
    session.note.shownText = given.content;
    return 'known';
  }

  const isNamedOther = () => !isSameBody(session.note.head.read(given.content).body, bodyOf(view.state.doc));
  const isOther = relation === 'other' || (relation === 'named' && isNamedOther());
  if (isOther) session.takeOver(given, replayBefore);
  const text = session.note.head.read(given.content);
  try {
    if (isOther || !session.bringIn || isFirstOpening(session)) showAnew(session, view, text);
    else session.bringIn(text);
    session.note.shownText = given.content;
    return 'shown';
  } catch (failure) {
    reportError('editor.contentSync', failure);
    session.note.isUnreadable = true;
    if (isOther) {
      // What is on screen belongs to the note before, and must never go out as the text of this one.
      session.note.head.keep({ ...text, lockedText: given.content });
      emitter.accept(view.state.doc);
    }
    return 'unreadable';
  }
}

/** Whether the note was only just opened: nobody has edited it, or asked for its text. */
function isFirstOpening({ handle, note }: SessionParts): boolean {
  return !handle && note.phase !== 'live';
}

function showAnew({ opener, note, emitter, handle }: SessionParts, view: EditorView, text: ReadNote): void {
  opener.show(view, text, { inPieces: !handle });
  note.head.keep(text);
  emitter.accept(view.state.doc);
}
