/**
 * Makes the note on screen one that can be edited: its last pieces come in, then its journal is armed. Both wait for
 * others, so another attempt, another note or the end of the editor may make this one void at any time.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { documentOf } from '../document/document-of';
import { withCaretInText } from '../document/text-caret';
import { armJournal } from '../journal/arming';
import type { SessionParts } from './session-parts';

/** True once the note can be edited; false when the attempt failed or is void. */
export async function armNote(session: SessionParts, view: EditorView): Promise<boolean> {
  const { note, opener, emitter, host, noteText } = session;
  const attempt = Symbol('arming');
  note.arming = attempt;
  // The note alone doesn't tell: an older attempt would apply its replay over what was typed since a newer one ended.
  const isCurrent = () =>
    session.view === view && session.note === note && note.arming === attempt && !note.isUnreadable;
  session.refreshEditable();

  // Where the host holds the journal back, it wants to see the text first.
  const editing = host().crashJournalReady === false ? null : session.loadEditing(view);
  const isLong = note.phase === 'opening';
  if (!(await opener.finish(view)) || !isCurrent() || host().crashJournalReady === false) return false;
  await editing;
  if (!isCurrent()) return false;
  if (!session.handle) emitter.accept(view.state.doc);
  await session.officeBaseline.taken(isCurrent);
  if (!isCurrent()) return false;

  const { crashJournalReplay } = host();
  const replay = crashJournalReplay === note.usedReplay ? undefined : crashJournalReplay;
  const readAgain = (document: Node) => documentOf(session.ctx, note.head.read(noteText(document)));
  const { journal, isTakeover } = note;
  const isArmed = await armJournal({ journal, view, host, noteText, readAgain, replay, isTakeover, isCurrent });
  if (!isArmed || !isCurrent()) return false;
  note.usedReplay = crashJournalReplay;
  session.refreshEditable();
  // Chromium styles all of a long note anew when it becomes editable. What follows gets a turn of its own.
  if (isLong) await new Promise((resolve) => setTimeout(resolve));
  if (!isCurrent()) return false;
  if (replay) emitter.flush();
  const caret = withCaretInText(view.state.tr);
  if (caret.selectionSet) view.dispatch(caret);
  return true;
}
