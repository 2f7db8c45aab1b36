/** Takes the link at the selection away, or asks where a new one leads. */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { EDITOR_OPEN_LINK_EVENT } from '../plugins/formats/link-keymap';
import { LinkPopover } from './LinkPopover';
import { ToolbarButton } from './ToolbarButton';

interface LinkControlProps {
  readonly isOn: boolean;
  /** In a bar that hides its formats the key still opens the field, beside this button. */
  readonly insteadOfButton?: RefObject<HTMLButtonElement | null>;
  readonly canCancel?: boolean;
}

export function LinkControl({ isOn, insteadOfButton, canCancel = true }: LinkControlProps) {
  const t = useT();
  const { handle, view } = useEditor();
  const button = useRef<HTMLButtonElement>(null);
  /** What is written into the field; null while it is closed. */
  const [address, setAddress] = useState<string | null>(null);
  const press = () => {
    const link = handle.isActive('link') ? handle.getLinkContext() : null;
    if (link) handle.setLink(link, null);
    else setAddress('');
  };
  const onKey = useEffectEvent((event: Event) => {
    // Every bar of the page hears it; the keys are for the note that has the focus.
    const isMeant = event instanceof CustomEvent && event.detail == null && view?.hasFocus() === true;
    if (isMeant) press();
  });
  useEffect(() => {
    const listener = (event: Event) => onKey(event);
    window.addEventListener(EDITOR_OPEN_LINK_EVENT, listener);
    return () => window.removeEventListener(EDITOR_OPEN_LINK_EVENT, listener);
  }, []);
  return (
    <>
      {!insteadOfButton && (
        <ToolbarButton ref={button} id="link" leftIcon="link" title={t('editor.tb.link')} isOn={isOn} onClick={press} />
      )}
      <LinkPopover
        address={address}
        onAddress={setAddress}
        anchorRef={insteadOfButton ?? button}
        onClose={() => {
          setAddress(null);
          handle.focus();
        }}
        canCancel={canCancel}
      />
    </>
  );
}
