/** Documents become text while the caller waits. Long ones go through `createDocumentJobsApi`. */
import type { ApiClient, RequestOptions } from '../client';
import { formOf, namedFile } from './form';
import { withTaskWaitRetry } from './task-request';

/** What is converted is a file, or one that the server already has. */
export interface ConvertRequest {
  readonly mode?: string | undefined;
  readonly file?: Blob | undefined;
  readonly storageId?: string | undefined;
  readonly filename?: string | undefined;
  readonly contentType?: string | undefined;
  readonly forceOcr?: boolean | undefined;
  readonly languageHint?: string | undefined;
  /**
   * Zero is sent as "0", while null and undefined leave the field out.
   */
  readonly maxOcrPages?: number | null | undefined;
  /**
   * Names the request to the server; `cancelRequest` in the job calls uses the same name when no
   * job id is known.
   */
  readonly requestId?: string | undefined;
  readonly rereadOldScan?: boolean | undefined;
  readonly assistantTaskId?: string | undefined;
}

export function createDocumentsApi(client: ApiClient) {
  return {
    suggestEditorialPass: (body: object) => client.postJson('/v1/documents/provider/editorial-pass', body),
    convert: (request: ConvertRequest, options?: RequestOptions) => {
      // The form is filled inside the closure, so a repeated try sends a new one.
      const convert = () => client.postFormData('/v1/documents/convert', convertForm(request), options);
      // Only a request that belongs to an assistant task is repeated while the server answers that
      // it must wait; others are sent once.
      return request.assistantTaskId ? withTaskWaitRetry(convert, options) : convert();
    },
  };
}

/**
 * Shared by the waiting conversion and the job start, so both send the same fields. `force_ocr`
 * goes out as "false" when unset, but `reread_old_scan` is sent only when true.
 */
export function convertForm(request: ConvertRequest): FormData {
  const { file, filename } = request;
  return formOf({
    mode: request.mode,
    file: file && namedFile(file, filename, 'document.bin'),
    storage_id: request.storageId,
    filename,
    content_type: request.contentType,
    force_ocr: request.forceOcr ?? false,
    language_hint: request.languageHint,
    max_ocr_pages: request.maxOcrPages,
    request_id: request.requestId,
    reread_old_scan: request.rereadOldScan || undefined,
    assistant_task_id: request.assistantTaskId,
  });
}
