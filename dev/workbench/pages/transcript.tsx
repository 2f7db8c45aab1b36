/** Transcripts in a note, with a recording behind them, and a section as long as that of a whole day. */
import { useEffect, useState } from 'react';
import gardenMeeting from '@dev/phone/sample-notes/Garden meeting.md?raw';
import { registerTranscriptAudioProvider } from '@/editor/plugins/transcript/section/audioProviders';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { Checkbox } from '@/ui/Choice';
import tones from '../recordings/tones.ogg';

export default function TranscriptPage() {
  const [isLong, setLong] = useState(false);
  const [isEditable, setEditable] = useState(true);
  const [hasRecording, setRecording] = useState(true);
  useEffect(() => (hasRecording ? registerTranscriptAudioProvider(provider) : undefined), [hasRecording]);
  return (
    <>
      <h2>Transcript</h2>
      <div className="buttons">
        <Checkbox label="Can be edited" checked={isEditable} onChange={setEditable} />
        <Checkbox label="Has a recording" checked={hasRecording} onChange={setRecording} />
        <Checkbox label="2,000 turns" checked={isLong} onChange={setLong} />
      </div>
      <Note key={String(isLong)} text={isLong ? longTranscript(2_000) : gardenMeeting} isEditable={isEditable} />
    </>
  );
}

function Note({ text, isEditable }: { readonly text: string; readonly isEditable: boolean }) {
  const [saved, setSaved] = useState(text);
  return (
    <NoteEditor
      content={saved}
      readOnly={!isEditable}
      onChange={setSaved}
      onCrashJournalTransaction={() => true}
      onCrashJournalCompact={() => true}
    />
  );
}

/** Every section plays the same tones. */
const provider = {
  owns: () => true,
  get: () => ({ audioUrl: tones, title: 'Tones' }),
  deleteAudio: () => Promise.reject(new Error('The tones belong to the workbench.')),
  deleteBlocked: () => null,
};

/** The garden meeting, over and over. */
function longTranscript(count: number): string {
  const [opening = '', ...turns] = gardenMeeting.split(/\s*<\/section>/)[0]?.split(/(?=<div class="qv-turn")/) ?? [];
  const times = Math.ceil(count / turns.length);
  const head = opening.replace(/(?<=data-baseline=")[^"]*/, (words) => `${words} `.repeat(times));
  return `${head}${`${turns.join('')}\n\n`.repeat(times)}</section>\n`;
}
