/**
 * Speech to text and back: dictation, live meetings, links and files, and reading aloud. Each run of a speech service
 * costs, so those calls must name their request and a repeated one isn't run, or charged, twice.
 */
import { action } from '../action';
import { DESKTOP_SURFACES, dataOutput, idString, openObject } from '../define';
import { flag, list, object, text, url } from '../json-schema';
import { textWindowFields } from '../schemas';

/**
 * Declares the speech actions, which follow two paths. Dictation, live chunks and synthesis give
 * their result in the same call. Links and files become jobs: the starting call leads to a job_id,
 * get_transcribe_job tells how far it is, and get_transcribe_result returns the text once it is
 * finished. Both bases go to the rest handler, so the two desktop actions override the handler and
 * the surfaces after the spread.
 */
const read = { domain: 'voice', scope: 'voice.use', risk: 'read', handlerBackend: 'rest' } as const;
/**
 * Has the same scope as the read base; only the risk sets the two apart.
 */
const run = { domain: 'voice', scope: 'voice.use', risk: 'consequential', handlerBackend: 'rest' } as const;

/**
 * Used for the status check. Reading the result takes text window fields too, so that action
 * builds its own schema.
 */
const byJob = object({ job_id: idString() }, ['job_id']);

export const voiceActions = [
  action('voice.dictate', 'quenvarlis_dictate', function () {
    // The limit counts Base64 characters, not bytes. Four characters carry three bytes, so
    // 36,000,000 of them hold about 27 MB of audio, slightly less with a data-URL prefix.
    return {
      ...run,
      title: 'Transcribir un dictado',
      description: 'Transcribe speech from an audio clip with Quenvarlis. Returns the transcribed text.',
      verb: 'dictate',
      result: 'text',
      requireRequestId: true,
      inputSchema: object(
        {
          audio_base64: text(1, 36_000_000, 'Base64-encoded audio (webm/wav). May include a data-URL prefix.'),
          language: text(2, 16, "ISO language code such as 'en' or 'es'. Auto-detected if omitted."),
          prompt: text(0, 4000, 'Optional context prompt to improve accuracy.'),
        },
        ['audio_base64'],
      ),
    };
  }),
  action('voice.transcribe_live', 'quenvarlis_live_transcribe', function () {
    // Each chunk is a request of its own: a retry should keep its request id, while the next chunk
    // needs a new one or it would pass for a repeat. The 12,000,000 characters hold about 9 MB.
    // Without translate_to, only the transcription is asked for.
    return {
      ...run,
      title: 'Transcribir audio en vivo',
      description:
        'Send an audio chunk for live meeting transcription. Returns the transcribed segment with optional translation.',
      verb: 'transcribe_live',
      result: 'text',
      requireRequestId: true,
      inputSchema: object(
        {
          audio_base64: text(1, 12_000_000, 'Base64-encoded audio chunk.'),
          translate_to: text(2, 16, "Target language code for inline translation, such as 'es' or 'fr'."),
        },
        ['audio_base64'],
      ),
    };
  }),
  action('voice.transcribe_url', 'quenvarlis_transcribe_url', function () {
    // Marked openWorld because the media is fetched from a public link. A long recording may not
    // be ready when the call returns, so a status other than completed is no failure: the caller
    // keeps the job_id and asks again later, without starting a second job.
    return {
      ...run,
      title: 'Transcribir desde una URL',
      description:
        "Transcribe audio or video from a public link, up to 10 hours and 5 GB, and save the text as a new note in the user's Quenvarlis. Supports separating speakers. Returns the transcription status with its job_id, and the note once it is ready. When the status is not completed yet, call quenvarlis_get_transcribe_job with that job_id later.",
      verb: 'transcribe_url',
      result: 'text',
      openWorld: true,
      requireRequestId: true,
      inputSchema: object(
        {
          url: url(1, 4096, 'Public HTTPS URL of the audio or video file.'),
          language: text(2, 16, 'ISO language code. Auto-detected if omitted.'),
          enable_diarization: flag('Identify different speakers. Default: false.'),
        },
        ['url'],
      ),
    };
  }),
  action('voice.transcribe_attachment', 'quenvarlis_transcribe_attachment', function () {
    /** A file as chat clients pass it. They add fields of their own, so it stays open. */
    const attachedFile = {
      ...object(
        {
          download_url: text(1, 8192),
          file_id: text(0, 500),
          mime_type: text(0, 200),
          file_name: text(0, 500),
        },
        ['download_url'],
        'The file the user attached in the chat, as the client passes it.',
      ),
      additionalProperties: true,
    };
    // No field is required, since a call without file is the second way in: it returns a link that
    // works for one upload within an hour. In the file schema above, additionalProperties comes
    // after the spread so that it wins over whatever the helper sets; otherwise a client's extra
    // fields could make the attachment invalid. Only download_url is needed from the client.
    return {
      ...run,
      title: 'Transcribir un archivo de la persona',
      description:
        "Transcribe an audio or video file from the user's device, up to 10 hours and 5 GB, and save the text as a new note. When the user attached the file in this chat and the client passes it, send it in file. Otherwise call without file: the result has a single-use upload_url to the user's Quenvarlis account, valid for one hour. Give that link to the user and ask them to upload the file there. Check progress with quenvarlis_get_transcribe_job and the job_id.",
      verb: 'transcribe_attachment',
      result: 'entity',
      openWorld: true,
      surfaces: ['mcp', 'cli'],
      inputSchema: object({
        file: attachedFile,
        language: text(2, 16, 'ISO language code. Auto-detected if omitted.'),
        enable_diarization: flag('Separate speakers. Default: false.'),
      }),
    };
  }),
  action('voice.synthesize', 'quenvarlis_text_to_speech', function () {
    // The result is a URL to the audio, not the audio itself. The property named text doesn't hide
    // the imported helper of the same name, because a property key creates no variable.
    return {
      ...run,
      title: 'Generar voz',
      description: 'Convert text to speech with Quenvarlis. Returns a URL to the generated audio file.',
      verb: 'synthesize',
      result: 'audio',
      requireRequestId: true,
      inputSchema: object(
        {
          text: text(1, 100_000, 'Text to synthesize.'),
          voice: text(0, 120, 'Quenvarlis voice identifier.'),
          language: text(2, 16, "Language code such as 'en-US'."),
        },
        ['text'],
      ),
    };
  }),
  action('voice.list_voices', 'quenvarlis_list_voices', function () {
    // Lists the voices from which the voice field of voice.synthesize can be chosen. The output
    // schema leaves each voice open, so no field in it is promised.
    return {
      ...read,
      title: 'Listar voces',
      description: 'List available TTS voices.',
      verb: 'list_voices',
      result: 'collection',
      inputSchema: object({}),
      outputSchema: dataOutput({ voices: list(openObject()) }),
    };
  }),
  action('voice.transcribe_file', 'quenvarlis_transcribe_file', function () {
    // Here the audio travels inside the call, up to the same 36,000,000 characters as a dictation,
    // instead of through a link. handlerBackend stands below the spread so that desktop replaces
    // the rest value of the base.
    return {
      ...run,
      title: 'Transcribir un archivo',
      description: 'Start a file transcription job. Requires a surface that can upload audio bytes.',
      verb: 'transcribe_file',
      result: 'entity',
      handlerBackend: 'desktop',
      surfaces: DESKTOP_SURFACES,
      inputSchema: object({ audio_base64: text(1, 36_000_000), filename: text(0, 500), language: text(2, 16) }, [
        'audio_base64',
      ]),
      authNotes: 'Desktop-only. Omitted from MCP/CLI/assistant: CLI uses remote MCP and there is no local CLI runner.',
    };
  }),
  action('voice.get_transcribe_job', 'quenvarlis_get_transcribe_job', function () {
    // Asking for the status is a read, so it can be repeated while a job runs. It names the note
    // that holds the text; the text itself comes from get_transcribe_result.
    return {
      ...read,
      title: 'Consultar trabajo de transcripción',
      description:
        'Get the status of a transcription job, including one started from a link or a file in this chat. When it is completed, the result names the note that holds the text.',
      verb: 'get_transcribe_job',
      result: 'entity',
      inputSchema: byJob,
    };
  }),
  action('voice.get_transcribe_result', 'quenvarlis_get_transcribe_result', function () {
    // Meant for a job that has finished. A recording may last up to 10 hours, so the window fields
    // are offered for long transcripts, though only job_id is required.
    return {
      ...read,
      title: 'Obtener resultado de transcripción',
      description:
        'Get the finished transcript text of a job, including one started from a link or a file in this chat.',
      verb: 'get_transcribe_result',
      result: 'text',
      inputSchema: object({ job_id: idString(), ...textWindowFields }, ['job_id']),
    };
  }),
  action('voice.cancel_dictation', 'quenvarlis_cancel_dictation', function () {
    // The later risk replaces the consequential one of the base, since stopping keeps the audio
    // already saved. It takes a dictation session_id, not a job_id, and even that may be left out.
    return {
      ...run,
      title: 'Cancelar dictado local',
      description: 'Cancel an in-progress local dictation session without discarding saved audio.',
      verb: 'cancel_dictation',
      risk: 'reversible',
      result: 'operation',
      handlerBackend: 'desktop',
      surfaces: DESKTOP_SURFACES,
      inputSchema: object({ session_id: text(0, 200) }),
      authNotes: 'Desktop-only local session control.',
    };
  }),
];
