/** The page's one root component: the note editor, with the app as the host that makes its edits durable. */
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { CrashJournalReplay } from '@/editor/journal/contract';
import { NoteEditor } from '@/editor/session/NoteEditor';
import type { SessionHandle } from '@/editor/session/session-handle';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { appendDurableTransaction, compactDurableNote, handleJournalReplay, noteChanged } from '../bridge/durability';
import { reportEditorError } from '../bridge/events';
import { page } from './state';

interface Props {
  readonly content: string;
  readonly replay: CrashJournalReplay | undefined;
  readonly onReady: (handle: SessionHandle) => void;
}

export function AndroidEditorRoot({ content, replay, onReady }: Props) {
  const [editable, setEditable] = useState(false);
  useEffect(() => {
    // The app may focus the editor or press a key right after the command.
    page.setEditable = (next) => flushSync(() => setEditable(next));
  }, []);
  useEffect(() => useNotificationsStore.subscribe(reportUnreadError), []);
  return (
    <NoteEditor
      documentId={page.documentId}
      content={content}
      readOnly={!editable}
      nodeViews={page.blocks.nodeViews()}
      transformCopied={page.blocks.copied}
      crashJournalReplay={replay}
      onChange={noteChanged}
      onCrashJournalTransaction={appendDurableTransaction}
      onCrashJournalCompact={compactDurableNote}
      onCrashJournalReplay={handleJournalReplay}
      onEditorReady={onReady}
    />
  );
}

/** The page has no inbox, so the app shows what went wrong. */
function reportUnreadError({ items }: ReturnType<typeof useNotificationsStore.getState>): void {
  const error = items.find(({ tone, read }) => tone === 'error' && !read);
  if (error) reportEditorError(error.message);
}
