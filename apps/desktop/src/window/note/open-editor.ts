/** Registers the open editor of a note, so that a change from outside reaches it, or leaves it alone while somebody writes. */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isVaultId } from '@host-shared/vault-ids';
import type { OfficeHost } from '@/editor/session/office-baseline';
import type { SessionHandle } from '@/editor/session/session-handle';
import { waitWhile } from '@/foundation/failures/abort';
import {
  bindOpenEditor,
  entityKey,
  type ExternalMutation,
  type ExternalSnapshot,
  noteTarget,
  unbindOpenEditor,
} from '@/workspace/open-editors/open-editors';
import { registerOpenNoteEditor } from '@/workspace/open-editors/note-editors';
import { followNote } from '@/workspace/notes/follow-note';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { hasUnsentText } from '@/workspace/notes/unsent-notes';
import { takeOfficeBaseline } from '@/workspace/vault/office-baselines';
import { useVaultDocumentCompatibility } from '@/workspace/vault/document-registry';
import { translateNow } from '../translate';
import { useRevealAnswers } from './answer-reveals';
import { useKeptReview } from './kept-review';

export interface OpenEditor extends Pick<OfficeHost, 'officeProjectionSourceHash' | 'onOfficeProjectionBaseline'> {
  /** The text that the editor shows, by whomever it was changed. */
  readonly content: string;
  readonly isLocked: boolean;
  /** What holds the note for longer, and can be asked to let it go. */
  readonly heldBy?: ExternalMutation;
  /** Why a file can only be read, in words for the person. */
  readonly readOnlyReason?: string;
  /** Of a file in a vault. */
  readonly documentFormat?: string;
  readonly onEditorReady: (handle: SessionHandle) => void;
  /** Null until the note can be edited. */
  readonly view: EditorView | null;
  /** To be called with each text that goes out; gives what is called once its save has ended. */
  readonly sending: (text: string) => (outcome: SaveOutcome) => void;
  /** Ends once all that stands in the note now is saved, whatever is written meanwhile, or the note shows another text. */
  readonly saveNow: () => Promise<void>;
}

/**
 * The text that the note has now, in which others may have written, too. A promise where it holds nothing of one's own: it ends once the
 * editor has got that text. Null for a save that failed.
 */
type SaveOutcome = string | Promise<void> | null;

const SAVED_WITHIN_MS = 20_000;

/** Texts are counted as they go out. */
interface SentTexts {
  sent: number;
  /** Of these the save has ended, however. */
  ended: number;
  saved: number;
  /** On its way, in the place of one that the note didn't take. */
  other?: Promise<void>;
}

/** The drafts know of notes in the cloud, also of those saves that failed here and came through later. */
function isUnsaved(id: string, { sent, saved }: SentTexts): boolean {
  return isVaultId(id) ? sent > saved : hasUnsentText(id);
}

/** `showTitle` gets a title that the note was given outside. */
export function useOpenEditor(id: string, opened: DocumentRow, showTitle: (title: string) => void): OpenEditor {
  const [content, setContent] = useState(opened.content);
  /** At once, and not only after the next drawing: whoever brings another text in asks out of which it may grow. */
  const shownText = useRef(content);
  const showText = useCallback((text: string) => {
    shownText.current = text;
    setContent(text);
  }, []);
  /** Of the file whose text came in last. What is written here goes on from that. */
  const [sourceHash, setSourceHash] = useState(opened.content_hash);
  const outsideTitle = useRef(opened.title);
  const [pending, setPending] = useState<{ readonly info?: ExternalMutation } | null>(null);
  const [isGone, setGone] = useState(false);
  const file = useVaultDocumentCompatibility(id);
  const handle = useRef<SessionHandle>(null);
  const [ready, setReady] = useState<SessionHandle | null>(null);
  useRevealAnswers(id, ready);
  useKeptReview(id, ready);
  const texts = useRef<SentTexts>({ sent: 0, ended: 0, saved: 0 });
  const [look, setLook] = useState(0);
  const lookedAt = useRef(look);
  useEffect(() => void (lookedAt.current = look), [look]);
  useEffect(() => {
    const takeTitle = (title: string) => {
      outsideTitle.current = title;
      showTitle(title);
    };
    const adapter = {
      isDirty: () => handle.current?.isSettling() === true || isUnsaved(id, texts.current),
      isWriting: () => handle.current?.isSettling() === true,
      shownText: () => shownText.current,
      setExternalMutationPending: (isPending: boolean, info?: ExternalMutation) =>
        setPending(isPending ? { info } : null),
      applyExternalSnapshot: async ({ title, content: text, document }: ExternalSnapshot) => {
        showText(text);
        if (document) setSourceHash(document.content_hash);
        // With a text may come the title from before the one that the person just gave.
        if (title !== '' && title !== outsideTitle.current) takeTitle(title);
      },
      applyExternalTitle: takeTitle,
      handleExternalRemoval: () => setGone(true),
    };
    bindOpenEditor(entityKey(noteTarget(id)), adapter);
    const stopFollowing = followNote(id, adapter);
    return () => {
      stopFollowing();
      unbindOpenEditor(adapter);
    };
  }, [id, showText, showTitle]);
  const sending: OpenEditor['sending'] = (text) => {
    // An older text that comes from outside is news to the editor only when it has this one back.
    showText(text);
    const sent = (texts.current.sent += 1);
    return (outcome) => {
      const { ended, saved } = texts.current;
      texts.current.ended = Math.max(ended, sent);
      if (outcome !== null) texts.current.saved = Math.max(saved, sent);
      if (outcome instanceof Promise) texts.current.other = outcome;
      // Who has written on gets it with the next save.
      else if (outcome !== null && shownText.current === text && outcome.trim() !== text.trim()) showText(outcome);
    };
  };
  const saveNow = useCallback(async () => {
    handle.current?.flushPendingChange();
    const { sent } = texts.current;
    const end = Date.now() + SAVED_WITHIN_MS;
    const isSaved = ({ ended, saved }: SentTexts) => saved >= sent || (ended >= sent && !isUnsaved(id, texts.current));
    while (!isSaved(texts.current)) {
      if (Date.now() > end) throw new Error(translateNow('noteScreen.notSaved'));
      await new Promise((waited) => setTimeout(waited, 50));
    }
    if (!texts.current.other) return;
    await texts.current.other.catch(() => undefined);
    // The editor has it as soon as it has been drawn once more.
    const now = performance.now();
    setLook(now);
    await waitWhile(() => lookedAt.current < now, end - Date.now());
  }, [id]);
  useEffect(
    () => registerOpenNoteEditor(id, { view: () => handle.current?.view ?? null, persist: saveNow }),
    [id, saveNow],
  );
  const isReadOnly = file?.lifecycle === 'read-only';
  return {
    content,
    isLocked: pending !== null || isGone || isReadOnly,
    ...(pending?.info && { heldBy: pending.info }),
    ...(isReadOnly && {
      readOnlyReason: translateNow(file.permissions.modify ? 'vault.readOnly' : 'vault.fileReadOnly'),
    }),
    ...(file && { documentFormat: file.format }),
    ...(isVaultId(id) && {
      officeProjectionSourceHash: sourceHash,
      onOfficeProjectionBaseline: (baseline) => takeOfficeBaseline(id, baseline),
    }),
    onEditorReady: (editor) => {
      handle.current = editor;
      setReady(editor);
    },
    view: ready && ready.view,
    sending,
    saveNow,
  };
}
