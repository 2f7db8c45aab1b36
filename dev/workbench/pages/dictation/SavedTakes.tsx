/** The recordings that the computer has kept, also of dictations that a closed window left. Each can still become text. */
import { useEffect, useState } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import { listRecoveryRecordings, type RecoveryRecording } from '@/recordings/audio/backup/recovery-recordings';
import { transcribeRecordedTake } from '@/recordings/dictation/recorded-take';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { Button } from '@/ui/Button';

export function SavedTakes({ onText }: { readonly onText: (text: string) => void }) {
  const [recordings, setRecordings] = useState<readonly RecoveryRecording[]>([]);
  const createRecordingJob = useTranscriptionStore((state) => state.createRecordingJob);
  const [busy, setBusy] = useState<string>();
  useEffect(() => {
    const read = async () => setRecordings(await listRecoveryRecordings());
    void read();
    const timer = setInterval(() => void read(), 1000);
    return () => clearInterval(timer);
  }, []);
  const transcribe = async (recording: RecoveryRecording) => {
    setBusy(recording.path);
    try {
      onText(await transcribeRecordedTake(recording));
    } catch (failure) {
      reportError('workbench.dictation', failure);
    } finally {
      setBusy(undefined);
    }
  };
  return (
    <>
      <h3>On the disk</h3>
      {recordings.length === 0 && <p>Nothing. Recordings are kept where there is a desktop host.</p>}
      <ul aria-label="Recordings">
        {recordings
          .toSorted((a, b) => b.mtimeMs - a.mtimeMs)
          .slice(0, 10)
          .map((recording) => (
            <li key={recording.path} className="buttons">
              <span>{decodeURIComponent(recording.name)}</span>
              <span>{Math.round(recording.bytes / 1000)} kB</span>
              <Button
                variant="outline"
                size="sm"
                loading={busy === recording.path}
                onClick={() => void transcribe(recording)}
              >
                Make text of it
              </Button>
              <Button
                variant="outline"
                size="sm"
                onClick={() => void createRecordingJob({ recording }, 'A saved dictation', { diarization: false })}
              >
                Into a new note
              </Button>
            </li>
          ))}
      </ul>
    </>
  );
}
