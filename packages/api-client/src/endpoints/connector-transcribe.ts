/** Transcription for connected assistants. They hand files over through upload links. */
import type { ApiClient, JsonOptions, RequestOptions } from '../client';
import { path, withQuery } from './path';

/**
 * One piece of a file. The values are passed on unchecked, so offset and totalBytes must fit the
 * body that goes with them.
 */
export interface UploadPart {
  readonly offset: number;
  readonly totalBytes: number;
  readonly fileName: string;
  readonly body: Blob | BufferSource;
}

export function createConnectorTranscribeApi(client: ApiClient) {
  return {
    start: (body: object, options?: JsonOptions) => client.postJson('/v1/transcribe/connector/start', body, options),
    // The default body lets a call without arguments still post a JSON object.
    uploadLink: (body: object = {}, options?: JsonOptions) =>
      client.postJson('/v1/transcribe/connector/upload-links', body, options),
    status: (id: string, options?: RequestOptions) => client.get(path`/v1/transcribe/connector/${id}`, options),
    result: (id: string, options?: RequestOptions) => client.get(path`/v1/transcribe/connector/${id}/result`, options),
    // Takes the id of an upload, as do the three methods after it; status and result put theirs in
    // another place of the address, so the two kinds can't be swapped.
    upload: (id: string, options?: RequestOptions) => client.get(path`/v1/transcribe/connector/uploads/${id}`, options),
    uploadPart: (id: string, { offset, totalBytes, fileName, body }: UploadPart, options?: RequestOptions) => {
      // The request's body is the piece alone, so its details travel in the query, under the names
      // the server uses.
      const place = { offset, total_bytes: totalBytes, file_name: fileName };
      return client.putBlob(withQuery(path`/v1/transcribe/connector/uploads/${id}/parts`, place), body, options);
    },
    finishUpload: (id: string, options?: JsonOptions) =>
      client.postJson(path`/v1/transcribe/connector/uploads/${id}/finish`, {}, options),
    confirmUpload: (id: string, options?: JsonOptions) =>
      client.postJson(path`/v1/transcribe/connector/uploads/${id}/confirm`, {}, options),
  };
}
