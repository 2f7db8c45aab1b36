/** Tells who is recorded in a meeting through which microphone they are heard now, with a way back to the one before. */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/recordings/translate';
import { describeAudioInputLabel, isRealInput } from './audio-input-options';
import { type NoticeTone, showMeetingNotice } from './meeting-notices';

export interface MicIdentity {
  readonly label: string;
  readonly deviceId: string;
}

export interface MicToGoBackTo {
  readonly deviceId: string;
  readonly name: string;
  /** The choice from before comes back when the meeting ends. */
  readonly forThisMeeting: boolean;
}

type GoBack = (target: MicToGoBackTo) => unknown;

let goBack: GoBack | undefined;

/** For the meeting that runs: how it changes to a microphone. */
export function setMicRecoveryHandler(handler: GoBack | undefined): void {
  goBack = handler;
}

interface MicNotice {
  readonly message: string;
  readonly back?: MicToGoBackTo | null;
  readonly tone?: NoticeTone;
}

export function showMeetingMicNotice({ message, back, tone = 'info' }: MicNotice): void {
  const handler = goBack;
  const label = back?.name
    ? translateNow('meetingNotice.micBack', { name: back.name })
    : translateNow('meetingNotice.micBackDefault');
  const answers = back && handler ? ([{ label, icon: 'undo', run: () => handler(back) }] as const) : [];
  const body = back ? `${message} ${translateNow('meetingNotice.micBackHint')}` : message;
  const outside = { title: translateNow('meetingNotice.micTitle'), body };
  showMeetingNotice({ kind: 'mic', tone, icon: 'mic', message, answers }, { again: true, outside });
}

/** The microphone from before, as long as it is there and can't be mistaken for another one. */
async function findMicToGoBackTo(previous: MicIdentity | null | undefined): Promise<MicToGoBackTo | null> {
  if (!previous) return null;
  try {
    const inputs = (await navigator.mediaDevices.enumerateDevices()).filter(isRealInput);
    const [alike, another] = inputs.filter(({ label }) => label === previous.label);
    const found = inputs.find(({ deviceId }) => deviceId === previous.deviceId) ?? (another ? undefined : alike);
    const name = describeAudioInputLabel(previous.label, translateNow);
    return found ? { deviceId: found.deviceId, name, forThisMeeting: true } : null;
  } catch (failure) {
    appendErrorLog('audio.meeting.micBack', 'The microphones could not be listed', logText(failure));
    return null;
  }
}

/** `isCurrent` is asked after a wait: the microphone may have changed again. */
export async function announceMicSwitch(
  name: string,
  previous: MicIdentity | null | undefined,
  isCurrent: () => boolean,
): Promise<void> {
  const back = await findMicToGoBackTo(previous);
  if (isCurrent()) showMeetingMicNotice({ message: translateNow('meetingNotice.micNow', { name }), back });
}
