/** One suggestion, from the question to the text that may be shown. */
import type { EditorState } from '@milkdown/kit/prose/state';
import { abortError } from '@quenvarlis/api-client';
import { logErrorOnly } from '@/foundation/failures/report-error';
import type { NoteMarkdown } from '../../markdown/note-markdown';
import {
  cleanCompletionText,
  dropMetaReply,
  dropRepeatedLine,
  keepOnlyKnownFacts,
  stripBlockMarkers,
} from './answer-filters';
import { markAutocompleteActivity } from './activity';
import { recordAutocompleteEvent } from './autocomplete-events';
import { autocompleteAnswered } from './autocomplete-notice';
import { type AutocompleteEvent, type CompletionInput, completionAssistant } from './completion-assistant';
import { markdownCursorContext } from './completion-structure';
import { type CursorBlock, cursorBlockOf } from './cursor-block';
import type { CursorText, CursorWindow } from './cursor-context';
import { ghostDisplayText, isDisplayable, stripAnchorEcho } from './ghost-display';

export const AUTOCOMPLETE_TIMEOUT_MS = 45_000;

/**
 * `structure` is left out because fetchCompletion supplies it itself, built from the state, the
 * window and the writer given here.
 */
export interface CompletionRequest extends Omit<CompletionInput, 'structure'> {
  /** In which the caret stands. */
  readonly state: EditorState;
  readonly window: CursorWindow;
  readonly writeRange: NoteMarkdown['writeRange'];
}

/** Empty when nothing of the answer fits. Fails when there is none. */
export async function fetchCompletion(request: CompletionRequest, cancelled: AbortSignal): Promise<string> {
  // This stands before the try, so a request cancelled this early leaves neither an event nor an
  // activity mark.
  if (cancelled.aborted) throw abortError('Cancelled before sending');
  const startedAt = performance.now();
  const record = (event: Pick<AutocompleteEvent, 'event_type' | 'reason'>) =>
    recordAutocompleteEvent(request, { ...event, latency_ms: Math.round(performance.now() - startedAt) });
  // Read once, so that the assistant is told of the same block whose markers are later stripped
  // from its answer.
  const block = cursorBlockOf(request.state);
  recordAutocompleteEvent(request, { event_type: 'requested' });
  markAutocompleteActivity(request.suggestionId, 'generating');
  try {
    // The structure is passed as a function, so the Markdown is written only if it is called.
    const answer = await answerInTime({ ...request, structure: () => structureOf(request, block) }, cancelled);
    if (typeof answer !== 'string') throw new Error('The assistant gave no text');
    autocompleteAnswered();
    // An answer can still arrive after a cancel. Throwing here leads to the catch below, which
    // records the rejection.
    if (cancelled.aborted) throw abortError();
    const { text, reason } = filtered(answer, request, block);
    const shown = ghostDisplayText(text, request.before);
    if (isDisplayable(shown)) return shown;
    // Text that passed the filters can still come to nothing once it is fitted to the caret. Then
    // `reason` is undefined, and the event is 'filtered' with 'overlap'.
    record({ event_type: reason === 'empty' ? 'empty' : 'filtered', reason: reason ?? 'overlap' });
    return '';
  } catch (failure) {
    // A timeout aborts another signal, so it is passed on without being recorded as cancelled.
    if (cancelled.aborted) record({ event_type: 'rejected', reason: 'cancelled' });
    throw failure;
  } finally {
    markAutocompleteActivity(request.suggestionId, 'settled');
  }
}

/** The Markdown around the caret for the assistant, or else plain text. */
function structureOf({ state, window, writeRange, before, after }: CompletionRequest, block: CursorBlock) {
  try {
    return { ...(markdownCursorContext(state, writeRange, window) ?? { before, after }), block };
  } catch (failure) {
    // A failure here costs only the Markdown: the question still goes out with the plain text and
    // the block.
    logErrorOnly('autocomplete.structure', failure);
    return { before, after, block };
  }
}

async function answerInTime(input: CompletionInput, cancelled: AbortSignal): Promise<unknown> {
  const late = new AbortController();
  // The time also covers the loading of the assistant, so a slow load leaves less for the answer.
  const timer = setTimeout(() => late.abort(new Error('The suggestion took too long.')), AUTOCOMPLETE_TIMEOUT_MS);
  try {
    const assistant = await completionAssistant();
    // Without this `await`, the finally block would clear the timer before the answer came, and
    // the time limit would never apply.
    return await assistant.complete(input, AbortSignal.any([cancelled, late.signal]));
  } finally {
    clearTimeout(timer);
  }
}

interface FilteredAnswer {
  readonly text: string;
  /** Why there is no text. */
  readonly reason?: AutocompleteEvent['reason'];
}

function filtered(answer: string, { before, after }: CursorText, block: CursorBlock): FilteredAnswer {
  const text = cleanCompletionText(stripBlockMarkers(answer, block));
  if (text === '') return { text, reason: 'empty' };
  // After "We meet on", the answer "meet on Monday" becomes " Monday", so the checks below judge
  // only the new words.
  const added = stripAnchorEcho(text, before);
  if (!isDisplayable(added)) return { text: '', reason: 'overlap' };
  const context = `${before}\n${after}`;
  if (!keepOnlyKnownFacts(context, added)) return { text: '', reason: 'literal_fact' };
  const isOwn = dropMetaReply(added, context) && dropRepeatedLine(before, added, after);
  // The text goes back with its echo, as ghostDisplayText strips that itself.
  return isOwn ? { text } : { text: '', reason: 'overlap' };
}
