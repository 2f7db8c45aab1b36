/** Commands that set up the page: whether it can be edited, how wide it is, what covers it, its colours. */
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { askForSuggestion } from '@/editor/plugins/autocomplete/ghost-text';
import type { SessionHandle } from '@/editor/session/session-handle';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { setCaretBounds } from '../page/caret-visible';
import { page } from '../page/state';
import type { CommandTable } from './command-table';

/**
 * Looks are written to the document's root element as data attributes, a class and CSS properties,
 * while editability and title go to the shared page state and the autocomplete switch to the
 * settings store. Switches count as on only for the boolean true; the text "true" turns them off.
 * The insets also read back the top value of the call before, so the root element serves as their
 * memory.
 */
export const pageCommands: CommandTable = {
  editable: ({ value }, handle) => {
    page.setEditable(value === true);
    if (value === true) handle.focus();
  },
  pageWidth: ({ value }) => {
    document.documentElement.dataset['width'] = String(value);
  },
  insets: setInsets,
  theme: ({ value }) => {
    const { dataset, classList } = document.documentElement;
    dataset['dark'] = String(value === true);
    classList.toggle('dark', value === true);
  },
  skin: ({ colors }) => {
    const { style } = document.documentElement;
    // Names come without dashes, so "accent" sets --accent; a colour that isn't sent keeps its
    // former value.
    for (const [name, colour] of Object.entries(fieldsOf(colors))) style.setProperty(`--${name}`, String(colour));
  },
  title: ({ value }) => {
    page.title = String(value);
  },
  autocomplete: (_, { view }) => {
    // The view must be editable and focused before a suggestion is asked for.
    if (!view.editable) page.setEditable(true);
    view.focus();
    askForSuggestion(view);
  },
  autocompleteEnabled: ({ value }) => useSettingsStore.setState({ assistantAutocomplete: value === true }),
};

/** Makes room for the app's own bars. The text stays where it is on screen, unless the note's beginning shows. */
function setInsets(command: UnknownRecord, { view }: SessionHandle): void {
  const top = Math.max(0, numberFrom(command['top']) ?? 0);
  const bottom = Math.max(0, numberFrom(command['bottom']) ?? 0);
  const { dataset, style, scrollTop } = document.documentElement;
  // Has to be read before the next line overwrites it.
  const topBefore = numberFrom(dataset['top']);
  dataset['top'] = String(top);
  style.setProperty('--qv-top-inset', `${top}px`);
  style.setProperty('--qv-bottom-inset', `${bottom}px`);
  setCaretBounds(view, { top, bottom });
  // With the top going from 20 to 56, a scroll of 300 becomes 336. The first call has no earlier
  // top and shifts nothing.
  if (topBefore !== undefined && scrollTop > 0) document.documentElement.scrollTop = scrollTop + top - topBefore;
}
