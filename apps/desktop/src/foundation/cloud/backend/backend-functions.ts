/**
 * The functions of the reactive backend, called by name ("userPreferences:get"). The backend client registers itself
 * here while notes live on that backend; at all other times there is nothing to call, and callers skip the call.
 */

import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';

export type BackendArguments = Readonly<Record<string, unknown>>;

export interface BackendFunctions {
  query(name: string, args: BackendArguments): Promise<unknown>;
  mutation(name: string, args: BackendArguments): Promise<unknown>;
}

let registered: BackendFunctions | null = null;

export function registerBackendFunctions(functions: BackendFunctions | null): void {
  registered = functions;
}

export function backendFunctions(): BackendFunctions | null {
  return registered;
}

// What a person chose, as one record of which each feature knows its own fields

/** Ends with the last change that is on its way. */
let sending: Promise<unknown> = Promise.resolve();

/** For preferences that are also kept on this device: nobody waits for the call, and the next change repeats it. */
export function fireAndForgetCloudMutation(name: string, args: BackendArguments): void {
  const sent = registered?.mutation(name, args).catch(() => undefined);
  sending = sending.then(() => sent);
}

let asked: Promise<UnknownRecord> | undefined;

/** Those who ask at the same moment share one answer. It is never older than a change that was sent from here meanwhile. */
export function readCloudPreferences(): Promise<UnknownRecord> {
  asked ??= Promise.resolve().then(() => {
    // Whoever asks from now on may know of more than this answer will.
    asked = undefined;
    return askForPreferences();
  });
  return asked;
}

async function askForPreferences(): Promise<UnknownRecord> {
  for (;;) {
    const before = sending;
    await before;
    const record = await registered?.query('userPreferences:get', {});
    if (before === sending) return fieldsOf(record);
  }
}
