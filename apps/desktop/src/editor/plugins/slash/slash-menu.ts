/**
 * Opens the list of what can be inserted: where a line begins with "/", or where the bar's button asks for it. Here stands
 * only where it is open; the list itself comes with whoever shows it, and answers the keys.
 */
import { closeHistory } from '@milkdown/kit/prose/history';
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { create } from 'zustand';
import { hasModifier } from '@/foundation/shortcuts/bindings';
import { applyAndFocus } from '../../document/changes';
import { noteFormatOf } from '../../document/note-format';
import { perView } from '../../document/per-view';
import { blockAutocompleteWhile } from '../autocomplete/autocomplete-blockers';
import { isPlainEdit } from '../../document/edit-origin';

export interface SlashMenuState {
  /** Null while no list is open; of several editors one at a time has it. */
  readonly view: EditorView | null;
  /** Where the "/" stands, or where the caret was when the button was pressed. */
  readonly from: number;
  /** What is typed behind the "/". */
  readonly query: string;
  readonly fromButton: boolean;
  /** Which line of the list is marked. */
  readonly index: number;
}

const CLOSED: SlashMenuState = { view: null, from: -1, query: '', fromButton: false, index: 0 };

export const useSlashMenu = create<SlashMenuState>()(() => CLOSED);

// A suggestion behind what is typed for the list would only be in the way.
blockAutocompleteWhile((state) => useSlashMenu.getState().view?.state === state);

export function closeSlashMenu(): void {
  useSlashMenu.setState(CLOSED);
}

/** Opens it at the caret. Pressed once more, the button closes it. */
export function openSlashMenuFromButton(view: EditorView): void {
  if (useSlashMenu.getState().view === view) {
    closeSlashMenu();
    return;
  }
  view.focus();
  useSlashMenu.setState({ ...CLOSED, view, from: view.state.selection.from, fromButton: true });
}

/** Takes what was typed for the list out of the note, and closes it. Undo gives the letters back. */
export function removeSlashTrigger(view: EditorView): void {
  const { fromButton } = useSlashMenu.getState();
  applyAndFocus(view, (state) => {
    const trigger = fromButton ? null : findSlashTrigger(state);
    return trigger && closeHistory(state.tr.delete(trigger.from, state.selection.from));
  });
  closeSlashMenu();
}

interface SlashTrigger {
  readonly from: number;
  readonly query: string;
}

/** As many letters as are looked at before the caret, blanks included. */
const LONGEST_TRIGGER = 80;

/** A "/" that begins the text block, and one word of up to 40 letters behind it, up to the caret. */
export function findSlashTrigger({ selection }: Pick<EditorState, 'selection'>): SlashTrigger | null {
  const { $from, empty } = selection;
  const { parent, parentOffset } = $from;
  if (!empty || !parent.isTextblock || parentOffset > LONGEST_TRIGGER) return null;
  const before = parent.textBetween(0, parentOffset, undefined, '\ufffc');
  const query = /^\s*\/([^\s/]{0,40})$/.exec(before)?.[1];
  return query === undefined ? null : { from: $from.pos - query.length - 1, query };
}

/** What the list does with a key; false leaves it to the note. */
export type SlashMenuKeys = (key: string) => boolean;

const keysOf = perView<SlashMenuKeys>();

/** For the list. Gives the function that takes the keys back. */
export const answerSlashMenuKeys = keysOf.register;

/** Whether the last change of the note was typed. */
const KEY = new PluginKey<boolean>('qv-slash-menu');

export const slashMenuPlugin = $prose(
  () =>
    new Plugin<boolean>({
      key: KEY,
      state: {
        init: () => false,
        apply: (transaction, isTyped) => (transaction.docChanged ? isPlainEdit(transaction) : isTyped),
      },
      props: {
        handleKeyDown: (view, event) => {
          const isOpen = useSlashMenu.getState().view === view;
          return isOpen && !hasModifier(event) && keysOf.get(view)?.(event.key) === true;
        },
      },
      view: (view) => ({
        update: followTyping,
        destroy: () => {
          if (useSlashMenu.getState().view === view) closeSlashMenu();
        },
      }),
    }),
);

/**
 * Only typing opens the list: a caret that passes a line such as "/etc" would be caught in it, and so would an undo. The list
 * of the button stays until the note changes. None stays in a note that is locked.
 */
function followTyping(view: EditorView, { doc, selection }: EditorState): void {
  const { state } = view;
  const open = useSlashMenu.getState();
  const isOpen = open.view === view;
  const isChanged = state.doc !== doc;
  if (isOpen && !view.editable) return closeSlashMenu();
  if (isOpen && open.fromButton && !isChanged) return;
  if (!isChanged && state.selection.eq(selection)) return;

  const trigger = view.editable && !noteFormatOf(view).isTextOnly ? findSlashTrigger(state) : null;
  const isTyped = () =>
    isChanged && KEY.getState(state) === true && trigger?.query !== findSlashTrigger({ selection })?.query;
  if (trigger && (isOpen || isTyped())) {
    // Another query begins with the first line again.
    const index = isOpen && trigger.query === open.query ? open.index : 0;
    useSlashMenu.setState({ view, ...trigger, fromButton: false, index });
  } else if (isOpen) {
    closeSlashMenu();
  }
}
