/** Lets an open note be transcribed into: recordings begin at a place in it, and their texts come there while somebody writes. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type DraftSaver, registerDraftSaver } from '@/recordings/inline-processing/draft-savers';
import { insertProcessingBlock, removeProcessingBlock } from '@/recordings/inline-processing/placement';
import { type CaptureOptions, registerMediaStarter } from '@/recordings/inline-processing/registries';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { insertPlainTranscriptBlock, insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { registerProcess } from '@/workspace/processes/register-process';

/** Gives the function that ends it. */
export function takeTranscripts(noteId: string, view: EditorView, saveNow: () => Promise<void>): () => void {
  const save: DraftSaver = async (transcript, processId) => {
    // Rejects instead of returning, so that a transcript that was not placed does not count as
    // saved.
    if (view.isDestroyed) throw new Error('The note has been closed.');
    // The text takes the place of its processing block, which is removed first. If the block is
    // gone, the text goes to the end of the note. Position 0 is a valid place, hence `??` and not
    // `||`.
    const place = removeProcessingBlock(view, processId) ?? view.state.doc.content.size;
    const isPlaced = await (transcript.turns.length > 0
      ? insertTranscriptTurnsBlock(view, place, transcript)
      : insertPlainTranscriptBlock(view, place, transcript));
    if (!isPlaced) throw new Error('The note takes no transcript.');
    // The saver resolves only after the note itself is saved, not when the text merely stands in
    // the editor.
    await saveNow();
  };
  const ends = [
    registerDraftSaver({ kind: 'note', id: noteId }, save),
    registerMediaStarter(view, (file, position, options) => transcribeAt(noteId, view, file, position, options)),
  ];
  return () => ends.forEach((end) => end());
}

export function transcribeAt(
  noteId: string,
  view: EditorView,
  file: File,
  position: number,
  options: CaptureOptions,
): void {
  // Comes first because its id ties the rest together: the block carries it, the job gets it, and
  // `save` finds the block by it.
  const { id: processId } = registerProcess({
    type: 'transcribe_file',
    title: file.name,
    stageLabelKey: 'transcribe.stagePreparing',
    documentId: noteId,
  });
  insertProcessingBlock(view, position, { processId, ownerId: noteId, kind: 'transcribe', label: file.name });
  const destination = { kind: 'note', id: noteId } as const;
  // `options` is spread first, so the id and the destination set here win. The destination names
  // the same note as the saver registered in `takeTranscripts`.
  void useTranscriptionStore.getState().createJob(file, { ...options, processId, destination });
}
