/**
 * Lets somebody speak into a note: the words come where the caret stood when they began, while they go on writing elsewhere. As long as
 * somebody dictates, the editor suggests nothing.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { useDictationStore } from '@/recordings/dictation/take/dictation-store';
import { buildSttContextPrompt } from '@/recordings/dictation/context-prompt';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { addToOpenEditor } from '@/workspace/open-editors/entity-locks';
import { noteTarget } from '@/workspace/open-editors/open-editors';
import { asOwnStep } from '../../document/changes';
import { type FollowedPlace, followPlace } from '../../document/followed-place';
import { blockAutocompleteWhile } from '../autocomplete/autocomplete-blockers';
import { dictationRevealRuns, withDictationReveal } from './dictation-reveal';
import { type InsertedDictation, insertDictatedText } from './insert-dictated-text';

blockAutocompleteWhile(() => {
  const { status } = useDictationStore.getState();
  return status === 'recording' || status === 'processing';
});

interface DictationIntoNote {
  readonly documentId: string;
  /** Gets the text when the note was closed meanwhile, and the note's id of then: it may have moved into a vault. */
  readonly onNoteClosed: (text: string, documentId: string) => void;
}

/** Ends with the text, or when none will come. Does nothing while somebody dictates already. */
export async function dictateAtCaret(view: EditorView, { documentId, onNoteClosed }: DictationIntoNote): Promise<void> {
  const position = view.state.selection.from;
  const prompt = buildSttContextPrompt(readContextAroundCursor(view, position));
  let idNow = documentId;
  const stopFollowing = onDocumentIdAlias((oldId, newId) => {
    if (oldId === idNow) idNow = newId;
  });
  await followPlace(view, position, async (place) => {
    const text = await new Promise<string | null>((onEnd) => {
      void useDictationStore.getState().start({ documentId, prompt, onEnd });
    });
    if (text === null) return;
    // What the assistant is changing there takes the place of what the editor shows meanwhile.
    await addToOpenEditor(noteTarget(idNow), view, async () => {
      // An editor that was taken off the page is destroyed a moment later.
      const position = view.dom.isConnected ? place.now() : null;
      if (position === null) onNoteClosed(text, idNow);
      else showDictatedText(view, insertDictatedText(view.state, position, text), place);
    });
  }).finally(stopFollowing);
}

/** Counted in positions of the document. */
const CONTEXT_BEFORE = 1800;
const CONTEXT_AFTER = 700;

function readContextAroundCursor({ state: { doc } }: EditorView, position: number) {
  const textBetween = (from: number, to: number) => doc.textBetween(from, to, '\n', '\n').trim();
  return {
    before: textBetween(Math.max(0, position - CONTEXT_BEFORE), position),
    after: textBetween(position, Math.min(doc.content.size, position + CONTEXT_AFTER)),
  };
}

const STEP_MS = 40;
const MOST_STEPS = 25;

/** Undo takes it back as one step. */
function showDictatedText(view: EditorView, inserted: InsertedDictation | null, { arrive }: FollowedPlace): void {
  if (!inserted) return;
  const { tr, words } = inserted;
  const atOnce = Math.ceil(words.length / MOST_STEPS);
  let shown = atOnce;
  // An earlier text may still be appearing.
  dictationRevealRuns.get(view)?.();
  asOwnStep(view, () => view.dispatch(withDictationReveal(arrive(tr), { words, shown })));
  const { doc } = view.state;
  const timer = setInterval(() => {
    shown += atOnce;
    // Once something else has come into the note, the words may no longer stand at these places.
    const goesOn = shown < words.length && view.state.doc === doc;
    const reveal = goesOn ? { words, shown } : null;
    view.dispatch(withDictationReveal(view.state.tr, reveal).setMeta('addToHistory', false));
  }, STEP_MS);
  dictationRevealRuns.set(view, () => clearInterval(timer));
}
