/**
 * Opens the page's note, with the app as the host that makes its edits durable. Nothing here waits for React: what is drawn
 * with it comes later, in a root of its own.
 */
import type { CrashJournalReplay } from '@/editor/journal/contract';
import { type NoteSessionProps, openNoteSession } from '@/editor/session/note-session';
import { frameDrawn } from '@/editor/document/frame-drawn';
import { notePlugins } from '@/editor/session/plugin-list';
import type { SessionHandle } from '@/editor/session/session-handle';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { appendDurableTransaction, compactDurableNote, handleJournalReplay, noteChanged } from '../bridge/durability';
import { reportEditorError, sendEditorEvent } from '../bridge/events';
import { deliveryPlugins } from '../deliveries';
import { pageMarkPlugins } from '../marks';
import { page } from './state';

interface Opening {
  readonly content: string;
  readonly replay: CrashJournalReplay | undefined;
  /** Resolves when the note may be edited. */
  readonly whenShown: () => Promise<unknown>;
  readonly onReady: (handle: SessionHandle) => void;
}

export function openEditor(root: HTMLElement, { content, replay, whenShown, onReady }: Opening): void {
  useNotificationsStore.subscribe(reportUnreadError);
  let props: NoteSessionProps = {
    documentId: page.documentId,
    content,
    readOnly: true,
    nodeViews: page.blocks.nodeViews(),
    hostPlugins: [...deliveryPlugins(), ...pageMarkPlugins()],
    transformCopied: page.blocks.copied,
    crashJournalReady: false,
    crashJournalReplay: replay,
    onChange: noteChanged,
    onCrashJournalTransaction: appendDurableTransaction,
    onCrashJournalCompact: compactDurableNote,
    onCrashJournalReplay: handleJournalReplay,
    onEditRefused: reportEditorError,
    onTypingAwaited: () => {
      page.setEditable(true);
      sendEditorEvent('editAt');
    },
    onEditorReady: onReady,
  };
  const element = root.appendChild(document.createElement('div'));
  const session = openNoteSession(element, () => props, notePlugins);
  const give = (changes: Partial<NoteSessionProps>) => {
    props = { ...props, ...changes };
    session.update();
  };
  page.setEditable = (isEditable) => give({ readOnly: !isEditable });
  // The note is seen before anything else is done for it.
  void frameDrawn()
    .then(whenShown)
    .then(() => give({ crashJournalReady: true }));
}

/** The page has no inbox, so the app shows what went wrong. */
function reportUnreadError({ items }: ReturnType<typeof useNotificationsStore.getState>): void {
  const error = items.find(({ tone, read }) => tone === 'error' && !read);
  if (error) reportEditorError(error.message);
}
