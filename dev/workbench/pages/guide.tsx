/** What the guide's screens would show. Hints come by themselves while somebody writes; here they are offered by hand, too. */
import { useEffect } from 'react';
import { Button } from '@/ui/Button';
import { DISCOVER_ITEMS, HINT_IDS } from '@/guide/discovery-catalog';
import { LAUNCHES } from '@/guide/discovery-launch';
import { useDiscoverStore } from '@/guide/discover-store';
import { scenesOf } from '@/guide/mission';
import { useOnboardingStore } from '@/guide/onboarding-store';
import { GUIDE_INTENTS } from '@/guide/progress-record';
import { finishTour, startGuideTranscription, startTour } from '@/guide/tour-actions';
import type { ConfirmedOptions } from '@/recordings/transcription/options/use-transcription-options-prompt';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Notices } from '../Notices';
import type { TranscriptionSource } from '@/window/note/into-editor';
import { TranscribeMenu } from '../transcribe/TranscribeMenu';

export default function GuidePage() {
  return (
    <>
      <h2>Guide</h2>
      <Notices />
      <Tour />
      <Hints />
      <Features />
    </>
  );
}

function Tour() {
  const { mission, visible, error, ...guide } = useOnboardingStore();
  useEffect(() => () => useOnboardingStore.setState({ visible: false }), []);
  if (!mission) return <p>{error ?? 'The guide belongs to an account. Sign in to meet it.'}</p>;
  const { tour, offered, intent } = mission;
  const scenes = tour ? scenesOf(tour) : [];
  const scene = tour && scenes[tour.scene];
  return (
    <section aria-label="Tour">
      <h3>Tour</h3>
      <p>
        {offered ? 'It is offered to this account.' : 'It isn’t offered.'} {intent && `The person came for: ${intent}.`}
      </p>
      <div className="buttons">
        {GUIDE_INTENTS.map((choice) => (
          <Button key={choice} variant="outline" size="sm" onClick={() => guide.welcome(choice)}>
            {choice}
          </Button>
        ))}
        <Button size="sm" onClick={() => startTour()}>
          Start the tour
        </Button>
        <Button variant="ghost" size="sm" onClick={() => guide.restart()}>
          From the beginning
        </Button>
      </div>
      {visible && tour && (
        <div className="scene" role="dialog" aria-label="Scene">
          <h4>{scene ?? 'The end'}</h4>
          <p>
            {Math.min(tour.scene + 1, scenes.length)} of {scenes.length}
          </p>
          {(scene === 'files' || scene === 'transcribe') && <Example noteId={tour.transcriptNoteId} />}
          <div className="buttons">
            <Button variant="outline" size="sm" onClick={guide.tourBack}>
              Back
            </Button>
            <Button variant="outline" size="sm" onClick={() => guide.tourAdvance('skip')}>
              Skip
            </Button>
            <Button
              size="sm"
              onClick={() => {
                if (!scene) return finishTour();
                guide.tourDone(scene);
                return guide.tourAdvance('next');
              }}
            >
              {scene ? 'Done' : 'Finish'}
            </Button>
            <Button variant="ghost" size="sm" onClick={guide.dismiss}>
              Leave
            </Button>
          </div>
        </div>
      )}
    </section>
  );
}

/** What is transcribed here becomes a note of the tour. */
function Example({ noteId }: { readonly noteId: string | undefined }) {
  const start = (sources: readonly TranscriptionSource[], { diarization }: ConfirmedOptions) => {
    const [source] = sources;
    if (source === undefined) return undefined;
    return startGuideTranscription({
      ...(typeof source === 'string' ? { url: source } : { file: source }),
      diarization,
    });
  };
  return (
    <div className="buttons">
      <Button size="sm" leftIcon="graphic_eq" onClick={() => openTranscriptionSourceMenu()}>
        Transcribe an example
      </Button>
      {noteId && 'It is among the notes.'}
      <TranscribeMenu onStart={start} />
    </div>
  );
}

function Hints() {
  const { progress, offerHint } = useDiscoverStore();
  return (
    <section aria-label="Hints">
      <h3>Hints</h3>
      <div className="buttons">
        {HINT_IDS.filter((id) => !progress.hintsSeen.includes(id)).map((id) => (
          <Button key={id} variant="outline" size="sm" onClick={() => offerHint(id)}>
            {id}
          </Button>
        ))}
      </div>
    </section>
  );
}

function Features() {
  const { progress, markDone } = useDiscoverStore();
  return (
    <section aria-label="Features">
      <h3>Features</h3>
      <div className="buttons">
        {DISCOVER_ITEMS.map(({ id }) => (
          <Button
            key={id}
            variant={progress.done.includes(id) ? 'ghost' : 'outline'}
            size="sm"
            onClick={() => {
              markDone(id);
              void LAUNCHES[id]?.();
            }}
          >
            {progress.done.includes(id) ? `✓ ${id}` : id}
          </Button>
        ))}
      </div>
    </section>
  );
}
