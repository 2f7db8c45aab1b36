import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import type { RecordingTrouble } from '@dev/host/recording-trouble';
import { NUMBER_WORDS, createEar } from '@dev/sound/numbers';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/microphones';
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

const { url } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(url));
const disk = hostProcess(url);
let host: ReturnType<typeof recordingHost>;
let microphones: PretendedMicrophones;

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(async () => {
  await setTrouble('none');
  host = recordingHost();
  answerFromProcess(host, disk);
  Object.assign(window, { quenvarlis: host.bridge });
  microphones = pretendMicrophones();
  microphones.add('Desk', { speech: true });
  useNotificationsStore.getState().clear();
  resetLiveBackupSessions();
});
afterEach(async () => {
  vi.useRealTimers();
  await stopLiveAudioBackup();
  microphones.remove();
});

const setTrouble = (trouble: RecordingTrouble) => disk.call('setRecordingTrouble', [trouble]);
const { setTimeout: later } = window;
const seconds = (count: number) => new Promise((resolve) => later.call(window, resolve, count * 1000));
const told = () => useNotificationsStore.getState().items.map(({ context }) => context);

async function record(): Promise<{ readonly sessionId: string; readonly stream: MediaStream }> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const sessionId = await beginLiveRecoveryRecording();
  void startLiveAudioBackup(stream, sessionId);
  await vi.waitFor(() => expect(currentLiveBackupTake()?.sessionId).toBe(sessionId));
  return { sessionId, stream };
}

/** In the file of a session, whether it is finished or not. */
async function wordsIn(name: string): Promise<string[]> {
  const all = (await disk.call('listRecoveryRecordings', [null])) as { path: string; name: string }[];
  const own = all.find((recording) => recording.name === `live-${name}.webm`);
  const { bytes } = (await disk.call('readRecoveryRecording', [own?.path])) as { bytes: Uint8Array<ArrayBuffer> };
  const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(bytes.buffer);
  return createEar(16_000)(sound.getChannelData(0)).map(({ word }) => word);
}

async function expectWords(name: string, atLeast: number): Promise<void> {
  const words = await wordsIn(name);
  expect(words.length).toBeGreaterThanOrEqual(atLeast);
  expect(words).toEqual(NUMBER_WORDS.slice(0, words.length));
}

test('the file grows each second, and is whole in the end though the disk takes only half of what it gets for a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { sessionId } = await record();
  await seconds(2.3);
  // A window that ends now has left this.
  await expectWords(sessionId, 2);
  await setTrouble('writes too little');
  await seconds(1);
  for (let tries = 0; tries < 6; tries += 1) {
    vi.advanceTimersByTime(5000);
    await seconds(0.1);
  }
  expect(told()).toEqual(['live.recoveryChunk']);
  expect(isLiveAudioSaved()).toBe(false);
  await setTrouble('none');
  vi.advanceTimersByTime(5000);
  await vi.waitFor(() => expect(told()).toEqual(['live.recoveryDisk', 'live.recoveryChunk']));
  expect(useMeetingNoticesStore.getState().notices).toMatchObject([{ kind: 'audioSaving', tone: 'info' }]);
  await stopLiveAudioBackup();
  await expectWords(sessionId, 4);
  expect(isLiveAudioSaved()).toBe(true);
});

test('a disk that never answers holds up neither the microphone nor the next start, and the quit takes what it has not', async () => {
  const { sessionId } = await record();
  await seconds(1.3);
  await setTrouble('hangs');
  await seconds(1);
  const onDelivered = vi.fn<() => void>();
  const saved = stopLiveAudioBackup({ onDelivered });
  await vi.waitFor(() => expect(onDelivered).toHaveBeenCalled(), 1000);
  const next = await record();
  await seconds(1.3);
  host.answers.set('quitFlush.saveCopy', { bytes: 1 });
  await expect(runDocumentsFlushHooks({ exporting: true })).rejects.toThrow('isn’t saved yet');
  expect(currentLiveBackupTake()).toBeNull();
  answerFromProcess(host, disk);
  await runDocumentsFlushHooks({ exporting: true });
  await saved;
  await expectWords(`${sessionId}%20at%20the%20end`, 2);
  await expectWords(`${next.sessionId}%20at%20the%20end`, 1);
});

test('a recorder that gives up in the middle is followed by another one', async () => {
  const { sessionId, stream } = await record();
  await seconds(1.3);
  const [more] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getAudioTracks();
  if (more) stream.addTrack(more);
  await vi.waitFor(() => expect(currentLiveBackupTake()?.sessionId).not.toBe(sessionId));
  await seconds(1.3);
  keepCurrentBackupSession();
  await stopLiveAudioBackup();
  const files = liveBackupSessions();
  expect(files).toHaveLength(2);
  for (const file of files) expect((await wordsIn(file)).length).toBeGreaterThan(0);
  // Of the second one text will be made.
  await consolidateUnlinkedRecordings();
  const left = JSON.stringify(await disk.call('listRecoveryRecordings', [null]));
  expect(files.map((file) => left.includes(file))).toEqual([false, true]);

  stream.getTracks().forEach((track) => track.stop());
  expect(await startLiveAudioBackup(stream)).toEqual({ ok: false, reason: 'no-audio' });
});
