/**
 * A microphone that was chosen for one meeting only. The choice from before comes back when the meeting ends; after a crash it does so
 * as soon as the app knows whose settings are here.
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { MEETING_MIC_HOLD_KEY } from '@/foundation/account/account-local';
import { accountRecord } from '@/foundation/account/account-record';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { isOverlayRenderer } from '@/foundation/host/overlay-renderer';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useMeetingInputHealthStore } from './meeting-input-store';

export interface MicHold {
  readonly device: string;
  /** What the settings named before; null for the system's default. */
  readonly before: string | null;
  readonly beforeName: string | null;
}

const record = accountRecord<MicHold | null>({
  key: MEETING_MIC_HOLD_KEY,
  read(stored) {
    const { device, before, beforeName } = fieldsOf(stored);
    if (typeof device !== 'string' || !device) return null;
    return { device, before: textOrNull(before), beforeName: textOrNull(beforeName) };
  },
  onFailure: (_, failure) => logErrorOnly('audio.meeting.micHold', failure),
});

/** Of the meeting that runs in this window. */
let hold: MicHold | null = null;

export function meetingMicHold(): MicHold | null {
  return hold;
}

export function setMeetingMicHold(next: MicHold | null): void {
  if (hold === null && next === null) return;
  hold = next;
  record.set(next);
}

export function endMeetingMicHold(): void {
  const ended = hold;
  setMeetingMicHold(null);
  if (ended) restore(ended);
}

/** What a crash left behind. While a meeting runs, its end does this. */
export function restoreMeetingMicHold(): void {
  if (hold || isOverlayRenderer() || useMeetingInputHealthStore.getState().active) return;
  const left = record.get();
  if (!left) return;
  record.set(null);
  restore(left);
}

function restore({ device, before, beforeName }: MicHold): void {
  const { audioDevice, setAudioDevice } = useSettingsStore.getState();
  // Who has chosen another one since keeps it.
  if (audioDevice === device) setAudioDevice(before, beforeName);
}

registerAccountSteps({
  // It lies with the account that made it, and is undone when that one is here again.
  reset: () => void (hold = null),
  // The settings are those of the same account by now: their store has registered first.
  recall: restoreMeetingMicHold,
});
