/** Asks a question that is answered with yes or no. Its owner closes it, whatever the answer is. */
import { type ReactNode, useRef } from 'react';
import { Button } from './Button';
import { IconTile, type IconTileProps } from './IconTile';
import { Modal, type ModalProps } from './Modal';

/**
 * `onClose` and `ariaLabel` aren't offered, because the dialog fills them from `onCancel` and
 * `title`.
 */
export interface ConfirmDialogProps extends Pick<ModalProps, 'open' | 'dismiss' | 'testId' | 'children'> {
  readonly title: string;
  readonly message: ReactNode;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  readonly tone?: 'default' | 'danger';
  readonly icon?: { readonly glyph: IconTileProps['icon']; readonly tone?: IconTileProps['tone'] };
  /**
   * Blocks only the confirming button; cancelling stays possible.
   */
  readonly confirmDisabled?: boolean;
  /** For answers that can't be taken back: Enter then cancels. */
  readonly focusCancel?: boolean;
  readonly onConfirm: () => void;
  /**
   * Also called when the modal itself asks to be closed, so it has to cope with more than a press
   * of the button.
   */
  readonly onCancel: () => void;
}

export function ConfirmDialog({
  title,
  message,
  confirmLabel,
  cancelLabel,
  tone = 'default',
  icon,
  confirmDisabled = false,
  focusCancel = false,
  onConfirm,
  onCancel,
  testId = 'confirm-dialog',
  children,
  ...modal
}: ConfirmDialogProps) {
  // Handed over as a ref and not as an element, since the button doesn't exist yet when the modal
  // is first rendered.
  const cancel = useRef<HTMLButtonElement>(null);
  // `modal` holds `open` and `dismiss` and is spread first, so the props below it win. A caller's
  // `testId` renames only the dialog: the backdrop and both buttons keep their fixed ids. Without
  // `focusCancel`, `initialFocus` is undefined and the modal decides where the focus goes.
  return (
    <Modal
      {...modal}
      onClose={onCancel}
      ariaLabel={title}
      testId={testId}
      backdropTestId="confirm-dialog-backdrop"
      initialFocus={focusCancel ? cancel : undefined}
    >
      <header className="qv-confirm-question">
        {icon && <IconTile icon={icon.glyph} tone={icon.tone} />}
        <div>
          <h3>{title}</h3>
          <p>{message}</p>
          {children}
        </div>
      </header>
      <footer className="qv-confirm-answers">
        <Button ref={cancel} variant="ghost" data-testid="confirm-dialog-cancel" onClick={onCancel}>
          {cancelLabel}
        </Button>
        <Button
          variant={tone === 'danger' ? 'danger' : 'primary'}
          disabled={confirmDisabled}
          data-testid="confirm-dialog-confirm"
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
      </footer>
    </Modal>
  );
}
