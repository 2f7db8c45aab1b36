/** Transcription of files and links. The sound goes up in pieces, each of which can be sent again alone. */
import type { ApiClient, FormOptions, JsonOptions, RequestOptions } from '../client';
import { formOf, namedFile } from './form';
import { path } from './path';

/**
 * 5,242,880 bytes. The server is told the index and the number of parts, so one upload must use
 * the same size throughout.
 */
const PART_BYTES = 5 * 1024 * 1024;

export interface NamedAudio {
  readonly audio: Blob;
  readonly filename?: string | undefined;
}

export interface AudioPart extends NamedAudio {
  /**
   * Counts from 0, so the last part has the index `totalParts - 1`.
   */
  readonly partIndex: number;
  readonly totalParts: number;
}

export interface TranscriptionChunk extends NamedAudio {
  readonly index: number;
  /**
   * Zero is sent, while null and undefined leave the field out; the same holds for `rms_level`.
   */
  readonly duration_seconds?: number | null | undefined;
  readonly rms_level?: number | null | undefined;
}

export function createTranscribeApi(client: ApiClient) {
  // Kept as a constant because `uploadOriginalAudio` calls it for each part and callers can also
  // use it to send a single part again.
  const uploadOriginalAudioPart = (jobId: string, part: AudioPart, options?: FormOptions) =>
    client.postFormData(path`/v1/transcribe/jobs/${jobId}/audio/original`, formOf(partFields(part)), options);

  return {
    createJob: (body: object, options?: JsonOptions) => client.postJson('/v1/transcribe/jobs', body, options),
    getJob: (jobId: string, options?: RequestOptions) => client.get(path`/v1/transcribe/jobs/${jobId}`, options),
    deleteJob: (jobId: string, options?: RequestOptions) => client.delete(path`/v1/transcribe/jobs/${jobId}`, options),
    // Sends JSON about a chunk without any sound; `uploadChunk` sends the sound itself in a form.
    registerChunk: (jobId: string, body: object) => client.postJson(path`/v1/transcribe/jobs/${jobId}/chunks`, body),
    uploadChunk: (jobId: string, chunk: TranscriptionChunk, options?: FormOptions) => {
      const { index, duration_seconds, rms_level, audio, filename } = chunk;
      // A chunk without any name is called after its index, such as `3.bin`.
      const file = namedFile(audio, filename, `${index}.bin`);
      const form = formOf({ index, duration_seconds, rms_level, audio: file });
      return client.postFormData(path`/v1/transcribe/jobs/${jobId}/chunks/upload`, form, options);
    },
    // The query carries `start` even when the caller gives none, as `start=0`.
    getUploadState: (jobId: string, start = 0, options?: RequestOptions) =>
      client.get(path`/v1/transcribe/jobs/${jobId}/uploads?start=${start}`, options),
    uploadOriginalAudioPart,
    /** Sends the parts one after another; the answer to the last is the result. */
    uploadOriginalAudio: async (jobId: string, { audio, filename }: NamedAudio, options?: FormOptions) => {
      // Exactly 10,485,760 bytes make 2 parts, and one byte more makes 3. Empty sound would give
      // 0, so at least one part is sent.
      const totalParts = Math.max(1, Math.ceil(audio.size / PART_BYTES));
      let answer: unknown;
      for (let partIndex = 0; partIndex < totalParts; partIndex++) {
        // The end of the last slice may lie beyond the sound, where `slice` stops at its size. A
        // slice is a plain Blob without the file's name or type: the type is passed on here, but
        // without a `filename` the part is called `original.bin`.
        const part = audio.slice(partIndex * PART_BYTES, (partIndex + 1) * PART_BYTES, audio.type);
        const named = { partIndex, totalParts, audio: part, filename };
        // Each part waits for the one before it. A failure ends the loop and reaches the caller,
        // and calling again starts from part 0; to go on from the failed part, use
        // `uploadOriginalAudioPart`.
        answer = await uploadOriginalAudioPart(jobId, named, options);
      }
      return answer;
    },
    uploadRestoredAudioPart: (part: AudioPart & { readonly sha256: string }, options?: FormOptions) => {
      // The parts of restored audio carry no job id; the hash is sent with each of them beside the
      // usual part fields.
      const form = formOf({ sha256: part.sha256, ...partFields(part) });
      return client.postFormData('/v1/transcribe/restored-audio', form, options);
    },
    splitOriginal: (jobId: string, options?: JsonOptions) =>
      client.postJson(path`/v1/transcribe/jobs/${jobId}/split-original`, {}, options),
    // Without a body an empty object is posted, so the request is JSON all the same.
    run: (jobId: string, body: object = {}, options?: JsonOptions) =>
      client.postJson(path`/v1/transcribe/jobs/${jobId}/run`, body, options),
    getResult: (jobId: string, options?: RequestOptions) =>
      client.get(path`/v1/transcribe/jobs/${jobId}/result`, options),
    getPartial: (jobId: string, options?: RequestOptions) =>
      client.get(path`/v1/transcribe/jobs/${jobId}/partial`, options),
    separateSpeakers: (jobId: string, options?: JsonOptions) =>
      client.postJson(path`/v1/transcribe/jobs/${jobId}/speakers`, {}, options),
    /** How many of the words found their speaker in the note. */
    reportSpeakersDelivery: (
      jobId: string,
      { placed, total }: { readonly placed: number; readonly total: number },
      options?: JsonOptions,
    ) => {
      const counts = { placed_words: placed, total_words: total };
      return client.postJson(path`/v1/transcribe/jobs/${jobId}/speakers/delivery`, counts, options);
    },
    // The path travels as one query value, so its slashes are encoded too: `../a b` becomes
    // `..%2Fa%20b`.
    audioUrl: (audioPath: string, options?: RequestOptions) =>
      client.get(path`/v1/transcribe/audio-url?path=${audioPath}`, options),
    fromUrl: (body: object, options?: JsonOptions) => client.postJson('/v1/transcribe/from-url', body, options),
    fromUrlAsJob: (body: object, options?: JsonOptions) =>
      client.postJson('/v1/transcribe/from-url-job', body, options),
  };
}

/**
 * Gives both kinds of part upload the same field names. The index 0 of the first part is kept,
 * since `formOf` drops only null, undefined and empty strings.
 */
function partFields({ partIndex, totalParts, audio, filename }: AudioPart) {
  return { part_index: partIndex, total_parts: totalParts, audio: namedFile(audio, filename, 'original.bin') };
}
