/** A small window that shows what is about to be transcribed, and asks how. */
import { Z_INDEX, type IconName } from '@quenvarlis/design-tokens';
import { type KeyboardEvent, type ReactNode, type Ref, useLayoutEffect, useRef } from 'react';
import type { Translate } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { useSharedRef } from '@/ui/floating/assign-ref';
import { MotionPopover } from '@/ui/floating/MotionPopover';
import { focusedElement, returnFocus } from '@/ui/focus';
import { IconTile } from '@/ui/IconTile';
import { useEscapeKey } from '@/ui/modal-stack';
import { TranscriptionSettings, type TranscriptionSettingsProps } from './TranscriptionSettings';
import { MENU_WIDTH, type MenuAnchor, useMenuPlace } from './use-menu-place';
import './options.css';

export interface TranscriptionSourceCard {
  readonly icon: IconName;
  readonly title: string;
  /** May be empty. */
  readonly sub: string;
}

interface TranscriptionOptionsMenuProps {
  readonly t: Translate;
  /**
   * Besides showing the menu, this switches the placing, the Escape key and the handling of focus,
   * which all run on every render.
   */
  readonly open: boolean;
  /** Null for the middle of the window. */
  readonly anchor: MenuAnchor | null;
  /**
   * Called by the popover and for Escape. The menu doesn't close itself, so the caller has to set
   * open to false.
   */
  readonly onClose: () => void;
  readonly source: TranscriptionSourceCard;
  /** Stands above the settings. */
  readonly notices?: ReactNode;
  /**
   * The menu supplies the translation and the id itself; the chosen values stay with the caller.
   */
  readonly settings: Omit<TranscriptionSettingsProps, 't' | 'id'>;
  /**
   * When disabled is set, neither the button nor the Enter key confirms.
   */
  readonly confirm: { readonly label: string; readonly disabled: boolean; readonly onConfirm: () => void };
  readonly surfaceRef?: Ref<HTMLDivElement>;
}

export function TranscriptionOptionsMenu(props: TranscriptionOptionsMenuProps) {
  const { t, open, anchor, onClose, source, notices, settings, confirm } = props;
  // One element serves the placing, the Escape key and the focus here, and also reaches the ref of
  // the caller, if there is one.
  const [surface, setSurface] = useSharedRef(props.surfaceRef);
  const place = useMenuPlace(open, surface, anchor);
  useEscapeKey(open, surface, onClose);
  useFocusInside(open, surface);

  // Enter confirms from anywhere in the menu, for instance from the field for the number of
  // speakers, without a form around it.
  const onKeyDown = (event: KeyboardEvent) => {
    // On a button Enter has to press that button. Otherwise opening the language list with the
    // keyboard would start the transcription.
    const isOnButton = event.target instanceof Element && event.target.closest('button') !== null;
    // An Enter that something inside has already handled, or that ends the composition of a
    // character in an input method, is no confirmation.
    if (event.defaultPrevented || event.key !== 'Enter' || event.nativeEvent.isComposing || isOnButton) return;
    // Also prevented when confirming is disabled, so that the key then does nothing at all.
    event.preventDefault();
    if (!confirm.disabled) confirm.onConfirm();
  };
  return (
    <MotionPopover
      open={open}
      onClose={onClose}
      closeOn="mouseDown"
      role="dialog"
      ariaLabel={t('editor.transcribe.optionsTitle')}
      backdropStyle={{ zIndex: Z_INDEX.popover, background: anchor ? undefined : 'var(--veil)' }}
      surfaceRef={setSurface}
      surfaceClassName="qv-floating qv-transcription-options"
      surfaceStyle={{
        left: place?.left ?? 0,
        top: place?.top ?? 0,
        width: Math.min(MENU_WIDTH, place?.maxWidth ?? MENU_WIDTH),
        maxHeight: place?.maxHeight,
        zIndex: Z_INDEX.popover,
      }}
      onSurfaceKeyDown={onKeyDown}
    >
      <h2>{t('editor.transcribe.optionsTitle')}</h2>
      <div className="qv-transcription-source">
        <IconTile icon={source.icon} size="sm" />
        <div>
          <strong title={source.title}>{source.title}</strong>
          {source.sub !== '' && <small>{source.sub}</small>}
        </div>
      </div>
      {notices}
      <TranscriptionSettings t={t} id="transcription-options" {...settings} />
      <div className="qv-transcription-confirm">
        <Button
          leftIcon="graphic_eq"
          disabled={confirm.disabled}
          onMouseDown={(event) => event.preventDefault()}
          onClick={confirm.onConfirm}
        >
          {confirm.label}
        </Button>
      </div>
    </MotionPopover>
  );
}

/** Keeps the focus inside the menu while it is open. Afterwards it is where it was before. */
function useFocusInside(open: boolean, surface: { readonly current: HTMLElement | null }): void {
  // Kept in a ref, since remembering it needs no new render.
  const before = useRef<HTMLElement>(null);
  // A layout effect runs before the browser paints, so the menu isn't seen first without the
  // focus.
  useLayoutEffect(() => {
    const layer = surface.current;
    if (!open || !layer) return;
    // Has to be read before the focus moves below, or it would name an element of the menu itself.
    before.current = focusedElement();
    // A field for a link comes first, wherever it stands, as it is what has to be filled in.
    // Otherwise it is the first button that is enabled.
    const first =
      layer.querySelector<HTMLElement>('input[type="url"]') ?? layer.querySelector<HTMLElement>('button:enabled');
    first?.focus({ preventScroll: true });
    // Runs when the menu closes or is unmounted. It uses the element captured above, because the
    // ref may be empty by then.
    return () => returnFocus(layer, before.current);
  }, [open, surface]);
}
