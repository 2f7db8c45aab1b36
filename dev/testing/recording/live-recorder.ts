/**
 * For Node tests: a whole live recording with its own cloud, host, disk and account, in which somebody counts aloud. The clock runs as
 * fast as the machine can. What the recording can't have in Node comes from "recorded-life" and "fed-sound"; the tests put it in place.
 */
import { onTestFinished, vi } from 'vitest';
import { isOver, isRecording } from '@/recordings/live/live-state';
import type { GapToFill } from '@/recordings/transcription/missing-text';
import type { LiveSegment } from '@/text/transcript/turns';
import { leaseOf } from '../../cloud/backend/functions/capture-leases';
import { answerForCaptures } from '../../host/captures';
import type { RecordingHost } from '../../host/recording-host';
import { RECORDING_RATE, wavOf } from '../../sound/recording';
import { feedSound } from './fed-sound';
import { inputs, keepRecordings } from './recorded-life';

interface SaidWord {
  readonly word: string;
  /** The person could see all the while that it is recorded. */
  readonly isRecorded: boolean;
  /** On the monotonic clock, as files go by it. */
  readonly at: number;
  readonly timelineMs: number;
  readonly file: string | undefined;
}

/** What was left of a recording when it had ended. */
interface Ended {
  readonly words: readonly SaidWord[];
  readonly segments: readonly LiveSegment[];
  readonly gaps: readonly GapToFill[];
}

export type Recorder = Awaited<ReturnType<typeof openRecorder>>;

const ANA = 'ana@example.org';
const RENEWAL_MS = 1_800_000;

export async function openRecorder({ isRealtime = false } = {}) {
  vi.resetModules();
  const sound = await feedSound({ words: 4 });
  const { cloud, host } = sound;
  const disk = keepRecordings(host);
  const shell = answerForCaptures(host, 'desk');
  inputs.reset();
  const url = cloud.url.replace('cloud.localhost', '127.0.0.1');
  vi.stubEnv('VITE_API_URL', url);
  vi.stubEnv('VITE_BACKEND_URL', url);
  vi.stubEnv('VITE_REALTIME_STREAM', String(isRealtime));
  const enumerateDevices = async () => (inputs.isThere() ? [{ kind: 'audioinput' }] : []);
  vi.stubGlobal('navigator', { onLine: true, mediaDevices: { enumerateDevices } });
  const lines = countLines();
  onTestFinished(() => void vi.unstubAllEnvs());

  const { setAccountSession } = await import('@/foundation/account/account-session');
  const { backendTokenOwner } = await import('@/foundation/cloud/backend/backend-token');
  const { useSettingsStore } = await import('@/foundation/settings/settings-store');
  const { runDocumentsFlushHooks, tellDocumentsSaveSettled } = await import('@/foundation/storage/documents-flush');
  const { currentLiveBackupTake } = await import('@/recordings/live/backup/live-audio-backup');
  const { activeLiveStream, liveGapSnapshot } = await import('@/recordings/live/live-run');
  const { useLiveStore } = await import('@/recordings/live/live-store');
  const store = useLiveStore.getState;

  /** The clock runs while one waits. */
  const through = async (work: Promise<unknown>) => {
    let isThrough = false;
    const done = work.finally(() => (isThrough = true));
    await sound.until(() => isThrough);
    await done;
  };
  onTestFinished(() => through(store().stop(null, 'cancel')));

  let session = { email: ANA, since: 0 };
  const signIn = async (email: string) => {
    session = { email, since: Date.now() };
    const account = cloud.accounts.byEmail(email) ?? cloud.accounts.add(email);
    const token = await cloud.accounts.issueToken(account);
    void setAccountSession({ ownerId: backendTokenOwner(token) ?? '', token });
    await sound.pass(10);
    useSettingsStore.setState({ premiumRealtimeEnabled: isRealtime });
  };
  await signIn(ANA);

  // What is said

  const files = new Map<string, number>();
  // Without times there is no telling which of two equal words was meant, so there what is missing stays listed.
  if (!isRealtime) {
    answerForRanges(host, ({ sessionId, startMs, endMs }) => {
      const begin = files.get(sessionId) ?? 0;
      return sound.between(begin + startMs, begin + Math.min(endMs, disk.lengthOf(sessionId)));
    });
  }
  const ended: Ended[] = [];
  let words: SaidWord[] = [];
  let isUnwanted = false;
  useLiveStore.subscribe((state, before) => {
    if (!isOver(state) || isOver(before)) return;
    if (!isUnwanted) ended.push({ words, segments: state.segments, gaps: state.untranscribedGaps });
    words = [];
  });
  const look = () => {
    const { status, stopping } = store();
    const stream = activeLiveStream();
    const take = currentLiveBackupTake();
    if (take) files.set(take.sessionId, take.startedAt);
    const isSeen = isRecording({ status }) && !stopping;
    const timelineMs = stream && 'timelineNowMs' in stream ? stream.timelineNowMs : 0;
    return { isSeen, stream, timelineMs, file: take?.sessionId, at: performance.now() };
  };

  return {
    sound,
    host,
    disk,
    inputs,
    shell,
    lines,
    store,
    through,
    signIn,
    ended,
    files,
    /** One word a second. */
    async speak(seconds: number): Promise<void> {
      // As the app does by itself.
      if (Date.now() - session.since > RENEWAL_MS) await signIn(session.email);
      for (let second = 0; second < seconds; second += 1) {
        const { isSeen, stream, ...about } = look();
        // The recording may end in the middle of the word.
        const said = { word: '', isRecorded: false, ...about };
        words.push(said);
        await sound.speak(1);
        const after = look();
        said.word = [...sound.said.values()].at(-1) ?? '';
        said.isRecorded = isSeen && after.isSeen && after.stream === stream;
      }
    },
    async cancel(): Promise<void> {
      isUnwanted = true;
      await store().stop(null, 'cancel');
      isUnwanted = false;
    },
    async sleep(ms: number): Promise<void> {
      shell.setPower({ suspended: true });
      // Some of it runs on until the computer is really off.
      await sound.speak(0.2, { volume: 0 });
      vi.setSystemTime(Date.now() + ms);
      shell.setPower({ suspended: false });
    },
    quit: () => runDocumentsFlushHooks({ exporting: true }),
    stayAfterAll: tellDocumentsSaveSettled,
    withoutText: liveGapSnapshot,
    isKeptAwake: () => host.calls.findLast(({ member }) => member === 'setMeetingKeepAwake')?.input[0],
    notices: async () => {
      const { useMeetingNoticesStore } = await import('@/recordings/audio/meeting-notices');
      return useMeetingNoticesStore.getState().notices.map(({ kind }) => kind);
    },
    /** The accounts for which a device may record now. */
    leases: () =>
      [ANA, 'ben@example.org'].filter((email) => {
        const account = cloud.accounts.byEmail(email);
        return account && leaseOf(cloud, account);
      }),
  };
}

interface Range {
  readonly sessionId: string;
  readonly startMs: number;
  readonly endMs: number;
}

/** The host cuts the sound of a gap out of a recording, and hands it over as a file. */
function answerForRanges({ answers }: RecordingHost, cut: (range: Range) => Int16Array): void {
  const files = new Map<string, Uint8Array>();
  answers.set('media.meetingRange', (range: Range) => {
    const id = `${range.sessionId} ${range.startMs}`;
    const wav = wavOf([cut(range)], RECORDING_RATE);
    files.set(id, wav);
    return { id, name: 'gap.wav', size: wav.length, lastModified: 0 };
  });
  answers.set('media.prepareSource', (id: string) => {
    const originalBytes = files.get(id)?.length ?? 0;
    return { id, originalBytes, chunks: [{ durationSeconds: originalBytes / RECORDING_RATE / 2 }] };
  });
  answers.set('media.readSource', ({ id, offset, length }: { id: string; offset: number; length: number }) =>
    files.get(id)?.slice(offset, offset + length),
  );
}

/** Gives how many are open to the services that write down what is said. */
function countLines(): () => number {
  const lines: WebSocket[] = [];
  const Line = WebSocket;
  class CountedLine extends Line {
    constructor(...about: ConstructorParameters<typeof WebSocket>) {
      super(...about);
      if (this.url.includes('/v1/live/')) lines.push(this);
    }
  }
  vi.stubGlobal('WebSocket', CountedLine);
  return () => lines.filter(({ readyState }) => readyState <= Line.OPEN).length;
}

// In each second a word lasts from 0.2 to 0.7 s.
const BEGIN_MS = 200;
const WORD_MS = 500;
/** So exactly the place of a word is known. After a pause an equal one may begin right behind it. */
const NEAR_MS = 600;

/** Recorded words that stand neither in the text, once, nor in a gap that is listed, and those that are in no file. */
export function lostWords({ ended, files, disk }: Recorder): readonly SaidWord[] {
  return ended.flatMap(({ words, segments, gaps }) => {
    const written = segments.flatMap(writtenWords);
    const isListed = ({ at }: SaidWord) =>
      gaps.some(({ sessionId, fileStartMs, fileEndMs }) => {
        const begin = files.get(sessionId) ?? NaN;
        return begin + fileStartMs <= at + BEGIN_MS + WORD_MS && begin + fileEndMs >= at + BEGIN_MS;
      });
    const isSaved = ({ at, file = '' }: SaidWord) =>
      disk.lengthOf(file) >= at + BEGIN_MS + WORD_MS - (files.get(file) ?? NaN);
    const recorded = words.filter(({ isRecorded }) => isRecorded);
    const isWritten = (said: SaidWord) => {
      const isSame = ({ word }: { readonly word: string }) => word === said.word;
      const same = written.filter(isSame);
      // Without times one equal word is as good as another.
      if (same.some(({ startMs }) => startMs === undefined)) {
        const wanted = recorded.filter((one) => isSame(one) && !isListed(one)).length;
        return same.length >= wanted && same.length <= words.filter(isSame).length;
      }
      const times = same.filter(({ startMs = NaN }) => Math.abs(startMs - said.timelineMs - BEGIN_MS) < NEAR_MS).length;
      return times === 1 || (times === 0 && isListed(said));
    };
    return recorded.filter((word) => !isWritten(word) || !isSaved(word));
  });
}

function writtenWords({ text, start_ms: start, end_ms: end }: LiveSegment) {
  const times = start == null || end == null ? [] : [start, end - WORD_MS];
  return text.split(' ').map((word, index) => ({ word, startMs: times[index] }));
}
