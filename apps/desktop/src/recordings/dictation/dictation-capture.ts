/**
 * What stands around a dictation while somebody speaks: the account's right to record, the guard that pauses it when the screen locks,
 * and the end of the app, which saves what there is.
 */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { saveTextBackup } from '@/recordings/audio/backup/text-backup';
import { CaptureGuard, isCaptureBlockedByPower, readPowerState } from '@/recordings/capture/capture-guard';
import { acquireCaptureLease, type CaptureLeaseHandle } from '@/recordings/capture/capture-lease';
import { translateNow } from '@/recordings/translate';

/** What is said while it goes up to be written down at once. */
interface Transmission {
  readonly pause: () => void;
  readonly resume: () => Promise<void>;
  readonly reconnect: () => void;
}

export interface DictationCaptureHooks {
  /** True while the person is asked whether this device shall take over. */
  readonly onAsking: (isAsking: boolean) => void;
  readonly recorder: () => MediaRecorder | undefined;
  readonly transmission: () => Transmission | undefined;
  readonly onPaused: () => void;
  /** Ends the dictation as the person does. */
  readonly stop: () => void;
  /** The app quits: settles with the text of the dictation once nothing of it is at work any more. */
  readonly quit: () => Promise<string>;
}

export interface DictationCaptureSession {
  readonly lease: CaptureLeaseHandle;
  readonly sessionId: string;
  /** Of the last part of the dictation. */
  readonly requestId: string;
  readonly guard: CaptureGuard;
  /** Throws while the computer is locked. */
  readonly assertCanRecord: () => Promise<void>;
  /** After a pause. */
  readonly resume: () => Promise<void>;
  /** What the backend hears of the outcome. The first one counts. */
  readonly settle: (result: unknown) => void;
  /** May be called again. */
  readonly finish: () => void;
}

/** Rejects where the dictation may not begin. */
export async function openDictationCapture(
  sessionId: string,
  hooks: DictationCaptureHooks,
  signal: AbortSignal,
): Promise<DictationCaptureSession> {
  await assertCanRecord();
  let hasToldLoss = false;
  const lease = await acquireCaptureLease('dictation', sessionId, {
    signal,
    onAsking: hooks.onAsking,
    onLost() {
      // The first beat comes long after the guard.
      if (hooks.transmission()) return guard.pauseForLease();
      if (!hasToldLoss) {
        const notice = { message: translateNow('captureNotice.takenSaved'), context: 'capture.heartbeat' };
        useNotificationsStore.getState().push(notice, 'warning');
      }
      hasToldLoss = true;
      // What is recorded here needs no lease until it is sent.
      return false;
    },
    // The server hears only a line that names the lease.
    onRegained: () => hooks.transmission()?.reconnect(),
  });
  try {
    await assertCanRecord();
  } catch (failure) {
    lease.release();
    throw failure;
  }

  const resumeTransmission = async () => {
    await assertCanRecord();
    const transmission = hooks.transmission();
    if (!transmission) return;
    await lease.ensureActive();
    await transmission.resume();
  };
  const pauseCapture = () => {
    try {
      hooks.transmission()?.pause();
      const recorder = hooks.recorder();
      if (recorder?.state === 'recording') {
        recorder.requestData();
        recorder.pause();
      }
      hooks.onPaused();
    } catch (failure) {
      reportError('capture.pause', failure, { message: translateNow('captureNotice.pauseFailedSave'), mustSee: true });
      hooks.stop();
    }
  };
  const guard = new CaptureGuard({
    kind: 'dictation',
    pauseCapture,
    pauseTransmission: () => hooks.transmission()?.pause(),
    resumeTransmission,
    stop: hooks.stop,
    limit() {
      const message = translateNow('captureNotice.unattendedStopped');
      reportError('capture.limit', new PersonFacingError(message), { mustSee: true });
      hooks.stop();
    },
  });

  let result: unknown;
  const finish = () => {
    unregister();
    guard.dispose();
    lease.release(result);
  };
  const unregister = registerDocumentsFlushHook(async (options) => {
    const text = await hooks.quit();
    await saveTextBackup(sessionId, text, options);
    result ??= { status: 'canceled', reason: 'app_closed' };
    finish();
  }, 'capture');

  return {
    lease,
    sessionId,
    requestId: crypto.randomUUID(),
    guard,
    assertCanRecord,
    async resume() {
      await resumeTransmission();
      const recorder = hooks.recorder();
      if (recorder?.state === 'paused') recorder.resume();
      guard.setCapturePaused(false);
    },
    settle: (outcome) => void (result ??= outcome),
    finish,
  };
}

async function assertCanRecord(): Promise<void> {
  const state = readPowerState(await getDesktopBridge()?.getCapturePowerState?.());
  if (isCaptureBlockedByPower(state)) throw new PersonFacingError(translateNow('captureNotice.unlockToResume'));
}
