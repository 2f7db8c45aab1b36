/**
 * The page has no connection to the assistant, so the app calls it for the page and answers with a command. There is no
 * time-out here: the caller's own applies.
 */
import { abortError } from '@quenvarlis/api-client';
import { fieldsOf, nonEmptyTextOr, type UnknownRecord } from '@/domain/unknown-value';
import { throwIfAborted } from '@/foundation/failures/abort';
import { sendEditorEvent } from './events';

interface PendingCall {
  readonly resolve: (data: UnknownRecord) => void;
  readonly reject: (failure: Error) => void;
}

const calls = new Map<string, PendingCall>();

export async function callAssistantOverBridge(
  path: string,
  body: UnknownRecord,
  signal?: AbortSignal,
): Promise<UnknownRecord> {
  throwIfAborted(signal);
  const id = crypto.randomUUID();
  const cancel = () => {
    const call = takeCall(id);
    if (!call) return;
    sendEditorEvent('assistantCall', { id, cancel: true });
    call.reject(abortError());
  };
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    return await new Promise<UnknownRecord>((resolve, reject) => {
      calls.set(id, { resolve, reject });
      sendEditorEvent('assistantCall', { id, path, body });
    });
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** The answer to a call that was cancelled meanwhile is ignored. */
export function settleAssistantCall({ callId, ok, data, error }: UnknownRecord): void {
  const call = takeCall(String(callId));
  if (ok === true) call?.resolve(fieldsOf(data));
  else call?.reject(new Error(nonEmptyTextOr(error, 'assistant_unavailable')));
}

function takeCall(id: string): PendingCall | undefined {
  const call = calls.get(id);
  calls.delete(id);
  return call;
}
