/*
 * Drives the recorder, the block-by-block recovery stream and the text backup in a real browser,
 * while the host's disk is told through `setTrouble` how to misbehave. Blocks go from the recorder
 * to the host as they come, and the tests then compare the words on the disk, the host's calls and
 * the unread notices. Notices, calls and the set trouble carry over from test to test, so the
 * order counts: the last test takes the host away and doesn't give it back.
 */
import { expect, test, vi } from 'vitest';
import { sitAtRecordingDesk } from '@dev/testing/recording/recording-desk';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { runDocumentsFlushHooks } from '@/foundation/storage/documents-flush';
import { saveCaptureBackup } from '@/recordings/audio/backup/capture-backup';
import { startCaptureTextBackup } from '@/recordings/audio/backup/text-backup';
import { DICTATION_RECORDER_SLICE_MS, drainAndStopRecorder, startDictationRecorder } from './recorder-drain';
import { streamDictationRecoveryChunk } from './recovery-stream';
import { recordPart } from './take/take-part';

const { host, setTrouble, expectWords } = await sitAtRecordingDesk();

const seconds = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 1000));
/** What the person still has to know. */
const notices = () =>
  useNotificationsStore.getState().items.flatMap(({ context, read }) => (read ? [] : (context ?? [])));

async function record(sessionId: string) {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  // The session id is needed twice: here for streaming each block, and in the recorder itself for
  // closing the file after the stop.
  const keep = (block: Blob) => streamDictationRecoveryChunk(block, sessionId);
  return startDictationRecorder(stream, keep, DICTATION_RECORDER_SLICE_MS, undefined, sessionId);
}

// The blocks of the first 0.7 seconds are refused and wait in memory. The first block after the
// trouble ends takes them along, oldest first.
test('what was said is on the disk while it is said, and whole in the end, whatever the disk does meanwhile', async () => {
  await setTrouble('refuses');
  const recorder = await record('rough');
  await seconds(0.7);
  await setTrouble('none');
  await seconds(1.8);
  // A window that ends now has left this.
  await expectWords('rough', 2);
  // A partly written block is cut at the count the host gives, and its rest goes back to the front
  // of the queue.
  await setTrouble('writes too little');
  await seconds(0.7);
  await setTrouble('full');
  await seconds(1);
  await setTrouble('none');
  // Three kinds of trouble give one notice, because a stream tells the person once.
  expect(notices()).toEqual(['dictation.recoveryChunk']);
  await drainAndStopRecorder(recorder);
  const saved = await saveCaptureBackup(recorder);
  expect(saved?.bytes).toBeGreaterThan(10_000);
  // It was written while it was spoken, not once more in the end.
  expect(host().calls.map(({ member }) => member)).not.toContain('saveDictationAudio');
  await expectWords('rough', 4);
  // Closing the stream marks its notice as read. The array also proves that there was no second
  // one.
  expect(useNotificationsStore.getState().items).toMatchObject([{ read: true }]);
});

test('without room the sound stays in memory, until there is some or the app quits', async () => {
  await setTrouble('full');
  const [later, atTheEnd] = [await record('later'), await record('quit')];
  await seconds(1.7);
  await Promise.all([later, atTheEnd].map((recorder) => drainAndStopRecorder(recorder)));
  // The streamed file doesn't match the sound, so the whole sound is tried, and that fails too.
  await expect(saveCaptureBackup(later)).rejects.toThrow('no space left');
  await vi.waitFor(() => expect(notices()).toEqual(['capture.backup']));

  // The disk is still full here, so the words expected below must come from what the quit itself
  // hands over.
  await runDocumentsFlushHooks({ exporting: true });
  await expectWords('quit%20at%20the%20end', 2);
  expect((await saveCaptureBackup(atTheEnd))?.path).toContain('at%20the%20end');
  expect(notices()).toEqual([]);
  await setTrouble('none');
});

test('a microphone that gives no sound at all leaves no file', async () => {
  const context = new AudioContext();
  // A suspended context still gives a stream with a track, but no samples flow through it.
  await context.suspend();
  const { stream } = new MediaStreamAudioDestinationNode(context);
  const events = { onStarted: () => undefined, onLost: () => undefined };
  const part = recordPart({ stream, fellBack: false, release: () => undefined }, 'nothing', events);
  expect((await part.end()).audio.size).toBe(0);
  const last = () => host().calls.at(-1);
  // Discarding waits its turn behind earlier calls to the host, so it may come after the part has
  // ended.
  await vi.waitFor(() => expect(last()).toEqual({ member: 'discardDictationStream', input: ['nothing'] }));
  await context.close();
});

test('of a text that can’t be saved the app’s quit takes the latest', async () => {
  const savedAtQuit = () => host().calls.filter(({ member }) => member === 'quitFlush.saveCopy').length;
  await setTrouble('writes too little');
  for (const text of ['Buy', 'Buy milk']) await expect(startCaptureTextBackup('shopping', text)).rejects.toThrow();
  expect(notices()).toEqual(['capture.textBackup']);
  await runDocumentsFlushHooks({ exporting: true });
  // One entry, not two: the later text replaced "Buy" under the same session.
  expect(host().calls.at(-1)?.input).toMatchObject([
    { sessionId: 'shopping', bytes: new TextEncoder().encode('Buy milk') },
  ]);
  expect(savedAtQuit()).toBe(1);

  await setTrouble('none');
  await startCaptureTextBackup('shopping', 'Buy milk and bread');
  await startCaptureTextBackup('shopping', '  ');
  await runDocumentsFlushHooks({ exporting: true });
  // The count stays at one, because neither the saved text nor the blank one left anything for the
  // quit to take.
  expect(savedAtQuit()).toBe(1);

  // A browser alone has nowhere to keep anything, and that is no failure.
  Object.assign(window, { quenvarlis: undefined });
  await startCaptureTextBackup('shopping', 'Buy milk');
  const recorder = await record('nowhere');
  await seconds(0.4);
  await drainAndStopRecorder(recorder);
  expect(await saveCaptureBackup(recorder)).toBeUndefined();
  // This is still the notice of the failed saves above; the missing host added none.
  expect(notices()).toEqual(['capture.textBackup']);
});
