/**
 * Transcripts in a note, with a recording behind them: a section as long as that of a whole day, and a meeting whose words are partly
 * missing and whose speakers nobody has told apart.
 */
import { useEffect, useState } from 'react';
import gardenMeeting from '@dev/phone/sample-notes/Garden meeting.md?raw';
import { registerTranscriptAudioProvider } from '@/editor/plugins/transcript/section/audio-providers';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { useAuthStore } from '@/foundation/account/auth-store';
import { api } from '@/foundation/cloud/api/api';
import { Checkbox } from '@/ui/Choice';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { hostBridge } from '../host';
import { keepInCloud } from '../recordings/in-cloud';
import { gapBetween, numbersMeetingText, recordNumbersMeeting } from '../recordings/numbers-meeting';
import tones from '../recordings/tones.ogg';

/**
 * Loads one of three transcripts into an editor and, apart from it, decides where the recording
 * behind it is played from. The choice of text runs through TEXTS into the page's state, and a
 * different text mounts a new editor. The choice of place registers an audio provider, which is
 * taken away again before the next one is registered. The meeting has a recording of its own and
 * goes without that provider.
 */
type Place = 'device' | 'cloud' | 'nowhere';

/**
 * These are functions, so the long text and the meeting are made only when chosen. Choosing the
 * meeting records it again, under a new session id.
 */
const TEXTS = {
  garden: () => gardenMeeting,
  long: () => longTranscript(2_000),
  meeting: recordedMeeting,
};

export default function TranscriptPage() {
  const [which, setWhich] = useState<keyof typeof TEXTS>('garden');
  const [text, setText] = useState(gardenMeeting);
  const [isEditable, setEditable] = useState(true);
  const [place, setPlace] = useState<Place>('device');
  const isSignedIn = useAuthStore(({ user }) => user !== null);
  const isRecorded = which === 'meeting';
  // The function that comes back is the effect's cleanup, so a provider ends when the place
  // changes or the page closes. For the meeting none may be registered, because it would claim
  // every section, the meeting's included.
  useEffect(() => (place === 'nowhere' || isRecorded ? undefined : provideRecording(place)), [place, isRecorded]);
  const choose = (chosen: keyof typeof TEXTS) => {
    setWhich(chosen);
    // Two of the texts are there at once and the meeting comes as a promise; this treats them
    // alike. The old text stays in the editor until the new one has arrived.
    void Promise.resolve(TEXTS[chosen]()).then(setText);
  };
  return (
    <>
      <h2>Transcript</h2>
      <p>
        Somebody signed in can keep the recording in the cloud, and delete it there. The meeting was recorded by the
        desktop host; the cloud writes down its missing words, and tells its speakers apart.
      </p>
      <div className="buttons">
        <SegmentedControl
          label="Transcript"
          labels="all"
          value={which}
          onChange={choose}
          items={[
            { value: 'garden', label: 'Garden meeting' },
            { value: 'long', label: '2,000 turns' },
            { value: 'meeting', label: 'Numbers, some missing', disabled: !hostBridge || !isSignedIn },
          ]}
        />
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
      </div>
      <Note key={text} text={text} isEditable={isEditable} />
    </>
  );
}

/**
 * Edits stay in here and do not reach the page's text. That text is the key, so typing never
 * mounts the editor anew, while another transcript does.
 */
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
  // Both places differ only in the address of the sound and in what deleting does.
  const provide = (audioUrl: string, deleteAudio: () => Promise<unknown>) =>
    registerTranscriptAudioProvider({
      owns: () => true,
      get: () => ({ audioUrl, title: 'Tones' }),
      deleteAudio,
      deleteBlocked: () => null,
    });
  // The bundled tones cannot be deleted, so an attempt is answered with an error.
  if (place === 'device') return provide(tones, () => Promise.reject(new Error('The tones belong to the workbench.')));
  // The provider is registered only once the upload has given an address, and deleting removes the
  // job that the upload created.
  const kept = keepInCloud().then(({ id, url }) => provide(url, () => api.transcribe.deleteJob(id)));
  // The end may be asked for while the upload still runs. It then waits for the same promise, and
  // takes the provider away right after it was registered.
  return () => void kept.then((end) => end());
}

/** Of a minute and a half, which ended too early. */
async function recordedMeeting(): Promise<string> {
  if (!hostBridge) throw new Error('The numbers are recorded by the desktop host.');
  // Six rounds of 16 seconds make 96 seconds, which is where the last turn below ends. The turns
  // leave out seconds 20 to 40, and the gap names nearly the same stretch, 19,900 to 39,900 ms.
  // The gap must carry this session id, since its times are places in that recording.
  const sessionId = await recordNumbersMeeting(hostBridge, 6);
  return numbersMeetingText({
    sessionId,
    blockId: `tx-${sessionId}`,
    turns: [
      [0, 12],
      [12, 20],
      [40, 60],
      [60, 74],
      [74, 96],
    ],
    missingGaps: [gapBetween(sessionId, 19_900, 39_900)],
    interruptedAtMin: 2,
    stoppedAt: Date.now(),
    stopReason: 'microphone',
    audioSaved: true,
  });
}

/** The garden meeting, over and over. */
function longTranscript(count: number): string {
  // Takes what stands before the first closing section tag and cuts it in front of each turn. The
  // cut looks ahead only, so each turn keeps its opening tag, and the first piece is the head of
  // the section.
  const [opening = '', ...turns] = gardenMeeting.split(/\s*<\/section>/)[0]?.split(/(?=<div class="qv-turn")/) ?? [];
  // Whole rounds only, so the result may exceed the count: with 30 turns in the meeting, 2,000
  // would need 67 rounds and give 2,010.
  const times = Math.ceil(count / turns.length);
  // The baseline is repeated as often as the turns, so that it still covers the words of the whole
  // section.
  const head = opening.replace(/(?<=data-baseline=")[^"]*/, (words) => `${words} `.repeat(times));
  return `${head}${`${turns.join('')}\n\n`.repeat(times)}</section>\n`;
}
