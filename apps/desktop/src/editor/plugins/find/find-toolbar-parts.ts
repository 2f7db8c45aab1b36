/** What the find bar is made of, before it does anything. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { showIcon } from '@/ui/Icon';
import { keepTexts } from '../../document/control-texts';

/**
 * The parts that are read or changed after the bar is built. The buttons are missing here because
 * they report through `press` and need no later access.
 */
export interface FindToolbar {
  readonly element: HTMLElement;
  readonly search: HTMLInputElement;
  readonly count: HTMLElement;
  readonly replaceRow: HTMLElement;
  readonly replacement: HTMLInputElement;
}

/**
 * `buildFindToolbar` picks the field to focus by whether the name starts with `replace`, so a new
 * action's name decides where the focus goes.
 */
export type FindAction = 'prev' | 'next' | 'close' | 'replace' | 'replace-all';

type Press = (action: FindAction) => void;

/**
 * Builds the elements without putting them into the page; that is left to the caller. Nothing here
 * knows the editor: a click only hands its action to `press`.
 */
export function drawFindToolbar(press: Press): FindToolbar {
  const search = textInput('search', 'qv-ws-input', 'txtc.search.inNote', 'txtc.search.placeholder');
  const replacement = textInput('text', 'qv-ws-replace-input', 'txtc.search.replaceWith', 'txtc.search.replaceWith');
  const count = document.createElement('span');
  count.className = 'qv-ws-count';
  count.dataset['testid'] = 'qv-ws-count';
  // A status is a live region, so screen readers can announce a new count while the focus stays in
  // the field.
  count.role = 'status';

  const element = document.createElement('div');
  element.className = 'qv-ws-toolbar';
  element.role = 'search';
  const replaceRow = row(
    rowIcon('find_replace'),
    replacement,
    textButton(press, 'replace', 'txtc.search.replaceOne', 'txtc.search.replaceOneTitle'),
    textButton(press, 'replace-all', 'txtc.search.replaceAll', 'txtc.search.replaceAllTitle'),
  );
  // Added to the class from `row`, not put in its place, so this row keeps the common look. It is
  // a row of its own so that it can be hidden alone when nothing may be replaced.
  replaceRow.classList.add('qv-ws-replace-row');
  element.append(
    row(
      rowIcon('search'),
      search,
      count,
      iconButton(press, 'prev', 'keyboard_arrow_up', 'txtc.search.prev', 'txtc.search.prevTitle'),
      iconButton(press, 'next', 'keyboard_arrow_down', 'txtc.search.next', 'txtc.search.nextTitle'),
      iconButton(press, 'close', 'close', 'txtc.search.close', 'txtc.search.closeTitle'),
    ),
    replaceRow,
  );
  return { element, search, count, replaceRow, replacement };
}

function row(...parts: readonly HTMLElement[]): HTMLElement {
  const made = document.createElement('div');
  made.className = 'qv-ws-row';
  made.append(...parts);
  return made;
}

function rowIcon(name: IconName): HTMLElement {
  const icon = document.createElement('span');
  icon.className = 'qv-ws-icon';
  // The picture says nothing to a screen reader; the field or button beside or around it carries
  // the name.
  icon.ariaHidden = 'true';
  showIcon(icon, name);
  return icon;
}

function textInput(type: 'search' | 'text', className: string, label: TextKey, placeholder: TextKey): HTMLInputElement {
  const input = document.createElement('input');
  Object.assign(input, { type, className, spellcheck: false, autocomplete: 'off' });
  // The words are looked up inside the callback, not before it, so each run gives those of the
  // language in force at that moment. The buttons below do the same.
  keepTexts(input, () => {
    input.ariaLabel = translateNow(label);
    input.placeholder = translateNow(placeholder);
  });
  return input;
}

function iconButton(press: Press, action: FindAction, icon: IconName, label: TextKey, title: TextKey): HTMLElement {
  const button = toolbarButton(press, action, 'icon-xs');
  button.append(rowIcon(icon));
  keepTexts(button, () => {
    // The label goes into an attribute because setting `textContent` here would remove the icon.
    button.ariaLabel = translateNow(label);
    button.title = translateNow(title);
  });
  return button;
}

function textButton(press: Press, action: FindAction, text: TextKey, title: TextKey): HTMLElement {
  const button = toolbarButton(press, action, 'xs');
  button.classList.add('qv-ws-text');
  keepTexts(button, () => {
    button.textContent = translateNow(text);
    button.title = translateNow(title);
  });
  return button;
}

function toolbarButton(press: Press, action: FindAction, size: string): HTMLButtonElement {
  const button = document.createElement('button');
  // Without it a button defaults to `submit` and would send a form that surrounds it.
  button.type = 'button';
  button.className = 'qv-button qv-ws-btn';
  Object.assign(button.dataset, { action, size, variant: 'ghost' });
  button.addEventListener('click', () => press(action));
  return button;
}
