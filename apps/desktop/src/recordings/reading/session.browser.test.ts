/*
 * Plays real notes in a browser against a cloud whose answers the tests can delay or make fail,
 * and checks what is heard, what was requested and what the person is told. The session, its store
 * and the cloud's list of requests outlive a single test, so each test begins by signing in and
 * counting old requests, and ends by stopping the reading. Most checks compare the first six
 * letters of a sentence, which is why the pieces are named `Piece0`, `Piece1` and so on.
 */
import { connectToCloud } from '@dev/testing/cloud-page';
import type { OpenNote } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

const cloud = await connectToCloud();
/**
 * Loaded dynamically because static imports are hoisted and would run before the cloud is
 * connected.
 */
const { openNote } = await import('@dev/testing/editor');
const { useReadAlongStore } = await import('./read-along-store');
const { pauseReading, readNoteAloud, resumeReading, seekReading, setReadingRate, stopReadAloud } =
  await import('./session');
const { NOTE_BOOKMARKS_LIST, readBookmarkRows } = await import('@/workspace/bookmarks/backend');
const { registerOpenNoteEditor } = await import('@/workspace/open-editors/note-editors');
const { backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { useProcessesStore } = await import('@/workspace/processes/processes-store');

/** Five words that fill a piece of their own, which is heard for a second and a half. */
const piece = (name: string) => `${name}${'x'.repeat(100)} ${`${'y'.repeat(100)} `.repeat(3)}end.`;
/**
 * The blank line makes each piece a paragraph, and as each fills a chunk, one piece means one
 * request for speech.
 */
const pieces = (count: number) => Array.from({ length: count }, (_, index) => piece(`Piece${index}`)).join('\n\n');

const state = useReadAlongStore.getState;
const process = () => useProcessesStore.getState().localProcesses[0];

/** What is marked as heard now, by its first letters. */
function heard({ view }: OpenNote): string | undefined {
  // After the last sentence `current` equals the number of sentences, so there is no place and the
  // result is undefined.
  const { sentences, current } = state();
  const place = sentences[current];
  return place && view.state.doc.textBetween(place.from, place.to).slice(0, 6);
}

/** All that is heard from now on, in its order. */
function listen(note: OpenNote): (string | undefined)[] {
  const order: (string | undefined)[] = [];
  // The store changes many times within a sentence, so only a change of sentence is noted. A jump
  // back to an earlier one is noted again.
  const unfollow = useReadAlongStore.subscribe(() => {
    const now = heard(note);
    if (now && order.at(-1) !== now) order.push(now);
  });
  onTestFinished(unfollow);
  return order;
}

/**
 * The cloud's list grows from test to test; this is how many speech requests to skip.
 */
let before = 0;
/** What the cloud was asked to speak in this test. */
async function spoken(): Promise<string[]> {
  const all = (await cloud.requests()).filter(({ path }) => path === '/v1/tts');
  return all.slice(before).map(({ body }) => (JSON.parse(body) as { text: string }).text.slice(0, 6));
}

beforeEach(async () => {
  // A page that nobody has touched may not make a sound.
  await userEvent.click(document.body);
  await cloud.signIn('ana@example.com');
  // Must be zero while counting. With 4 left over and 6 requests in all, `spoken` would return 2,
  // and old requests would count as new.
  before = 0;
  before = (await spoken()).length;
});
afterEach(() => stopReadAloud());

const isPlaying = () => vi.waitFor(() => expect(state().status).toBe('playing'));
/**
 * Sound plays in real time, hence the long limit. The store is idle before a reading as well, so
 * wait for `isPlaying` first.
 */
const hasEnded = () => vi.waitFor(() => expect(state().status).toBe('idle'), { timeout: 20_000 });

test('a long note is heard after one answer, sentence by sentence, and stays as it was', async () => {
  const text = `${pieces(4)}\n`;
  const note = await openNote(text);
  const order = listen(note);
  // The first press leaves the reading loading at its first chunk, and the other nine return early
  // for the same view and start.
  for (let press = 0; press < 10; press += 1) readNoteAloud(note.view);
  await isPlaying();
  // The piece being heard and the two after it; `Piece3` is requested only once the reading has
  // moved on.
  await vi.waitFor(async () => expect(await spoken()).toEqual(['Piece0', 'Piece1', 'Piece2']));
  expect(heard(note)).toBe('Piece0');
  setReadingRate(2);
  await hasEnded();
  expect(order).toEqual(['Piece0', 'Piece1', 'Piece2', 'Piece3']);
  expect(await spoken()).toHaveLength(4);
  expect(process()).toMatchObject({ status: 'completed', pct: 100 });
  expect(note.text()).toBe(text);
  note.close();
});

test('what is written meanwhile is heard in its place', async () => {
  const note = await openNote(pieces(3));
  readNoteAloud(note.view);
  await isPlaying();
  const order = listen(note);
  const edit = ({ from = '', insert = '' }) => {
    const position = note.view.state.doc.textContent.indexOf(from);
    expect(position).toBeGreaterThanOrEqual(0);
    note.select(from, 'before');
    note.view.dispatch(note.view.state.tr.insertText(insert));
  };
  // Written before the sentence being heard, so the mark has to move along with its words, and the
  // new words are not read.
  edit({ from: 'Piece0', insert: 'Before. ' });
  expect(heard(note)).toBe('Piece0');
  // Ahead of the voice: the reading is planned again from here when it arrives, and `Insert` is
  // the start of the new sentence.
  edit({ from: 'Piece2', insert: 'Inserted words. ' });
  setReadingRate(2);
  await hasEnded();
  expect(order).toEqual(['Piece0', 'Piece1', 'Insert', 'Piece2']);
  note.close();
});

test('a part that can’t be spoken is waited for, and the reading goes on there', async () => {
  const note = await openNote(pieces(4));
  readNoteAloud(note.view);
  await isPlaying();
  setReadingRate(2);
  await cloud.order({ call: '/v1/tts', status: 500, body: { detail: 'No voice' } });
  // What already has sound is played to its end first; `waiting` becomes true only when the
  // reading has run dry.
  await vi.waitFor(() => expect(state()).toMatchObject({ waiting: true }), { timeout: 20_000 });
  // Follows only from the wait onwards, so a `Piece0` in this list would mean that resuming had
  // begun again at the top.
  const order = listen(note);
  expect(process()?.status).toBe('paused');
  expect(state().error).not.toMatch(/http|POST/);
  const told = () => useNotificationsStore.getState().items.filter(({ channel }) => channel === 'notification');
  expect(told().map(({ read }) => read)).toEqual([false]);
  resumeReading();
  await hasEnded();
  // The next chunk that gets its sound marks the earlier notice as read.
  expect(told().map(({ read }) => read)).toEqual([true]);
  expect(order.at(-1)).toBe('Piece3');
  expect(order).not.toContain('Piece0');
  note.close();
});

test('a part that comes late is waited for, and nobody is told that they hear something', async () => {
  const note = await openNote(pieces(4));
  await cloud.order({ call: '/v1/tts', delayMs: 0, times: 3 });
  // Holds back the fourth piece, requested only when the second is heard. The first three last
  // about 4.5 seconds at normal speed, so the sound runs out before it comes.
  await cloud.order({ call: '/v1/tts', delayMs: 6000 });
  readNoteAloud(note.view);
  await isPlaying();
  setReadingRate(2);
  await vi.waitFor(() => expect(state().status).toBe('loading'), { timeout: 10_000 });
  const statuses = new Set<string>();
  const unfollow = useReadAlongStore.subscribe(({ status }) => void statuses.add(status));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  unfollow();
  // The current status is added because the set stays empty if the store doesn't change during
  // that second.
  expect([...statuses, state().status]).not.toContain('playing');
  await isPlaying();
  note.close();
});

test('of a translated transcript only what is shown is heard, and the place where somebody stopped is remembered', async () => {
  const turn = '<div class="qv-turn" data-bilingual="true">\n\nHello there\n\nHola\n\n</div>';
  const section = (fields: string) =>
    `<section class="qv-transcription-block" data-bilingual="true"${fields}>\n\n${turn}\n\n</section>\n\n`;
  const note = await openNote(`${section(' data-originals-hidden="true"')}Seen\n\n${section('')}`);
  // Has to come before the reading starts, since the session looks up the note's key once, at its
  // beginning.
  const end = registerOpenNoteEditor('talk', { view: () => note.view, persist: async () => undefined });
  readNoteAloud(note.view);
  await isPlaying();
  const texts = (await cloud.requests())
    .filter(({ path }) => path === '/v1/tts')
    .map(({ body }) => JSON.parse(body).text);
  // The first section hides one language and gives only `Hello there`; the second gives both. Such
  // short sentences share one request.
  expect(texts.at(-1)).toBe('Hello there\nSeen\nHello there\nHola');
  await vi.waitFor(() => expect(state().elapsed).toBeGreaterThan(0));
  pauseReading();
  const places = async () => readBookmarkRows(await backendQuery(NOTE_BOOKMARKS_LIST, { noteKey: 'talk' }));
  await vi.waitFor(async () => expect(await places()).toMatchObject([{ kind: 'place', quote: 'Hello there' }]));
  end();
  note.close();
});

test('a stream that breaks is gone on with from the same place, and where there are no words that is said', async () => {
  const addBuffer = MediaSource.prototype.addSourceBuffer;
  // Breaks only the first source buffer, at its second append, so that sound has already arrived
  // when the reading must leave the stream and go on chunk by chunk.
  vi.spyOn(MediaSource.prototype, 'addSourceBuffer').mockImplementationOnce(function breaking(this: MediaSource, type) {
    const buffer = addBuffer.call(this, type);
    const own = buffer.appendBuffer.bind(buffer);
    let parts = 0;
    buffer.appendBuffer = (bytes) => {
      parts += 1;
      if (parts > 1) throw new Error('The stream broke');
      own(bytes);
    };
    return buffer;
  });
  const note = await openNote(pieces(3));
  readNoteAloud(note.view);
  const order = listen(note);
  await isPlaying();
  setReadingRate(2);
  await hasEnded();
  expect(order).toEqual(['Piece0', 'Piece1', 'Piece2']);
  await note.give({ content: '![A picture](https://example.org/a.png)' });
  readNoteAloud(note.view);
  // Needs no waiting: a plan without chunks returns before a session is made.
  expect(state().status).toBe('idle');
  expect(useNotificationsStore.getState().items[0]?.message).toBe('There is nothing to read aloud here.');
  note.close();
});

test('somebody pauses and jumps, and silence is silence', async () => {
  const note = await openNote(pieces(12));
  readNoteAloud(note.view);
  await isPlaying();
  pauseReading();
  // What has no sound yet counts with a second for fifteen letters.
  const aPiece = piece('Piece9').length / 15;
  // A piece has 414 letters, about 27.6 seconds. Going back 2.5 pieces from the end passes
  // `Piece11` and `Piece10` and lands in the middle of `Piece9`.
  seekReading(state().duration - 2.5 * aPiece);
  await vi.waitFor(async () => expect(await spoken()).toContain('Piece9'));
  expect([state().status, heard(note)]).toEqual(['paused', 'Piece9']);
  // Pieces that were jumped over are not requested.
  expect(await spoken()).not.toContain('Piece5');
  seekReading(0);
  expect([state().status, heard(note)]).toEqual(['paused', 'Piece0']);
  // Gives a sound that started in spite of the pause time to show itself in `elapsed`.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(state().status).toBe('paused');
  expect(state().elapsed).toBeLessThan(0.1);
  resumeReading();
  await isPlaying();
  await cloud.signIn('ben@example.com');
  expect(state().status).toBe('idle');
  // The process is in the list of the account that listened, so it is looked up after signing in
  // there again.
  await cloud.signIn('ana@example.com');
  expect(process()?.status).toBe('canceled');
  note.close();
});
