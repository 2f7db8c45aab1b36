/** Asks the app to keep what belongs to drawings. There is no time-out: on a full or slow phone a stroke may take long. */
import { nonEmptyTextOr, type UnknownRecord } from '@/domain/unknown-value';
import { sendEditorEvent } from './events';

interface PendingCall {
  readonly resolve: (value: unknown) => void;
  readonly reject: (failure: Error) => void;
}

const calls = new Map<string, PendingCall>();

export const drawingStoreBridge = {
  call(op: string, args: object = {}): Promise<unknown> {
    const callId = crypto.randomUUID();
    return new Promise((resolve, reject) => {
      calls.set(callId, { resolve, reject });
      sendEditorEvent('drawingStore', { callId, op, ...args });
    });
  },
};

/** `drawing` is the id of the call that the app answers. */
export function settleDrawingCall({ drawing, ok, value, error }: UnknownRecord): void {
  const call = calls.get(String(drawing));
  calls.delete(String(drawing));
  if (ok === true) call?.resolve(value);
  else call?.reject(new Error(nonEmptyTextOr(error, 'drawing_store_failed')));
}
