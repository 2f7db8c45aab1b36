/** Whether the system lets the app hear the microphone. Its privacy setting shows as all sorts of failures in the browser. */
import { causeChain, fieldsOf, textOrNull } from '@/domain/unknown-value';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

/** "unknown" without a host, or where it can't tell. A failure of the question goes to the log under `context`. */
export async function microphoneAccess(context: string): Promise<string> {
  try {
    return textOrNull(await getDesktopBridge()?.microphoneAccessStatus?.()) || 'unknown';
  } catch (failure) {
    appendErrorLog(context, 'The access to the microphone could not be read', logText(failure));
    return 'unknown';
  }
}

const REFUSED = new Set<unknown>(['NotAllowedError', 'SecurityError']);

/** The error to throw for one of `getUserMedia`: it tells of the system's refusal, and carries the answer as `micAccess`. */
export async function annotateMicError(error: unknown): Promise<unknown> {
  const micAccess = await microphoneAccess('audio.mic-access');
  const isBlocked = micAccess === 'denied' || micAccess === 'restricted';
  const told = isBlocked && !REFUSED.has(fieldsOf(error)['name']) ? privacyError(error) : error;
  if (typeof told === 'object' && told !== null) Reflect.set(told, 'micAccess', micAccess);
  return told;
}

function privacyError(cause: unknown): Error {
  const error = new Error('The system privacy setting blocks the microphone', { cause });
  return Object.assign(error, { name: 'NotAllowedError', privacyBlocked: true });
}

/** Whether another try can't help: the person or the system said no, or the start was stopped. */
export function isRefusedOrAborted(error: unknown): boolean {
  return causeChain(error).some((link) => {
    const { name } = fieldsOf(link);
    return REFUSED.has(name) || name === 'AbortError';
  });
}
