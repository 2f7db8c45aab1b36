/*
 * Drives one writer through refused, late and missing answers, with fake timers and a host that
 * keeps the file as an array of bytes. A test changes what the host answers, lets time pass, and
 * compares the bytes in the file and the order of the events. The answers have to be set before
 * the writer asks, and each test gets a new host, file and writer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordingHost, type RecordingHost } from '@dev/host/recording-host';
import { createRecoveryWriter, type RecoveryWriter } from './recovery-writer';

/** The file, as the host has it. */
let file: number[];
let host: RecordingHost;
let events: string[];
let writer: RecoveryWriter;

beforeEach(() => {
  vi.useFakeTimers();
  [file, events] = [[], []];
  host = recordingHost();
  vi.stubGlobal('window', { quenvarlis: host.bridge });
  host.answers.set('streamLiveChunk', write);
  host.answers.set('finalizeLiveStream', () => ({ bytes: file.length }));
  writer = createRecoveryWriter('talk', {
    onWritten: () => undefined,
    onFailed: () => events.push('failed'),
    onWorksAgain: () => events.push('works again'),
    onMemoryFull: () => events.push('memory full'),
    onOver: () => events.push('over'),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Replaces bytes in place, as a disk would: “one ” written twice at offset 0 is still four bytes.
 * The answer is the length of the whole file, which the writer compares with its offset plus the
 * slice.
 */
function write({ bytes, offset }: { readonly bytes: Uint8Array; readonly offset: number }) {
  file.splice(offset, bytes.length, ...bytes);
  return { bytes: file.length };
}

const textOf = (bytes: readonly number[]) => new TextDecoder().decode(Uint8Array.from(bytes));
const say = (text: string) => writer.add(new Blob([text]));

test('a write without an answer is made again after 15 seconds and five more, and its late answer changes nothing', async () => {
  const answers: (() => void)[] = [];
  host.answers.set('streamLiveChunk', (slice: Parameters<typeof write>[0]) => {
    return new Promise((resolve) => answers.push(() => resolve(write(slice))));
  });
  say('one ');
  say('two ');
  await vi.advanceTimersByTimeAsync(14_000);
  // Only one write, though two slices wait: the second isn't sent before the first is confirmed.
  expect([answers.length, events]).toEqual([1, []]);
  // Now 20 seconds have passed: 15 until the write counts as unanswered, and 5 until the next try.
  await vi.advanceTimersByTimeAsync(6000);
  expect([answers.length, events]).toEqual([2, ['failed']]);
  host.answers.set('streamLiveChunk', write);
  answers[1]?.();
  await vi.advanceTimersByTimeAsync(0);
  answers[0]?.();
  say('three');
  await writer.close();
  expect([textOf(file), events]).toEqual(['one two three', ['failed', 'works again', 'over']]);
});

test('a file that the host can’t finish is tried until it can, and works again only then', async () => {
  say('one');
  host.answers.set('finalizeLiveStream', null);
  await writer.close();
  await vi.advanceTimersByTimeAsync(30_000);
  // A set, because `failed` comes with every try and their number doesn't matter here.
  expect(new Set(events)).toEqual(new Set(['failed']));
  host.answers.set('finalizeLiveStream', { bytes: 3 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(events.slice(-2)).toEqual(['works again', 'over']);
});

test('the copy of a quit has each byte once, also of a write that was on its way, and without a copy the disk gets it later', async () => {
  let answerWrite = (): void => undefined;
  host.answers.set('streamLiveChunk', (slice: Parameters<typeof write>[0]) => {
    return new Promise((resolve) => (answerWrite = () => resolve(write(slice))));
  });
  say('one ');
  say('two');
  await vi.advanceTimersByTimeAsync(0);
  let copy = '';
  host.answers.set('quitFlush.saveCopy', async ({ bytes, offset }: Parameters<typeof write>[0]) => {
    // Lets the write on its way finish during the copy. The writer's offset moves from 0 to 4, but
    // the copy was taken from 0 with all seven bytes, so it still fits.
    answerWrite();
    await vi.advanceTimersByTimeAsync(0);
    copy = textOf([...file.slice(0, offset), ...bytes]);
    return null;
  });
  await expect(writer.close({ exporting: true })).rejects.toThrow('Leave the app open');
  expect(copy).toBe('one two');
  host.answers.set('streamLiveChunk', write);
  answerWrite();
  await vi.advanceTimersByTimeAsync(5000);
  // No `failed` among the events: a refused copy rejects the close and tells nobody else.
  expect([textOf(file), events]).toEqual(['one two', ['over']]);
});

test('what no longer fits into memory is left out, and the rest is written', async () => {
  host.answers.set('streamLiveChunk', null);
  const hour = new Blob([new Uint8Array(30 * 1024 * 1024)]);
  // The limit is 64 MiB. Two slices make 60, the third would make 90 and is refused, and the
  // fourth is dropped without a second event.
  for (let hours = 0; hours < 4; hours += 1) writer.add(hour);
  expect(events).toEqual(['memory full']);
  // Only counts the bytes, since `write` would spread 30 million of them into one call. It is set
  // before the first write runs, so nothing fails.
  host.answers.set('streamLiveChunk', ({ bytes, offset }: Parameters<typeof write>[0]) => ({
    bytes: bytes.length + offset,
  }));
  host.answers.set('finalizeLiveStream', { bytes: 2 * hour.size });
  await writer.close();
  expect(events).toEqual(['memory full', 'over']);
});
