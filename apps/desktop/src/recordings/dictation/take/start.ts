/**
 * Begins a dictation:
 *
 *   lease ── may this device record? ──> backup ── the host is ready to keep it ──> microphone ──> recorder ──> sound
 *
 * A step that takes too long fails, unless the person is being asked something. Whoever stops on the way leaves nothing open.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { isCancellation } from '@/foundation/failures/abort';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { onDocumentsSaveSettled } from '@/foundation/storage/documents-flush';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  CAPTURE_SHORT_WAIT_MS,
  CAPTURE_START_WAIT_MS,
  CaptureStartError,
  clearCaptureStartIssue,
  describeCaptureStartIssue,
  isMicrophoneAccessPending,
  logCaptureStartFailure,
  raceCaptureAbort,
  showCaptureStartIssue,
} from '@/recordings/audio/capture-start-failure';
import { acquireSharedMicrophone, type SharedMicLease } from '@/recordings/audio/shared-microphone';
import { countDictationStartFailure } from '@/recordings/capture/dictation-start-diagnostics';
import { chooseRealtimeStream } from '@/recordings/live/stream-choice';
import { localTranscriptionEnabled, refreshLocalTranscriptionStatus } from '@/recordings/transcription/media/local-stt';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { type DictationCaptureHooks, openDictationCapture } from '../dictation-capture';
import { prewarmDictation } from '../dictation-warmup';
import { dictationSurface } from '../guide-note';
import { discardRecoveryStream } from '../recovery-stream';
import { NO_DICTATION } from './dictation-state';
import { countTakeOutcome } from './outcome';
import { writeDownAfterAll } from './kept-take';
import { recordWith, stopWatchingMicrophone } from './record-with';
import { cancelProcess } from './stop';
import {
  closeTake,
  type DictationOptions,
  type DictationTake,
  openTake,
  partAtWork,
  show,
  type TakeActions,
  type TakePorts,
} from './take';
import { writeLive } from './write-live';

/** Gives the id of the take's process, or null when nothing began. */
export async function startTake(
  ports: TakePorts,
  options: DictationOptions,
  actions: TakeActions,
): Promise<string | null> {
  clearCaptureStartIssue('dictation');
  // Nobody tries any more to begin what couldn't.
  for (const earlier of ports.shelf.open) if (earlier.end.signal.aborted) closeTake(ports, earlier, null);
  const take = openTake(ports, options, actions);
  const { signal } = take.end;
  // Set before anything is awaited: the store's start looks at isStarting and turns down a second
  // call while this one is on its way.
  ports.set({ ...NO_DICTATION, isStarting: true });
  countUsageEvent('dictation_started', dictationSurface(take.documentId));
  // The step moves along with the start, so that a timeout or a failure can name where it
  // happened.
  const start: Start = { take, actions, startedAt: performance.now(), step: 'lease' };
  const watchdog = startWatchdog(start);
  let microphone: SharedMicLease | undefined;
  try {
    prewarmDictation(localTranscriptionEnabled());
    // Whoever needs it at the end asks again, and tells.
    const engine = refreshLocalTranscriptionStatus().catch(() => undefined);
    const opening = openDictationCapture(take.recoveryId, captureHooks(ports, take, actions, watchdog), signal);
    // If the start is aborted first, a capture that still opens afterwards is finished and not
    // left open.
    const capture = await raceCaptureAbort(opening, signal, (late) => late.finish());
    take.capture = capture;
    start.step = 'backup';
    await raceCaptureAbort(beginRecovery(take, take.recoveryId), signal);
    take.engine = await raceCaptureAbort(engine, signal);
    start.step = 'microphone';
    // The microphone gets a full wait of its own, however long the steps before it took.
    watchdog.arm();
    microphone = await acquireSharedMicrophone(useSettingsStore.getState().audioDevice, false, signal);
    start.step = 'recorder';
    // Opening the microphone may have taken a while, so the permission to record is checked once
    // more right before the recorder opens.
    await capture.assertCanRecord();
    // The check above isn't given the signal, so an abort during it is noticed here.
    signal.throwIfAborted();
    recordWith(ports, take, microphone, take.recoveryId, actions);
    // Also where it can't be asked now.
    if (!localTranscriptionEnabled() && chooseRealtimeStream()) writeLive(ports, take, microphone.stream, actions.stop);
    // The id is returned without waiting for sound. If none comes, the timer fails the start
    // later, when the catch below can no longer do it.
    awaitFirstSound(ports, start);
    return take.process.id;
  } catch (failure) {
    // Once a part exists, the microphone is its own to end. Before that, it is released here if it
    // was opened at all.
    if (partAtWork(take)) void partAtWork(take)?.end();
    else microphone?.release();
    // After an abort, the signal's reason counts and not the error some step threw because of it.
    // The watchdog gives a CaptureStartError as its reason, so a timeout is told from a start the
    // person gave up.
    const reason: unknown = signal.aborted ? signal.reason : failure;
    const isUnwanted = signal.aborted && isCancellation(reason);
    // Who leaves the recording to another device has chosen that.
    if (isUnwanted || fieldsOf(reason)['byPerson'] === true) cancelStart(ports, take);
    else failStart(ports, start, reason);
    return null;
  } finally {
    watchdog.end();
  }
}

/**
 * Shared by startTake, its watchdog and awaitFirstSound. The step is its one changing field and is
 * read when something fails.
 */
interface Start {
  readonly take: DictationTake;
  readonly actions: TakeActions;
  readonly startedAt: number;
  step: string;
}

/** Where it can't be opened, nothing that is said would be safe. */
export async function beginRecovery({ owner }: DictationTake, sessionId: string): Promise<void> {
  // Without a desktop host, or with one that lacks this call, it settles at once and the start
  // goes on.
  await getDesktopBridge()?.beginRecoveryRecording?.({ sessionId, kind: 'dictation', ownerId: owner });
}

/** Ends a start that stands still. Once it has ended, nothing arms this any more: the person may be asked again later. */
function startWatchdog(start: Start) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const disarm = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const arm = () => {
    disarm();
    if (isOver) return;
    // The timer's own handle tells whether it still counts. If it was disarmed or armed anew while
    // the question below was awaited, this round does nothing.
    const own = setTimeout(async () => {
      const isAsked = await isMicrophoneAccessPending();
      if (timer !== own) return;
      // A system prompt may stay open for long, so another whole wait begins.
      if (isAsked) return arm();
      const message = `no capture ${CAPTURE_START_WAIT_MS} ms after the start`;
      // The abort ends whatever step is being awaited, and its reason carries the step reached by
      // now.
      start.take.end.abort(new CaptureStartError('timeout', start.step, message));
    }, CAPTURE_START_WAIT_MS);
    timer = own;
  };
  const end = () => {
    isOver = true;
    disarm();
  };
  arm();
  return { arm, disarm, end };
}

function captureHooks(
  ports: TakePorts,
  take: DictationTake,
  { stop, resume, cancel }: TakeActions,
  watchdog: ReturnType<typeof startWatchdog>,
): DictationCaptureHooks {
  return {
    // No time runs while the person is asked. Afterwards a full wait begins, unless the start is
    // already over.
    onAsking: (isAsking) => (isAsking ? watchdog.disarm() : watchdog.arm()),
    // Read at each call, because the part and its recorder may change during a take.
    recorder: () => partAtWork(take)?.recorder,
    transmission: () => take.live,
    stop,
    onPaused() {
      // The store's resume starts the watch again, on the stream of the part at work.
      stopWatchingMicrophone();
      show(ports, take, { status: 'paused' });
      useProcessesStore.getState().setStatus(take.process.id, 'paused', 'processes.stageDictationPaused');
      take.process.setActions({ stop, resume, cancel });
    },
    async quit() {
      // Taken before the take is ended, and handed back once everything is saved.
      const { text } = take;
      // Listens for one settled save only. If the app is still there then, the take is written
      // down after all.
      const stopListening = onDocumentsSaveSettled(() => {
        stopListening();
        void writeDownAfterAll(ports, take).finally(() => cancelProcess(take));
      });
      // Aborting keeps finishTake from delivering a text or showing a failure for this take. It is
      // also why writeDownAfterAll needs a new controller.
      take.end.abort();
      take.live?.stop();
      show(ports, take, { status: 'done' });
      // Its process stays open: if the app quits, the next start says that this has broken it off.
      const part = await partAtWork(take)?.end();
      // Quitting waits for the recording to be saved, and then for a finish that may be under way.
      await part?.saved;
      await take.finishing;
      return text;
    },
  };
}

/** Fails the start if the open recorder gives no sound for a while. */
function awaitFirstSound(ports: TakePorts, start: Start): void {
  const { take } = start;
  // The timer isn't cleared when the take goes on or ends; the conditions inside decide whether it
  // still matters.
  setTimeout(() => {
    const part = partAtWork(take);
    // Applies to the first recording only. After a switch of microphone, or during one, missing
    // sound doesn't mean that the start failed.
    const isWaiting =
      take.parts.length === 1 && !take.stop.signal.aborted && !take.switching && !take.end.signal.aborted;
    // A paused or ended recorder is expected to be without sound.
    if (!part || !isWaiting || part.hasSound() || part.recorder.state !== 'recording') return;
    start.step = 'first-audio';
    const message = `no audio block ${CAPTURE_SHORT_WAIT_MS} ms after the recorder opened`;
    // startTake has already returned, so nothing there reacts to this abort. The clean-up and the
    // call of failStart have to happen here.
    take.end.abort();
    take.live?.stop();
    stopWatchingMicrophone();
    void part.end();
    failStart(ports, start, new CaptureStartError('noAudio', start.step, message));
  }, CAPTURE_SHORT_WAIT_MS);
}

/**
 * A start that was given up counts as cancelled, shows no error and puts the state back to
 * NO_DICTATION. The outcome is settled before the capture is finished.
 */
function cancelStart(ports: TakePorts, take: DictationTake): void {
  countTakeOutcome(take, { kind: 'cancelled' });
  take.capture?.finish();
  discardRecoveryStream(take.recoveryId);
  take.process.cancel();
  show(ports, take, NO_DICTATION);
  closeTake(ports, take, null);
}

/**
 * Takes the step as it is at the moment of the call, so it has to be set before. The take stays on
 * the shelf for a retry or a dismissal; otherwise the next startTake closes it, since its signal
 * is aborted.
 */
function failStart(ports: TakePorts, { take, actions, startedAt, step }: Start, error: unknown): void {
  const { documentId, process, recoveryId, options } = take;
  const { issue, title, detail } = describeCaptureStartIssue('dictation', error);
  // For the issues "unknown" and "refused" the general description says too little, and the
  // error's own message is shown.
  const isExplained = issue !== 'unknown' && issue !== 'refused';
  const message = isExplained ? `${title}. ${detail}` : personFacingMessage(error);
  const deviceId = useSettingsStore.getState().audioDevice;
  const elapsedMs = performance.now() - startedAt;
  logCaptureStartFailure('dictation', step, error, { deviceId, elapsedMs, sessionId: recoveryId });
  void countDictationStartFailure({ surface: dictationSurface(documentId), step, error, deviceId, elapsedMs });
  reportError('dictation.start', error, isExplained ? { message } : {});

  countTakeOutcome(take, { kind: 'failed', step: 'record', failure: error });
  // Without effect if the signal is aborted already, as after a timeout; the first reason stays.
  take.end.abort();
  take.capture?.finish();
  discardRecoveryStream(recoveryId);
  process.fail(message);
  show(ports, take, { status: 'error', isStarting: false, error: message });
  // The take leaves the shelf first, because startTake would otherwise close it with null as an
  // earlier, aborted one. The same options go to the next try, with their onEnd.
  const again = () => {
    // Whoever waits for the text goes on waiting for that of the next try.
    ports.shelf.open.delete(take);
    void actions.start(options);
  };
  // Here nobody tries again, so the take is closed without a text.
  const dismiss = () => {
    show(ports, take, NO_DICTATION);
    closeTake(ports, take, null);
  };
  const notice = { issue, title, detail: isExplained ? detail : message };
  showCaptureStartIssue({ kind: 'dictation', documentId, notice, retry: again, dismiss });
}
