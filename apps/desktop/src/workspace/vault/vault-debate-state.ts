/** What the assistant keeps of each vault note. The cloud has no place for it, so it stays on this device. */
import { fieldsOf, isRecord, type UnknownRecord } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';

/** By note. */
const states = accountRecord({ key: 'quenvarlis-vault-debate-v1', read: fieldsOf });

interface DebateState {
  readonly state_json: UnknownRecord;
  readonly persisted: boolean;
}

export function readVaultDebateState(id: string): DebateState {
  const state = fieldsOf(readAll().get(id));
  return { state_json: state, persisted: Object.keys(state).length > 0 };
}

export function writeVaultDebateState(id: string, state: unknown): DebateState {
  const stateJson = isRecord(state) ? state : {};
  writeAll(readAll().set(id, stateJson));
  return { state_json: stateJson, persisted: true };
}

export function moveVaultDebateState(oldId: string, newId: string): void {
  const all = readAll();
  const state = all.get(oldId);
  if (state === undefined) return;
  all.delete(oldId);
  writeAll(all.set(newId, state));
}

/** For all notes of a folder or vault that goes by another id now. */
export function migrateVaultDebateStatePrefix(oldPrefix: string, newPrefix: string): void {
  if (!oldPrefix || oldPrefix === newPrefix) return;
  const all = [...readAll()];
  const moved = all.map(([id, state]): [string, unknown] => [
    id.startsWith(oldPrefix) ? newPrefix + id.slice(oldPrefix.length) : id,
    state,
  ]);
  if (moved.some(([id], index) => id !== all[index]?.[0])) writeAll(new Map(moved));
}

function readAll(): Map<string, unknown> {
  return new Map(Object.entries(states.get()));
}

function writeAll(changed: ReadonlyMap<string, unknown>): void {
  states.set(Object.fromEntries(changed));
}
