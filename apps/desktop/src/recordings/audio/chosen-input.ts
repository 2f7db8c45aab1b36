/** The microphone that the person chose: its name is remembered, and they hear once that it can't be used, until it works again. */
import { registerNotificationActions, useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { isOverlayRenderer } from '@/foundation/host/overlay-renderer';
import { useUiStore } from '@/foundation/screens/ui-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { markInputSwitchFellBack } from '@/foundation/settings/values/automatic-input';
import { translateNow } from '@/recordings/translate';
import { isChosenInputMissing } from './audio-input-options';
import { clearMeetingNotices, showMeetingNotice } from './meeting-notices';

/** The action of a notification that leads to the choice of a microphone. */
const CHOOSE_MICROPHONE_ACTION = 'choose-microphone';

const CONTEXT = 'audio.chosenInput';
const NOTICE_KIND = 'chosenMic';

registerNotificationActions((actionId) =>
  actionId === CHOOSE_MICROPHONE_ACTION
    ? { labelKey: 'audio.chosenInput.choose', run: () => useUiStore.getState().requestOpenSettings('voice') }
    : undefined,
);

let lastNotified: string | null = null;

export async function notifyChosenMicFailed(deviceId: string, withMeetingNotice = false): Promise<void> {
  // A change that the app began by itself is undone without a word.
  if (markInputSwitchFellBack(deviceId) || deviceId === 'default') return;
  const isNews = deviceId !== lastNotified;
  const inMeeting = withMeetingNotice && !isOverlayRenderer();
  if (!isNews && !inMeeting) return;
  lastNotified = deviceId;
  const message = translateNow((await isMissing(deviceId)) ? 'audio.chosenInput.missing' : 'audio.chosenInput.failed');
  const item = { context: CONTEXT, message, actionId: CHOOSE_MICROPHONE_ACTION };
  if (inMeeting) {
    const outside = { title: translateNow('meetingNotice.micTitle'), body: message };
    showMeetingNotice({ kind: NOTICE_KIND, tone: 'warning', icon: 'mic_off', message }, { outside });
  }
  if (!isNews) return;
  if (isOverlayRenderer()) getDesktopBridge()?.pushDiag?.({ ...item, tone: 'warning' });
  else useNotificationsStore.getState().push(item, 'warning');
}

async function isMissing(deviceId: string): Promise<boolean> {
  try {
    return isChosenInputMissing(await navigator.mediaDevices.enumerateDevices(), deviceId);
  } catch (failure) {
    reportChosenInputFailure(failure);
    return false;
  }
}

/** For a microphone that opened. */
export function rememberChosenMicLabel(deviceId: string | null, stream: MediaStream): void {
  if (!deviceId || deviceId === 'default') return;
  lastNotified = null;
  clearMeetingNotices([NOTICE_KIND]);
  const label = stream.getAudioTracks()[0]?.label;
  const { audioDevice, audioDeviceLabel, setAudioDevice } = useSettingsStore.getState();
  if (label && audioDevice === deviceId && audioDeviceLabel !== label) setAudioDevice(deviceId, label);
}

/** Logs a failure that the person hears of in other words. */
export function reportChosenInputFailure(failure: unknown): void {
  logErrorOnly(CONTEXT, failure);
}
