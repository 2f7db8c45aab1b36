/** Speaking into a note, with microphones that can fail, and what the computer keeps of it. */
import { useState } from 'react';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { useT } from '@/foundation/i18n/use-t';
import { useDictationStore } from '@/recordings/dictation/take/dictation-store';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { MicrophoneButton } from '../MicrophoneButton';
import { Notices } from '../Notices';
import { changeNote, keepView, type NoteId, useNotes, viewOf } from '../work-in-note/notes';
import { DictationChoices } from './dictation/DictationChoices';
import { SavedTakes } from './dictation/SavedTakes';
import { StartIssue } from './dictation/StartIssue';
import { PretendedMicrophones } from './microphones/PretendedMicrophones';
import './microphones/microphones.css';

export default function DictationPage() {
  const [shown, setShown] = useState<NoteId>('garden');
  const text = useNotes((texts) => texts[shown]);
  return (
    <>
      <h2>Dictation</h2>
      <p>
        The words come where the caret stands when you press the button, wherever you write meanwhile. Those for a note
        that you close come to its end. Spoken numbers are all that this cloud understands.
      </p>
      <div className="buttons">
        <SegmentedControl
          label="Note"
          labels="all"
          value={shown}
          onChange={setShown}
          items={[
            { value: 'garden', label: 'Garden' },
            { value: 'kitchen', label: 'Kitchen' },
          ]}
        />
        <MicrophoneButton
          noteId={shown}
          view={() => viewOf(shown)}
          onNoteClosed={(text) => changeNote(shown, (note) => `${note}\n${text}\n`)}
        />
      </div>
      <Take />
      <StartIssue />
      <Notices />
      <NoteEditor
        key={shown}
        documentId={shown}
        content={text}
        onNoteOpen={(view) => keepView(shown, view)}
        onChange={(changed) => changeNote(shown, () => changed)}
        onCrashJournalTransaction={() => true}
        onCrashJournalCompact={() => true}
      />
      <DictationChoices />
      <PretendedMicrophones />
      <SavedTakes onText={(words) => changeNote(shown, (note) => `${note}\n${words}\n`)} />
    </>
  );
}

/** What has become of the latest dictation. */
function Take() {
  const t = useT();
  const { status, text, error, voiceIssue, failedTake, resume, transcribeSaved, retryFailed } = useDictationStore();
  return (
    <div className="buttons" role="status" aria-label="Dictation">
      <strong>{status}</strong>
      <span>{error ?? text}</span>
      {status === 'paused' && (
        <Button variant="outline" size="sm" onClick={() => void resume()}>
          Go on
        </Button>
      )}
      {status === 'error' && voiceIssue && (
        <Button variant="outline" size="sm" onClick={() => void transcribeSaved()}>
          {t('dictation.voice.transcribeAnyway')}
        </Button>
      )}
      {status === 'error' && failedTake && (
        <Button variant="outline" size="sm" onClick={() => void retryFailed()}>
          Retry
        </Button>
      )}
    </div>
  );
}
