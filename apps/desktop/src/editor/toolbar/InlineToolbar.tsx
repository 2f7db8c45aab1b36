/**
 * The bar above a note: it shows which formats the selection has, and changes them through the editor's handle. It leaves out
 * what the note's file can't hold, and in a narrow place what its menus hold as well.
 */
import { type KeyboardEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { tryStorage } from '@/foundation/storage/try-storage';
import { indexInRowAfterKey } from '@/ui/focus';
import type { EditorFormatState } from '../document/selected-formats';
import { useEditor } from '../menus/editor-context';
import { useT } from '../menus/use-menu-texts';
import { getFormatState, subscribeFormatState } from '../plugins/formats/format-state';
import { useHostInserts } from '../plugins/host-inserts';
import { openSlashMenuFromButton } from '../plugins/slash/slash-menu';
import { BlockTypeMenu } from './BlockTypeMenu';
import { ColorControl } from './ColorControl';
import {
  BLOCK_CONTROLS,
  BOLD,
  BULLET_LIST,
  type FormatControl,
  HISTORY_CONTROLS,
  INSERT_CONTROLS,
  ITALIC,
  TASK_LIST,
  UNDERLINE,
  WORD_CONTROLS,
} from './format-controls';
import { LinkControl } from './LinkControl';
import { NoteButtons, type PageActions, WorkButtons } from './PageButtons';
import { TelegramMenu } from './TelegramMenu';
import { ToolbarButton } from './ToolbarButton';
import { useBarLevel } from './use-bar-level';
import { useCoveredTop } from './use-covered-top';
import './toolbar.css';

export interface InlineToolbarProps extends PageActions {
  /** Nothing is offered then that would change the note. */
  readonly readOnly?: boolean;
  /** "lite" has the most common formats alone. */
  readonly variant?: 'full' | 'lite';
}

/**
 * Chooses between the layouts. 'lite' shows CommonFormats alone. 'full' shows AllFormats, and
 * PageGroups behind it once the bar is expanded. When read-only, 'full' shows PageGroups alone
 * whether expanded or not, as the toggle for it is gone too.
 */
export function InlineToolbar({ variant = 'full', readOnly = false, ...page }: InlineToolbarProps) {
  const t = useT();
  const place = useRef<HTMLDivElement>(null);
  const { handle, view } = useEditor();
  const bar = useRef<HTMLDivElement>(null);
  useCoveredTop(view, place);
  useBarLevel(bar);
  // React compares snapshots by identity, so getFormatState has to return the same object until a
  // format really changes; a fresh one at each call would render without end.
  const state = useSyncExternalStore(subscribeFormatState, () => getFormatState(view));
  // The titles name the person's own keys.
  useSettingsStore(({ hotkeys }) => hotkeys);
  // Of a bar the Tab key reaches the first button, and the arrow keys the others.
  useLayoutEffect(() => {
    // Has no dependency list on purpose: expanding, the file's format or read-only can change
    // which button comes first, so it is looked up after every render.
    place.current?.querySelector('button')?.setAttribute('tabindex', '0');
  });

  const isLite = variant === 'lite';
  // The function itself is passed, not its result, so storage is read for the first render and not
  // again at later ones.
  const [isExpanded, setExpanded] = useState(readExpanded);
  const toggle = () => {
    setExpanded(!isExpanded);
    // `isExpanded` is still the value from before the press: an open bar stores '0' and a folded
    // one '1', which matches the state just set.
    tryStorage(() => localStorage.setItem(EXPANDED_KEY, isExpanded ? '0' : '1'));
  };
  // `|| undefined` drops `data-collapsed` altogether when it doesn't hold. React would write a
  // plain false out as "false", and a selector for the bare attribute would still match.
  return (
    <div ref={place} className="qv-format-bar" data-testid="note-format-bar">
      <div
        ref={bar}
        role="toolbar"
        aria-label={t('editor.tb.label')}
        data-testid={isLite ? 'editor-toolbar-lite' : 'editor-toolbar'}
        data-collapsed={(!isLite && !isExpanded && !readOnly) || undefined}
        onKeyDown={(event) => moveInBar(event, () => handle.focus())}
      >
        {isLite && !readOnly && <CommonFormats state={state} />}
        {!isLite && !readOnly && <AllFormats state={state} isExpanded={isExpanded} onToggle={toggle} />}
        {!isLite && (isExpanded || readOnly) && <PageGroups {...page} readOnly={readOnly} state={state} />}
      </div>
    </div>
  );
}

interface FormatsProps {
  readonly state: EditorFormatState;
}

/**
 * The short set for 'lite'. Its link field has no cancel button.
 */
function CommonFormats({ state }: FormatsProps) {
  const { format } = useEditor();
  return (
    <>
      <div className="qv-bar-group">
        <BlockTypeMenu state={state} />
      </div>
      <div className="qv-bar-group">
        <Controls state={state} of={[BOLD, ITALIC, UNDERLINE]} />
      </div>
      <div className="qv-bar-group">
        <Controls state={state} of={[BULLET_LIST, TASK_LIST]} />
        {format.supports('link') && <LinkControl isOn={state.link} canCancel={false} />}
      </div>
    </>
  );
}

interface AllFormatsProps extends FormatsProps {
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
}

/**
 * Folded, the bar keeps the toggle, the insert button and a LinkControl without a button, which
 * still listens for the link key and opens its field at the toggle. Expanded, the one in the last
 * group takes over. The two must not be mounted together, for both would answer the same window
 * event.
 */
function AllFormats({ state, isExpanded, onToggle }: AllFormatsProps) {
  const t = useT();
  const { format, view } = useEditor();
  const toggle = useRef<HTMLButtonElement>(null);
  return (
    <>
      <div className="qv-bar-group">
        <ToolbarButton
          ref={toggle}
          id="toggle"
          leftIcon={isExpanded ? 'unfold_less' : 'format_size'}
          title={t(isExpanded ? 'editor.tb.collapseBar' : 'editor.tb.expandBar')}
          aria-expanded={isExpanded}
          onClick={onToggle}
        />
        {!format.isTextOnly && (
          <ToolbarButton
            id="insert"
            leftIcon="add"
            title={t('editor.slash.insertBlock')}
            onClick={() => view && openSlashMenuFromButton(view)}
          />
        )}
        {isExpanded ? <BlockTypeMenu state={state} /> : <LinkControl isOn={state.link} insteadOfButton={toggle} />}
      </div>
      {isExpanded && (
        <>
          <div className="qv-bar-group">
            <Controls state={state} of={WORD_CONTROLS} />
            {format.supports('text-color') && <ColorControl state={state} />}
          </div>
          <div className="qv-bar-group">
            <Controls state={state} of={BLOCK_CONTROLS} />
          </div>
          <div className="qv-bar-group">
            {format.supports('link') && <LinkControl isOn={state.link} />}
            <Controls state={state} of={INSERT_CONTROLS} />
            {format.supports('insert-attachment') && <AttachButton />}
          </div>
        </>
      )}
    </>
  );
}

/** The buttons at the end of the bar. */
function PageGroups({ readOnly, state, ...page }: PageActions & FormatsProps & { readonly readOnly: boolean }) {
  // Undo and its like change the note, so they go when it is read-only. TelegramMenu stays and is
  // told of it instead.
  return (
    <div className="qv-bar-end">
      <WorkButtons {...page} />
      {!readOnly && (
        <div className="qv-bar-group">
          <Controls state={state} of={HISTORY_CONTROLS} />
        </div>
      )}
      <div className="qv-bar-group">
        <TelegramMenu readOnly={readOnly} />
      </div>
      <NoteButtons {...page} />
    </div>
  );
}

interface ControlsProps extends FormatsProps {
  readonly of: readonly FormatControl[];
}

/**
 * Turns control descriptions into buttons. One without `needs` is shown for every format, and one
 * without `isOn` has no pressed state to show.
 */
function Controls({ of, state }: ControlsProps) {
  const t = useT();
  const { handle, view, format } = useEditor();
  return of
    .filter(({ needs }) => !needs || format.supports(needs))
    .map(({ id, icon, title, hides, isOn, run }) => (
      <ToolbarButton
        key={id}
        id={id}
        leftIcon={icon}
        title={t(title)}
        hides={hides}
        isOn={isOn?.(state)}
        onClick={() => {
          // Asked at the time of the click, since a note can stop being editable while its buttons
          // are still there. The focus goes back to the note even if nothing ran.
          if (view?.editable) run(handle);
          handle.focus();
        }}
      />
    ));
}

function AttachButton() {
  const t = useT();
  const { view } = useEditor();
  const attach = useHostInserts(({ attachment }) => attachment);
  // The host supplies the action; until it has given one there is nothing to press, even if the
  // format can hold attachments.
  if (!attach) return null;
  return (
    <ToolbarButton
      id="attach"
      leftIcon="attach_file"
      title={t('editor.tb.attach')}
      hides="narrow"
      onClick={() => view?.editable && attach(view)}
    />
  );
}

const EXPANDED_KEY = 'qv-editor-toolbar-open';

/**
 * Only a stored '0' folds the bar. With nothing stored yet the read gives null, and the bar starts
 * expanded.
 */
function readExpanded(): boolean {
  return tryStorage(() => localStorage.getItem(EXPANDED_KEY)) !== '0';
}

/** The arrow keys lead from button to button, and Escape back into the note. Keys in what a button opened are its own. */
function moveInBar(event: KeyboardEvent<HTMLElement>, leave: () => void): void {
  const { currentTarget: bar, target, key } = event;
  // React passes events up the component tree, not the DOM tree, so a key pressed in a popover
  // drawn elsewhere on the page can arrive here as well. The DOM test leaves such keys alone.
  if (!(target instanceof HTMLElement) || !bar.contains(target)) return;
  // Gathered anew at each key, because the style sheet and the state decide which buttons show.
  // Hidden ones can't take the focus, and the arrows would get stuck on them.
  const buttons = [...bar.querySelectorAll('button')].filter((button) => button.checkVisibility());
  const next = indexInRowAfterKey(
    key,
    buttons.findIndex((button) => button === target),
    buttons.length,
  );
  // Compared with undefined because 0, the first button, is a valid goal.
  if (next !== undefined) buttons[next]?.focus();
  else if (key === 'Escape') leave();
  else return;
  // Reached only for keys that were used here. The others have returned above and keep their usual
  // effect in the browser.
  event.preventDefault();
}
