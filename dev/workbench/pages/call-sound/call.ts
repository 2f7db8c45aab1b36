/** The capture of the page, and what it was told. A notice about the computer's sound can begin it anew, as in a meeting. */
import { create } from 'zustand';
import { isAbortError } from '@/foundation/failures/abort';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  chooseMeetingMicrophone,
  closeMeetingCapture,
  openMeetingCapture,
  resetMicMute,
  type SourceStatus,
} from '@/recordings/audio/meeting/meeting-audio';
import {
  clearMeetingNotices,
  muteMeetingNotices,
  RETRY_AUDIO_NOTICE_ID,
  runSystemAudioRecovery,
  setNoticeActionResolver,
} from '@/recordings/audio/meeting-notices';
import { setMicRecoveryHandler } from '@/recordings/audio/mic-notice';

export const useCall = create(() => ({
  state: 'closed' as 'closed' | 'opening' | 'open',
  stream: undefined as MediaStream | undefined,
  told: [] as readonly string[],
}));

const tell = (line: string) => useCall.setState(({ told }) => ({ told: [...told, line] }));

export async function startCall(): Promise<void> {
  clearMeetingNotices();
  resetMicMute();
  useCall.setState({ told: [] });
  await open();
}

export async function endCall(): Promise<void> {
  muteMeetingNotices();
  await closeMeetingCapture();
  useCall.setState({ state: 'closed', stream: undefined });
}

async function open(): Promise<void> {
  useCall.setState({ state: 'opening' });
  try {
    const stream = await openMeetingCapture(useSettingsStore.getState().audioDevice, (status) => tell(lineOf(status)));
    useCall.setState({ state: 'open', stream });
  } catch (failure) {
    useCall.setState({ state: 'closed' });
    if (!isAbortError(failure)) tell(personFacingMessage(failure));
  }
}

function lineOf({ mic, system }: SourceStatus): string {
  return `The person is ${mic ? 'heard' : 'gone'}, the others are ${system ? 'heard' : 'gone'}.`;
}

/** Gives the function that ends it. */
export function answerNotices(): () => void {
  const retry = async () => {
    await closeMeetingCapture();
    await open();
  };
  setNoticeActionResolver((id) =>
    id === RETRY_AUDIO_NOTICE_ID
      ? [{ labelKey: 'meetingSystemLost.retry', stays: true, run: () => runSystemAudioRecovery(retry) }]
      : undefined,
  );
  setMicRecoveryHandler(({ deviceId }) => chooseMeetingMicrophone(deviceId));
  return () => {
    setNoticeActionResolver(() => undefined);
    setMicRecoveryHandler(undefined);
  };
}
