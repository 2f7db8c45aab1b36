/** Dictation: what somebody says becomes text. */
import type { ApiClient, FormOptions, JsonOptions } from '../client';
import { formOf, recordingFile } from './form';
import { path } from './path';

/**
 * The three picked options steer the request and never become form fields. Of the rest only the
 * audio is required, and their names are already those of the form.
 */
export interface DictateRequest extends Pick<FormOptions, 'signal' | 'beforeSend' | 'onResponseHeaders'> {
  readonly capture_lease_id?: string | undefined;
  readonly request_id?: string | undefined;
  readonly audio: Blob;
  readonly session_id?: string | undefined;
  readonly clean?: boolean | undefined;
  readonly is_final?: boolean | undefined;
  readonly language?: string | undefined;
  readonly prompt?: string | undefined;
  readonly destination_class?: string | undefined;
  readonly destination_app?: string | undefined;
  readonly custom_prompt?: string | undefined;
  readonly practice?: boolean | undefined;
}

export function createDictateApi(client: ApiClient) {
  return {
    cleanText: (body: object, options?: JsonOptions) => client.postJson('/v1/dictate/clean', body, options),
    // Takes the options out first, so that what remains in request is content for the form.
    send: ({ signal, beforeSend, onResponseHeaders, ...request }: DictateRequest) => {
      // The fields are written out one by one, so a new one in DictateRequest isn't sent until it
      // is added here too. For practice, false becomes undefined, the same as not given, while
      // clean and is_final hand their false on to formOf.
      const form = formOf({
        capture_lease_id: request.capture_lease_id,
        request_id: request.request_id,
        audio: recordingFile(request.audio, ['webm', 'ogg']),
        session_id: request.session_id,
        clean: request.clean,
        is_final: request.is_final,
        language: request.language,
        prompt: request.prompt,
        destination_class: request.destination_class,
        destination_app: request.destination_app,
        custom_prompt: request.custom_prompt,
        practice: request.practice || undefined,
      });
      return client.postFormData('/v1/dictate', form, { signal, beforeSend, onResponseHeaders });
    },
    /** What became of an earlier dictation. */
    operation: (id: string) => client.get(path`/v1/usage/operations/${id}`),
  };
}
