/**
 * The menu of a transcript section, with what takes it from its recording. Both cannot be done by accident: each asks first.
 * The menu stands outside the note, in a page of its own, and takes itself away.
 */
import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { useT } from '@/foundation/i18n/use-t';
import { ConfirmDialog } from '@/ui/ConfirmDialog';
import { ContextMenu } from '@/ui/ContextMenu';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import type { ContextMenuPosition } from '@/ui/context-menu-place';

interface TranscriptBlockActions {
  readonly onUnlink?: () => void;
  readonly deleteAudio?: {
    readonly run: () => unknown;
    /** Why the recording can't be deleted now. */
    readonly blockedReason?: string;
  };
}

interface TranscriptBlockMenuProps extends TranscriptBlockActions {
  /** Where the menu opens. Without one, the question whether to delete the recording comes at once. */
  readonly position?: ContextMenuPosition;
  /** Called once, when nothing is left to show. */
  readonly onDone: () => void;
}

const MENU_GAP = 6;
const MENU_WIDTH = 208;

export function openTranscriptBlockMenu(button: Element, actions: TranscriptBlockActions): void {
  const { left, top, right, bottom } = button.getBoundingClientRect();
  const anchor = { left, top, right, bottom, side: 'below' } as const;
  showTranscriptBlockMenu({ x: right - MENU_WIDTH, y: bottom + MENU_GAP, anchor }, actions);
}

export function confirmTranscriptAudioDelete(run: () => unknown): void {
  showTranscriptBlockMenu(undefined, { deleteAudio: { run } });
}

export function showTranscriptBlockMenu(
  position: ContextMenuPosition | undefined,
  actions: TranscriptBlockActions,
): void {
  const container = document.createElement('div');
  document.body.append(container);
  const root = createRoot(container);
  const remove = () => {
    // Not while the page is still handling the answer.
    setTimeout(() => {
      root.unmount();
      container.remove();
    });
  };
  root.render(<TranscriptBlockMenu {...actions} position={position} onDone={remove} />);
}

export function TranscriptBlockMenu({ position, onUnlink, deleteAudio, onDone }: TranscriptBlockMenuProps) {
  const t = useT();
  const [menu, setMenu] = useState(position ?? null);
  const [question, setQuestion] = useState<'unlink' | 'delete' | null>(position ? null : 'delete');
  const isDone = !menu && !question;
  useEffect(() => {
    if (isDone) onDone();
  }, [isDone, onDone]);

  const items: ContextMenuItem[] = [];
  if (onUnlink) {
    items.push({
      id: 'unlink-audio',
      icon: 'link_off',
      label: t('notes.unlinkAudioTitle'),
      tone: 'danger',
      testId: 'transcript-unlink-audio',
      onSelect: () => setQuestion('unlink'),
    });
  }
  if (deleteAudio) {
    items.push({
      id: 'delete-audio',
      icon: 'delete',
      label: t('borrarAudio.action'),
      tone: 'danger',
      testId: 'transcript-delete-audio',
      disabled: deleteAudio.blockedReason !== undefined,
      reason: deleteAudio.blockedReason,
      onSelect: () => setQuestion('delete'),
    });
  }
  const answer = (run?: () => unknown) => () => {
    setQuestion(null);
    run?.();
  };

  return (
    <>
      <ContextMenu
        testId="transcript-block-menu"
        label={t('editor.block.handle')}
        width={MENU_WIDTH}
        position={menu}
        items={items}
        onClose={() => setMenu(null)}
      />
      <ConfirmDialog
        open={question === 'unlink'}
        tone="danger"
        title={t('notes.unlinkAudioTitle')}
        message={t('notes.unlinkAudioWarning')}
        confirmLabel={t('notes.unlinkAudio')}
        cancelLabel={t('common.cancel')}
        onConfirm={answer(onUnlink)}
        onCancel={answer()}
      />
      <ConfirmDialog
        open={question === 'delete'}
        tone="danger"
        icon={{ glyph: 'delete', tone: 'danger' }}
        testId="transcript-delete-audio-confirm"
        title={t('borrarAudio.confirmTitle')}
        message={t('borrarAudio.confirmMessage')}
        confirmLabel={t('borrarAudio.confirm')}
        cancelLabel={t('common.cancel')}
        onConfirm={answer(deleteAudio?.run)}
        onCancel={answer()}
      />
    </>
  );
}
