/** Tells an open note where the cloud keeps the recordings behind a note's transcripts. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { registerTranscriptAudioProvider } from '@/editor/plugins/transcript/section/audio-providers';
import { api } from '@/foundation/cloud/api/api';
import { reportError } from '@/foundation/failures/report-error';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { documentsBackend } from '@/workspace/notes/documents-backend';

/** Gives the function that ends it. */
export function provideRecordings(noteId: string, view: EditorView): () => void {
  /** By the ids of their sections. */
  let addresses: ReadonlyMap<unknown, string | null | undefined> = new Map();
  /** The address of a recording that has just been transcribed. */
  const addressOfJob = (blockId: string) =>
    useTranscriptionStore.getState().jobs.find((job) => job.blockId === blockId)?.audioUrl;
  const provider = {
    owns: (editor: EditorView) => editor === view,
    get(blockId: string | undefined) {
      const audioUrl = blockId && (addresses.get(blockId) ?? addressOfJob(blockId));
      return audioUrl ? { audioUrl } : null;
    },
    deleteAudio: (_: unknown, address: string) => api.transcribe.deleteJob(address.split('/').at(-1) ?? ''),
    deleteBlocked: () => null,
  };
  let end = registerTranscriptAudioProvider(provider);
  let isOver = false;
  const read = async () => {
    const kept = await documentsBackend.listTranscriptions(noteId);
    if (isOver) return;
    addresses = new Map(kept.map(({ block_id: blockId, audio_url: address }) => [blockId, address]));
    // Sections look again when a provider comes.
    end();
    end = registerTranscriptAudioProvider(provider);
  };
  read().catch((failure: unknown) => reportError('window.recordings', failure));
  return () => {
    isOver = true;
    end();
  };
}
