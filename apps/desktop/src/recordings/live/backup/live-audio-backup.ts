/**
 * The sound of a live recording, as the host keeps it on the disk while it is made: all that is left where the line to the server, or the
 * app itself, broke. Each stretch that is recorded without a break is a file of its own:
 *
 *   begun ── the host has its file
 *     │ start
 *   growing ── each second a slice ──> its writer ──> disk
 *     │ stop; or memory is full, or the recorder gave up, and the sound goes on in a new file
 *   written to its end ── by its writer, however long the disk needs
 *
 * Without a host that keeps sound, recordings go on as if all of it were safe.
 */
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { abortableDelay, within } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type FlushOptions, registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { startChunkedRecorder } from '@/recordings/audio/backup/chunked-recorder';
import { hasLiveAudioTrack } from '@/recordings/audio/input-only-audio';
import { translateNow } from '@/recordings/translate';
import { createRecoveryWriter, HOST_ANSWER_MS, HOST_IS_SILENT, type RecoveryWriter } from './recovery-writer';
import { forgetSavingFailure, tellMemoryFull, tellSavingFailed, tellSavingWorks } from './saving-notices';

/** The file that grows now. */
export interface LiveBackupTake {
  readonly sessionId: string;
  /** On the monotonic clock. */
  readonly startedAt: number;
}

export type BackupStart =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: 'start-failed' | 'write-failed' | 'no-audio' };

export interface BackupStop extends FlushOptions {
  /** The recorder has given all its sound, and needs the microphone no longer. Called also where nothing was recorded. */
  readonly onDelivered?: () => void;
}

interface Take extends LiveBackupTake {
  readonly stream: MediaStream;
  readonly recorder: MediaRecorder;
  readonly writer: RecoveryWriter;
  /** The recorder has given all its sound. */
  readonly stopped: Promise<void>;
  /** Only the first one counts. */
  readonly settleStart: (start: BackupStart) => void;
}

const SLICE_MS = 1000;
/** Whoever starts waits for the first slice, and the text begins after that: a whole one would cost it the first words. */
const FIRST_SLICE_MS = 100;
const NO_AUDIO_MS = 5000;
const NEXT_FILE_MS = 5000;

let current: Take | undefined;
/** Of the files that aren't whole on the disk yet. */
const writers = new Map<string, RecoveryWriter>();
/** The files of the recording, in their order. */
let run: readonly string[] = [];
/** Text will be made of them. */
const kept = new Set<string>();
/** Begun, and nothing is recorded into them yet. */
const unused = new Set<string>();
/** Memory was too small for what the disk didn't take. */
const incomplete = new Set<string>();

/** Gives the id of a new file. */
export async function beginLiveRecoveryRecording(): Promise<string> {
  const sessionId = crypto.randomUUID();
  const file = { sessionId, kind: 'live', ownerId: currentApiTokenOwner() };
  await getDesktopBridge()?.beginRecoveryRecording?.(file);
  run = [...run, sessionId];
  unused.add(sessionId);
  return sessionId;
}

/** For a start that came to nothing: the file belongs to no recording. One into which something was recorded stays. */
export async function endUnusedRecording(sessionId: string): Promise<void> {
  if (!unused.delete(sessionId)) return;
  run = run.filter((id) => id !== sessionId);
  try {
    await getDesktopBridge()?.finalizeLiveStream?.(sessionId);
  } catch (failure) {
    logErrorOnly('live.recoveryStart', failure);
  }
}

/** Settles with the first sound that is safe, or can't be had. Ends what is recorded so far. */
export function startLiveAudioBackup(stream: MediaStream, sessionId?: string): Promise<BackupStart> {
  return start(stream, sessionId);
}

interface Started {
  readonly result: BackupStart | Promise<BackupStart>;
}

const NO_AUDIO = { ok: false, reason: 'no-audio' } as const;

/** With `successorOf`, only while that one is recorded. */
async function start(stream: MediaStream, givenId?: string, successorOf?: Take): Promise<BackupStart> {
  if (!canKeepSound()) return { ok: true };
  const { result } = await inTurn(async (): Promise<Started> => {
    if (successorOf && successorOf !== current) return { result: { ok: true } };
    try {
      const sessionId = givenId ?? (await within(beginLiveRecoveryRecording(), HOST_ANSWER_MS, HOST_IS_SILENT));
      if (!hasLiveAudioTrack(stream)) {
        void endUnusedRecording(sessionId);
        return { result: NO_AUDIO };
      }
      const earlier = current;
      const result = record(stream, sessionId);
      await endTake(earlier);
      void earlier?.writer.close();
      return { result };
    } catch (failure) {
      // Whoever starts tells the person.
      logErrorOnly('live.recoveryStart', failure);
      return { result: { ok: false, reason: 'start-failed' } };
    }
  });
  return result;
}

function record(stream: MediaStream, sessionId: string): Promise<BackupStart> {
  let settleStart = (_start: BackupStart): void => undefined;
  const started = new Promise<BackupStart>((resolve) => (settleStart = resolve));
  const writer = createRecoveryWriter(sessionId, {
    onWritten: () => settleStart({ ok: true }),
    onFailed(failure) {
      tellSavingFailed(sessionId, failure);
      settleStart({ ok: false, reason: 'write-failed' });
    },
    onWorksAgain() {
      tellSavingWorks(sessionId);
      if (incomplete.has(sessionId) && current?.writer === writer) void goOnInNewFile(current);
    },
    onMemoryFull() {
      incomplete.add(sessionId);
      tellMemoryFull();
    },
    onOver() {
      writers.delete(sessionId);
      forgetSavingFailure(sessionId);
    },
  });

  const isStereo = stream.getAudioTracks().some((track) => (track.getSettings().channelCount ?? 1) > 1);
  const audioBitsPerSecond = isStereo ? 32_000 : 24_000;
  const recorder = startChunkedRecorder(stream, writer.add, SLICE_MS, { audioBitsPerSecond });
  setTimeout(() => {
    if (recorder.state === 'recording') recorder.requestData();
  }, FIRST_SLICE_MS);
  const startedAt = performance.now();
  const stopped = new Promise<void>((resolve) => {
    recorder.addEventListener('stop', () => resolve(), { once: true });
  });
  const take: Take = { sessionId, startedAt, stream, recorder, writer, stopped, settleStart };
  writers.set(sessionId, writer);
  unused.delete(sessionId);
  current = take;

  const tellSilence = () => {
    if (!writer.hasSound()) settleStart(NO_AUDIO);
  };
  const timer = setTimeout(tellSilence, NO_AUDIO_MS);
  void started.then(() => clearTimeout(timer));
  void stopped.then(() => {
    tellSilence();
    // A recorder gives up when its stream changes, or its encoder fails.
    if (current === take && writer.hasSound() && hasLiveAudioTrack(stream)) void goOnInNewFile(take);
  });
  return started;
}

/** Goes on in a new file. Tries until it works or the recording ends, because the sound until then is lost. */
async function goOnInNewFile(take: Take): Promise<void> {
  while (current === take) {
    const started = await start(take.stream, undefined, take);
    // What can't be written waits, and the person knows.
    if (started.ok || started.reason === 'write-failed') return;
    const message = translateNow('liveNotice.saveAllAudioFailed');
    reportError('live.recoveryRestart', new Error(started.reason), { message });
    await abortableDelay(undefined, NEXT_FILE_MS);
  }
}

/** Waits for one try to save all of it. What fails is tried again by itself. */
export async function stopLiveAudioBackup({ onDelivered, ...options }: BackupStop = {}): Promise<void> {
  const take = await inTurn(endCurrentTake);
  onDelivered?.();
  await take?.writer.close(options);
}

async function endCurrentTake(): Promise<Take | undefined> {
  const take = current;
  current = undefined;
  await endTake(take);
  return take;
}

/** Settles once the writer has all the sound. */
async function endTake(take: Take | undefined): Promise<void> {
  if (take && take.recorder.state !== 'inactive') take.recorder.stop();
  await take?.stopped;
  take?.settleStart(NO_AUDIO);
}

/** Starts and stops, one after another. None waits for the disk. */
let last: Promise<unknown> = Promise.resolve();

function inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
  const own = last.then(step);
  last = own.catch(() => undefined);
  return own;
}

registerDocumentsFlushHook(async (options) => {
  await inTurn(endCurrentTake);
  const ends = await Promise.allSettled([...writers.values()].map((writer) => writer.close(options)));
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
  if (writers.size > 0) throw new PersonFacingError(translateNow('liveNotice.savePendingMeetingAudio'));
}, 'capture');

/** Text will be made of the file that grows now. */
export function keepCurrentBackupSession(): void {
  if (current) kept.add(current.sessionId);
}

export function currentLiveBackupTake(): LiveBackupTake | null {
  return current ? { sessionId: current.sessionId, startedAt: current.startedAt } : null;
}

/** For a new recording. */
export function resetLiveBackupSessions(): void {
  run = [];
  incomplete.clear();
}

/** The ids of all files of the recording, in their order. Without a host that keeps sound there are none. */
export function liveBackupSessions(): readonly string[] {
  return run.filter((id) => !unused.has(id));
}

/** Whether all sound of the recording is on the disk. */
export function isLiveAudioSaved(): boolean {
  return canKeepSound() && run.every(isBackupSaved);
}

/** Whether a file is whole. */
export function isBackupSaved(sessionId: string): boolean {
  return !writers.has(sessionId) && !incomplete.has(sessionId);
}

/** Tells the host of files that nothing leads to any more. Those that may still be needed are left as they are. */
export async function consolidateUnlinkedRecordings(sessionIds: readonly string[] = run): Promise<void> {
  run = run.filter((id) => !sessionIds.includes(id));
  for (const sessionId of sessionIds) {
    if (kept.has(sessionId) || writers.has(sessionId) || incomplete.has(sessionId)) continue;
    try {
      await getDesktopBridge()?.consolidateRecoveryRecording?.({ sessionId, kind: 'live', unlinked: true });
    } catch (failure) {
      reportError('live.recoveryProcessed', failure);
    }
  }
}

function canKeepSound(): boolean {
  return !!getDesktopBridge()?.streamLiveChunk && typeof MediaRecorder !== 'undefined';
}
