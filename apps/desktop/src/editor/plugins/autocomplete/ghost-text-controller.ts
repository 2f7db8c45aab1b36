/** Decides when a note asks for a suggestion: after a pause in the writing, or when the person wants one. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { recordDiscoverMoment } from '@/guide/discover-moments';
import type { NoteMarkdown } from '../../markdown/note-markdown';
import { isAutocompleteBlocked } from './autocomplete-blockers';
import { recordAutocompleteEvent } from './autocomplete-events';
import {
  AUTOCOMPLETE_WINDOW,
  type CursorContext,
  type CursorText,
  type CursorWindow,
  FORCED_AUTOCOMPLETE_WINDOW,
  plainCursorContext,
} from './cursor-context';
import { ghostOf, showGhost, shownSuggestion, type Suggestion } from './ghost-text-state';

export const GHOST_TYPING_DEBOUNCE_MS = 15_000;
const MIN_CHARS_BEFORE = 3;
/** After somebody sent a suggestion away. */
const GHOST_RESUME_CHARS = 12;

export interface GhostTextController {
  /** After each change of the text and each move of the caret. `written` counts the letters; it is null where nobody writes. */
  moved(written: number | null): void;
  /** Asks at once. Gives false where no suggestion may be asked for. */
  ask(forced: boolean): boolean;
  /** The person wants none for a while. */
  dismiss(): void;
  /** Nobody is there any more. A suggestion that is shown stays. */
  stop(): void;
  destroy(): void;
}

export function ghostTextController(view: EditorView, markdown: NoteMarkdown): GhostTextController {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: { readonly forced: boolean; readonly abort: AbortController } | null = null;
  /** When the caret comes back to the same place, the same answer holds. */
  let lastAnswer: (CursorText & Pick<Suggestion, 'text' | 'suggestionId'>) | null = null;
  /** Since somebody sent a suggestion away; null when nobody did. */
  let writtenSince: number | null = null;

  const isActive = () =>
    view.editable && useSettingsStore.getState().assistantAutocomplete && !isAutocompleteBlocked(view.state);

  const cancel = () => {
    clearTimeout(timer);
    running?.abort.abort();
    running = null;
  };

  const isQuiet = ({ before }: CursorText): boolean => {
    if (writtenSince === null) return false;
    return writtenSince < GHOST_RESUME_CHARS && !(writtenSince > 0 && /[.!?…]\s*$/.test(before));
  };

  const ask = (forced: boolean): boolean => {
    clearTimeout(timer);
    if (!isActive()) return false;
    const window = forced ? FORCED_AUTOCOMPLETE_WINDOW : AUTOCOMPLETE_WINDOW;
    const context = plainCursorContext(view.state, MIN_CHARS_BEFORE, window);
    if (!context || running?.forced === forced || (!forced && isQuiet(context))) return true;
    writtenSince = null;
    const { before, after, pos } = context;
    if (!forced && lastAnswer?.before === before && lastAnswer.after === after) {
      const { text, suggestionId } = lastAnswer;
      if (text !== '') showGhost(view, { pos, text, suggestionId, forced });
      return true;
    }
    void request(context, window, forced);
    return true;
  };

  const request = async (context: CursorContext, window: CursorWindow, forced: boolean) => {
    running?.abort.abort();
    const own = { forced, abort: new AbortController() };
    running = own;
    const { before, after, pos } = context;
    const suggestion = { suggestionId: crypto.randomUUID(), forced };
    const startedAt = performance.now();
    // Drawing takes its time in a long note, and the question leaves first.
    setTimeout(() => running === own && showGhost(view, { pos }));
    try {
      const { fetchCompletion } = await import('./completion-request');
      const { writeRange } = markdown;
      const asked = { ...suggestion, before, after, window, writeRange, state: view.state };
      const text = await fetchCompletion(asked, own.abort.signal);
      // Whatever the person did since has cancelled it.
      if (running !== own) return;
      if (!forced) lastAnswer = { before, after, text, suggestionId: suggestion.suggestionId };
      if (text === '' || !isActive()) return showGhost(view, null);
      const latency = Math.round(performance.now() - startedAt);
      recordAutocompleteEvent(suggestion, { event_type: 'shown', latency_ms: latency });
      showGhost(view, { ...suggestion, pos, text });
      recordDiscoverMoment('autocomplete_shown');
    } catch (failure) {
      if (running !== own) return;
      showGhost(view, null);
      if (forced) return reportError('Autocomplete', failure);
      const { noticeAutocompleteFailure } = await import('./autocomplete-notice');
      noticeAutocompleteFailure(failure);
    } finally {
      if (running === own) running = null;
    }
  };

  return {
    moved(written) {
      cancel();
      if (writtenSince !== null) writtenSince += Math.max(0, written ?? 0);
      // Whether one may ask by then is looked at when the pause comes.
      if (written === null || shownSuggestion(view.state) || !useSettingsStore.getState().assistantAutocomplete) return;
      timer = setTimeout(() => ask(false), GHOST_TYPING_DEBOUNCE_MS);
    },
    ask,
    dismiss() {
      cancel();
      writtenSince = 0;
      showGhost(view, null);
    },
    stop() {
      cancel();
      if (ghostOf(view.state)?.text === undefined) showGhost(view, null);
    },
    destroy: cancel,
  };
}
