/**
 * What a note can link to, listed beside the "[[" that asks for it. The person goes on writing in the note, whose keys lead
 * through the list as well; a filter of its own narrows it further. Shift+Tab leads from the note to the kinds of places, from
 * there to the filter, and back into the note. Of thousands of answers only those in sight are drawn.
 */
import { type IconName, Z_INDEX } from '@quenvarlis/design-tokens';
import type { EditorView } from '@milkdown/kit/prose/view';
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react';
import { clamp } from '@/domain/numbers';
import { reportError } from '@/foundation/failures/report-error';
import { useT } from '@/foundation/i18n/use-t';
import { MotionPopover } from '@/ui/floating/MotionPopover';
import { usePageMoves } from '@/ui/floating/page-moves';
import { viewportSize } from '@/ui/floating/page-size';
import { type Placement, placeFloatingPanel } from '@/ui/floating/place';
import { popoverBoundary } from '@/ui/floating/Popover';
import { usePressOutside } from '@/ui/floating/press-outside';
import { indexInRowAfterKey } from '@/ui/focus';
import { Icon } from '@/ui/Icon';
// With the words for places of the workspace.
import '@/workspace/translate';
import { pickWikiSuggestItem } from '../plugins/wiki/insert-wiki-link';
import { pressInWikiSuggest } from '../plugins/wiki/wiki-link-suggest';
import {
  useWikiServices,
  WIKI_SUGGEST_SCOPES,
  type WikiSuggestItem,
  type WikiSuggestScope,
} from '../plugins/wiki/wiki-services';
import {
  closeWikiSuggest,
  dismissWikiSuggest,
  getWikiSuggestState,
  setWikiSuggestState,
  useWikiSuggest,
} from '../plugins/wiki/wiki-suggest-state';
import { useMarkedForReaders } from './marked-for-readers';
import './WikiSuggestPopup.css';

/**
 * The largest size. Where there is less room, the place given to the list cuts it down.
 */
const SIZE = { width: 288, height: 320 };

/** Stands there for as long as the list is open in this editor. */
export function WikiSuggestPopup({ view }: { readonly view: EditorView }) {
  const t = useT();
  const surface = useRef<HTMLDivElement>(null);
  const { style, placement } = usePlace(view);
  const [scope, setScope] = useState<WikiSuggestScope>('notes');
  const [filter, setFilter] = useState('');
  const found = useFoundItems();
  // Kept between renders so that the effect below runs for a new answer, scope or filter only. A
  // fresh array in each render would set the marked row back to the first every time.
  const items = useMemo(() => narrow(found.items, scope, filter), [found, scope, filter]);
  useEffect(() => listForKeys(view, items, found.answered), [view, items, found]);
  usePressOutside(
    true,
    (pressed) => [surface.current, view.dom].some((own) => own?.contains(pressed)),
    () => dismissWikiSuggest(view),
  );
  useEffect(() => {
    const enter = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Tab' || !event.shiftKey) return;
      // The editor leaves it alone then.
      event.preventDefault();
      // The focus goes to the selected tab, the one with tabIndex 0. A further Shift+Tab then
      // leads to the filter by the browser's own order.
      surface.current?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus();
    };
    // Listens while capturing, so that it comes before the editor's own key handling. The cleanup
    // has to pass the same `true`, or the listener would stay.
    view.dom.addEventListener('keydown', enter, true);
    return () => view.dom.removeEventListener('keydown', enter, true);
  }, [view]);
  // Serves both the filter and the tabs. The list is offered the key first, and a Tab it doesn't
  // take leads back into the note.
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, target, nativeEvent } = event;
    // While a character is being composed the keys belong to the input method, so Enter must not
    // choose from the list.
    const isBack = key === 'Tab' && shiftKey;
    // From the kinds of places the browser itself leads back to the filter.
    if (nativeEvent.isComposing || (isBack && !(target instanceof HTMLInputElement))) return;
    // Shift+Tab is never offered to the list. In the filter it only returns the focus to the note.
    const isTaken = !isBack && pressInWikiSuggest(view, key);
    if (isTaken || key === 'Tab') event.preventDefault();
    if (!isTaken && key === 'Tab') view.focus();
  };

  return (
    <MotionPopover
      open
      backdrop={false}
      onClose={closeWikiSuggest}
      surfaceRef={surface}
      surfaceTestId="wikilink-suggest"
      surfaceClassName="qv-floating qv-wiki-suggest"
      surfaceStyle={style}
      transformOrigin={placement === 'top-start' ? 'bottom left' : 'top left'}
    >
      <div data-placement={placement} onMouseDown={keepFocus} onKeyDown={onKeyDown}>
        <div className="qv-select-search">
          <Icon name="search" />
          <input
            type="search"
            data-testid="wikilink-search"
            aria-label={t('wikilink.searchPlaceholder')}
            placeholder={t('wikilink.searchPlaceholder')}
            value={filter}
            onChange={({ target }) => setFilter(target.value)}
          />
        </div>
        <ScopeTabs scope={scope} onScope={setScope} />
        {items.length > 0 && <SuggestList view={view} items={items} />}
        {items.length === 0 && found.answered !== null && <p>{t('wikilink.suggestEmpty')}</p>}
      </div>
    </MotionPopover>
  );
}

interface ScopeTabsProps {
  readonly scope: WikiSuggestScope;
  readonly onScope: (scope: WikiSuggestScope) => void;
}

/**
 * Only the selected tab can be reached with Tab, and the arrows move between them. A tab is
 * selected as soon as it has the focus, so moving the focus is all the arrows have to do.
 */
function ScopeTabs({ scope, onScope }: ScopeTabsProps) {
  const t = useT();
  const moveFocus = ({ key, currentTarget }: KeyboardEvent) => {
    // Up and down lead through the list.
    if (key !== 'ArrowLeft' && key !== 'ArrowRight') return;
    const next = indexInRowAfterKey(key, WIKI_SUGGEST_SCOPES.indexOf(scope), WIKI_SUGGEST_SCOPES.length);
    // The buttons are drawn in the order of WIKI_SUGGEST_SCOPES, so an index into that list also
    // finds the button.
    if (next !== undefined) currentTarget.querySelectorAll('button')[next]?.focus();
  };
  return (
    <div role="tablist" aria-label={t('wikilink.filterLabel')} onKeyDown={moveFocus}>
      {WIKI_SUGGEST_SCOPES.map((each) => (
        <button
          key={each}
          type="button"
          role="tab"
          tabIndex={each === scope ? 0 : -1}
          aria-selected={each === scope}
          data-testid={`wikilink-scope-${each}`}
          onFocus={() => onScope(each)}
          onClick={() => onScope(each)}
        >
          {t(SCOPE_LABELS[each])}
        </button>
      ))}
    </div>
  );
}

/**
 * Constant, so that the values keep their literal types and can be checked as text keys.
 */
const SCOPE_LABELS = {
  notes: 'wikilink.filterNotes',
  folders: 'wikilink.filterFolders',
  tasks: 'wikilink.filterTasks',
  projects: 'wikilink.filterProjects',
  leads: 'wikilink.filterLeads',
  flows: 'wikilink.filterFlows',
} as const;

/** The person goes on writing in the note, whatever is pressed here. */
function keepFocus(event: MouseEvent): void {
  // Preventing the press keeps the focus where it is, while clicks still arrive. The filter is
  // left out, as it needs the focus and a caret. That is also why the tabs choose on click as well
  // as on focus.
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

// What is listed

const SUGGEST_DELAY_MS = 120;

interface Found {
  readonly items: readonly WikiSuggestItem[];
  /** The query that was answered. */
  readonly answered: string | null;
}

/** Asks once the person pauses. Until the answer is there, the last one stays. */
function useFoundItems(): Found {
  const query = useWikiSuggest((state) => state.query);
  const search = useWikiServices(({ wikiSearchProvider }) => wikiSearchProvider);
  const [found, setFound] = useState<Found>({ items: [], answered: null });
  useEffect(() => {
    // Belongs to this one query. Clearing the timer can't stop a search already under way, so a
    // late answer for "a" is dropped here instead of replacing the one for "ab".
    let isWanted = true;
    const ask = async () => {
      // Without a provider nothing counts as answered, so the popup doesn't claim that there are
      // no results.
      if (!search) return;
      try {
        const items = await search(query);
        if (isWanted) setFound({ items, answered: query });
      } catch (failure) {
        reportError('wikilink.suggest', failure);
        // After a failure the earlier items stay, but the query counts as answered. With no items
        // to show, the popup then says so instead of staying silent.
        if (isWanted) setFound(({ items }) => ({ items, answered: query }));
      }
    };
    // Each new query starts the wait again: letters typed 80 ms apart lead to a single search, 120
    // ms after the last.
    const timer = setTimeout(() => void ask(), SUGGEST_DELAY_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [query, search]);
  return found;
}

/** A place without a name is none that anybody could choose. */
function narrow(items: readonly WikiSuggestItem[], scope: WikiSuggestScope, filter: string): WikiSuggestItem[] {
  // An empty filter is part of every title and so narrows nothing. The spaces around it don't
  // count: " Alp " finds "Project Alpha".
  const words = filter.trim().toLowerCase();
  return items.filter((item) => {
    return scopeOf(item) === scope && item.title.trim() !== '' && item.title.toLowerCase().includes(words);
  });
}

function scopeOf(item: WikiSuggestItem): WikiSuggestScope {
  // A category given with the item decides. Otherwise the type of the entity does, and whatever is
  // neither a task nor a lead goes to the notes.
  if (item.category) return item.category;
  const type = 'entityType' in item ? item.entityType : 'note';
  return type === 'task' ? 'tasks' : type === 'lead' ? 'leads' : 'notes';
}

/** The keys are the note's, and need to know what is listed now. */
function listForKeys(view: EditorView, items: readonly WikiSuggestItem[], answered: string | null): void {
  const { query, isPickAwaited } = getWikiSuggestState();
  // A changed list starts again at its first row, since the old index would point at some other
  // item.
  setWikiSuggestState({ items, index: 0, answered });
  // A choice made before the answer came is carried out now, but only if the answer belongs to
  // what is written at present. An answer to an earlier query would insert the wrong link.
  if (!isPickAwaited || answered !== query) return;
  const [first] = items;
  if (first) pickWikiSuggestItem(view, first);
}

// Where it stands

interface Place {
  readonly style: CSSProperties;
  readonly placement: Placement;
}

function usePlace(view: EditorView): Place {
  const { from } = useWikiSuggest();
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  // The place is measured in each render, so a page that moves has only to cause one.
  usePageMoves(true, lookAgain);
  return placeBeside(view, from);
}

/**
 * The list's place, clear of the brackets and of the line being written, so that it doesn't move while the person
 * writes.
 */
function placeBeside(view: EditorView, from: number): Place {
  const { left, top } = view.coordsAtPos(from);
  // The lower edge is taken at the caret and the upper one at the brackets. If the text wraps,
  // with the brackets' line starting at 100 and the caret's ending at 148, the list keeps clear of
  // all from 100 to 148.
  const { bottom } = view.coordsAtPos(view.state.selection.head);
  const options = { gap: 4, boundary: popoverBoundary(view.dom) };
  const placed = placeFloatingPanel({ left, right: left, top, bottom }, SIZE, viewportSize(), options);
  return {
    placement: placed.placement,
    style: {
      left: placed.left,
      top: placed.top,
      width: Math.min(SIZE.width, placed.maxWidth),
      height: Math.min(SIZE.height, placed.maxHeight),
      zIndex: Z_INDEX.popover,
    },
  };
}

// The list

const ROW = 32;
/**
 * Seven rows of 32 make 224 pixels, the height the drawing reckons with.
 */
const IN_SIGHT = 7;
/**
 * Rows drawn beyond those in sight on either side, so that a short scroll doesn't show a gap
 * before the next render.
 */
const BEYOND = 4;

interface ListProps {
  readonly view: EditorView;
  readonly items: readonly WikiSuggestItem[];
}

/**
 * Draws a window of rows inside a box as high as the whole list, so the scrollbar is right for all
 * items. The marked index is in the shared state because keys from the note and the mouse both
 * move it.
 */
function SuggestList({ view, items }: ListProps) {
  const t = useT();
  const id = useId();
  const box = useRef<HTMLDivElement>(null);
  const [scrolled, setScrolled] = useState(0);
  const index = useWikiSuggest((state) => state.index);
  useMarkedForReaders(view, id, `${id}${index}`);
  // Also runs for new items with the same index, since a fresh list marked at 0 must return to its
  // top.
  useLayoutEffect(() => {
    const { current } = box;
    if (!current) return;
    const { scrollTop, clientHeight } = current;
    // Scrolls just far enough to show the whole marked row. In a box 224 high, row 10 needs a
    // position from 32 * 11 - 224 = 128 to 320: from 0 it moves to 128, and from 200 it stays.
    current.scrollTop = clamp(scrollTop, ROW * (index + 1) - clientHeight, ROW * index);
  }, [index, items]);

  // The remembered position may be too large for a list that has become shorter. Ten items allow
  // at most 32 * 3 = 96, and seven or fewer allow 0.
  const top = clamp(scrolled, 0, Math.max(0, ROW * (items.length - IN_SIGHT)));
  const first = Math.max(0, Math.floor(top / ROW) - BEYOND);
  // At most 7 + 2 * 4 = 15 rows. Scrolled to 640, the row at the top is 20, so rows 16 to 30 are
  // drawn.
  const rows = items.slice(first, first + IN_SIGHT + 2 * BEYOND);
  return (
    <div
      ref={box}
      id={id}
      role="listbox"
      aria-label={t('wikilink.filterLabel')}
      data-testid="wikilink-list"
      onScroll={({ currentTarget }) => setScrolled(currentTarget.scrollTop)}
    >
      <div style={{ height: ROW * items.length }}>
        {rows.map((item, offset) => {
          // The place in the whole list, not in the drawn part. The id, the mark, the offset from
          // the top and the position told to screen readers all need this one.
          const at = first + offset;
          return (
            <div
              key={at}
              id={`${id}${at}`}
              role="option"
              aria-selected={at === index}
              aria-posinset={at + 1}
              aria-setsize={items.length}
              style={{ top: ROW * at, height: ROW }}
              // Not when the list moves under a pointer that rests.
              onMouseMove={() => at !== index && setWikiSuggestState({ index: at })}
              onMouseDown={({ button }) => button === 0 && pickWikiSuggestItem(view, item)}
            >
              <Icon name={iconOf(item)} />
              <span title={item.title}>{item.title}</span>
              {item.folder && <small>{item.folder}</small>}
            </div>
          );
        })}
      </div>
    </div>
  );
}

function iconOf(item: WikiSuggestItem): IconName {
  // Comes before the scope, because a vault would otherwise get the icon of the scope it is listed
  // under.
  if ('internalRef' in item && item.internalRef.kind === 'vault') return 'database';
  return SCOPE_ICONS[scopeOf(item)];
}

/**
 * Typed by scope, so a scope added without an icon doesn't compile.
 */
const SCOPE_ICONS: Readonly<Record<WikiSuggestScope, IconName>> = {
  notes: 'description',
  folders: 'folder',
  tasks: 'task_alt',
  projects: 'folder_open',
  leads: 'view_kanban',
  flows: 'account_tree',
};
