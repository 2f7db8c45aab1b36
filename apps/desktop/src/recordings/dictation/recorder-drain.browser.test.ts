import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import type { RecordingTrouble } from '@dev/host/recording-trouble';
import { NUMBER_WORDS, createEar } from '@dev/sound/numbers';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/microphones';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { runDocumentsFlushHooks } from '@/foundation/storage/documents-flush';
import { saveCaptureBackup } from '@/recordings/audio/capture-backup';
import { startCaptureTextBackup } from '@/recordings/audio/text-backup';
import { DICTATION_RECORDER_SLICE_MS, drainAndStopRecorder, startDictationRecorder } from './recorder-drain';
import { streamDictationRecoveryChunk } from './recovery-stream';

const { url } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(url));
const disk = hostProcess(url);
let host: ReturnType<typeof recordingHost>;
let microphones: PretendedMicrophones;

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(() => {
  host = recordingHost();
  answerFromProcess(host, disk);
  Object.assign(window, { quenvarlis: host.bridge });
  microphones = pretendMicrophones();
  microphones.add('Desk', { speech: true });
  useNotificationsStore.getState().clear();
});
afterEach(() => microphones.remove());

const setTrouble = (trouble: RecordingTrouble) => disk.call('setRecordingTrouble', [trouble]);
const seconds = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 1000));
/** What the person still has to know. */
const notices = () =>
  useNotificationsStore.getState().items.flatMap(({ context, read }) => (read ? [] : (context ?? [])));

async function record(sessionId: string) {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const keep = (block: Blob) => streamDictationRecoveryChunk(block, sessionId);
  return startDictationRecorder(stream, keep, DICTATION_RECORDER_SLICE_MS, undefined, sessionId);
}

/** The one recording on the disk whose name begins so holds all words from "zero" on, and at least so many. */
async function expectWords(name: string, atLeast: number): Promise<void> {
  const all = (await disk.call('listRecoveryRecordings', [null])) as { path: string; name: string }[];
  const own = all.filter((recording) => recording.name.startsWith(name));
  expect(own).toHaveLength(1);
  const { bytes } = (await disk.call('readRecoveryRecording', [own[0]?.path])) as { bytes: Uint8Array<ArrayBuffer> };
  const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(bytes.buffer);
  const words = createEar(16_000)(sound.getChannelData(0)).map(({ word }) => word);
  expect(words.length).toBeGreaterThanOrEqual(atLeast);
  expect(words).toEqual(NUMBER_WORDS.slice(0, words.length));
}

test('what was said is on the disk while it is said, and whole in the end, whatever the disk does meanwhile', async () => {
  await setTrouble('refuses');
  const recorder = await record('rough');
  await seconds(0.7);
  await setTrouble('none');
  await seconds(1.8);
  // A window that ends now has left this.
  await expectWords('rough', 2);
  await setTrouble('writes too little');
  await seconds(0.7);
  await setTrouble('full');
  await seconds(1);
  await setTrouble('none');
  expect(notices()).toEqual(['dictation.recoveryChunk']);
  await drainAndStopRecorder(recorder);
  const saved = await saveCaptureBackup(recorder);
  expect(saved?.bytes).toBeGreaterThan(10_000);
  // It was written while it was spoken, not once more in the end.
  expect(host.calls.map(({ member }) => member)).not.toContain('saveDictationAudio');
  await expectWords('rough', 4);
  expect(useNotificationsStore.getState().items).toMatchObject([{ read: true }]);
});

test('without room the sound stays in memory, until there is some or the app quits', async () => {
  await setTrouble('full');
  const [later, atTheEnd] = [await record('later'), await record('quit')];
  await seconds(1.7);
  await Promise.all([later, atTheEnd].map((recorder) => drainAndStopRecorder(recorder)));
  await expect(saveCaptureBackup(later)).rejects.toThrow('no space left');
  await vi.waitFor(() => expect(notices()).toEqual(['capture.backup']));

  await runDocumentsFlushHooks({ exporting: true });
  await expectWords('quit%20at%20the%20end', 2);
  expect((await saveCaptureBackup(atTheEnd))?.path).toContain('at%20the%20end');
  expect(notices()).toEqual([]);
  await setTrouble('none');
});

test('of a text that can’t be saved the app’s quit takes the latest', async () => {
  const savedAtQuit = () => host.calls.filter(({ member }) => member === 'quitFlush.saveCopy').length;
  await setTrouble('writes too little');
  for (const text of ['Buy', 'Buy milk']) await expect(startCaptureTextBackup('shopping', text)).rejects.toThrow();
  expect(notices()).toEqual(['capture.textBackup']);
  await runDocumentsFlushHooks({ exporting: true });
  expect(host.calls.at(-1)?.input).toMatchObject([
    { sessionId: 'shopping', bytes: new TextEncoder().encode('Buy milk') },
  ]);
  expect(savedAtQuit()).toBe(1);

  await setTrouble('none');
  await startCaptureTextBackup('shopping', 'Buy milk and bread');
  await startCaptureTextBackup('shopping', '  ');
  await runDocumentsFlushHooks({ exporting: true });
  expect(savedAtQuit()).toBe(1);

  // A browser alone has nowhere to keep anything, and that is no failure.
  Object.assign(window, { quenvarlis: undefined });
  await startCaptureTextBackup('shopping', 'Buy milk');
  const recorder = await record('nowhere');
  await seconds(0.4);
  await drainAndStopRecorder(recorder);
  expect(await saveCaptureBackup(recorder)).toBeUndefined();
  expect(notices()).toEqual(['capture.textBackup']);
});
