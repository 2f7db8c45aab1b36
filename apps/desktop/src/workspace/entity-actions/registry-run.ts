/** Runs actions of the catalog as the assistant does, for those that no store of the workspace carries out. */
import type { UnknownRecord } from '@/domain/unknown-value';

/** What the assistant's runtime gives. */
export interface RegistryResult {
  readonly isError?: boolean;
  readonly content: readonly { readonly type: string; readonly text?: string }[];
  readonly structuredContent?: unknown;
  /** The action was carried out, but the screens may not show it yet. */
  readonly refreshWarning?: string;
  /** What the action changed, as it was before. */
  readonly undoBefore?: unknown;
}

interface RunOptions {
  /** The assistant's turn to which the change belongs. */
  readonly aiTurnId?: string;
}

type RunRegistryAction = (actionId: string, input: UnknownRecord, options?: RunOptions) => Promise<RegistryResult>;

let registered: RunRegistryAction | undefined;

/** For the assistant's runtime. */
export function registerRegistryRuntime(run: RunRegistryAction): void {
  registered = run;
}

export interface PublishedResult extends Omit<RegistryResult, 'isError' | 'content'> {
  readonly text: string;
}

/** Fails with the words of the runtime when it refuses. */
export async function runRegistryAction(
  actionId: string,
  input: UnknownRecord,
  options?: RunOptions,
): Promise<PublishedResult> {
  if (!registered) throw new Error(`Action is not available here: ${actionId}`);
  const { isError, content, ...published } = await registered(actionId, input, options);
  const text = content
    .map((item) => item.text ?? '')
    .join('\n')
    .trim();
  if (isError) throw new Error(text || `registry action ${actionId} failed`);
  return { ...published, text };
}
