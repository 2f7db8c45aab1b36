/**
 * The way into the meeting: when each step was reached, and how the person asked to join. The request is told together
 * with the next thing that the page says, so that the app can repeat it after a refusal.
 */
import { post } from '../../frame';
import type { AskedRecord, EntryState } from '../../records';
import { isMeet } from './control-maps';
import { nameField } from './fields';
import { cameraState, mutedState } from './readings';

/** By the wall clock; 0 until reached. They never go back: who has been inside stays "dentro". */
export const entryAt = { open: Date.now(), entry: 0, join: 0, wait: 0, inside: 0 };

/** Whether the page has shown a field for a guest's name. */
export const guest = { seen: false };

let asked: AskedRecord | undefined;

export function entryState(): EntryState {
  if (entryAt.inside) return 'dentro';
  if (entryAt.wait) return 'espera';
  if (entryAt.join) return 'solicitud';
  return entryAt.entry ? 'entrada' : 'carga';
}

export function reached(step: 'entry' | 'wait' | 'inside'): void {
  entryAt[step] ||= Date.now();
}

/**
 * Notes that somebody asked to join. On Google Meet also what the person had chosen, unless the add-on pressed the
 * button.
 */
export function joinTouched(byPerson: boolean): void {
  entryAt.join = Date.now();
  if (!byPerson || !isMeet) return;
  const field = nameField();
  asked = { k: 'asked', g: field ? 1 : 0, n: field?.value.slice(0, 60) ?? '', mu: mutedState(), cam: cameraState() };
}

export function tellAsked(): void {
  if (asked) post(asked);
  asked = undefined;
}
