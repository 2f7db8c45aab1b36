/** Makes a link of the selected words, or writes one where no words are selected. */
import { TextSelection } from '@milkdown/kit/prose/state';
import type { RefObject } from 'react';
import { Button } from '@/ui/Button';
import { Popover } from '@/ui/floating/Popover';
import { applyAndFocus } from '../document/changes';
import type { EditorHandle } from '../handle/editor-handle';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';

interface LinkPopoverProps {
  /** Null while it is closed. */
  readonly address: string | null;
  /**
   * The text of the field lives with the parent, which has to pass it back as `address` for typing
   * to show.
   */
  readonly onAddress: (address: string) => void;
  readonly anchorRef: RefObject<HTMLElement | null>;
  readonly onClose: () => void;
  readonly canCancel: boolean;
}

export function LinkPopover({ address, onAddress, anchorRef, onClose, canCancel }: LinkPopoverProps) {
  const t = useT();
  const { handle } = useEditor();
  // Closing comes first: in LinkControl it clears the address and focuses the note. `address` here
  // is still the one of this render, so the text isn't lost. An empty field just closes and leaves
  // the note as it is.
  const apply = () => {
    onClose();
    const href = completeAddress(address ?? '');
    if (href !== '') setLinkAtSelection(handle, href);
  };
  return (
    <Popover
      open={address !== null}
      onClose={onClose}
      anchorRef={anchorRef}
      width={320}
      ariaLabel={t('editor.link.address')}
      testId="toolbar-link-popover"
    >
      <form
        className="qv-link-form"
        onSubmit={(event) => {
          // Enter and the button both submit the form; without this the browser would send it and
          // load the page anew.
          event.preventDefault();
          apply();
        }}
      >
        <input
          type="text"
          inputMode="url"
          autoComplete="off"
          spellCheck={false}
          placeholder="https://…"
          aria-label={t('editor.link.address')}
          data-testid="toolbar-link-input"
          value={address ?? ''}
          onChange={({ target }) => onAddress(target.value)}
        />
        <Button type="submit" size="xs" data-testid="toolbar-link-apply">
          {t('editor.link.apply')}
        </Button>
        {canCancel && (
          <Button variant="ghost" size="icon-xs" leftIcon="close" title={t('editor.cancel')} onClick={onClose} />
        )}
      </form>
    </Popover>
  );
}

/** Completes an address: "example.com" means the web. */
function completeAddress(given: string): string {
  const address = given.trim();
  return address === '' || /^(?:https?|mailto|tel|quenvarlis|obsidian):/i.test(address)
    ? address
    : `https://${address}`;
}

/** Sets the link, and puts the caret behind it. */
function setLinkAtSelection(handle: EditorHandle, href: string): void {
  // Without a link context there is no place for a link, so nothing changes and the caret stays.
  const link = handle.getLinkContext();
  if (!link) return;
  handle.setLink(link, href);
  // Runs after the link is set, so the selection is read from the state that includes it. The -1
  // looks backwards first: if the end isn't within text, the caret lands in the text before it,
  // not in the next block.
  applyAndFocus(handle.view, ({ tr, selection }) => tr.setSelection(TextSelection.near(selection.$to, -1)));
}
