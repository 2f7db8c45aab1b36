/** The list of what can be inserted into a note. The focus stays in the note, whose keys choose in the list. */
import { editorCapabilitiesForFormat, insertActionAllowed } from '@host-shared/document-editor-capabilities';
import { Z_INDEX } from '@quenvarlis/design-tokens';
import type { EditorView } from '@milkdown/kit/prose/view';
import { type CSSProperties, useEffect, useEffectEvent, useId, useLayoutEffect, useReducer, useRef } from 'react';
import { MotionPopover } from '@/ui/floating/MotionPopover';
import { usePageMoves } from '@/ui/floating/page-moves';
import { uncoveredViewport, viewportSize } from '@/ui/floating/page-size';
import { placeFloatingPanel } from '@/ui/floating/place';
import { indexAfterKey } from '@/ui/focus';
import { Icon } from '@/ui/Icon';
import { answerSlashMenuKeys, closeSlashMenu, removeSlashTrigger, useSlashMenu } from '../plugins/slash/slash-menu';
import { useEditor } from './editor-context';
import { findInsertActions, type InsertAction, runInsertAction } from './insert-actions';
import { useMarkedForReaders } from './marked-for-readers';
import { useT } from './use-menu-texts';
import './SlashMenu.css';

export function SlashMenu({ documentFormat }: { readonly documentFormat?: string }) {
  const t = useT();
  const id = useId();
  const { handle, view } = useEditor();
  const menu = useSlashMenu();
  // The menu's state is shared by the editors, so only the one whose view asked for the menu shows
  // it.
  const isOpen = view !== null && menu.view === view;

  const actions = isOpen ? findInsertActions(menu.query, view) : [];
  // The stored index may lie past the end once the query has shortened the list: 5 becomes 2 when
  // three actions are left. With none left it is -1, which finds no action below.
  const index = Math.min(menu.index, actions.length - 1);
  const mark = (marked: number) => useSlashMenu.setState({ index: marked });
  const capabilities = editorCapabilitiesForFormat(documentFormat);
  const isAllowed = (action: InsertAction) => insertActionAllowed(capabilities, action.id);
  const choose = (action: InsertAction) => {
    // Needed although refused items are disabled buttons, since Enter and Tab come here without a
    // click.
    if (!view || !isAllowed(action)) return;
    // The typed "/" and its query go first, so that the action works on the note's own text and
    // not on the trigger.
    removeSlashTrigger(view);
    runInsertAction(action, handle);
  };

  // Answers whether the key was used up here. As an effect event it sees the list and index of the
  // latest render, while the effect that registers it runs again only when the view changes or the
  // menu opens or closes.
  const answerKey = useEffectEvent((key: string): boolean => {
    switch (key) {
      case 'Escape':
        closeSlashMenu();
        return true;
      case 'ArrowDown':
      case 'ArrowUp':
        // With an empty list the arrows are still taken but mark nothing, so the caret stays
        // beside the trigger.
        if (actions.length > 0) mark(indexAfterKey(key, index, actions.length) ?? 0);
        return true;
      case 'Enter':
      case 'Tab': {
        const action = actions[index];
        if (action) choose(action);
        else closeSlashMenu();
        // A refused action counts as taken too: nothing is inserted and the menu stays open. Only
        // with no match does the menu close and the key go on to the note.
        return action !== undefined;
      }
      default:
        return false;
    }
  });
  useLayoutEffect(() => {
    // What the registration returns becomes the effect's cleanup, so the keys are given back when
    // the menu closes or the view changes.
    if (isOpen) return answerSlashMenuKeys(view, (key) => answerKey(key));
  }, [isOpen, view]);

  const list = useRef<HTMLDivElement>(null);
  const place = usePlace(isOpen ? view : null, menu.from);
  // Built in the same way as the ids of the items below, so it names an element that exists. It is
  // null when nothing is listed.
  const markedId = actions.length > 0 ? `${id}${index}` : null;
  useMarkedForReaders(isOpen ? view : null, id, markedId);
  // Waits until the items are drawn, then scrolls no further than needed to show the marked one.
  useEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [markedId]);

  return (
    <MotionPopover
      open={isOpen}
      onClose={() => {
        // Closing by a press outside may have moved the focus, so it is put back into the note.
        closeSlashMenu();
        view?.focus();
      }}
      closeOn="mouseDown"
      backdropTestId="slash-menu-overlay"
      backdropStyle={{ zIndex: Z_INDEX.popover }}
      surfaceTestId="slash-menu"
      surfaceClassName="qv-floating qv-slash-menu"
      surfaceStyle={{ ...place, zIndex: Z_INDEX.popover }}
      transformOrigin={place?.top === undefined ? 'bottom left' : 'top left'}
    >
      <p className="qv-menu-caption">{t('editor.slash.heading_section')}</p>
      {actions.length === 0 && (
        <p className="qv-menu-message" data-testid="slash-menu-empty">
          {t('editor.slash.empty')}
        </p>
      )}
      <div id={id} ref={list} role="listbox" aria-label={t('editor.slash.heading_section')}>
        {actions.map((action, at) => (
          <InsertItem
            key={action.id}
            id={`${id}${at}`}
            action={action}
            label={t(action.label)}
            isMarked={at === index}
            refusal={isAllowed(action) ? undefined : t('editor.compatibility.notAvailableInSourceFormat')}
            isFirstOfAi={action.isAi === true && at > 0 && !actions[at - 1]?.isAi}
            onPoint={() => mark(at)}
            onChoose={() => choose(action)}
          />
        ))}
      </div>
    </MotionPopover>
  );
}

interface InsertItemProps {
  readonly id: string;
  readonly action: InsertAction;
  readonly label: string;
  readonly isMarked: boolean;
  /** Why it can't be chosen. */
  readonly refusal: string | undefined;
  /**
   * True for an assistant's action that follows one of another kind. The first item never gets it,
   * so the list doesn't open with a line.
   */
  readonly isFirstOfAi: boolean;
  readonly onPoint: () => void;
  readonly onChoose: () => void;
}

/**
 * The focus must stay in the note, so the button is left out of the tab order and a mouse press on
 * it is kept from focusing it. The click still arrives and chooses.
 */
function InsertItem({ id, action, label, isMarked, refusal, isFirstOfAi, onPoint, onChoose }: InsertItemProps) {
  return (
    <>
      {isFirstOfAi && <hr className="qv-menu-line" aria-hidden="true" />}
      <button
        type="button"
        role="option"
        id={id}
        className="qv-menu-item"
        data-tone={action.isAi ? 'ai' : undefined}
        data-testid={`slash-item-${action.id}`}
        tabIndex={-1}
        aria-selected={isMarked}
        disabled={refusal !== undefined}
        title={refusal}
        // A list that scrolls under a resting mouse marks nothing.
        onMouseMove={onPoint}
        onMouseDown={(event) => event.preventDefault()}
        onClick={onChoose}
      >
        <Icon name={action.icon} />
        <span className="qv-menu-label">{label}</span>
      </button>
    </>
  );
}

/**
 * The height is an upper limit for the list and also the size by which its side of the line is
 * chosen.
 */
const WIDTH = 300;
const HEIGHT = 400;
const GAP = 6;

/**
 * The menu's place beside the line of the "/", also while the page scrolls. It is chosen for a full list, so that it
 * doesn't change sides as the list gets shorter.
 */
function usePlace(view: EditorView | null, from: number): CSSProperties | null {
  // The count itself is never read. Raising it only causes a render, in which the place is
  // measured again.
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  usePageMoves(view !== null, lookAgain);
  return view && placeAt(view, from);
}

function placeAt(view: EditorView, from: number): CSSProperties {
  // The stored position can lie beyond the end after text was deleted, and such a position can't
  // be measured, so the end of the document stands in for it.
  const { left, top, bottom } = view.coordsAtPos(Math.min(from, view.state.doc.content.size));
  const viewport = viewportSize();
  const size = { width: WIDTH, height: HEIGHT };
  const options = { gap: GAP, boundary: uncoveredViewport() };
  // Left and right are equal because the anchor is a caret and has no width.
  const placed = placeFloatingPanel({ left, right: left, top, bottom }, size, viewport, options);
  const shared = {
    left: placed.left,
    width: WIDTH,
    maxWidth: placed.maxWidth,
    maxHeight: Math.min(HEIGHT, placed.maxHeight),
  };
  // Above the line the menu hangs by its lower edge, so a shorter list stays next to the text.
  // With a window 900 high and a line at 700, bottom is 900 - 700 + 6 = 206, which puts the edge
  // at 694, a gap of 6 above the line.
  return placed.placement === 'top-start'
    ? { ...shared, bottom: viewport.height - top + GAP }
    : { ...shared, top: placed.top };
}
