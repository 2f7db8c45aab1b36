/** Lets an open text be transcribed into: recordings begin at a place in it, and their texts come there while somebody writes. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type DraftSaver, registerDraftSaver } from '@/recordings/inline-processing/draft-savers';
import { keepInOpenText } from '@/recordings/inline-processing/keep-in-open-text';
import {
  insertProcessingBlock,
  locateProcessingBlock,
  removeProcessingBlock,
} from '@/recordings/inline-processing/placement';
import { registerMediaStarter } from '@/recordings/inline-processing/registries';
import type { TranscriptionCaptureOptions, TranscriptionDestination } from '@/recordings/transcription/jobs/job';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { checkTranscriptionLink, linkLabel } from '@/recordings/transcription/links/check-link';
import { registerLinkTranscriptionRunner } from '@/recordings/transcription/links/link-runners';
import { transcriptionSourceAnchor } from '@/recordings/transcription/source-menu';
import { insertPlainTranscriptBlock, insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { addToOpenEditor } from '@/workspace/open-editors/entity-locks';
import { noteTarget } from '@/workspace/open-editors/open-editors';
import { registerProcess } from '@/workspace/processes/register-process';
import { translateNow } from '../translate';

/** A file, or a link that was checked. */
export type TranscriptionSource = File | string;

/** Gives the function that ends it. */
export function takeTranscripts(
  destination: TranscriptionDestination,
  view: EditorView,
  saveNow: () => Promise<void>,
): () => void {
  const { kind, id } = destination;
  const save: DraftSaver = (transcript, processId) =>
    addToOpenEditor(kind === 'note' ? noteTarget(id) : { kind, id }, view, async () => {
      const put = async () => {
        if (view.isDestroyed) throw new Error(translateNow('noteScreen.closed'));
        const place = removeProcessingBlock(view, processId) ?? view.state.doc.content.size;
        const isPlaced = await (transcript.turns.length > 0
          ? insertTranscriptTurnsBlock(view, place, transcript)
          : insertPlainTranscriptBlock(view, place, transcript));
        if (!isPlaced) throw new Error(translateNow('noteScreen.noTranscript'));
      };
      await keepInOpenText(view, transcript.blockId, put, saveNow);
    });
  const ends = [
    registerDraftSaver(destination, save),
    registerMediaStarter(
      view,
      (file, position, options) => void transcribeAt(destination, view, [file], position, options),
    ),
    registerLinkTranscriptionRunner({
      view: () => view,
      async run(url, options) {
        const position = transcriptionSourceAnchor()?.pos ?? view.state.selection.from;
        void transcribeAt(destination, view, [checkTranscriptionLink(url)], position, options);
      },
    }),
  ];
  return () => ends.forEach((end) => end());
}

/** Ends with the jobs. */
export async function transcribeAt(
  destination: TranscriptionDestination,
  view: EditorView,
  sources: readonly TranscriptionSource[],
  position: number,
  options: TranscriptionCaptureOptions,
): Promise<void> {
  // All places are taken at once, one below the other.
  let place = position;
  const jobs = sources.map((source) => {
    const processId = takePlace(destination, view, source, place);
    const block = locateProcessingBlock(view, processId);
    if (block) place = block.pos + block.size;
    return [source, { ...options, processId, destination }] as const;
  });
  await useTranscriptionStore.getState().createJobs(jobs);
}

/** Gives the id of the process that has the place. */
function takePlace(
  destination: TranscriptionDestination,
  view: EditorView,
  source: TranscriptionSource,
  place: number,
): string {
  const label = typeof source === 'string' ? linkLabel(source) : source.name;
  const { id: processId } = registerProcess({
    type: 'transcribe_file',
    title: label,
    stageLabelKey: 'transcribe.stagePreparing',
    documentId: destination.id,
  });
  insertProcessingBlock(view, place, { processId, ownerId: destination.id, kind: 'transcribe', label });
  return processId;
}
