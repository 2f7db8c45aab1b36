/** Lets a person have the speakers of a meeting told apart, and says how far that is. */
import { useEffect, useSyncExternalStore } from 'react';
import { subscribeAccountLocalOwner } from '@/foundation/account/account-local';
import { useT } from '@/foundation/i18n/use-t';
import { runSpeakerSeparation } from '@/recordings/transcription/speaker-separation';
import { type PlacedWords, reReportSpeakersDelivery } from '@/recordings/transcription/speakers/delivery';
import {
  registerSpeakerSeparationSink,
  type SpeakerSeparationSink,
} from '@/recordings/transcription/speakers/section-writes';
import {
  speakerSeparationKey,
  speakerSeparationState,
  useSpeakerSeparationStore,
} from '@/recordings/transcription/speakers/separation-state';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { Spinner } from '@/ui/Spinner';

export interface MeetingSpeakersActionProps {
  readonly blockId: string;
  readonly audio: MeetingAudioMetadata;
  readonly remoteAudioUrl?: string;
  /** Turns of which nobody could tell who speaks. */
  readonly uncertainTurns: number;
  /** Stays the same function for as long as the section is shown, and so does the sink. */
  readonly coverage: () => PlacedWords;
  readonly sink: SpeakerSeparationSink;
}

export function MeetingSpeakersAction(props: MeetingSpeakersActionProps) {
  const { blockId, audio, remoteAudioUrl, uncertainTurns, coverage, sink } = props;
  const t = useT();
  // Worked out again when the local owner of the account changes. If the key differs then, the
  // state shown, the sink and the report below all move to the new one.
  const key = useSyncExternalStore(subscribeAccountLocalOwner, () => speakerSeparationKey(blockId));
  // The selector ignores the store's value it is handed and looks the state up by key. The hook is
  // there to draw again when that state changes.
  const { stage, error } = useSpeakerSeparationStore(() => speakerSeparationState(key));
  // What registering returns serves as the effect's cleanup. A sink made anew at each drawing
  // would be registered anew each time.
  useEffect(() => registerSpeakerSeparationSink(key, sink), [key, sink]);
  const { jobId } = audio;
  const isIncomplete = uncertainTurns > 0;
  // Depends on whether turns are uncertain, not on how many: going from 3 to 2 reports nothing,
  // going from 0 to 1 does. Without a job there is nothing to report on.
  useEffect(() => {
    if (isIncomplete && jobId) void reReportSpeakersDelivery(key, jobId, coverage);
  }, [key, jobId, isIncomplete, coverage]);

  // While a stage is set, the button is gone, so this view can't start a second run. The stage is
  // itself a translation key.
  if (stage !== '') {
    return (
      <div className="qv-meeting-panel" role="status">
        <Spinner size="xs" />
        <span className="qv-meeting-words">{t(stage)}</span>
      </div>
    );
  }
  // Uncertain turns and an error both turn the quiet offer into a panel with a retry button, and
  // both can be explained in it at once.
  const isAgain = isIncomplete || error !== '';
  const action = (
    <Button
      variant={isAgain ? 'outline' : 'ghost'}
      size="sm"
      leftIcon={isAgain ? undefined : 'record_voice_over'}
      onClick={() => void runSpeakerSeparation({ key, audio, remoteAudioUrl })}
    >
      {t(isAgain ? 'editor.meeting.separateRetry' : 'editor.meeting.separate')}
    </Button>
  );
  if (!isAgain) return <div className="qv-meeting-offer">{action}</div>;
  // Unlike the stage, the error is shown as it is, without translation. The sentence after it is
  // translated.
  return (
    <div className="qv-meeting-panel" data-testid="meeting-speakers">
      <Icon name="record_voice_over" />
      <div className="qv-meeting-words">
        {isIncomplete && (
          <span>
            {uncertainTurns === 1
              ? t('meeting.speakers.unplacedOne')
              : t('meeting.speakers.unplacedMany', { count: uncertainTurns })}
          </span>
        )}
        {error !== '' && (
          <span role="alert">
            {error} {t('editor.meeting.separateKept')}
          </span>
        )}
      </div>
      <div className="qv-meeting-actions">{action}</div>
    </div>
  );
}
