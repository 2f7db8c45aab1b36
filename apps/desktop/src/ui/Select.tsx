/**
 * A choice from a list, of one value or of several. A long list can be searched, whatever capitals and accents the person
 * types.
 */
import { foldSearchText } from '@quenvarlis/connector-core/search/fold-search-text';
import {
  type ComponentProps,
  Fragment,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { CheckboxMark } from './Choice';
import { Popover } from './floating/Popover';
import { focusedElement, indexAfterKey } from './focus';
import { Icon } from './Icon';
import { Spinner } from './Spinner';
import { useKeptFocus } from './use-kept-focus';

export interface SelectOption<Value extends string = string> {
  readonly value: Value;
  /** Only a text can be searched. */
  readonly label: ReactNode;
  /**
   * Shown as the native tooltip, and read by screen readers in place of the label.
   */
  readonly title?: string;
  /** What else a search finds it by. */
  readonly keywords?: string;
  /**
   * Shown after the label, in a muted place of its own; a search doesn't look at it.
   */
  readonly meta?: ReactNode;
  readonly disabled?: boolean;
}

type ButtonProps = Omit<ComponentProps<'button'>, 'ref' | 'value' | 'onChange' | 'children'>;

/** What `renderTrigger` puts on its button; `open` is no attribute. */
export interface SelectTriggerProps extends ButtonProps {
  readonly ref: Ref<HTMLButtonElement>;
  /**
   * Whether the list is open, for a trigger that wants to look different then. Take it out before
   * spreading the rest on a button.
   */
  readonly open: boolean;
}

interface ListProps<Value extends string> extends ButtonProps {
  readonly options: readonly SelectOption<Value>[];
  readonly size?: 'xs' | 'sm' | 'md';
  readonly placeholder?: string;
  /** By itself, a list of more than eight options is. */
  readonly searchable?: boolean;
  readonly searchPlaceholder?: string;
  /**
   * A function gets the query as it was typed. Shown only when nothing is found and nothing is
   * loading.
   */
  readonly emptyLabel?: ReactNode | ((query: string) => ReactNode);
  readonly loading?: boolean;
  /**
   * Screen readers get it through the spinner, and only when it is a plain string; the visible
   * copy is hidden from them.
   */
  readonly loadingLabel?: ReactNode;
  readonly renderTrigger?: (props: SelectTriggerProps) => ReactNode;
}

/**
 * `multiple` decides the shape of the other two: one value in and out, or an array in and a new
 * array out.
 */
export type SelectProps<Value extends string> = ListProps<Value> &
  (
    | { readonly multiple?: false; readonly value: Value; readonly onChange: (value: Value) => void }
    | { readonly multiple: true; readonly value: readonly Value[]; readonly onChange: (values: Value[]) => void }
  );

/**
 * The owner holds the value; only whether the list is open and what is searched for are kept here.
 * The trigger keeps the focus while closed, and the open list takes it over.
 */
export function Select<Value extends string>({
  options,
  multiple,
  value,
  onChange,
  size = 'sm',
  placeholder,
  className = '',
  searchable = options.length > 8,
  searchPlaceholder,
  emptyLabel,
  loading = false,
  loadingLabel,
  renderTrigger,
  ...attributes
}: SelectProps<Value>) {
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  const trigger = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const search = useRef<HTMLInputElement>(null);
  useKeptFocus(trigger, attributes.disabled === true);
  // Moves the focus into the list on opening: to the search field, else to the chosen option, else
  // to the first that is enabled. The options are no dependency, so a change among them doesn't
  // pull the focus away unless it turns `searchable` over, as when the list grows from 8 to 9.
  useLayoutEffect(() => {
    if (!open || !menu.current) return;
    // Disabled options are missing here, so a chosen one that is disabled gives way to the first
    // enabled one.
    const items = enabledItems(menu.current);
    const first = searchable ? search.current : (items.find((item) => item.ariaChecked === 'true') ?? items[0]);
    first?.focus({ preventScroll: true });
  }, [open, searchable]);

  // Forgets the query too, so that the next opening starts with an empty search.
  const close = () => {
    setOpen(false);
    setQuery('');
  };
  // One value and several are handled alike from here on.
  const selected: readonly Value[] = multiple ? value : [value];
  const choose = (choice: Value) => {
    if (multiple) {
      // Always a new array, the caller's stays untouched. With a and b chosen, a second choice of
      // a leaves b, and choosing c gives a, b, c. The list stays open for further choices.
      onChange(value.includes(choice) ? value.filter((each) => each !== choice) : [...value, choice]);
      return;
    }
    // Before the choice, which may disable it for a while.
    trigger.current?.focus({ preventScroll: true });
    // Picking the value that is already chosen just closes the list.
    if (choice !== value) onChange(choice);
    close();
  };
  const found = optionsFound(options, query);

  // Enter and Space need no handling, since a button turns them into a click. The arrow keys would
  // scroll the page, hence `preventDefault`.
  const onTriggerKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    setOpen(true);
  };
  const onSearchKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms its text and must not choose an option.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // Keeps Enter from submitting a form around the field, even when there is nothing to choose.
    event.preventDefault();
    // The first enabled match in the order shown, so an exact keyword match wins over what merely
    // contains the query.
    const first = found.find(({ disabled }) => !disabled);
    // While loading, the options are hidden, and Enter must not choose one that the person can't
    // see.
    if (first && !loading) choose(first.value);
  };
  // Also receives what is typed in the search field, as key events bubble up to the list.
  const onMenuKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'Tab') return moveFocus(event);
    // The key itself then leads on from the trigger.
    trigger.current?.focus();
    // `preventDefault` is left out on purpose of the Tab case: the browser then moves on from the
    // trigger, forwards or, with Shift, backwards.
    close();
  };

  return (
    <>
      <Trigger
        {...attributes}
        type="button"
        ref={trigger}
        open={open}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => (open ? close() : setOpen(true))}
        onKeyDown={onTriggerKeyDown}
        render={
          renderTrigger ??
          ((props) => (
            <DefaultTrigger {...props} className={className} size={size}>
              {shownLabel(options, selected) ?? <span className="qv-select-placeholder">{placeholder ?? value}</span>}
            </DefaultTrigger>
          ))
        }
      />
      <Popover
        open={open}
        onClose={close}
        anchorRef={trigger}
        surfaceRef={menu}
        role="group"
        ariaLabel={attributes['aria-label']}
        className="qv-select-menu"
        onKeyDown={onMenuKeyDown}
      >
        {searchable && (
          <label className="qv-select-search">
            <Icon name="search" />
            <input
              ref={search}
              aria-label={searchPlaceholder ?? attributes['aria-label']}
              placeholder={searchPlaceholder}
              value={query}
              onChange={({ target }) => setQuery(target.value)}
              onKeyDown={onSearchKeyDown}
            />
          </label>
        )}
        {loading && (
          <div className="qv-menu-message">
            <Spinner size="sm" label={typeof loadingLabel === 'string' ? loadingLabel : ''} />
            <span aria-hidden="true">{loadingLabel}</span>
          </div>
        )}
        {!loading && found.length === 0 && emptyLabel && (
          <div className="qv-menu-message">{typeof emptyLabel === 'function' ? emptyLabel(query) : emptyLabel}</div>
        )}
        {!loading && found.length > 0 && (
          <div role="menu" aria-label={attributes['aria-label']}>
            {found.map((option) => (
              <Item
                key={option.value}
                option={option}
                multiple={multiple}
                chosen={selected.includes(option.value)}
                onChoose={() => choose(option.value)}
              />
            ))}
          </div>
        )}
      </Popover>
    </>
  );
}

interface ItemProps {
  readonly option: SelectOption;
  readonly multiple?: boolean;
  readonly chosen: boolean;
  readonly onChoose: () => void;
}

/**
 * One option. Several choices show a checkbox each; a single choice shows a tone and a check mark
 * on the chosen one only. The roles differ as well, and `enabledItems` relies on both beginning
 * with "menuitem".
 */
function Item({ option, multiple, chosen, onChoose }: ItemProps) {
  return (
    <button
      type="button"
      role={multiple ? 'menuitemcheckbox' : 'menuitemradio'}
      className="qv-menu-item"
      data-tone={chosen && !multiple ? 'primary' : undefined}
      aria-checked={chosen}
      aria-label={option.title}
      title={option.title}
      disabled={option.disabled}
      onClick={onChoose}
    >
      {multiple && <CheckboxMark checked={chosen} />}
      <span className="qv-menu-label">{option.label}</span>
      {option.meta && <span className="qv-menu-hint">{option.meta}</span>}
      {chosen && !multiple && <Icon name="check" />}
    </button>
  );
}

/** Calls `render` as a component, because the button's props carry a ref. */
function Trigger({
  render,
  ...props
}: SelectTriggerProps & { readonly render: (props: SelectTriggerProps) => ReactNode }) {
  return render(props);
}

/** The usual button. Screen readers hear the caller's label and what is chosen. */
function DefaultTrigger({
  open: _open,
  size,
  className,
  children,
  ...props
}: SelectTriggerProps & { readonly size: string; readonly children: ReactNode }) {
  const [ownId, valueId] = [useId(), useId()];
  // The caller's id wins, so that a label elsewhere that points to it keeps working.
  const id = props.id ?? ownId;
  // With only an `aria-label`, the button refers to itself: for id "a" and value id "b" the result
  // is "a b", read as the button's own label followed by the chosen value. Without either label it
  // stays undefined, and the button is named by its content.
  const label = props['aria-labelledby'] ?? (props['aria-label'] && id);
  return (
    <button
      {...props}
      id={id}
      aria-labelledby={label && `${label} ${valueId}`}
      className={`qv-select ${className}`.trim()}
      data-size={size}
    >
      <span id={valueId} className="qv-select-value">
        {children}
      </span>
      <Icon name="expand_more" />
    </button>
  );
}

/** The labels of what is chosen, in the order of the options; null when nothing is. */
function shownLabel(options: readonly SelectOption[], selected: readonly string[]): ReactNode {
  // A selected value that no option has is passed over.
  const chosen = options.filter(({ value }) => selected.includes(value));
  // Null rather than an empty array, because the caller falls back to the placeholder with `??`,
  // which an empty array would not trigger.
  if (chosen.length === 0) return null;
  return chosen.map(({ value, label }, index) => (
    <Fragment key={value}>
      {index > 0 && ', '}
      {label}
    </Fragment>
  ));
}

/** The options that match, in their order; one whose keywords are exactly what is searched for comes first. */
function optionsFound<Option extends SelectOption>(options: readonly Option[], query: string): readonly Option[] {
  // Query and options go through the same folding, so that they can be compared as plain text.
  const wanted = foldSearchText(query);
  const found = options.filter(({ label, keywords = '' }) =>
    foldSearchText(`${typeof label === 'string' ? label : ''} ${keywords}`).includes(wanted),
  );
  // The keywords are compared as they stand with the folded query, so only keywords written in
  // folded form can match exactly. With keywords "js json" and "js", the query "js" finds both and
  // puts the second first.
  const meant = found.find(({ keywords }) => keywords === wanted);
  // Moves the exact match without repeating it; the others keep their order.
  return meant ? [meant, ...found.filter((option) => option !== meant)] : found;
}

/** Home and End move the caret while the search field has the focus. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement && !event.key.startsWith('Arrow')) return;
  const items = enabledItems(event.currentTarget);
  // -1 while the search field has the focus, since it is no item; an arrow key can lead from there
  // into the list.
  const at = items.findIndex((item) => item === focusedElement());
  const next = indexAfterKey(event.key, at, items.length);
  // Undefined means the key is none that moves the focus, so it keeps its usual effect.
  if (next === undefined) return;
  event.preventDefault();
  items[next]?.focus();
}

/**
 * The prefix matches both kinds of role that `Item` uses. Elements come in document order, which
 * is the order on screen, and disabled ones are skipped by the keyboard.
 */
function enabledItems(menu: Element): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled')];
}
