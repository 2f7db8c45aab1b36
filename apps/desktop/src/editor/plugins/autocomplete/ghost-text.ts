/** Shows behind the caret how the note could go on. A key, or going on to write the same, takes it over; anything else sends it away. */
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { markFeatureFirstUse } from '@/foundation/settings/feature-first-use';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  defaultBindingsOf,
  formatShortcut,
  isWritingKey,
  matchesAnyShortcut,
  matchesShortcut,
} from '@/foundation/shortcuts/bindings';
import { recordDiscoverMoment } from '@/guide/discover-moments';
import { applyAsOwnStep } from '../../document/changes';
import { perView } from '../../document/per-view';
import { noteMarkdown } from '../../markdown/note-markdown';
import { recordAutocompleteEvent } from './autocomplete-events';
import { type GhostTextController, ghostTextController } from './ghost-text-controller';
import { type Ghost, ghostOf, isTaken, showGhost, shownSuggestion, type Suggestion } from './ghost-text-state';
import './ghost-text.css';

/** A change that comes this soon after a key or a paste is what the person did. */
const INPUT_GRACE_MS = 50;

/**
 * Lets the functions below, which are given just a view, reach the controller that the plugin made
 * for it. Without one they do nothing.
 */
const controllers = perView<GhostTextController>();

export const ghostTextPlugin = $prose((ctx) => {
  // Before the first input no change can count as the person's own, since the time passed is then
  // infinite.
  let lastInputAt = -Infinity;
  const isInput = () => {
    lastInputAt = performance.now();
    // The event is just noted; false leaves it to the editor and the other plugins.
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-ghost-text-view'),
    view(view) {
      const controller = ghostTextController(view, noteMarkdown(ctx));
      const whenHidden = () => document.visibilityState === 'hidden' && controller.stop();
      controllers.set(view, controller);
      document.addEventListener('visibilitychange', whenHidden);
      return {
        update(_, before) {
          // Stands before the early return, because a suggestion can end without any change to
          // text or caret, as with Escape.
          tellEnd(before, view.state);
          const isEdited = view.state.doc !== before.doc;
          // Showing a ghost updates the view as well, and must not be taken for a move that sends
          // it away.
          if (!isEdited && view.state.selection.eq(before.selection)) return;
          const isOwn = view.composing || performance.now() - lastInputAt <= INPUT_GRACE_MS;
          // The controller gets by how much the note grew: 1 for a typed letter, less than zero
          // for a deletion. Null stands for a mere move of the caret or an edit that came from
          // elsewhere.
          controller.moved(isEdited && isOwn ? view.state.doc.content.size - before.doc.content.size : null);
        },
        destroy() {
          controller.destroy();
          document.removeEventListener('visibilitychange', whenHidden);
        },
      };
    },
    props: {
      decorations: drawGhost,
      handleKeyDown,
      handleDOMEvents: {
        keydown: isInput,
        beforeinput: isInput,
        paste: isInput,
        cut: isInput,
        drop: isInput,
        blur(view) {
          controllers.get(view)?.stop();
          return false;
        },
      },
    },
  });
});

/** Puts the suggestion into the note, where undo takes back just that. */
export function acceptGhostText(view: EditorView): boolean {
  const suggestion = view.editable ? shownSuggestion(view.state) : null;
  if (!suggestion) return false;
  // If the caret has left the suggestion's place, or a range is selected, nothing is inserted.
  const isInserted = applyAsOwnStep(view, ({ tr, selection }) =>
    selection.empty && selection.head === suggestion.pos ? tr.insertText(suggestion.text).scrollIntoView() : null,
  );
  // Comes after the insertion, because `tellEnd` judges by the state in which the suggestion is
  // gone, and the text should be in it by then. It also clears a suggestion that could not be
  // inserted.
  showGhost(view, null);
  if (!isInserted) return false;
  markFeatureFirstUse('autocomplete');
  recordDiscoverMoment('autocomplete_accepted');
  return true;
}

/** Asks for a suggestion as its key would. */
export function askForSuggestion(view: EditorView): void {
  controllers.get(view)?.ask(true);
}

export function dismissGhostText(view: EditorView): void {
  controllers.get(view)?.dismiss();
}

function handleKeyDown(view: EditorView, event: KeyboardEvent): boolean {
  const controller = controllers.get(view);
  // During a composition the keys belong to the input method, also Tab and Escape.
  if (!controller || !view.editable || event.isComposing || view.composing) return false;
  const { assistantAcceptKey } = useSettingsStore.getState();
  if (shownSuggestion(view.state) && matchesShortcut(event, assistantAcceptKey)) {
    // One suggestion may follow the other.
    if (acceptGhostText(view)) controller.ask(false);
    return true;
  }
  // Asks for any ghost, not just a shown suggestion, so that Escape also takes away the dots.
  if (event.key === 'Escape' && ghostOf(view.state)) {
    controller.dismiss();
    return true;
  }
  // The key counts as handled if the controller took up the request; otherwise others may still
  // use it.
  return (
    !isWritingKey(event) && matchesAnyShortcut(event, defaultBindingsOf('autocomplete.invoke')) && controller.ask(true)
  );
}

/**
 * Compares the states around an update. A suggestion that keeps its id still stands, even when
 * typing has used up part of it, so its end is recorded once.
 */
function tellEnd(before: EditorState, now: EditorState): void {
  const suggestion = shownSuggestion(before);
  if (!suggestion || shownSuggestion(now)?.suggestionId === suggestion.suggestionId) return;
  recordAutocompleteEvent(suggestion, { event_type: isTaken(now, suggestion) ? 'accepted' : 'rejected' });
}

/**
 * Keyed by the ghost object, so a ghost with another place or text has to be a new object, or the
 * old set would be drawn. Entries go when their ghost does.
 */
const drawn = new WeakMap<object, DecorationSet>();

function drawGhost(state: EditorState): DecorationSet | null {
  const ghost = ghostOf(state);
  if (!ghost) return null;
  // What is the same set isn't compared with the whole note again.
  const set = drawn.get(ghost) ?? DecorationSet.create(state.doc, [widgetOf(ghost)]);
  drawn.set(ghost, set);
  return set;
}

function widgetOf(ghost: NonNullable<Ghost>): Decoration {
  const element = ghost.text === undefined ? loadingDots : () => suggestedText(ghost);
  // ProseMirror keeps the element while the key stays the same, so place and text are both part of
  // it. The dots need no more than a fixed one.
  const key = ghost.text === undefined ? 'qv-ghost-loading' : `qv-ghost-text:${ghost.pos}:${ghost.text}`;
  // Side 1 puts the widget behind the caret and behind what is typed there. Without marks it
  // doesn't turn bold or into a link with the text around it.
  return Decoration.widget(ghost.pos, element, { side: 1, marks: [], ignoreSelection: true, key });
}

function loadingDots(): HTMLElement {
  const dots = document.createElement('span');
  const label = translateNow('autocompletado.generando');
  Object.assign(dots, { className: 'qv-ghost-loading', contentEditable: 'false', role: 'status', title: label });
  dots.ariaLabel = label;
  dots.textContent = '•••';
  return dots;
}

function suggestedText({ text }: Suggestion): HTMLElement {
  const ghost = document.createElement('span');
  Object.assign(ghost, { className: 'qv-ghost-text', contentEditable: 'false' });
  const hint = document.createElement('kbd');
  hint.className = 'qv-ghost-hint';
  hint.textContent = formatShortcut(useSettingsStore.getState().assistantAcceptKey);
  // `append` makes a text node of the string, so markup in a suggestion is shown as plain
  // characters.
  ghost.append(text, hint);
  return ghost;
}
