/**
 * What is recorded without a break: from a start, or a resume, to the next pause or to the end. All that is open for it stands in its
 * record and hangs on its signal:
 *
 *   lease ── may this device record? ──> backup ── the host is ready to keep it ──> the sound ──> first-audio ── some is on the disk ──> open
 *     │                                    │                                         │               │                                     │
 *     └────────────────────────────────────┴──────── closeStretch, at any moment ────┴───────────────┴─────────────────────────────────────┘
 *                                                              │
 *                                                            closed
 *
 * The microphone is off a moment after the close has begun, whatever the server and the disk do. Both have their time afterwards.
 */
import { abortError } from '@quenvarlis/api-client';
import { abortableDelay } from '@/foundation/failures/abort';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { CaptureStartError, raceCaptureAbort } from '@/recordings/audio/capture-start-failure';
import { hasLiveAudioTrack } from '@/recordings/audio/input-only-audio';
import { acquireCaptureLease, type CaptureLeaseHandle } from '@/recordings/capture/capture-lease';
import { translateNow } from '@/recordings/translate';
import {
  beginLiveRecoveryRecording,
  currentLiveBackupTake,
  endUnusedRecording,
  keepCurrentBackupSession,
  type LiveBackupTake,
  startLiveAudioBackup,
  stopLiveAudioBackup,
} from '../backup/live-audio-backup';
import type { CaptureMode, LiveSource } from '../live-state';
import { endLiveClient, type LiveClient } from './live-clients';
import { type SoundRoute, soundRouteOf, type SoundTold } from './sound-routes';

export type LiveStartStage = 'lease' | 'backup' | 'system-audio' | 'microphone' | 'first-audio';

export interface LiveStretch {
  /** Of the texts that come from it. */
  readonly runId: number;
  readonly source: LiveSource;
  readonly route: SoundRoute;
  /** Aborted by its close, or by who gives up its start. */
  readonly ending: AbortController;
  stage: LiveStartStage;
  mode: CaptureMode | null;
  lease?: CaptureLeaseHandle;
  /** Once it is open. */
  stream?: MediaStream;
  client?: LiveClient;
  /** The one that was begun for it. */
  file?: string;
  /** The file that grew last. */
  take: LiveBackupTake | null;
  /** On the monotonic clock: no sound is heard after that. */
  endedAt?: number;
  opening?: Promise<unknown>;
  closing?: Promise<boolean>;
}

export interface StretchHooks extends SoundTold {
  /** True while the person is asked whether this device shall take over from another one. */
  readonly onAsking: (isShowing: boolean) => void;
  readonly onLeaseLost: () => void;
  readonly onLeaseRegained: () => void;
}

export function createStretch(runId: number, source: LiveSource, withMicrophone: boolean): LiveStretch {
  const route = soundRouteOf(source, withMicrophone);
  return { runId, source, route, ending: new AbortController(), stage: 'lease', mode: null, take: null };
}

/** Opens the sound of a stretch. If that fails, or comes after the stretch was closed, nothing stays open. */
export function openStretch(stretch: LiveStretch, sessionId: string, hooks: StretchHooks): Promise<MediaStream> {
  const opening = open(stretch, sessionId, hooks);
  stretch.opening = opening;
  return opening;
}

async function open(stretch: LiveStretch, sessionId: string, hooks: StretchHooks): Promise<MediaStream> {
  const { route, source } = stretch;
  const { signal } = stretch.ending;
  const { onAsking, onLeaseLost: onLost, onLeaseRegained: onRegained } = hooks;
  const lease = acquireCaptureLease('meeting', sessionId, { onLost, onRegained, onAsking, signal });
  stretch.lease = await raceCaptureAbort(lease, signal, (late) => late.release());

  stretch.stage = 'backup';
  const file = await raceCaptureAbort(beginLiveRecoveryRecording(), signal, (late) => void endUnusedRecording(late));
  stretch.file = file;

  stretch.stage = source === 'system' ? 'system-audio' : 'microphone';
  const tell = (mode: CaptureMode | null) => {
    if (signal.aborted || mode === stretch.mode) return;
    stretch.mode = mode;
    hooks.onMode(mode);
  };
  const { audioDevice } = useSettingsStore.getState();
  const opened = route.open(audioDevice, { ...hooks, onMode: tell }, signal);
  const stream = await raceCaptureAbort(opened, signal);
  stretch.mode = route.modeNow();
  if (!hasLiveAudioTrack(stream)) throw new Error(translateNow('liveNotice.sourceNoTrack'));
  if (route.endsWithTracks) {
    const noticeEnd = () => hasLiveAudioTrack(stream) || tell(null);
    for (const track of stream.getAudioTracks()) track.addEventListener('ended', noticeEnd, { signal });
  }

  stretch.stage = 'first-audio';
  const backup = await raceCaptureAbort(startLiveAudioBackup(stream, file), signal);
  stretch.take = currentLiveBackupTake();
  if (!backup.ok && backup.reason === 'start-failed') throw new Error(translateNow('live.recovery.startFailed'));
  if (!backup.ok && backup.reason === 'no-audio') {
    throw new CaptureStartError('noAudio', stretch.stage, translateNow('live.recovery.noAudio'));
  }
  stretch.stream = stream;
  return stream;
}

/** The file that has the sound of now, or had it last. */
export function takeOf(stretch: LiveStretch): LiveBackupTake | null {
  if (!stretch.closing) stretch.take = currentLiveBackupTake() ?? stretch.take;
  return stretch.take;
}

/** The server usually needs less for the last text. */
const SERVER_MS = 500;
const LAST_SOUND_MS = 1000;
const SAVING_MS = 10_000;

/** Gives whether all of its text has come. What fails of the rest is thrown once everything is closed. */
export function closeStretch(stretch: LiveStretch, mode: 'stop' | 'pause'): Promise<boolean> {
  stretch.closing ??= close(stretch, mode);
  return stretch.closing;
}

async function close(stretch: LiveStretch, mode: 'stop' | 'pause'): Promise<boolean> {
  const { ending, route } = stretch;
  stretch.endedAt = performance.now();
  const ended = stretch.client ? endLiveClient(stretch.client, mode) : Promise.resolve(true);
  takeOf(stretch);
  ending.abort(abortError('Audio capture canceled'));
  route.cancelWaits();
  // From here on nothing more comes into the record.
  await stretch.opening?.catch(() => undefined);
  const isHeard = await Promise.race([ended, abortableDelay(undefined, SERVER_MS).then(() => false)]);
  if (!isHeard) keepCurrentBackupSession();

  let tellDelivered = (): void => undefined;
  const delivered = new Promise<void>((resolve) => (tellDelivered = resolve));
  void delivered.then(async () => {
    if (stretch.file !== undefined) await endUnusedRecording(stretch.file);
  });
  const saved = stopLiveAudioBackup({ onDelivered: tellDelivered });
  await Promise.race([delivered, saved.catch(() => undefined), abortableDelay(undefined, LAST_SOUND_MS)]);
  stretch.lease?.release();
  const closed = route.close();
  // What isn't saved by then is tried again by itself, and nobody needs to wait for it.
  const inTime = (work: Promise<unknown>) => Promise.race([work, abortableDelay(undefined, SAVING_MS)]);
  const [answer, ...rest] = await Promise.allSettled([ended, inTime(saved), inTime(closed)]);
  const failures = rest.flatMap((step) => (step.status === 'rejected' ? [step.reason as unknown] : []));
  for (const failure of failures.slice(1)) logErrorOnly('live.close', failure);
  if (failures.length > 0) throw failures[0];
  return answer.status === 'fulfilled' && answer.value;
}
