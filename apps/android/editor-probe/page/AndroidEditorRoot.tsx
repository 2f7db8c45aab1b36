/** The page's one root component: the note editor, with the app as the host that makes its edits durable. */
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { NoteEditor } from '@/components/editor/NoteEditor';
import type { SessionHandle } from '@/components/editor/handle/editor-handle';
import { appendDurableTransaction, compactDurableNote, handleJournalReplay, noteChanged } from '../bridge/durability';
import { type JournalRecovery, page } from './state';

interface Props {
  readonly note: JournalRecovery;
  readonly onReady: (handle: SessionHandle) => void;
}

export function AndroidEditorRoot({ note, onReady }: Props) {
  const [editable, setEditable] = useState(false);
  useEffect(() => {
    // The app may focus the editor or press a key right after the command.
    page.setEditable = (next) => flushSync(() => setEditable(next));
  }, []);
  return (
    <NoteEditor
      content={note.body}
      readOnly={!editable}
      crashJournalReplay={note.replay}
      onChange={noteChanged}
      onCrashJournalTransaction={appendDurableTransaction}
      onCrashJournalCompact={compactDurableNote}
      onCrashJournalReplay={handleJournalReplay}
      onEditorReady={onReady}
    />
  );
}
