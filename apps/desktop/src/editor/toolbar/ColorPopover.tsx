/** Colours of the selected words and of what lies behind them. */
import { type CSSProperties, type RefObject } from 'react';
import { NOTE_HIGHLIGHT_COLORS, NOTE_TEXT_COLORS, type NoteColor } from '@/text/format-presets/palette';
import { Popover } from '@/ui/floating/Popover';
import { Icon } from '@/ui/Icon';
import type { EditorFormatState } from '../document/selected-formats';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';

interface ColorPopoverProps {
  readonly state: EditorFormatState;
  readonly open: boolean;
  readonly anchorRef: RefObject<HTMLElement | null>;
  readonly onClose: () => void;
}

export function ColorPopover({ state, open, anchorRef, onClose }: ColorPopoverProps) {
  const t = useT();
  const { handle } = useEditor();
  // Wraps a setter so that the popover closes first: in ColorControl that puts the focus back into
  // the note, and the colour is set after it. Null takes the colour away. The setters are passed
  // as bare functions, so they must work without `this`.
  const choose = (set: (color: string | null) => void) => (color: string | null) => {
    onClose();
    set(color);
  };
  return (
    <Popover
      open={open}
      onClose={onClose}
      anchorRef={anchorRef}
      width={248}
      ariaLabel={t('editor.tb.color')}
      testId="toolbar-color-popover"
    >
      {/* The focus is on no colour yet, for it would look chosen. */}
      <div className="qv-palette" tabIndex={-1} ref={takeFocus}>
        <Swatches
          kind="text"
          title={t('editor.tb.textColor')}
          none={t('editor.tb.colorNone')}
          colors={NOTE_TEXT_COLORS}
          current={state.textColor}
          onChoose={choose(handle.setTextColor)}
        />
        <Swatches
          kind="bg"
          title={t('editor.tb.highlight')}
          none={t('editor.tb.highlightNone')}
          colors={NOTE_HIGHLIGHT_COLORS}
          current={state.highlight}
          onChoose={choose(handle.setHighlight)}
        />
      </div>
    </Popover>
  );
}

/**
 * Stands outside the component so that React sees the same ref function at every render and calls
 * it only when the palette comes and goes. One written inline would run at each render and pull
 * the focus off a swatch. React may pass null when the palette goes, hence the `?.`.
 */
function takeFocus(palette: HTMLElement | null): void {
  palette?.focus({ preventScroll: true });
}

interface SwatchesProps {
  /**
   * Ends up in `data-kind` and in the test ids, and decides whether a swatch shows the letter A.
   */
  readonly kind: 'text' | 'bg';
  readonly title: string;
  /** Names the way back to no colour. */
  readonly none: string;
  readonly colors: readonly NoteColor[];
  /**
   * Compared with a swatch's value as an exact string. A colour from outside the palette, or the
   * same one written differently, leaves no swatch pressed.
   */
  readonly current: string | null;
  readonly onChoose: (color: string | null) => void;
}

function Swatches({ kind, title, none, colors, current, onChoose }: SwatchesProps) {
  const t = useT();
  return (
    <div role="group" aria-label={title}>
      <p className="qv-menu-caption">{title}</p>
      <div className="qv-swatches" data-kind={kind}>
        <button
          type="button"
          title={none}
          aria-label={none}
          data-testid={`toolbar-color-${kind}-none`}
          onClick={() => onChoose(null)}
        >
          <Icon name="format_color_reset" />
        </button>
        {colors.map(({ id, label, value }) => {
          const name = t(`editor.color.${label}`);
          // CSSProperties knows no custom properties, so the type is widened by this one name to
          // let the swatch hand its colour to the style sheet.
          const style: CSSProperties & { '--color': string } = { '--color': value };
          return (
            <button
              key={id}
              type="button"
              title={name}
              aria-label={name}
              aria-pressed={value === current}
              data-testid={`toolbar-color-${kind}-${id}`}
              style={style}
              onClick={() => onChoose(value)}
            >
              {kind === 'text' && 'A'}
            </button>
          );
        })}
      </div>
    </div>
  );
}
