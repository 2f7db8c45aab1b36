/** The reader: its documents, and for each how far somebody read, the bookmarks and the annotations. */
import type { ApiClient, RequestOptions } from '../client';
import { fieldsOf } from '../json';
import { formOf, namedFile } from './form';
import { path, withQuery } from './path';
import { withTaskWaitRetry } from './task-request';

export interface ImportRequest {
  readonly file: Blob;
  readonly filename?: string | undefined;
  /**
   * Left out of the form when unset, while false is sent as "false".
   */
  readonly force_ocr?: boolean | undefined;
  /** Keeps the document in the reader; so by default. */
  readonly save?: boolean | undefined;
  readonly language_hint?: string | undefined;
}

export interface DocumentQuery {
  readonly limit?: number | undefined;
  /**
   * Null, undefined and an empty string alike add nothing to the query, so a first page needs no
   * special case.
   */
  readonly cursor?: string | null | undefined;
  readonly q?: string | undefined;
}

export function createReaderApi(client: ApiClient) {
  return {
    importFile: (request: ImportRequest, options?: RequestOptions) =>
      client.postFormData('/v1/reader/import-file', importForm(request), options),
    importUrl: (body: object) => {
      const importIt = () => client.postJson('/v1/reader/import-url', body);
      // The body has no declared fields, so the task id is looked up by name. With one, the import
      // is repeated while the server has it wait, two minutes at most; no signal is passed, so the
      // caller can't end that wait early.
      return fieldsOf(body)['assistant_task_id'] ? withTaskWaitRetry(importIt) : importIt();
    },
    listDocuments: ({ limit, cursor, q }: DocumentQuery = {}) =>
      client.get(withQuery('/v1/reader/documents', { limit, cursor, q })),
    // Ids are encoded by the `path` tag here and below. A plain template string would let a slash
    // in an id change the endpoint.
    getProgress: (id: string) => client.get(path`/v1/reader/progress/${id}`),
    upsertProgress: (id: string, body: object) => client.putJson(path`/v1/reader/progress/${id}`, body),
    listBookmarks: (id: string) => client.get(path`/v1/reader/bookmarks/${id}`),
    createBookmark: (body: object) => client.postJson('/v1/reader/bookmarks', body),
    deleteBookmark: (id: string) => client.delete(path`/v1/reader/bookmarks/${id}`),
    listAnnotations: (id: string) => client.get(path`/v1/reader/annotations/${id}`),
    createAnnotation: (body: object) => client.postJson('/v1/reader/annotations', body),
    updateAnnotation: (id: string, body: object) => client.patchJson(path`/v1/reader/annotations/${id}`, body),
    deleteAnnotation: (id: string) => client.delete(path`/v1/reader/annotations/${id}`),
  };
}

/**
 * Used by the waiting import, which gives no request id, and by the job start, which does so that
 * the start can be cancelled by name. An explicit `save: false` is kept, because only null or
 * undefined becomes true.
 */
export function importForm(request: ImportRequest, requestId?: string): FormData {
  return formOf({
    file: namedFile(request.file, request.filename, 'upload.bin'),
    force_ocr: request.force_ocr,
    save: request.save ?? true,
    language_hint: request.language_hint,
    request_id: requestId,
  });
}
