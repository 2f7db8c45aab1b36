/** Stands in for the menu that asks what to transcribe: into the open note where it was asked for there, otherwise into a new one. */
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import type { SpeechEngine } from '@dev/host/media/bridge';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { startNotesCapture } from '@/recordings/transcription/jobs/start-notes-capture';
import { transcriptionSourceAnchor, useTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Checkbox } from '@/ui/Choice';
import { speechEngine } from '../../host';
import { transcribeAt } from './transcripts';

interface TranscribeToolsProps {
  readonly noteId: string | undefined;
  readonly onNoteCreated: (id: string) => void;
  readonly attempt: (step: () => Promise<unknown>) => void;
}

const ENGINES: Readonly<Record<string, SpeechEngine>> = {
  'in the cloud': { enabled: false, cloudFallback: false },
  'on this computer': { enabled: true, cloudFallback: false },
  'on this computer, or in the cloud': { enabled: true, cloudFallback: true },
};

export function TranscribeTools({ noteId, onNoteCreated, attempt }: TranscribeToolsProps) {
  const { language, diarization, setLanguage, setDiarization } = useTranscriptionStore();
  const [engine, setEngine] = useState(speechEngine.now);
  const isAsked = useTranscriptionSourceMenu(({ open }) => open);
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!isAsked) return undefined;
    input.current?.click();
    const end = new AbortController();
    input.current?.addEventListener('cancel', close, { signal: end.signal });
    return () => end.abort();
  }, [isAsked]);

  const take = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    const anchor = isAsked ? transcriptionSourceAnchor() : null;
    close();
    if (!file) return;
    const options = { language, diarization };
    if (anchor && noteId !== undefined) transcribeAt(noteId, anchor.view, file, anchor.pos, options);
    else attempt(() => startNotesCapture({ kind: 'file', file, ...options }, null, onNoteCreated));
    target.value = '';
  };
  const chosen = Object.entries(ENGINES).find(([, one]) => JSON.stringify(one) === JSON.stringify(engine))?.[0];
  const chooseEngine = (name: string) => {
    const next = ENGINES[name];
    if (!next) return;
    speechEngine.choose(next);
    setEngine(next);
  };
  return (
    <div className="buttons">
      <label>
        Transcribe <input ref={input} type="file" onChange={take} />
      </label>
      <select aria-label="Language" value={language} onChange={({ target }) => setLanguage(target.value)}>
        <option value="auto">any language</option>
        <option value="en">English</option>
        <option value="es">Spanish</option>
      </select>
      <select aria-label="Engine" value={chosen} onChange={({ target }) => chooseEngine(target.value)}>
        {Object.keys(ENGINES).map((name) => (
          <option key={name}>{name}</option>
        ))}
      </select>
      <Checkbox label="Tell speakers apart" checked={diarization} onChange={setDiarization} />
    </div>
  );
}

function close(): void {
  useTranscriptionSourceMenu.setState({ open: false });
}
