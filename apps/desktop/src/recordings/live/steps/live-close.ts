/**
 * Ends a stretch of a recording, for a pause or for good. The sound is off at once; then the last text comes, what lacks its text gets
 * it, and the note is written.
 */
import { abortableDelay } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { clearMeetingNotices, muteMeetingNotices } from '@/recordings/audio/meeting-notices';
import { raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { resetMeetingMicState, stopMeetingInputHealth } from '@/recordings/inputs/meeting-input-health';
import { translateNow } from '@/recordings/translate';
import { dropChannelSpeakers } from '@/text/transcript/turns';
import { recoverLiveGaps } from '../gaps/gap-recovery';
import { autoSaveLive } from '../live-autosave';
import { runLiveCloseHook } from '../live-hooks';
import type { CloseKind, LiveEnd, LiveMachine } from './live-machine';
import { finishLiveProcessRow, setLiveProcessStatus } from '../live-process-row';
import type { LiveRun } from '../live-run';
import { nextLiveRunId } from '../live-segments';
import { TEXT_PAUSED_NOTICE } from '../stream/live-event-routing';
import { closeStretch } from '../stream/live-stretch';

/** Begins at once, so that what belongs to an account is still found. It never fails. */
export function beginClose(machine: LiveMachine, run: LiveRun, kind: CloseKind, end: LiveEnd): Promise<void> {
  const { set } = machine;
  const isPause = kind === 'pause';
  const done = close(machine, run, kind, end).finally(() => {
    machine.closing = null;
    set({ stopping: false });
  });
  machine.closing = { kind, done };
  set({ stopping: true, ...(kind === 'failed' && { endReason: end.reason ?? 'other', endedAt: Date.now() }) });
  run.routing?.forgetTrouble();
  runLiveCloseHook();
  if (isPause) clearMeetingNotices([TEXT_PAUSED_NOTICE]);
  else muteMeetingNotices();
  return done;
}

/** A cloud that doesn't answer keeps nobody from recording again. The save itself goes on. */
const SAVING_MS = 3000;

async function close(machine: LiveMachine, run: LiveRun, kind: CloseKind, end: LiveEnd): Promise<void> {
  const { get, set } = machine;
  const isPause = kind === 'pause';
  let failure: unknown;
  const isWhole = await endSound(run, isPause).catch((reason: unknown) => {
    failure = reason;
    reportError('live.close', reason);
    return false;
  });
  set({ meterStream: null });
  await run.routing?.drainTranslations();
  run.routing?.keepInterims(!isWhole);
  const wasTextMissing = run.gaps.snapshot().length > 0;
  if (kind === 'cancel') run.gaps.takeAll();
  else if (!isPause) await recoverLiveGaps(run, machine);
  // What a line that was gone at the end didn't bring may have come from the sound.
  const isFilled = wasTextMissing && get().untranscribedGaps.length === 0;
  set({ segments: dropChannelSpeakers(get().segments) });
  runLiveCloseHook();
  nextLiveRunId();
  const saved = kind === 'cancel' ? undefined : autoSaveLive(run, isPause ? 'periodic' : 'final', machine);
  await Promise.race([saved, abortableDelay(undefined, SAVING_MS)]);

  if (isPause) return showPaused(machine, run, isWhole);
  resetMeetingMicState();
  const hasFailed = kind === 'failed' || failure !== undefined;
  if (!isWhole && !isFilled && !hasFailed) {
    tellUnconfirmed('live.stopUndrained', STOP_UNCONFIRMED, translateNow('liveNotice.savedLocallyUnconfirmed'));
  }
  showEnd(machine, run, kind, hasFailed ? end.error || translateNow('liveNotice.sessionEndedUnconfirmed') : null);
}

/** Gives whether all of its text has come. */
async function endSound(run: LiveRun, isPause: boolean): Promise<boolean> {
  const { stretch, guard } = run;
  if (isPause) guard?.setCapturePaused(true);
  else guard?.dispose();
  stopMeetingInputHealth();
  if (!stretch) return true;
  // It was paused, or its start has failed.
  const wasClosed = stretch.closing !== undefined;
  const isWhole = await closeStretch(stretch, isPause ? 'pause' : 'stop');
  // The server may still wait for the rest. What is said later would go on there, with the times of then.
  if (!isWhole) run.textSessionId = crypto.randomUUID();
  return wasClosed || isWhole;
}

// What the person sees then

const PAUSE_UNCONFIRMED = 'The live provider did not confirm the pause';
const STOP_UNCONFIRMED = 'The live provider could not confirm its final drain before local stop';

function tellUnconfirmed(context: string, failure: string, message: string): void {
  reportError(context, new Error(failure), { message });
}

function showPaused({ set }: LiveMachine, { processId }: LiveRun, isWhole: boolean): void {
  const captureWarning = isWhole ? null : translateNow('live.pauseUnconfirmed');
  set({ status: 'paused', error: null, ...(captureWarning && { captureWarning }) });
  if (captureWarning) tellUnconfirmed('live.pauseUnconfirmed', PAUSE_UNCONFIRMED, captureWarning);
  setLiveProcessStatus(processId, 'paused');
}

function showEnd({ set }: LiveMachine, { processId }: LiveRun, kind: CloseKind, error: string | null): void {
  const status = error === null ? 'idle' : 'error';
  set({ status, error, captureMode: null, captureWarning: null, mixMicWithSystem: false });
  if (kind === 'cancel') return setLiveProcessStatus(processId, 'canceled');
  if (error !== null) raiseMeetingAlert('stopped');
  finishLiveProcessRow(processId, error);
}
