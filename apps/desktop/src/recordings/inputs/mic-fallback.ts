/**
 * Takes another microphone by itself when the chosen one gives nothing but digital silence at the start of a meeting or a dictation:
 *
 *   watching ── a sample above zero ──> over: it works
 *     │ eight seconds of zeros
 *   trying the others, one at a time
 *     │
 *   over, with another microphone or without
 *
 * What the person chose is remembered, offered back, and noticed when it works again. Who chooses meanwhile is never overruled.
 */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import type { NotificationTone } from '@/foundation/failures/notification-items';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  type AutomaticInputFallback,
  automaticInputFallbackFor,
  clearAutomaticInputFallback,
  runInputSwitch,
  saveAutomaticInputFallback,
} from '@/foundation/settings/values/automatic-input';
import { describeAudioInputLabel } from '@/recordings/audio/audio-input-options';
import { automaticRecord } from '@/recordings/audio/automatic-microphone';
import { resolveDefaultMicDeviceId } from '@/recordings/audio/default-microphone';
import { showMeetingMicNotice } from '@/recordings/audio/mic-notice';
import { translateNow } from '@/recordings/translate';
import { type FoundInput, type ListeningDependencies, findInputWithSignal, inputGivesSignal } from './input-signal';
import { hasLasted } from './loudness';
import { useMeetingInputHealthStore } from './meeting-input-store';
import { currentMicChoice } from './mic-choice';
import { meetingMicHold } from './mic-hold';

export type SwitchInput = (deviceId: string) => Promise<unknown>;

export interface InputNotice {
  readonly context: string;
  readonly message: string;
  readonly detail?: string;
  readonly tone?: NotificationTone;
}

export type Notify = (notice: InputNotice) => unknown;

export function notifyInInbox({ tone = 'error', ...notice }: InputNotice): void {
  useNotificationsStore.getState().push(notice, tone);
}

/** Who wants another microphone in the place of a dead one. */
export interface FallbackRequest {
  readonly kind: 'meeting' | 'dictation';
  readonly switchTo: SwitchInput;
  readonly notify: Notify;
  readonly listening: ListeningDependencies;
  /** Aborted once nobody wants one any more. */
  readonly signal: AbortSignal;
}

const ZEROS_MS = 8000;

/** Gets each sample, and answers whether another microphone is being looked for or was taken. */
export function zeroInputWatcher(request: FallbackRequest): (now: number, level: number) => boolean {
  let zerosSince: number | undefined;
  let state: 'watching' | 'trying' | 'over' = 'watching';
  let hasSwitched = false;
  const tryOthers = async () => {
    try {
      hasSwitched = await switchToInputWithSignal(request);
    } catch (failure) {
      reportError(`audio.${request.kind}.zeroInput`, failure);
    }
    state = 'over';
  };
  return (now, level) => {
    if (state === 'watching') {
      zerosSince ??= now;
      if (level > 0) state = 'over';
      else if (hasLasted(zerosSince, ZEROS_MS, now)) {
        state = 'trying';
        void tryOthers();
      }
    }
    return state === 'trying' || hasSwitched;
  };
}

const BETWEEN_TRIES_MS = 60_000;
const BETWEEN_CHECKS_MS = 180_000;
const AFTER_SWITCH_MS = 5000;

let lastTry = -Infinity;
let nextCheck = -Infinity;

/** True when the capture uses another microphone now. */
async function switchToInputWithSignal(request: FallbackRequest): Promise<boolean> {
  const { kind, switchTo, listening, signal } = request;
  const { createReader, now } = listening;
  if (now() - lastTry < BETWEEN_TRIES_MS) return false;
  const before = currentMicChoice();
  const left = before.device ?? (await resolveDefaultMicDeviceId().catch(() => null));
  const isWanted = () => {
    // The settings name what a person chooses only once it is heard, and what was chosen for one meeting must not stay in them.
    const isChosen = useMeetingInputHealthStore.getState().switching || meetingMicHold() !== null;
    const isSame = before.isOurs() && useSettingsStore.getState().audioDevice === before.device;
    return !signal.aborted && isSame && !(kind === 'meeting' && isChosen);
  };
  const found = await findInputWithSignal([left], createReader, isWanted);
  if (!found || !isWanted()) return false;

  lastTry = now();
  const earlier = automaticRecord();
  const isGood = await runInputSwitch(found.deviceId, () => switchTo(found.deviceId));
  if (!before.isOurs()) return false;
  const { audioDevice } = useSettingsStore.getState();
  if (!isGood && audioDevice === found.deviceId) before.putBack();
  if (!isGood || audioDevice !== found.deviceId) return false;

  const record = earlier ?? (left === null ? null : { insteadOf: left, wasDefault: before.device === null });
  const isBack = found.deviceId === record?.insteadOf;
  if (isBack) goBack(record);
  else if (record) {
    const { insteadOf, wasDefault } = record;
    saveAutomaticInputFallback({ use: found.deviceId, insteadOf, wasDefault, recovered: false });
    nextCheck = Math.max(nextCheck, now() + AFTER_SWITCH_MS);
  }
  await tell(request, found, isBack ? null : record);
  return true;
}

type Replaced = Pick<AutomaticInputFallback, 'insteadOf' | 'wasDefault'>;

function goBack({ insteadOf, wasDefault }: Replaced): void {
  clearAutomaticInputFallback();
  useSettingsStore.getState().setAudioDevice(wasDefault ? null : insteadOf);
}

async function tell(
  { kind, notify }: FallbackRequest,
  { label }: FoundInput,
  replaced: Replaced | null,
): Promise<void> {
  const name = describeAudioInputLabel(label, translateNow) || translateNow('audio.input.another');
  const message = translateNow('audio.input.switched', { name });
  notify({ context: `audio.${kind}.micSwitched`, message, tone: 'info' });
  if (kind !== 'meeting') return;
  const back = replaced && {
    deviceId: replaced.wasDefault ? 'default' : replaced.insteadOf,
    name: await nameOf(replaced.insteadOf),
    forThisMeeting: false,
  };
  showMeetingMicNotice({ message, back });
}

async function nameOf(deviceId: string): Promise<string> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  const label = devices.find((device) => device.deviceId === deviceId)?.label ?? '';
  return describeAudioInputLabel(label, translateNow);
}

/** Checks at the start of a capture whether the microphone that the app left by itself works again. */
export async function checkFallbackRecovered({ createReader, now }: ListeningDependencies): Promise<void> {
  const record = automaticRecord();
  if (!record || record.recovered || now() < nextCheck) return;
  nextCheck = now() + BETWEEN_CHECKS_MS;
  if (!(await inputGivesSignal(record.insteadOf, createReader, 2))) return;
  const latest = automaticInputFallbackFor(record.use);
  if (latest) saveAutomaticInputFallback({ ...latest, recovered: true });
}
