/** Transcripts in a note, with a recording behind them, and a section as long as that of a whole day. */
import { useEffect, useState } from 'react';
import gardenMeeting from '@dev/phone/sample-notes/Garden meeting.md?raw';
import { registerTranscriptAudioProvider } from '@/editor/plugins/transcript/section/audio-providers';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { useAuthStore } from '@/foundation/account/auth-store';
import { api } from '@/foundation/cloud/api/api';
import { Checkbox } from '@/ui/Choice';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { keepInCloud } from '../recordings/in-cloud';
import tones from '../recordings/tones.ogg';

type Place = 'device' | 'cloud' | 'nowhere';

export default function TranscriptPage() {
  const [isLong, setLong] = useState(false);
  const [isEditable, setEditable] = useState(true);
  const [place, setPlace] = useState<Place>('device');
  const isSignedIn = useAuthStore(({ user }) => user !== null);
  useEffect(() => (place === 'nowhere' ? undefined : provideRecording(place)), [place]);
  return (
    <>
      <h2>Transcript</h2>
      <p>Somebody signed in can keep the recording in the cloud, and delete it there.</p>
      <div className="buttons">
        <SegmentedControl
          label="Where the recording is"
          labels="all"
          value={place}
          onChange={setPlace}
          items={[
            { value: 'device', label: 'On this device' },
            { value: 'cloud', label: 'In the cloud', disabled: !isSignedIn },
            { value: 'nowhere', label: 'Nowhere' },
          ]}
        />
        <Checkbox label="Can be edited" checked={isEditable} onChange={setEditable} />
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

/** Every section plays the same tones. Answers how to end that. */
function provideRecording(place: 'device' | 'cloud'): () => void {
  const provide = (audioUrl: string, deleteAudio: () => Promise<unknown>) =>
    registerTranscriptAudioProvider({
      owns: () => true,
      get: () => ({ audioUrl, title: 'Tones' }),
      deleteAudio,
      deleteBlocked: () => null,
    });
  if (place === 'device') return provide(tones, () => Promise.reject(new Error('The tones belong to the workbench.')));
  const kept = keepInCloud().then(({ id, url }) => provide(url, () => api.transcribe.deleteJob(id)));
  return () => void kept.then((end) => end());
}

/** The garden meeting, over and over. */
function longTranscript(count: number): string {
  const [opening = '', ...turns] = gardenMeeting.split(/\s*<\/section>/)[0]?.split(/(?=<div class="qv-turn")/) ?? [];
  const times = Math.ceil(count / turns.length);
  const head = opening.replace(/(?<=data-baseline=")[^"]*/, (words) => `${words} `.repeat(times));
  return `${head}${`${turns.join('')}\n\n`.repeat(times)}</section>\n`;
}
