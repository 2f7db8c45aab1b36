/** Begins a stretch of a recording, at its start or after a pause: the sound first, then its text and all that watches over both. */
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { isCancellation } from '@/foundation/failures/abort';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  CAPTURE_LONG_WAIT_MS,
  CaptureStartError,
  describeCaptureStartIssue,
  isMicrophoneAccessPending,
  logCaptureStartFailure,
} from '@/recordings/audio/capture-start-failure';
import { isMicMuted } from '@/recordings/audio/meeting/meeting-audio';
import { dismissMeetingNotices, MEETING_PAUSED_NOTICE, MIC_FOLLOWED_NOTICE } from '@/recordings/audio/meeting-notices';
import { CaptureGuard } from '@/recordings/capture/capture-guard';
import { CaptureLeaseDenied } from '@/recordings/capture/capture-lease';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { startMeetingInputHealth } from '@/recordings/inputs/meeting-input-health';
import { translateNow } from '@/recordings/translate';
import { autoSaveLive } from '../live-autosave';
import { liveGuardStop } from '../live-hooks';
import type { LiveMachine } from './live-machine';
import { finishLiveProcessRow, setLiveProcessStatus } from '../live-process-row';
import type { LiveRun } from '../live-run';
import { currentLiveRunId, nextLiveRunId } from '../live-segments';
import { followSides } from './live-sides';
import { isOn, isRecording } from '../live-state';
import { resumeLiveText, startLiveText } from './live-writing';
import { closeStretch, createStretch, type LiveStretch, openStretch } from '../stream/live-stretch';

/** The next one waits until this is through. It never fails. */
export function beginStretch(machine: LiveMachine, run: LiveRun, runId = nextLiveRunId()): Promise<void> {
  const { source, mixMicWithSystem } = machine.get();
  const stretch = createStretch(runId, source, mixMicWithSystem);
  // Read before the next line sets run.stretch; afterwards every start would look like a resume.
  const isResume = run.stretch !== undefined;
  run.stretch = stretch;
  // open handles its own failures, so callers can wait for this promise without catching. The
  // finally callback runs later than the assignment below, even where open ends at once, so
  // "opening" can't stay set by mistake.
  const opening = open(machine, run, stretch, isResume).finally(() => {
    machine.opening = null;
  });
  machine.opening = opening;
  return opening;
}

async function open(machine: LiveMachine, run: LiveRun, stretch: LiveStretch, isResume: boolean): Promise<void> {
  const { get, set, pauses } = machine;
  const { signal } = stretch.ending;
  // A stretch is over once its signal is aborted, or once a newer run id has been given out.
  const isCurrent = () => !signal.aborted && stretch.runId === currentLiveRunId();
  // One guard serves the whole recording: a resume finds it in place and only lifts its pause.
  run.guard ??= watchOver(machine, run);
  // It watches over the start, too: a computer may sleep meanwhile.
  run.guard.setCapturePaused(false);
  const watchdog = startWatchdog(stretch);
  const sides = followSides(machine, isCurrent);
  const onLeaseLost = () => {
    raiseMeetingAlert('otherDevice');
    run.guard?.pauseForLease();
  };
  const onLeaseRegained = () => {
    // The server hears only a line that names the lease.
    if (get().textDeferred) void stretch.client?.resumeTransmission();
    else stretch.client?.reconnectNow(true);
  };
  try {
    // While the system's question is on the screen, the person may take any time to answer. Once
    // it is gone, a full wait begins anew.
    const onAsking = (isShowing: boolean) => (isShowing ? watchdog.disarm() : watchdog.arm());
    const stream = await openStretch(stretch, run.sessionId, { ...sides, onAsking, onLeaseLost, onLeaseRegained });
    // The stretch may have been ended just as the sound came. Without this, a recording that was
    // closed meanwhile would be shown as running.
    signal.throwIfAborted();
    // Has to come before sides.onMode and pauses.noteOpen: the first ignores whatever comes while
    // nothing is recorded, and a pause asked for during "starting" is only put aside.
    set({ status: 'recording', captureMode: stretch.mode, meterStream: stream });
    watchInputs(machine, stream, !isResume);
    startLiveText(machine, run, stretch, stream);
    run.guard.setCapturePaused(false);
    saveFromTimeToTime(machine, run, signal);
    if (isResume) {
      dismissMeetingNotices([MEETING_PAUSED_NOTICE, MIC_FOLLOWED_NOTICE]);
      closeMeetingAlerts(['suspended', 'slept', 'inputPaused', 'resumeFailed', 'otherDevice']);
      setLiveProcessStatus(run.processId, 'running');
    } else {
      countUsageEvent('meeting_started', get().source === 'mic' ? 'presencial' : 'virtual');
    }
    if (isSideMissing(machine, stretch)) sides.onMode(stretch.mode);
    pauses.noteOpen();
  } catch (failure) {
    // After an abort, its reason counts and not what the broken-off start has thrown: the watchdog
    // puts its timeout error there, and that is what the person should be told.
    const reason: unknown = signal.aborted ? signal.reason : failure;
    // Who has closed it meanwhile decides what comes next.
    if (signal.aborted && isCancellation(reason)) return;
    // Taken before the stretch is closed, so that the log names the stage at which the start
    // failed.
    const { stage } = stretch;
    // A failure while cleaning up is only logged, so it can't hide the reason of the failed start.
    await closeStretch(stretch, 'stop').catch((late: unknown) => logErrorOnly('live.startCleanup', late));
    // Closing took time as well: if a pause or an end has begun meanwhile, or the recording is
    // off, its status is no longer for this start to set.
    if (machine.closing || !isOn(get())) return;
    if (isResume) failResume(machine, run, reason);
    else failStart(machine, run, reason, stage);
  } finally {
    // Needed after success, too: a timer left running would find the stage unchanged in the end
    // and abort a healthy stretch.
    watchdog.disarm();
  }
}

/** Where only the computer's sound is missing, its own notice says so. */
function isSideMissing({ get }: LiveMachine, { mode }: LiveStretch): boolean {
  // "system" is complete where the microphone wasn't asked for, so it counts as missing a side
  // only with mixMicWithSystem.
  return mode === null || (mode === 'system' && get().mixMicWithSystem) || (mode === 'mic-only' && isMicMuted());
}

/** Ends a start that stands still, unless the system asks the person whether the app may hear the microphone. */
function startWatchdog(stretch: LiveStretch) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const disarm = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const arm = () => {
    disarm();
    // The limit holds for a stage that doesn't move, not for the whole start: if the stage has
    // changed when the timer fires, the wait begins again from the new one.
    const before = stretch.stage;
    const own = setTimeout(async () => {
      const isAsked = await isMicrophoneAccessPending();
      // clearTimeout can't stop a callback that is already waiting for its answer. A disarm or a
      // new arm has changed "timer" by then, and this one must do nothing.
      if (timer !== own) return;
      if (isAsked || stretch.stage !== before) return arm();
      const message = `no progress ${CAPTURE_LONG_WAIT_MS} ms into the start`;
      stretch.ending.abort(new CaptureStartError('timeout', before, message));
    }, CAPTURE_LONG_WAIT_MS);
    timer = own;
  };
  arm();
  return { arm, disarm };
}

// What watches over it

const THERE_MS = 120_000;

function watchOver({ pauses, close }: LiveMachine, run: LiveRun): CaptureGuard {
  // Looked up at each call, since the guard outlives a stretch and every resume brings a new
  // client.
  const client = () => run.stretch?.client;
  return new CaptureGuard({
    kind: 'meeting',
    pauseCapture: () => void pauses.pauseFor('power'),
    pauseTransmission: (reason) => void client()?.pauseTransmission(reason),
    resumeTransmission: () => resumeLiveText(run),
    wake: pauses.wake,
    stop: () => liveGuardStop(() => close('stop')),
    // Who talks is there.
    absent: () => void (performance.now() - run.textAt < THERE_MS || client()?.pauseTransmission('silence')),
  });
}

function watchInputs({ get, close, resume }: LiveMachine, captureStream: MediaStream, reset: boolean): void {
  startMeetingInputHealth({
    mode: get().source === 'system' ? 'virtual' : 'presencial',
    captureStream,
    reset,
    capturing: () => isRecording(get()),
    async restart() {
      if (!isRecording(get()) || get().stopping) return;
      await close('pause');
      // The recording may have ended or failed instead of pausing. Resuming then would be wrong,
      // and the error lets the caller know that the restart didn't happen.
      if (get().status !== 'paused') throw new Error('MEETING_MIC_RESTART_PAUSE_UNCONFIRMED');
      await resume();
    },
  });
}

const SAVE_EVERY_MS = 300_000;

function saveFromTimeToTime(machine: LiveMachine, run: LiveRun, signal: AbortSignal): void {
  const timer = setInterval(() => void autoSaveLive(run, 'periodic', machine), SAVE_EVERY_MS);
  // Each stretch sets its own timer, so it has to go with the stretch; otherwise every pause and
  // resume would add one more.
  signal.addEventListener('abort', () => clearInterval(timer), { once: true });
}

// Failures

function failStart({ get, set }: LiveMachine, run: LiveRun, error: unknown, stage: string): void {
  // A start that failed leaves nothing to watch over. failResume keeps the guard and only pauses
  // it, because the person can still resume.
  run.guard?.dispose();
  const { source, mixMicWithSystem } = get();
  const { issue, title, detail } = describeCaptureStartIssue('meeting', error);
  // For "unknown" and "refused" the description says too little, so the message is made from the
  // error itself and also stands in for the detail.
  const isExplained = issue !== 'unknown' && issue !== 'refused';
  const message = isExplained ? `${title}. ${detail}` : personFacingMessage(error);
  const mode = source === 'mic' ? 'presencial' : mixMicWithSystem ? 'virtual' : 'system';
  logCaptureStartFailure('meeting', stage, error, { deviceId: useSettingsStore.getState().audioDevice, mode });
  const startIssue = { issue, title, detail: isExplained ? detail : message };
  set({ status: 'error', error: message, startIssue, captureMode: null });
  reportError('live.start', error, isExplained ? { message } : {});
  finishLiveProcessRow(run.processId, message);
}

function failResume({ get, set, pauses }: LiveMachine, run: LiveRun, error: unknown): void {
  const message = translateNow('liveResume.failed');
  // Tells a try that the recording made by itself from one the person asked for. Only the latter
  // is reported; the former is logged, and as the status is "paused" again, the next try is
  // planned in goOn.
  const isAutomatic = get().autoResuming;
  set({ status: 'paused', error: message, captureWarning: personFacingMessage(error), captureMode: null });
  run.guard?.setCapturePaused(true);
  setLiveProcessStatus(run.processId, 'paused');
  if (!isAutomatic) {
    reportError('live.resume', error, { message });
    return raiseMeetingAlert('resumeFailed');
  }
  logErrorOnly('live.resume', error, message);
  // Another device holds the lease, so trying again by itself would be no use. stayPaused drops
  // the reason for the automatic tries, which ends them, and tells the person why.
  if (!(error instanceof CaptureLeaseDenied)) return;
  pauses.stayPaused(translateNow('meetingPaused.otherDevice'));
  raiseMeetingAlert('otherDevice');
}
