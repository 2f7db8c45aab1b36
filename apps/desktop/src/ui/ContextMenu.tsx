/**
 * A menu of actions at the pointer, or beside the button that opens it; `useContextMenu` holds where it is open. It
 * closes as soon as the person turns to something else, and gives the keyboard's focus back.
 */
import { Z_INDEX } from '@quenvarlis/design-tokens';
import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import {
  type ContextMenuAction,
  type ContextMenuItem,
  estimateContextMenuHeight,
  orderContextMenuItems,
} from './context-menu-items';
import { type ContextMenuPlace, type ContextMenuPosition, placeContextMenu } from './context-menu-place';
import { overlayPlace } from './floating/overlay-place';
import { usePageMoves } from './floating/page-moves';
import { fullHeight } from './floating/page-size';
import { usePressOutside } from './floating/press-outside';
import { focusedElement, returnFocus } from './focus';
import { Icon } from './Icon';
import { useEscapeKey } from './modal-stack';
import { useLayerActive } from './motion/layer-activity';
import { useMovement } from './motion/movement';
import { popoverMotion } from './motion/presets';
import { ShortcutKeys } from './ShortcutKeys';

export interface ContextMenuProps {
  readonly items: readonly ContextMenuItem[];
  /**
   * Called on Escape, on a press outside the panel, when the page moves, and after an action was
   * chosen. The menu stays until the owner answers by setting `position` to null.
   */
  readonly onClose: () => void;
  /** Null while it is closed. */
  readonly position: ContextMenuPosition | null;
  readonly testId?: string;
  readonly width?: number;
  readonly title?: string;
  /** The name of a menu that shows no title. */
  readonly label?: string;
  readonly note?: string;
}

/** What opens the menu may still make the page scroll a little. */
const OPENING_MS = 200;

/**
 * Keep this mounted and switch `position` between a place and null. Unmounted together with its
 * owner's state, the panel would have no chance to play its exit.
 */
export function ContextMenu({
  items,
  onClose,
  position,
  testId = 'context-menu',
  width = 208,
  title,
  label,
  note,
}: ContextMenuProps) {
  // The hook comes first so that it runs in every render, whatever `position` is. The second check
  // also tells TypeScript that `position` is not null where the panel is placed.
  const shown = useLayerActive(position !== null) && position !== null;
  const panel = useRef<HTMLDivElement>(null);
  // The menu proper, without title and note. It takes the focus, while `panel` around it is what
  // gets measured and what counts as inside for a press.
  const list = useRef<HTMLDivElement>(null);
  useEscapeKey(shown, list, onClose);
  // A press on the title or the note is inside the panel as well, so it leaves the menu open.
  usePressOutside(shown, (pressed) => panel.current?.contains(pressed) === true, onClose);
  usePageMoves(shown, onClose, OPENING_MS);
  useBorrowedFocus(shown, list);

  // Null until the open panel has been measured, and again after closing, so each opening starts
  // from the estimate.
  const [measured, setMeasured] = useState<number | null>(null);
  const ordered = orderContextMenuItems(items);
  const height = measured ?? estimateContextMenuHeight(ordered, { title, note });
  // A layout effect, so that the second render with the real height happens before the browser
  // paints and the menu doesn't visibly jump from its estimated place. Whatever changes the height
  // belongs in the dependencies.
  useLayoutEffect(() => {
    setMeasured(shown && panel.current ? fullHeight(panel.current) : null);
  }, [shown, items, width, title, note]);

  // `AnimatePresence` stays rendered while its child comes and goes. The leaving panel keeps its
  // last props, so it fades out where it stood although `position` is null by then.
  return createPortal(
    <AnimatePresence propagate>
      {shown && (
        <ContextMenuPanel {...placeContextMenu(position, width, height)} panelRef={panel} testId={testId} width={width}>
          {title && <p className="qv-menu-caption">{title}</p>}
          <div ref={list} role="menu" aria-label={title ?? label} tabIndex={-1}>
            {ordered.map((item, index) => (
              <MenuRow key={item.id ?? index} item={item} onClose={onClose} />
            ))}
          </div>
          {note && (
            <p className="qv-menu-note" role="note">
              {note}
            </p>
          )}
        </ContextMenuPanel>
      )}
    </AnimatePresence>,
    overlayPlace(),
  );
}

interface PanelProps extends ContextMenuPlace {
  readonly panelRef: RefObject<HTMLDivElement | null>;
  readonly testId: string;
  readonly width: number;
  readonly children: ReactNode;
}

/**
 * A component of its own because `useIsPresent` answers only for what is rendered below
 * `AnimatePresence`.
 */
function ContextMenuPanel({ position, origin, maxHeight, width, panelRef, testId, children }: PanelProps) {
  // False during the exit. The panel is then inert and drops its test id, so a menu that is fading
  // out can be neither clicked nor found as an open one.
  const present = useIsPresent();
  const movement = useMovement(popoverMotion);
  return (
    <motion.div
      {...movement}
      ref={panelRef}
      className="qv-floating qv-context-menu"
      style={{
        left: position.x,
        top: position.y,
        width,
        maxHeight,
        transformOrigin: `${origin.x}px ${origin.y}px`,
        zIndex: Z_INDEX.contextMenu,
      }}
      data-qv-floating=""
      data-testid={present ? testId : undefined}
      inert={!present}
    >
      {children}
    </motion.div>
  );
}

/**
 * Only actions become buttons. Lines and headers take no focus.
 */
function MenuRow({ item, onClose }: { readonly item: ContextMenuItem; readonly onClose: () => void }) {
  if (item.type === 'separator') return <hr className="qv-menu-line" />;
  if (item.type !== 'header') return <MenuAction action={item} onClose={onClose} />;
  return (
    <p className="qv-menu-caption" role="presentation">
      {item.label}
    </p>
  );
}

function MenuAction({ action, onClose }: { readonly action: ContextMenuAction; readonly onClose: () => void }) {
  const { icon, label, reason, hint, shortcut, title } = action;
  return (
    <button
      type="button"
      role="menuitem"
      className="qv-menu-item"
      data-tone={action.tone}
      data-testid={action.testId}
      disabled={action.disabled}
      title={title ?? reason ?? label}
      onClick={(event) => {
        // React events bubble through a portal to the React parents. Without this, a click here
        // would also reach the click handler of a row that renders the menu.
        event.stopPropagation();
        // The action runs while the menu is still open. If it throws, `onClose` is not reached.
        action.onSelect();
        onClose();
      }}
    >
      {icon && <Icon name={icon} />}
      <span className="qv-menu-label">
        {label}
        {reason && <small>{reason}</small>}
      </span>
      {hint && <span className="qv-menu-hint">{hint}</span>}
      {shortcut && <ShortcutKeys>{shortcut}</ShortcutKeys>}
    </button>
  );
}

/** Puts the focus on the list, so that Tab leads to its first action, and gives it back at the end. */
function useBorrowedFocus(shown: boolean, listRef: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const list = listRef.current;
    if (!shown || !list) return;
    // Must be read before the next line moves the focus, or the list would be noted as its own
    // lender.
    const lender = focusedElement();
    list.focus({ preventScroll: true });
    // Runs when `shown` turns false or the component unmounts, with the same list and lender that
    // this opening began with.
    return () => returnFocus(list, lender);
  }, [shown, listRef]);
}
