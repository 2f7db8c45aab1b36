/** Shows the colour of the selected words, and opens the palette. */
import { useRef, useState } from 'react';
import type { EditorFormatState } from '../document/selected-formats';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { ColorPopover } from './ColorPopover';
import { ToolbarButton } from './ToolbarButton';

export function ColorControl({ state }: { readonly state: EditorFormatState }) {
  const t = useT();
  const { handle } = useEditor();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  // The popover calls this both when it is dismissed and just before a colour is set, so the focus
  // is back in the note in either case.
  const close = () => {
    setOpen(false);
    handle.focus();
  };
  // Either colour makes the button look on, but only the text colour tints its icon; with a
  // highlight alone the icon keeps its usual colour.
  return (
    <>
      <ToolbarButton
        ref={button}
        id="color"
        leftIcon="format_color_text"
        title={t('editor.tb.color')}
        isOn={state.textColor !== null || state.highlight !== null}
        style={state.textColor === null ? undefined : { color: state.textColor }}
        onClick={() => setOpen(!isOpen)}
      />
      <ColorPopover state={state} open={isOpen} anchorRef={button} onClose={close} />
    </>
  );
}
