/** How the find bar of a note works, and where it stands. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { effectiveBindings, matchesAnyShortcut } from '@/foundation/shortcuts/bindings';
import { findScrollContainer } from '../../scroll/editor-caret-scroll';
import { scrollPaneBox } from '../../scroll/visible-range';
import { changeFind, CURRENT_MATCH, type FindState, matchCount, setFindQuery } from './find-state';
import { drawFindToolbar, type FindAction, type FindToolbar } from './find-toolbar-parts';
import { replaceAllMatches, replaceCurrentMatch } from './replace';

/** In a longer note the search waits for a pause in typing. */
const FIND_IMMEDIATE_DOC_SIZE = 50_000;
/**
 * Counted from the last input, as each one starts the timer again.
 */
const FIND_QUERY_DEBOUNCE_MS = 120;
/**
 * Pixels kept between the bar and the edges it is placed against, or the match it makes way for.
 */
const INSET = 8;

/**
 * Wires the drawn bar to the editor. The closures name `search`, `replacement` and `applyQuery`
 * before these are declared, which works because they run only on a later click or key.
 */
export function buildFindToolbar(view: EditorView): FindToolbar {
  const step = (by: number) => changeFind(view, { kind: 'step', step: by });
  const act = (action: FindAction) => {
    // A query may still wait for its pause. It is searched first, so that a step or a replacement
    // works on matches of what the field shows, and closing keeps the latest words.
    applyQuery();
    switch (action) {
      case 'prev':
        return step(-1);
      case 'next':
        return step(1);
      case 'replace':
        return replaceCurrentMatch(view, replacement.value);
      case 'replace-all':
        return replaceAllMatches(view, replacement.value);
      case 'close':
        return closeFind(view);
    }
  };
  const toolbar = drawFindToolbar((action) => {
    act(action);
    // A click moves the focus to the button, so it goes back to the field in use. Closing is left
    // out because `closeFind` gives the focus to the note. Keys call `act` directly and leave the
    // focus where it is.
    if (action !== 'close') (action.startsWith('replace') ? replacement : search).focus();
  });
  const { element, search, replacement } = toolbar;

  let pause: ReturnType<typeof setTimeout> | undefined;
  const applyQuery = () => {
    clearTimeout(pause);
    if (!isQueryPending(toolbar)) return;
    // The mark goes even if the bar has left the page, and before the search, so that
    // `syncFindToolbar` treats field and state as equal again.
    delete element.dataset['pendingQuery'];
    if (element.isConnected) setFindQuery(view, search.value);
  };
  search.addEventListener('input', () => {
    // Has to be set before `applyQuery`, which does nothing without it.
    element.dataset['pendingQuery'] = 'true';
    clearTimeout(pause);
    if (view.state.doc.content.size <= FIND_IMMEDIATE_DOC_SIZE) applyQuery();
    else pause = setTimeout(applyQuery, FIND_QUERY_DEBOUNCE_MS);
  });

  const actionOfKey = ({ key, shiftKey, target }: KeyboardEvent): FindAction | null => {
    if (key === 'Escape') return 'close';
    if (key !== 'Enter') return null;
    if (target === search) return shiftKey ? 'prev' : 'next';
    // Enter on a button gives null, so its default stays and the browser turns it into a click.
    return target === replacement ? 'replace' : null;
  };
  element.addEventListener('keydown', (event) => {
    event.stopPropagation();
    // Enter and Escape also end a word that is being composed.
    if (event.isComposing) return;
    const action = actionOfKey(event);
    if (action) act(action);
    else if (isFindKey(event)) focusSearch(toolbar);
    else return;
    // Reached only by keys the bar has used; with others the default must stay, or nobody could
    // type in the fields.
    event.preventDefault();
  });
  for (const type of ['mousedown', 'click']) element.addEventListener(type, (event) => event.stopPropagation());
  return toolbar;
}

export function focusSearch({ search }: FindToolbar): void {
  search.focus();
  search.select();
}

export function closeFind(view: EditorView): void {
  changeFind(view, { kind: 'close' });
  view.focus();
}

/**
 * Brings the bar in line with the state and writes only what differs.
 */
export function syncFindToolbar(toolbar: FindToolbar, state: FindState, canReplace: boolean): void {
  const { open, query, currentIndex } = state;
  const { element, search, count, replaceRow } = toolbar;
  // The browser styles anew what is hidden a second time.
  if (element.hidden === open) element.hidden = !open;
  if (replaceRow.hidden === canReplace) replaceRow.hidden = !canReplace;
  // While a query is pending the field is ahead of the state, and writing the older query back
  // would erase what was just typed.
  if (!isQueryPending(toolbar) && search.value !== query) search.value = query;
  const total = query === '' ? 0 : matchCount(state);
  // The index counts from zero: index 2 of 7 matches reads "3/7", and no match reads "0/0".
  const text = `${total === 0 ? 0 : currentIndex + 1}/${total}`;
  if (count.textContent !== text) count.textContent = text;
}

/** Puts the bar at the top right of the visible part of the editor, below the bar with the formats. */
export function positionFindToolbar({ element }: FindToolbar, view: EditorView): void {
  const editor = (view.dom.parentElement ?? view.dom).getBoundingClientRect();
  const pane = scrollPaneBox(view);
  const scroller = findScrollContainer(view.dom);
  const formats = scroller?.querySelector('[data-testid="note-format-bar"]');
  const ceiling = Math.max(pane.top, formats?.getBoundingClientRect().bottom ?? pane.top);
  const right = Math.min(pane.right, editor.right) - INSET;
  // In a narrow pane the left edge wins: with the pane at 0, `right` at 282 and a bar 320 wide,
  // 282 - 320 = -38, so the bar stands at 8.
  const left = Math.max(pane.left + INSET, right - element.offsetWidth);
  const top = Math.max(ceiling, editor.top) + INSET;

  // The first lines of a note can't be scrolled out from under the bar.
  const isAtStart = editor.top >= ceiling;
  const match = isAtStart ? view.dom.querySelector(`.${CURRENT_MATCH}`)?.getBoundingClientRect() : null;
  // With the bar at 58 and 40 high, a match from 70 to 90 that reaches past `left` lies under it,
  // so the bar moves down to 90 + 8 = 98.
  const isHidden = match && match.right > left && match.bottom > top && match.top < top + element.offsetHeight;
  element.style.top = `${isHidden ? match.bottom + INSET : top}px`;
  element.style.left = `${left}px`;
  const isInSight = editor.bottom > ceiling + INSET && editor.top < pane.bottom;
  // `visibility` keeps the layout, so the width and height can still be measured while the bar is
  // out of sight.
  element.style.visibility = isInSight ? 'visible' : 'hidden';
}

/** Brings a note back that was scrolled away, for its bar is hidden then and can't take the focus. */
export function showFindToolbar(toolbar: FindToolbar, view: EditorView): void {
  if (toolbar.element.style.visibility !== 'hidden') return;
  view.dom.scrollIntoView({ block: 'nearest' });
  // Placed again at once, so that the bar is visible before a caller tries to focus it.
  positionFindToolbar(toolbar, view);
}

/**
 * The mark lives on the element, where the input handler, `applyQuery` and `syncFindToolbar` share
 * it.
 */
function isQueryPending({ element }: FindToolbar): boolean {
  return element.dataset['pendingQuery'] === 'true';
}

/**
 * Reads the settings at each key, so a changed shortcut works without building the bar anew.
 */
export function isFindKey(event: KeyboardEvent): boolean {
  const { hotkeys } = useSettingsStore.getState();
  return matchesAnyShortcut(event, effectiveBindings('editor.find', undefined, hotkeys));
}
