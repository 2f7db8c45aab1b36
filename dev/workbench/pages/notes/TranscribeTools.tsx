/** Asks what to transcribe, into the open note where it was asked for there, otherwise into new ones. */
import { useState } from 'react';
import type { SpeechEngine } from '@dev/host/media/bridge';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { speechEngine } from '../../host';
import { transcribeAt } from '@/window/note/into-editor';
import { transcribeIntoNewNotes } from '@/window/note/new-notes';
import { TranscribeMenu } from '../../transcribe/TranscribeMenu';

interface TranscribeToolsProps {
  readonly noteId: string | undefined;
  readonly onNoteCreated: (id: string) => void;
}

/**
 * The names are both the options shown and the keys by which `chooseEngine` finds the settings.
 */
const ENGINES: Readonly<Record<string, SpeechEngine>> = {
  'in the cloud': { enabled: false, cloudFallback: false },
  'on this computer': { enabled: true, cloudFallback: false },
  'on this computer, or in the cloud': { enabled: true, cloudFallback: true },
};

export function TranscribeTools({ noteId, onNoteCreated }: TranscribeToolsProps) {
  // Taken over at the first render only. After that, `chooseEngine` keeps this state and the
  // shared setting in step.
  const [engine, setEngine] = useState(speechEngine.now);
  // Compared as JSON because equal settings need not be the same object. The order of the
  // properties counts, so entries in `ENGINES` have to keep `enabled` before `cloudFallback`. If
  // nothing matches, `chosen` is undefined and the select gets no value.
  const chosen = Object.entries(ENGINES).find(([, one]) => JSON.stringify(one) === JSON.stringify(engine))?.[0];
  const chooseEngine = (name: string) => {
    const next = ENGINES[name];
    if (!next) return;
    speechEngine.choose(next);
    setEngine(next);
  };
  return (
    <div className="buttons">
      <Button size="sm" variant="outline" leftIcon="graphic_eq" onClick={() => openTranscriptionSourceMenu()}>
        Transcribe
      </Button>
      <select aria-label="Engine" value={chosen} onChange={({ target }) => chooseEngine(target.value)}>
        {Object.keys(ENGINES).map((name) => (
          <option key={name}>{name}</option>
        ))}
      </select>
      <Transcription noteId={noteId} onNoteCreated={onNoteCreated} />
    </div>
  );
}

/** Asks once `openTranscriptionSourceMenu` is called. */
export function Transcription({ noteId, onNoteCreated }: TranscribeToolsProps) {
  // Both an anchor and an open note are needed to write into a text. If the menu was opened
  // without an anchor, as by the button above, the transcripts go into new notes even while a note
  // is open.
  return (
    <TranscribeMenu
      onStart={(sources, options, anchor) =>
        anchor && noteId !== undefined
          ? transcribeAt({ kind: 'note', id: noteId }, anchor.view, sources, anchor.pos, options)
          : transcribeIntoNewNotes(sources, options, onNoteCreated)
      }
    />
  );
}
