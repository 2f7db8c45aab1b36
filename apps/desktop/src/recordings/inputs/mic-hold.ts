/**
 * A microphone that was chosen for one meeting only. The choice from before comes back when the meeting ends; after a crash it does so
 * as soon as the app knows whose settings are here.
 */
import { holdLock } from '@/foundation/storage/held-lock';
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

const CONTEXT = 'audio.meeting.micHold';

const record = accountRecord<MicHold | null>({
  key: MEETING_MIC_HOLD_KEY,
  read(stored) {
    const { device, before, beforeName } = fieldsOf(stored);
    if (typeof device !== 'string' || !device) return null;
    return { device, before: textOrNull(before), beforeName: textOrNull(beforeName) };
  },
  onFailure: (_, failure) => logErrorOnly(CONTEXT, failure),
});

/** Of the meeting that runs in this window. */
let hold: MicHold | null = null;

export function meetingMicHold(): MicHold | null {
  return hold;
}

export function setMeetingMicHold(next: MicHold | null): void {
  if (hold === null && next === null) return;
  hold = next;
  if (next) keepLock();
  record.set(next);
}

// Browsers offer no locks to pages that came over an open line.
const locks = navigator.locks as LockManager | undefined;

let letGo: (() => void) | undefined;

/** Makes other windows leave the microphone alone until the meeting is over, or this window is gone. */
function keepLock(): void {
  letGo ??= holdLock(MEETING_MIC_HOLD_KEY);
}

function freeLock(): void {
  letGo?.();
  letGo = undefined;
}

export function endMeetingMicHold(): void {
  const ended = hold;
  setMeetingMicHold(null);
  freeLock();
  if (ended) restore(ended);
}

/**
 * Restores the microphone that was chosen before a meeting, if a crash prevented it. While a meeting runs in any
 * window, its end does this.
 */
export async function restoreMeetingMicHold(): Promise<void> {
  if (isOverlayRenderer()) return;
  await locks?.request(MEETING_MIC_HOLD_KEY, () => undefined);
  if (hold || useMeetingInputHealthStore.getState().active) return;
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
  reset() {
    // It lies with the account that made it, and is undone when that one is here again.
    hold = null;
    freeLock();
  },
  // The settings are those of the same account by now: their store has registered first.
  recall: () => void restoreMeetingMicHold().catch((failure: unknown) => logErrorOnly(CONTEXT, failure)),
});
