/** The workbench's recording, kept in the cloud for whoever is signed in. */
import { fieldsOf } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import tones from './tones.ogg';

/** Sends the recording up as a transcription does. */
export async function keepInCloud() {
  const audio = await (await fetch(tones)).blob();
  const id = String(fieldsOf(await api.transcribe.createJob({}))['id']);
  const answer = fieldsOf(await api.transcribe.uploadOriginalAudio(id, { audio, filename: 'tones.ogg' }));
  return { id, url: String(answer['audio_url']) };
}
