/*
 * Runs the live backup in a real browser, with its real recorder, against a host whose disk can be
 * made to fail, and then checks the files for the number of words that can be heard in them. The
 * backup keeps its state in its module, so what one test leaves behind is there for the next.
 * Sound comes in real time, which is why the tests wait for whole seconds, even where the timers
 * of the backup are faked.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { answerFromProcess } from '@dev/host/process';
import { sitAtRecordingDesk } from '@dev/testing/recording/recording-desk';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { runDocumentsFlushHooks } from '@/foundation/storage/documents-flush';
import { useMeetingNoticesStore } from '@/recordings/audio/meeting-notices';
import {
  beginLiveRecoveryRecording,
  consolidateUnlinkedRecordings,
  currentLiveBackupTake,
  isLiveAudioSaved,
  keepCurrentBackupSession,
  liveBackupSessions,
  resetLiveBackupSessions,
  startLiveAudioBackup,
  stopLiveAudioBackup,
} from './live-audio-backup';

const { host, disk, setTrouble, recordings, expectWords } = await sitAtRecordingDesk();

beforeEach(resetLiveBackupSessions);
// Ends the take that a test left running, or it would still be the current one in the next test.
// Where none runs, stopping does nothing.
afterEach(async () => {
  vi.useRealTimers();
  await stopLiveAudioBackup();
});

/**
 * Taken before a test fakes the timers, so `seconds` really waits while the recorder goes on.
 */
const { setTimeout: later } = window;
const seconds = (count: number) => new Promise((resolve) => later.call(window, resolve, count * 1000));
const told = () => useNotificationsStore.getState().items.map(({ context }) => context);

/**
 * The start isn't awaited: it settles with the first slice the disk confirms, which a hanging disk
 * would hold up until the 15 seconds for an answer are over.
 */
async function record(): Promise<{ readonly sessionId: string; readonly stream: MediaStream }> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const sessionId = await beginLiveRecoveryRecording();
  void startLiveAudioBackup(stream, sessionId);
  await vi.waitFor(() => expect(currentLiveBackupTake()?.sessionId).toBe(sessionId));
  return { sessionId, stream };
}

test('the file grows each second, and is whole in the end though the disk takes only half of what it gets for a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { sessionId } = await record();
  // A window that ends now has left this.
  await vi.waitFor(() => expectWords(`live-${sessionId}`, 2));
  await setTrouble('writes too little');
  await seconds(1);
  // Each step of 5000 ms sets off the one retry that is due, and the tenth of a real second lets
  // its answer arrive. Six failed tries still leave a single notification.
  for (let tries = 0; tries < 6; tries += 1) {
    vi.advanceTimersByTime(5000);
    await seconds(0.1);
  }
  expect(told()).toEqual(['live.recoveryChunk']);
  // Also false on a healthy disk while the file grows, because its writer is listed until it is
  // over. Only the check after the stop shows that the file is whole.
  expect(isLiveAudioSaved()).toBe(false);
  await setTrouble('none');
  vi.advanceTimersByTime(5000);
  await vi.waitFor(() => expect(told()).toEqual(['live.recoveryDisk', 'live.recoveryChunk']));
  expect(useMeetingNoticesStore.getState().notices).toMatchObject([{ kind: 'audioSaving', tone: 'info' }]);
  await stopLiveAudioBackup();
  await expectWords(`live-${sessionId}`, 4);
  expect(isLiveAudioSaved()).toBe(true);
});

test('a disk that never answers holds up neither the microphone nor the next start, and the quit takes what it has not', async () => {
  const { sessionId } = await record();
  await seconds(1.3);
  await setTrouble('hangs');
  await seconds(1);
  const onDelivered = vi.fn<() => void>();
  // Not awaited, because the write hangs. Closing also ends when the writer is over, which the
  // second quit below brings about.
  const saved = stopLiveAudioBackup({ onDelivered });
  await vi.waitFor(() => expect(onDelivered).toHaveBeenCalled());
  const next = await record();
  await seconds(1.3);
  // One byte is less than what waits, so the copy counts as refused and the quit fails. The take
  // has ended by then all the same.
  host().answers.set('quitFlush.saveCopy', { bytes: 1 });
  await expect(runDocumentsFlushHooks({ exporting: true })).rejects.toThrow('isn’t saved yet');
  expect(currentLiveBackupTake()).toBeNull();
  answerFromProcess(host(), disk);
  await runDocumentsFlushHooks({ exporting: true });
  await saved;
  await expectWords(`live-${sessionId}%20at%20the%20end`, 2);
  await expectWords(`live-${next.sessionId}%20at%20the%20end`, 1);
});

test('a recorder that gives up in the middle is followed by another one', async () => {
  const { sessionId, stream } = await record();
  await seconds(1.3);
  const [more] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getAudioTracks();
  // A recorder stops when a track is added to its stream. The stream still has live sound, so the
  // backup goes on in a second file.
  if (more) stream.addTrack(more);
  await vi.waitFor(() => expect(currentLiveBackupTake()?.sessionId).not.toBe(sessionId));
  await seconds(1.3);
  // Marks only the file that grows now, the second one. Consolidating therefore passes it over and
  // gives up the first.
  keepCurrentBackupSession();
  await stopLiveAudioBackup();
  const files = liveBackupSessions();
  expect(files).toHaveLength(2);
  await expectWords(`live-${files[0]}`, 1);
  // Of the second one text will be made.
  await consolidateUnlinkedRecordings();
  const left = (await recordings()).map(({ name }) => name);
  expect(files.map((file) => left.includes(`live-${file}.webm`))).toEqual([false, true]);

  stream.getTracks().forEach((track) => track.stop());
  // Without a given id a file is begun before the missing sound is noticed. It is ended without
  // waiting, so the list of recordings needs a moment to be as before.
  expect(await startLiveAudioBackup(stream)).toEqual({ ok: false, reason: 'no-audio' });
  await vi.waitFor(async () => expect(await recordings()).toHaveLength(left.length));
  expect(liveBackupSessions()).toEqual([]);
});

test('a browser alone keeps no sound, and names none', async () => {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const { quenvarlis } = window;
  window.quenvarlis = undefined;
  // Put back also when an expectation fails, or the tests after it would have no host.
  onTestFinished(() => void (window.quenvarlis = quenvarlis));
  expect(await startLiveAudioBackup(stream, await beginLiveRecoveryRecording())).toEqual({ ok: true });
  expect(liveBackupSessions()).toEqual([]);
});
