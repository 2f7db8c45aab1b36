/**
 * What a chat program learns of a transcription that goes on without it, and what it shall do next. Such jobs end in a note; other
 * ones, which the app starts, are told apart by their ids.
 */
import { fieldsOf } from '@quenvarlis/api-client';

export function isConnectorTranscribeJobId(id: string): boolean {
  return id.startsWith('ct_');
}

const DONE =
  "The transcript is saved as a note in the user's Quenvarlis. Tell the user, and read it with quenvarlis_get_transcribe_result or quenvarlis_get_document if they want it in the chat.";
const UNDER_WAY =
  'Quenvarlis keeps working on it even if the chat moves on. Tell the user the text will appear as a note, and call quenvarlis_get_transcribe_job with this job_id when they ask how it is going.';

export function connectorTranscribeJobSummary(job: unknown): object {
  const { id, status, title, file_name, seconds, total_chunks, processed_chunks } = fieldsOf(job);
  const name = title ?? file_name;
  return {
    job_id: id,
    status,
    ...(typeof name === 'string' && name && { name }),
    ...(typeof seconds === 'number' && seconds !== 0 && { minutes: Math.max(1, Math.round(seconds / 60)) }),
    ...(Number(total_chunks) > 0 && { progress: `${Number(processed_chunks)}/${Number(total_chunks)}` }),
    ...outcomeOf(fieldsOf(job)),
  };
}

function outcomeOf({ status, note_id, note_ids, error }: Readonly<Record<string, unknown>>): object {
  switch (status) {
    case 'completed': {
      const hasMore = Array.isArray(note_ids) && note_ids.length > 1;
      return { note_id, ...(hasMore && { note_ids }), next_step: DONE };
    }
    case 'downloading':
    case 'preparing':
    case 'transcribing':
    case 'saving':
      return { next_step: UNDER_WAY };
    case 'failed':
      return { error };
    default:
      return {};
  }
}

const UPLOAD = [
  'Give the user this link as is.',
  'It opens their Quenvarlis account, where they upload the file.',
  'It works once and for one hour.',
  'The text then appears as a note, and quenvarlis_get_transcribe_job with this job_id tells when it is ready.',
].join(' ');

export function transcribeUploadLinkSummary(link: unknown): object {
  const { id, status, upload_url, expires_in_seconds } = fieldsOf(link);
  const expires_in_minutes = Math.round(Number(expires_in_seconds) / 60);
  return { job_id: id, status, upload_url, expires_in_minutes, next_step: UPLOAD };
}

/** A file that the person put into the chat; null where the program has no address for it. */
export function attachedFileReference(value: unknown): { url: string; fileName?: string; mimeType?: string } | null {
  const { download_url: url, file_name, mime_type } = fieldsOf(value);
  if (typeof url !== 'string' || !/^https?:\/\//i.test(url)) return null;
  return {
    url,
    ...(typeof file_name === 'string' && file_name && { fileName: file_name }),
    ...(typeof mime_type === 'string' && mime_type && { mimeType: mime_type }),
  };
}

/** An empty transcript says why it is empty. */
export function markNoSpeech(result: unknown): unknown {
  const { text } = fieldsOf(result);
  if (typeof text !== 'string' || text.trim()) return result;
  const notice =
    'No speech was detected in this audio. The transcript is empty, nothing failed. Tell the user and offer to try again with another file or language.';
  return { ...fieldsOf(result), no_speech: true, notice };
}
