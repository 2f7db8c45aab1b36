/** Speech to text and back. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import { withTextWindow } from '../notes/bounded-documents';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';
import { base64ToBlob } from './base64-blob';
import {
  attachedFileReference,
  connectorTranscribeJobSummary,
  isConnectorTranscribeJobId,
  markNoSpeech,
  transcribeUploadLinkSummary,
} from './transcription-jobs';

export const voiceTools = {
  // No type is given for the audio, so it goes out as audio/webm, the default of base64ToBlob.
  quenvarlis_dictate: async (
    { audio_base64, language, prompt }: ActionInput<'voice.dictate'>,
    { dictate }: ToolServices,
  ) => toolResult(await dictate.send({ audio: base64ToBlob(audio_base64), language, prompt })),

  quenvarlis_live_transcribe: async (
    { audio_base64, translate_to }: ActionInput<'voice.transcribe_live'>,
    { live }: ToolServices,
  ) => toolResult(await live.sendChunk({ audio: base64ToBlob(audio_base64), translate_to })),

  // Returns as soon as the job is started. The transcript isn't part of the answer; its summary
  // tells how to ask for it by job_id.
  quenvarlis_transcribe_url: async (
    { url, language, enable_diarization }: ActionInput<'voice.transcribe_url'>,
    { connectorTranscribe }: ToolServices,
  ) => {
    const job = await connectorTranscribe.start({ url, language, enable_diarization });
    return toolResult(connectorTranscribeJobSummary(job));
  },

  quenvarlis_transcribe_attachment: async (
    { file, language, enable_diarization }: ActionInput<'voice.transcribe_attachment'>,
    { connectorTranscribe }: ToolServices,
  ) => {
    const options = { language, enable_diarization };
    const attached = attachedFileReference(file);
    // Without a web address for the file there is nothing to start yet, so the user gets a link
    // for uploading it. Both ways take the same options, and both answer with a job_id.
    if (!attached) return toolResult(transcribeUploadLinkSummary(await connectorTranscribe.uploadLink(options)));
    const { url, fileName: file_name, mimeType: mime_type } = attached;
    const job = await connectorTranscribe.start({ url, attached: true, file_name, mime_type, ...options });
    return toolResult(connectorTranscribeJobSummary(job));
  },

  quenvarlis_text_to_speech: async (
    { text, voice, language, request_id = '' }: ActionInput<'voice.synthesize'>,
    { tts }: ToolServices,
  ) => toolResult(await tts.synthesize({ text, voice, language, ...speechRequest(request_id) })),

  quenvarlis_list_voices: async (_input: ActionInput<'voice.list_voices'>, { tts }: ToolServices) =>
    toolResult(await tts.voices()),

  // The id alone decides which service is asked. Only "ct_" jobs are summarized; the answer about
  // others is passed on as it came.
  quenvarlis_get_transcribe_job: async (
    { job_id }: ActionInput<'voice.get_transcribe_job'>,
    { connectorTranscribe, transcribe }: ToolServices,
  ) =>
    toolResult(
      isConnectorTranscribeJobId(job_id)
        ? connectorTranscribeJobSummary(await connectorTranscribe.status(job_id))
        : await transcribe.getJob(job_id),
    ),

  quenvarlis_get_transcribe_result: async (
    { job_id, ...window }: ActionInput<'voice.get_transcribe_result'>,
    { connectorTranscribe, transcribe }: ToolServices,
  ) => {
    // The method is called apart from its family, so neither of the two may depend on "this".
    const family = isConnectorTranscribeJobId(job_id) ? connectorTranscribe.result : transcribe.getResult;
    // Whether there was speech is judged on the whole text, before the window is applied.
    // Otherwise a window without words could pass for an empty recording.
    return toolResult(withTextWindow(fieldsOf(markNoSpeech(await family(job_id))), 'text', window));
  },
} satisfies ToolFamily;

/** The id by which the service knows speech that it has made and charged already. It takes few signs. */
function speechRequest(requestId: string): { request_id?: string } {
  // Other signs become "-", one for one, so the length stays: "note 12/a" is sent as "note-12-a".
  const request_id = requestId.replace(/[^\w:-]/g, '-');
  // An id outside 8 to 200 signs is left out and the speech is requested without one. That is also
  // what happens to the empty default.
  return request_id.length >= 8 && request_id.length <= 200 ? { request_id } : {};
}
