/** What a meeting hears of the person and of the others, and what can be done where somebody is missing. */
import type { IconName } from '@quenvarlis/design-tokens';
import { useEffect, useRef } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  dismissOthersUnheard,
  retrySystemAudio,
  setMeetingMicMuted,
  testMeetingMic,
} from '@/recordings/inputs/meeting-input-health';
import {
  type MeetingInputHealth,
  micDisplayName,
  useMeetingInputHealthStore,
} from '@/recordings/inputs/meeting-input-store';
import { switchMeetingMic } from '@/recordings/inputs/mic-switch';
import { useLiveStore } from '@/recordings/live/live-store';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { animateVuMeter } from './level-meter';
import { AlertButton, CloseButton, MeetingAlert } from './MeetingAlert';
import { MeetingMicSelect, useAudioInputs } from './MeetingMicSelect';

interface InputsProps {
  /** Somebody is recorded now. */
  readonly isOn: boolean;
  /** Together with what the computer plays. */
  readonly isCall: boolean;
}

/**
 * The microphone's meter is there for every meeting, the computer's only for a call. Both stay in
 * place while nothing is recorded, but get null as their stream and so don't move.
 */
export function MeetingMeters({ isOn, isCall }: InputsProps) {
  const t = useT();
  const { micStream, systemStream, micMuted } = useMeetingInputHealthStore();
  // Stands in for the microphone's stream while the health store has none.
  const captured = useLiveStore(({ meterStream }) => meterStream);
  // The mute flag counts only in a call, as the mute button is offered only there. A recording of
  // the microphone alone shows the plain icon even if the flag is set.
  const isMuted = isCall && micMuted;
  return (
    <span className="qv-meeting-meters">
      <LevelMeter
        testId="meeting-vu"
        icon={isMuted ? 'mic_off' : 'mic'}
        label={t(isMuted ? 'meetingMute.meter' : 'editor.meeting.micMeter')}
        stream={isOn ? (micStream ?? captured) : null}
      />
      {isCall && (
        <LevelMeter
          testId="meeting-vu-system"
          icon="volume_up"
          label={t('editor.meeting.systemMeter')}
          stream={isOn ? systemStream : null}
        />
      )}
    </span>
  );
}

interface LevelMeterProps {
  readonly testId: string;
  readonly icon: IconName;
  readonly label: string;
  readonly stream: MediaStream | null;
}

function LevelMeter({ testId, icon, label, stream }: LevelMeterProps) {
  const bars = useRef<HTMLSpanElement>(null);
  // Starts again only when the stream is another one. What animateVuMeter returns becomes the
  // effect's cleanup, so the old animation ends before a new one starts and when the meter
  // unmounts. Without a stream nothing is started.
  useEffect(() => {
    // Takes the five bars from the DOM, as they are moved outside of React. The filter also
    // narrows the type from Element to HTMLElement.
    const elements = [...(bars.current?.children ?? [])].filter((bar) => bar instanceof HTMLElement);
    return stream ? animateVuMeter(elements, stream) : undefined;
  }, [stream]);
  return (
    <span className="qv-meeting-meter">
      <Icon name={icon} />
      <span>{label}</span>
      <span ref={bars} className="qv-meeting-vu" data-testid={testId} aria-hidden="true">
        <i />
        <i />
        <i />
        <i />
        <i />
      </span>
    </span>
  );
}

/** The button that mutes the microphone; hidden where the meeting would have no sound left. */
export function MuteButton({ isOn, isCall }: InputsProps) {
  const t = useT();
  const { micMuted, micAlone } = useMeetingInputHealthStore();
  // A microphone that is the only source can't be muted, but if it is muted already the button
  // stays, or the person would have no way here to turn it on again.
  if (!isOn || !isCall || (micAlone && !micMuted)) return null;
  // micMuted is the state before the press. Only a failed attempt to mute is reported: with false
  // before and a false result the person is told, since they would otherwise think that nobody
  // hears them. With true before, a false result ends here quietly.
  const toggle = () => {
    if (setMeetingMicMuted(!micMuted) || micMuted) return;
    const message = t('meetingMute.failed');
    reportError('audio.meeting.mute', new Error('MEETING_MIC_MUTE_UNAVAILABLE'), { message });
  };
  return (
    <Button
      variant="outline"
      size="sm"
      leftIcon={micMuted ? 'mic_off' : 'mic'}
      title={t(micMuted ? 'meetingMute.unmuteHint' : 'meetingMute.muteHint')}
      data-testid="meeting-mic-mute"
      data-muted={micMuted}
      onClick={toggle}
    >
      {t(micMuted ? 'meetingMute.unmute' : 'meetingMute.mute')}
    </Button>
  );
}

/** The microphone, and what is wrong with it or with the others. */
export function MeetingInputs({ isOn, isCall }: InputsProps) {
  const t = useT();
  const health = useMeetingInputHealthStore();
  const { micStream, micLabel, switching } = health;
  const options = useAudioInputs();
  // Without a device in the settings the value is 'default', which must match the value of an
  // option in the list.
  const chosen = useSettingsStore(({ audioDevice }) => audioDevice) ?? 'default';
  const device = useRef<HTMLDivElement>(null);
  // Lets the alert open the device list by pressing the first button inside this element. It
  // relies on the select drawing a button there; where none is found, nothing happens.
  const choose = () => device.current?.querySelector('button')?.click();
  // Empty while neither a stream nor a label is known. The select then keeps the option's own
  // label, and the alert leaves out the brackets.
  const name = micStream || micLabel ? micDisplayName(health, t) : '';
  return (
    <>
      <div ref={device} className="qv-meeting-device" data-testid="meeting-mic-device">
        <Icon name="mic" />
        <span data-testid="meeting-mic-name">
          <MeetingMicSelect
            options={options}
            value={chosen}
            name={name}
            label={t('editor.meeting.micSwitch')}
            disabled={switching}
            onChange={(deviceId) => void switchMeetingMic(deviceId)}
          />
        </span>
        <span role="status">{deviceStatus(health, t)}</span>
      </div>
      {isOn && <MicrophoneAlert health={health} isCall={isCall} name={name} choose={choose} />}
      {isOn && isCall && <OthersAlert health={health} />}
    </>
  );
}

/**
 * A running switch hides an older error, and an error hides an older test result. Only a good test
 * is told here; MicrophoneAlert has the words for 'testing' and 'silent'. The empty string leaves
 * the status element in place, so that later words are read out as a change.
 */
function deviceStatus({ switching, switchError, check }: MeetingInputHealth, t: Translate): string {
  if (switching) return t('editor.meeting.micSwitching');
  if (switchError) return t('editor.meeting.micSwitchFailedShort');
  return check === 'ok' ? t('editor.meeting.micTestOk') : '';
}

interface HealthProps {
  readonly health: MeetingInputHealth;
}

interface MicrophoneAlertProps extends HealthProps, Pick<InputsProps, 'isCall'> {
  readonly name: string;
  readonly choose: () => void;
}

/**
 * Silence has different meanings here: muted on purpose, found by the health check, or found by
 * the person's own test. Each is handled in that order, and at most one alert is drawn.
 */
function MicrophoneAlert({ health, isCall, name, choose }: MicrophoneAlertProps) {
  const t = useT();
  const { micStream, micMuted, micAlone, micAlert, check, longSilenceMinutes } = health;
  const isMuted = isCall && micMuted;
  const testId = 'meeting-mic-silent';
  // Silence is expected from a muted microphone, so the checks below are skipped. It is worth an
  // alert only when there is no other source, because then nothing at all is recorded.
  if (isMuted) {
    if (!micAlone) return null;
    const text = t('meetingMute.nothingRecorded');
    return <MeetingAlert icon="mic_off" tone="error" text={text} testId={testId} data-strong="true" />;
  }
  if (!micAlert && check !== 'silent') return null;
  // Minutes count only together with micAlert. With micAlert and 5 minutes, the alert is a strong
  // error with the number and an extra hint; when only the test found silence, it is a warning,
  // even if a number is stored.
  const minutes = micAlert ? longSilenceMinutes : null;
  const what = minutes === null ? t('editor.meeting.micSilent') : t('editor.meeting.micLongSilent', { minutes });
  // Parts that don't apply are false and are filtered out before joining. With the name "USB Mic",
  // no minutes and a silent test, the result is the silence text, " (USB Mic).", and then the
  // test's sentence.
  const text = [
    `${what}${name && ` (${name})`}.`,
    minutes !== null && t('editor.meeting.micLongSilentHint'),
    check === 'testing' && t('editor.meeting.micTesting'),
    check === 'silent' && t('editor.meeting.micTestSilent'),
  ];
  return (
    <MeetingAlert
      icon="mic_off"
      tone={minutes === null ? 'warning' : 'error'}
      text={text.filter(Boolean).join(' ')}
      testId={testId}
      data-strong={minutes !== null}
    >
      <AlertButton leftIcon="swap_horiz" onClick={choose}>
        {t('editor.meeting.micSwitch')}
      </AlertButton>
      <AlertButton
        leftIcon="hearing"
        disabled={check === 'testing' || !micStream}
        onClick={() => void testMeetingMic()}
      >
        {t('editor.meeting.micTest')}
      </AlertButton>
    </MeetingAlert>
  );
}

/**
 * Lost computer sound, which has a number of minutes, goes before others who are merely unheard.
 * The comparison is with null, so 0 minutes also counts as lost.
 */
function OthersAlert({ health: { systemLostMinutes: minutes, othersUnheard, systemRetry } }: HealthProps) {
  const t = useT();
  if (minutes === null && !othersUnheard) return null;
  const text =
    minutes === null
      ? `${t('meetingOthersUnheard.message')} ${t('meetingOthersUnheard.hint')}`
      : `${t('meetingSystemLost.message', { minutes })} ${t(systemRetry === 'done' ? 'meetingSystemLost.retried' : 'meetingSystemLost.hint')}`;
  // Blocks only the retry; the alert can still be closed meanwhile. A retry that is 'done' while
  // minutes are still set changes the hint to say that it was tried.
  const isBusy = systemRetry === 'busy';
  return (
    <MeetingAlert icon="volume_off" tone="error" text={text} testId="meeting-others-unheard">
      {minutes !== null && (
        <AlertButton
          leftIcon="refresh"
          disabled={isBusy}
          data-testid="meeting-system-retry"
          onClick={() => void retrySystemAudio()}
        >
          {t(isBusy ? 'meetingSystemLost.retrying' : 'meetingSystemLost.retry')}
        </AlertButton>
      )}
      <CloseButton label={t('meetingOthersUnheard.dismiss')} onClick={dismissOthersUnheard} />
    </MeetingAlert>
  );
}
