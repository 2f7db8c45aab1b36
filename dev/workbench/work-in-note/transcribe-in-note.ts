/** Stands in for the transcription of a recording: it waits for a while, and then puts the same text where it was started. */
import { makeTranscriptId } from '@/domain/transcription-provenance';
import { useBackgroundProcessingStore } from '@/recordings/inline-processing/background-store';
import { keepBlockWithoutSpeech } from '@/recordings/inline-processing/capture-controls';
import { insertProcessingBlock, removeProcessingBlock } from '@/recordings/inline-processing/placement';
import { registerMediaStarter } from '@/recordings/inline-processing/registries';
import { placeTranscriptInContent } from '@/recordings/transcription/place-in-content';
import { insertPlainTranscriptBlock } from '@/text/transcript/insert-block';
import { buildPlainTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { registerProcess } from '@/workspace/processes/register-process';
import { startWork } from '../pretended-work';
import { changeNote, type NoteId, viewOf } from './notes';

const NAME = 'Walk.ogg';
const WORDS = 'The first tomatoes are red. Somebody has to mend the fence.';

/** At the caret, unless another place is given. */
export function transcribeInNote(noteId: NoteId, place?: number, firstFailure?: Error): void {
  const work = { type: 'transcribe_file', title: NAME, stageLabelKey: 'processes.stageDictationTranscribing' } as const;
  const id = startWork({ ...work, documentId: noteId, firstFailure }, () => deliver(id, noteId));
  showInNote(id, noteId, place);
}

function showInNote(processId: string, noteId: NoteId, place?: number): void {
  const view = viewOf(noteId);
  const block = { processId, ownerId: noteId, kind: 'transcribe', label: NAME } as const;
  if (view) insertProcessingBlock(view, place ?? view.state.selection.head, block);
}

function deliver(processId: string, noteId: NoteId): void {
  const section = { label: NAME, source: 'audio', blockId: makeTranscriptId(), text: WORDS } as const;
  const view = viewOf(noteId);
  const place = view && removeProcessingBlock(view, processId);
  if (view && place !== null) {
    void insertPlainTranscriptBlock(view, place, section);
    return;
  }
  const html = buildPlainTranscriptSectionHtml(section);
  changeNote(noteId, (text) => placeTranscriptInContent(text, html, section.blockId, processId));
  useBackgroundProcessingStore.getState().clear(processId);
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
