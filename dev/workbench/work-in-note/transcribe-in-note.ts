/**
 * Stands in for the transcription of a recording: it waits for a while, and then puts the same text where it was started. A real one
 * ends here, too: these notes are in no cloud, so their texts come as those of tasks do.
 */
import { makeTranscriptId } from '@/domain/sound/transcription-provenance';
import { useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { type FinishedTranscript, registerDraftSaver } from '@/recordings/inline-processing/draft-savers';
import { keepBlockWithoutSpeech } from '@/recordings/inline-processing/capture-controls';
import { insertProcessingBlock, removeProcessingBlock } from '@/recordings/inline-processing/placement';
import { registerMediaStarter } from '@/recordings/inline-processing/registries';
import { placeTranscriptInContent } from '@/recordings/transcription/place-in-content';
import { insertPlainTranscriptBlock, insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { buildPlainTranscriptSectionHtml, buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { registerProcess } from '@/workspace/processes/register-process';
import { startWork } from '../pretended-work';
import { changeNote, NOTE_IDS, type NoteId, viewOf } from './notes';

const NAME = 'Walk.ogg';
const WORDS = 'The first tomatoes are red. Somebody has to mend the fence.';

/** At the caret, unless another place is given. */
export function transcribeInNote(noteId: NoteId, place?: number, firstFailure?: Error): void {
  const work = { type: 'transcribe_file', title: NAME, stageLabelKey: 'processes.stageDictationTranscribing' } as const;
  const id = startWork({ ...work, documentId: noteId, firstFailure }, () => void deliver(id, noteId));
  showInNote(id, noteId, place);
}

function showInNote(processId: string, noteId: NoteId, place?: number): void {
  const view = viewOf(noteId);
  const block = { processId, ownerId: noteId, kind: 'transcribe', label: NAME } as const;
  if (view) insertProcessingBlock(view, place ?? view.state.selection.head, block);
}

const ownText = (): FinishedTranscript => ({
  label: NAME,
  source: 'audio',
  blockId: makeTranscriptId(),
  text: WORDS,
  turns: [],
});

async function deliver(processId: string, noteId: NoteId, transcript = ownText()): Promise<void> {
  const view = viewOf(noteId);
  const place = view && removeProcessingBlock(view, processId);
  const hasTurns = transcript.turns.length > 0;
  if (view && place !== null) {
    await (hasTurns ? insertTranscriptTurnsBlock : insertPlainTranscriptBlock)(view, place, transcript);
    return;
  }
  const html = (hasTurns ? buildTranscriptSectionHtml : buildPlainTranscriptSectionHtml)(transcript);
  changeNote(noteId, (text) => placeTranscriptInContent(text, html, transcript.blockId ?? '', processId));
  useBackgroundProcessingStore.getState().clear(processId);
}

/** Gives the function that ends it. */
export function takeRealTranscripts(): () => void {
  const ends = NOTE_IDS.map((id) =>
    registerDraftSaver({ kind: 'task', id }, (transcript, processId) => deliver(processId, id, transcript)),
  );
  return () => ends.forEach((end) => end());
}

/** A recording in which nobody speaks. The second attempt hears somebody. */
export function failInNote(noteId: NoteId): void {
  const view = viewOf(noteId);
  if (!view) return;
  const { id, fail } = registerProcess({
    type: 'transcribe_file',
    title: NAME,
    stageLabelKey: '',
    documentId: noteId,
    dockKind: 'transcribe',
  });
  const forget = registerMediaStarter(view, (_file, place) => {
    forget();
    transcribeInNote(noteId, place);
  });
  keepBlockWithoutSpeech(id, () => new File([], NAME));
  showInNote(id, noteId);
  fail('Nobody speaks in this recording. (NO_SPEECH)');
}
