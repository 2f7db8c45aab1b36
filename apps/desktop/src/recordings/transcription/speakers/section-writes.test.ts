/*
 * Checks what becomes of a speaker write when the section has no view, when its view closes during
 * the write, and when its view refuses it. Each test sends writes through `updateSpeakerJob` to
 * fake views, which note what reaches them in a `written` list. A write that finds no view waits,
 * and registering the next view starts writing it, provided that the section's stage is empty.
 * Views and waiting writes are held in maps that both tests share, so each test has its own block
 * id and takes its views out again.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { registerSpeakerSeparationSink, type SpeakerSeparationSink, updateSpeakerJob } from './section-writes';
import { setSpeakerStage, speakerSeparationKey, speakerSeparationState } from './separation-state';

const JOB = 'job-1';
/**
 * The list may stay empty because the fake view doesn't look at it: it only notes that `apply` was
 * called.
 */
const segments = { kind: 'segments', segments: [], jobId: JOB } as const;
/**
 * Without an address the view notes 'no address', so an early write can be told from the later one
 * that replaces it.
 */
const audio = (audioUrl?: string) => ({ kind: 'audio', audio: { sessions: ['s'], jobId: JOB, audioUrl } }) as const;

/**
 * `fail` runs at the start of each write, before anything is noted. If it throws, `written` stays
 * as it was and the async `write` turns the error into a rejection, which is how a real view
 * reports that it can't be changed.
 */
function view(fail?: () => void) {
  const written: string[] = [];
  const write = async (what: string) => {
    fail?.();
    written.push(what);
  };
  const sink: SpeakerSeparationSink = {
    saveAudio: ({ audioUrl }) => write(audioUrl ?? 'no address'),
    // A total of 0 makes `reportSpeakersDelivery` return before it calls the server, so these
    // tests need no network.
    apply: () => write('voices').then(() => ({ placed: 0, total: 0 })),
  };
  return { written, sink };
}

test('what came while the section was closed is written when it is shown, and never in the place of something newer', async () => {
  const key = speakerSeparationKey('a');
  // A stage that isn't empty holds back the flush at registration. Otherwise the first view would
  // be given the waiting audio without an address as soon as it is registered.
  setSpeakerStage(key, 'editor.meeting.separateUploading');
  await updateSpeakerJob(key, audio());
  const { written, sink } = view();
  const close = registerSpeakerSeparationSink(key, sink);
  // Takes the place of the waiting audio, since one write of each kind is kept, and goes straight
  // to the open view. The stage holds back only the flush, not a direct update. Once written, it
  // no longer waits.
  await updateSpeakerJob(key, audio('https://example.org/a'));
  close();
  // The view is gone by now, so the segments wait. Emptying the stage afterwards writes nothing by
  // itself: the next registration does.
  await updateSpeakerJob(key, segments);
  setSpeakerStage(key, '');
  const again = view();
  onTestFinished(registerSpeakerSeparationSink(key, again.sink));
  // Registration doesn't wait for the flush it starts, so the result is polled. Exactly one entry
  // also shows that the audio, already written through the first view, isn't written again.
  await vi.waitFor(() => expect(again.written).toEqual(['voices']));
  // The whole list is compared: 'no address' in it would mean that the older audio had been
  // written too.
  expect(written).toEqual(['https://example.org/a']);
});

test('a view that closes in the midst of a write leaves it to the next one; one that refuses says so', async () => {
  const key = speakerSeparationKey('b');
  // `close` is assigned further down, which works because this function runs only during a write.
  // Registering finds nothing waiting and so doesn't call it. Closing before throwing matters:
  // `updateSpeakerJob` looks whether the view is still registered when the write fails, and only
  // then swallows the error and keeps the segments waiting.
  const closing = view(() => {
    close();
    throw new Error('closed');
  });
  const close = registerSpeakerSeparationSink(key, closing.sink);
  // Resolves although the write failed, because the view had closed. A rejection here would end
  // the test.
  await updateSpeakerJob(key, segments);
  const next = view();
  const closeNext = registerSpeakerSeparationSink(key, next.sink);
  await vi.waitFor(() => expect(next.written).toEqual(['voices']));
  // Taken out before the refusing view comes, so that no other view of this section remains.
  closeNext();

  const refusing = view(() => {
    throw new Error('locked');
  });
  onTestFinished(registerSpeakerSeparationSink(key, refusing.sink));
  // This view is still registered when it throws, so the error reaches the caller and the segments
  // are dropped instead of waiting for another view.
  await expect(updateSpeakerJob(key, segments)).rejects.toThrow('locked');
  // The flush for the view before set a stage while it saved and emptied it at the end. A direct
  // update that is refused leaves the stage alone, so the section doesn't seem busy.
  expect(speakerSeparationState(key).stage).toBe('');
});
