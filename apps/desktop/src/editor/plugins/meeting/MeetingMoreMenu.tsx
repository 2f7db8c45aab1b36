/** What is seldom done with a meeting that runs: it can be cancelled, which asks first. */
import { useState } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { ConfirmDialog } from '@/ui/ConfirmDialog';
import { ContextMenu } from '@/ui/ContextMenu';
import { EntityMoreButton } from '@/ui/EntityMoreButton';
import { useContextMenu } from '@/ui/use-context-menu';

interface MeetingMoreMenuProps {
  /**
   * Called only after the person has confirmed in the dialog, never straight from the menu.
   */
  readonly onCancel: () => void;
  readonly disabled?: boolean;
}

/**
 * Control goes from the button to the menu, from its one entry to the question, and from there to
 * the parent. Before the last step nothing happens to the meeting.
 */
export function MeetingMoreMenu({ onCancel, disabled = false }: MeetingMoreMenuProps) {
  const t = useT();
  const { position, openAtAnchor, close } = useContextMenu();
  // Kept apart from the menu's position, so the question can stay open after the menu has closed.
  const [isAsking, setAsking] = useState(false);
  // Closes the question itself, because the parent doesn't wait for the cancelling and this menu
  // may stay on screen for a while.
  const cancel = () => {
    setAsking(false);
    onCancel();
  };
  return (
    <>
      <EntityMoreButton
        label={t('entity.action.more')}
        visibility="always"
        testId="meeting-more"
        disabled={disabled}
        onOpen={({ currentTarget }) => openAtAnchor(currentTarget)}
      />
      <ContextMenu
        position={position}
        onClose={close}
        testId="meeting-more-menu"
        label={t('entity.action.more')}
        items={[
          {
            id: 'cancel',
            icon: 'cancel',
            label: t('editor.meeting.cancel'),
            tone: 'danger',
            testId: 'meeting-more-cancel',
            // Mind the two meanings of cancel below: the dialog's onConfirm cancels the meeting,
            // while its onCancel only closes the question and keeps recording.
            onSelect: () => setAsking(true),
          },
        ]}
      />
      <ConfirmDialog
        open={isAsking}
        testId="meeting-cancel-confirm"
        tone="danger"
        icon={{ glyph: 'stop_circle', tone: 'danger' }}
        title={t('editor.meeting.cancelTitle')}
        message={t('editor.meeting.cancelMessage')}
        confirmLabel={t('editor.meeting.cancel')}
        cancelLabel={t('editor.meeting.keepRecording')}
        onConfirm={cancel}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
