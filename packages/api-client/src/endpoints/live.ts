/** Live capture: sound is written down and translated while it comes. */
import type { ApiClient } from '../client';
import { formOf, recordingFile } from './form';

export interface LiveChunk {
  readonly audio: Blob;
  readonly session_id?: string | undefined;
  /**
   * Zero is a real index and is sent as "0"; only a missing one is left out.
   */
  readonly chunk_index?: number | undefined;
  readonly translate_to?: string | undefined;
}

export function createLiveApi(client: ApiClient) {
  return {
    sendChunk: ({ audio, session_id, chunk_index, translate_to }: LiveChunk) => {
      // Only webm is recognised: "audio/webm;codecs=opus" becomes `audio.webm`, and a recording of
      // another type is named `audio.wav` but keeps its own type.
      const form = formOf({ audio: recordingFile(audio, ['webm']), session_id, chunk_index, translate_to });
      return client.postFormData('/v1/live/chunk', form);
    },
  };
}
