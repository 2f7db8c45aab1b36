/**
 * Remembers that the app changed the microphone by itself, because the one in use fell silent, and what it replaced, so
 * that it can go back. The record lives in local storage, and without it the app only forgets which microphone it left;
 * a switch that is running is known to this page alone.
 */
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { tryStorage } from '@/foundation/storage/try-storage';

export interface AutomaticInputFallback {
  /** The microphone in use now. */
  readonly use: string;
  readonly insteadOf: string;
  /** The replaced one was the system's default, not a choice of the person. */
  readonly wasDefault: boolean;
  /** The replaced one has been heard again. */
  readonly recovered: boolean;
}

const AUTOMATIC_INPUT_FALLBACK_KEY = 'qv.audio.automaticInput';

function loadAutomaticInputFallback(): AutomaticInputFallback | null {
  const stored = fieldsOf(tryStorage(() => JSON.parse(localStorage.getItem(AUTOMATIC_INPUT_FALLBACK_KEY) ?? 'null')));
  const use = nonEmptyTextOr(stored['use'], '');
  const insteadOf = nonEmptyTextOr(stored['insteadOf'], '');
  if (!use || !insteadOf) return null;
  return { use, insteadOf, wasDefault: stored['wasDefault'] === true, recovered: stored['recovered'] === true };
}

export function automaticInputFallbackFor(deviceId: string | null | undefined): AutomaticInputFallback | null {
  const fallback = loadAutomaticInputFallback();
  return fallback && fallback.use === deviceId ? fallback : null;
}

export function saveAutomaticInputFallback(fallback: AutomaticInputFallback): void {
  tryStorage(() => localStorage.setItem(AUTOMATIC_INPUT_FALLBACK_KEY, JSON.stringify(fallback)));
}

export function clearAutomaticInputFallback(): void {
  tryStorage(() => localStorage.removeItem(AUTOMATIC_INPUT_FALLBACK_KEY));
}

interface InputSwitch {
  readonly deviceId: string;
  fellBack: boolean;
}

let runningSwitch: InputSwitch | null = null;

/** False when the microphone was found unusable and the switch was undone while it ran. */
export async function runInputSwitch(deviceId: string, switchInput: () => Promise<unknown>): Promise<boolean> {
  const inputSwitch: InputSwitch = { deviceId, fellBack: false };
  runningSwitch = inputSwitch;
  try {
    await switchInput();
    return !inputSwitch.fellBack;
  } finally {
    if (runningSwitch === inputSwitch) runningSwitch = null;
  }
}

export function markInputSwitchFellBack(deviceId: string): boolean {
  if (runningSwitch?.deviceId !== deviceId) return false;
  runningSwitch.fellBack = true;
  return true;
}
