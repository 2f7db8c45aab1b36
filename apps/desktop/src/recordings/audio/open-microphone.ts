/** Asks the browser for a microphone, cleaned of echo and noise, and takes the default one where the wanted one can't be had. */
import { fieldsOf } from '@/domain/unknown-value';
import { withAudioCaptureSession } from './capture-session';
import { resolveDefaultMicDeviceId } from './default-microphone';

interface WantedMicrophone {
  /** Null for the one that is the default now, "default" for whichever the system makes it while it is open. */
  readonly device: string | null;
  /** Refuses another one in its place. */
  readonly strict?: boolean;
  readonly signal: AbortSignal;
}

interface OpenedMicrophone {
  readonly stream: MediaStream;
  /** Why the wanted one couldn't be had, when this is another. */
  readonly failure?: unknown;
}

export async function openMicrophone({ device, strict = false, signal }: WantedMicrophone): Promise<OpenedMicrophone> {
  // By its own id the default one stays the same device for as long as it is open.
  const exact = device ?? (await resolveDefaultMicDeviceId().catch(() => null));
  const mayFallBack = exact !== null && exact !== 'default' && !strict;
  try {
    return { stream: await ask(exact, signal, !mayFallBack) };
  } catch (failure) {
    if (!mayFallBack || signal.aborted || FINAL.has(fieldsOf(failure)['name'])) throw failure;
    return { stream: await ask(null, signal), failure };
  }
}

const FINAL = new Set<unknown>(['NotAllowedError', 'AbortError']);

function ask(device: string | null, signal: AbortSignal, annotate = true): Promise<MediaStream> {
  const isExact = device !== null && device !== 'default';
  const audio = { ...(isExact && { deviceId: { exact: device } }), echoCancellation: true, noiseSuppression: true };
  return withAudioCaptureSession(() => navigator.mediaDevices.getUserMedia({ audio }), signal, annotate);
}
