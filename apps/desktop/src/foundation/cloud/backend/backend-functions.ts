/**
 * The functions of the reactive backend, called by name ("userPreferences:get"). The backend client registers itself
 * here while notes live on that backend; at all other times there is nothing to call, and callers skip the call.
 */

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

/** For preferences that are also kept on this device: nobody waits for the call, and the next change repeats it. */
export function fireAndForgetCloudMutation(name: string, args: BackendArguments): void {
  registered?.mutation(name, args).catch(() => undefined);
}
