/** What the question before a transcription says about the files that were chosen. */
import { formatClockDuration } from '@/domain/durations';
import type { Translate } from '@/foundation/i18n/use-t';
import { fileIdentity } from '../media/file-identity';
import { findTranscribedFile } from '../media/transcribed-files';
import type { RepeatedFileEntry } from './RepeatedFilesNotice';

/** The files that were transcribed before, also under other names. */
export async function repeatedFiles(files: readonly File[]): Promise<RepeatedFileEntry[]> {
  const identities = await Promise.all(files.map(fileIdentity));
  return identities.flatMap((identity) => {
    const previous = findTranscribedFile(identity);
    return previous ? [{ name: identity.name, previous }] : [];
  });
}

export function fileOptionSubtitle(t: Translate, seconds: number): string {
  const kind = t('editor.transcribe.optSubFile');
  return seconds > 0 ? `${kind} · ${formatClockDuration(seconds)}` : kind;
}
