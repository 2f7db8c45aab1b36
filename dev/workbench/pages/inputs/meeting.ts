/** A meeting without a text: its capture with the watch over it, as the live recording will run them. */
import { create } from 'zustand';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { closeMicRelay, openMicrophoneStream } from '@/recordings/audio/live-microphone';
import { closeMeetingCapture, openMeetingCapture } from '@/recordings/audio/meeting/meeting-audio';
import { clearMeetingNotices } from '@/recordings/audio/meeting-notices';
import { closeMeetingAlerts } from '@/recordings/capture/meeting-alerts';
import {
  resetMeetingMicState,
  startMeetingInputHealth,
  stopMeetingInputHealth,
} from '@/recordings/inputs/meeting-input-health';
import type { MeetingMode } from '@/recordings/inputs/mic-detector';
import { now } from './clock';

interface Meeting {
  readonly state: 'none' | 'starting' | 'recording' | 'paused';
  readonly mode: MeetingMode;
  readonly problem: string;
}

export const useMeeting = create<Meeting>()(() => ({ state: 'none', mode: 'virtual', problem: '' }));

export async function startMeeting(mode: MeetingMode): Promise<void> {
  resetMeetingMicState();
  clearMeetingNotices();
  useMeeting.setState({ mode });
  await record(true);
}

export async function pauseMeeting(): Promise<void> {
  stopMeetingInputHealth();
  await closeCapture();
  useMeeting.setState({ state: 'paused' });
}

export const resumeMeeting = () => record(false);

export async function endMeeting(): Promise<void> {
  stopMeetingInputHealth();
  await closeCapture();
  resetMeetingMicState();
  closeMeetingAlerts();
  clearMeetingNotices();
  useMeeting.setState({ state: 'none', problem: '' });
}

async function record(reset: boolean): Promise<void> {
  const { mode } = useMeeting.getState();
  const { audioDevice } = useSettingsStore.getState();
  useMeeting.setState({ state: 'starting', problem: '' });
  try {
    const open = mode === 'virtual' ? openMeetingCapture : openMicrophoneStream;
    const captureStream = await open(audioDevice, () => undefined);
    useMeeting.setState({ state: 'recording' });
    const capturing = () => useMeeting.getState().state === 'recording';
    const restart = async () => {
      if (!capturing()) return;
      await pauseMeeting();
      await resumeMeeting();
    };
    startMeetingInputHealth({ mode, captureStream, reset, capturing, restart }, { now });
  } catch (failure) {
    useMeeting.setState({ state: reset ? 'none' : 'paused', problem: personFacingMessage(failure) });
  }
}

async function closeCapture(): Promise<void> {
  closeMicRelay();
  await closeMeetingCapture();
}
