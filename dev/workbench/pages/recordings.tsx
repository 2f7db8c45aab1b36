/** The player of a transcript's recording, for every place where a recording can be, and what becomes of a link or a file. */
import { useEffect, useRef, useState } from 'react';
import { formatMinutesSeconds } from '@/domain/durations';
import { type InlinePlayer, mountInlinePlayer } from '@/editor/plugins/transcript/mount-inline-player';
import { useAuthStore } from '@/foundation/account/auth-store';
import { api } from '@/foundation/cloud/api/api';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { useT } from '@/foundation/i18n/use-t';
import { LanguagePicker } from '@/recordings/transcription/options/LanguagePicker';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { keepInCloud } from '../recordings/in-cloud';
import tones from '../recordings/tones.ogg';
import { transcribeIntoNewNotes } from '@/window/note/new-notes';
import { TranscribeMenu } from '../transcribe/TranscribeMenu';
import '@/editor/editor.css';

/**
 * One address decides what the player gets, and each button puts another one in its place. The
 * address is also the key of the player, so a new one mounts a fresh player with its position and
 * its last request cleared. Choosing the same address again changes nothing.
 */
export default function RecordingsPage() {
  // The selector yields a boolean, so the page redraws when somebody signs in or out and not at
  // other changes of the user.
  const isSignedIn = useAuthStore(({ user }) => user !== null);
  const [audioUrl, setAudioUrl] = useState(tones);
  return (
    <>
      <h2>Recordings</h2>
      <p>Every five seconds a new motif sounds, one step higher than the one before.</p>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => setAudioUrl(tones)}>
          On this device
        </Button>
        <Button
          variant="outline"
          size="sm"
          disabled={!isSignedIn}
          title="Wants somebody signed in"
          onClick={() => void keepInCloud().then(({ url }) => setAudioUrl(url))}
        >
          In the cloud
        </Button>
        <Button variant="outline" size="sm" onClick={() => setAudioUrl(`${tones}#quenvarlis-audio-pending`)}>
          Being uploaded
        </Button>
        <Button variant="outline" size="sm" disabled={!isSignedIn} onClick={() => void loseInCloud().then(setAudioUrl)}>
          Deleted
        </Button>
      </div>
      <Player key={audioUrl} audioUrl={audioUrl} />
      <Transcription isSignedIn={isSignedIn} />
    </>
  );
}

/**
 * The button asks for the source menu, and TranscribeMenu hands the chosen sources and options to
 * transcribeIntoNewNotes. That also gets the function that opens a note on the notes page.
 */
function Transcription({ isSignedIn }: { readonly isSignedIn: boolean }) {
  return (
    <>
      <h3>From a link or a file</h3>
      <p>Each becomes a note. The pretended host knows the links that the field offers, and no other.</p>
      <div className="fields" style={{ marginBlockEnd: 16 }}>
        <LanguagePicker t={useT()} />
      </div>
      <Button
        size="sm"
        leftIcon="graphic_eq"
        disabled={!isSignedIn}
        title="Wants a desktop host and somebody signed in"
        onClick={() => openTranscriptionSourceMenu()}
      >
        Transcribe
      </Button>
      <TranscribeMenu onStart={(sources, options) => transcribeIntoNewNotes(sources, options, openNoteOnNotesPage)} />
    </>
  );
}

/**
 * Ties a player that is mounted by hand to React. React renders the slot without children and so
 * leaves its content to the player. What the player reports comes back through callbacks into the
 * state, and the button reaches the player through the ref.
 */
function Player({ audioUrl }: { readonly audioUrl: string }) {
  const slot = useRef<HTMLDivElement>(null);
  const player = useRef<InlinePlayer>(null);
  const [position, setPosition] = useState(0);
  const [asked, setAsked] = useState('');
  useEffect(() => {
    if (!slot.current) return;
    const mounted = mountInlinePlayer(slot.current, {
      audioUrl,
      title: 'Weekly sync: Q3/Q4!',
      onTimeUpdate: setPosition,
      // The callback names the constant that this very statement assigns. That works because it is
      // called after mounting has returned; a call during mounting would throw. Closing unmounts
      // the player, and the cleanup below does so again later, so unmount has to bear a second
      // call.
      onClose: () => mounted.unmount(),
      // This and the next two callbacks only write down what was asked for. Nothing is deleted or
      // read aloud here.
      onDeleteAudio: () => setAsked('To delete the recording'),
      onReadAloud: () => setAsked('To read the note aloud'),
      onAudioGone: () => setAsked('Nothing: the recording is gone'),
    });
    // A ref is enough, since only the click handler needs the player and nothing drawn depends on
    // it. The button seeks to 65 seconds, which is 1:05.
    player.current = mounted;
    // Without this cleanup the old player would stay in the slot beside the new one when the
    // effect runs again.
    return () => mounted.unmount();
  }, [audioUrl]);
  return (
    <>
      <div ref={slot} style={{ marginBlock: 24 }} />
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => player.current?.seekTo(65)}>
          Play from 1:05
        </Button>
      </div>
      <p>
        The note would mark what is said at {formatMinutesSeconds(position)}. {asked && `Asked for: ${asked}.`}
      </p>
    </>
  );
}

/**
 * Puts the recording into the cloud, deletes its job and then returns the address that it had. The
 * deletion is awaited before the address goes out, so the player is not mounted while the job
 * still exists. If either step fails, no address is returned and the page keeps the player that it
 * has.
 */
async function loseInCloud(): Promise<string> {
  const { id, url } = await keepInCloud();
  await api.transcribe.deleteJob(id);
  return url;
}
