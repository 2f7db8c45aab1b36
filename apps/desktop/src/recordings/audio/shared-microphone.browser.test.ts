/*
 * Checks in a real browser how several listeners share one microphone, and how a running capture
 * moves to another when devices come, go or change rank. The microphones and the host are
 * pretended and made anew for each test, but the modules under test keep their state from one test
 * to the next. So a test has to release what it acquired, and the teardown closes the relay before
 * it looks whether anything is still open.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/recording/microphones';
import { recordingHost } from '@dev/host/recording-host';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { saveAutomaticInputFallback } from '@/foundation/settings/values/automatic-input';
import { type RelayEvent, closeMicRelay, openMicrophoneStream } from './live-microphone';
import { acquireSharedMicrophone } from './shared-microphone';

let microphones: PretendedMicrophones;
let host: ReturnType<typeof recordingHost>;

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(() => {
  microphones = pretendMicrophones();
  host = recordingHost();
  host.answers.set('platform', 'darwin');
  host.answers.set('audioCapture.begin', () => ({}));
  Object.assign(window, { quenvarlis: host.bridge });
  useSettingsStore.setState({ audioDevice: null });
  useNotificationsStore.getState().clear();
});
afterEach(() => {
  closeMicRelay();
  expect(microphones.open()).toEqual([]);
  // Each session of the host ends with the sound that it was for.
  const count = (member: string) => host.calls.filter((call) => call.member === member).length;
  expect(count('audioCapture.end')).toBe(count('audioCapture.begin'));
  microphones.remove();
});

const notices = () => useNotificationsStore.getState().items.map(({ message }) => message);

test('two who want the same microphone share one, and another one must wait', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('Headset');
  // Both calls are under way before either has opened anything, so the second finds the opening of
  // the first and waits for its result: two leases, one request.
  const [first, second] = await Promise.all([acquireSharedMicrophone(null), acquireSharedMicrophone(null)]);
  expect(first.stream).toBe(second.stream);
  expect(microphones.requests).toEqual([desk.id]);
  await expect(acquireSharedMicrophone(headset.id)).rejects.toThrow('MIC_DEVICE_BUSY');

  // The second call finds its holder already gone and does nothing. If it counted again, the
  // microphone would close under the other listener.
  first.release();
  first.release();
  expect(microphones.open()).toEqual(['Desk']);
  second.release();
  expect(microphones.open()).toEqual([]);
  // Also when both ask at once: who comes second doesn't take it from the first.
  const [own, other] = await Promise.allSettled([desk, headset].map(({ id }) => acquireSharedMicrophone(id)));
  // The headset's request waits until the desk's opening is done, then finds that microphone held
  // and is refused.
  expect([own?.status, other]).toEqual(['fulfilled', { status: 'rejected', reason: new Error('MIC_DEVICE_BUSY') }]);
  expect(microphones.open()).toEqual(['Desk']);
  if (own?.status === 'fulfilled') own.value.release();
  (await acquireSharedMicrophone(headset.id)).release();
});

test('when the chosen microphone fails the default one speaks, and the person hears that once', async () => {
  microphones.add('Desk');
  const headset = microphones.add('Headset');
  headset.setBusy(true);
  // The release at the end of a round closes the microphone, so the second round opens and falls
  // back anew. Two failures must still leave one notice.
  for (const _ of [1, 2]) {
    const { stream, fellBack, release } = await acquireSharedMicrophone(headset.id);
    expect([stream.getAudioTracks()[0]?.label, fellBack]).toEqual(['Default - Desk', true]);
    // A strict request is refused although the fallback is already open, and the lease that uses
    // it goes on.
    await expect(acquireSharedMicrophone(headset.id, true)).rejects.toThrow('MIC_DEVICE_UNAVAILABLE');
    release();
  }
  await vi.waitFor(() => expect(notices()).toEqual([expect.stringContaining('can’t be used right now')]));

  headset.setBusy(false);
  (await acquireSharedMicrophone(headset.id)).release();
  headset.pull();
  (await acquireSharedMicrophone(headset.id)).release();
  await vi.waitFor(() => expect(notices()).toHaveLength(2));
  expect(notices()[0]).toContain('isn’t connected');
});

test('a start that is stopped at any step leaves no microphone open', async () => {
  microphones.add('Desk');
  // As many turns of the event loop as there are steps, and then some.
  for (let turns = 0; turns < 40; turns += 1) {
    const start = new AbortController();
    const lease = acquireSharedMicrophone(null, false, start.signal);
    // Each await lets the pending microtasks run, so the abort comes a little later with each pass
    // of the outer loop.
    for (let turn = 0; turn < turns; turn += 1) await Promise.resolve();
    start.abort();
    await lease.then(
      ({ release }) => release(),
      (failure: Error) => expect(failure.name).toBe('AbortError'),
    );
  }
  await vi.waitFor(() => expect(microphones.open()).toEqual([]));

  microphones.setPermission('asks');
  const start = new AbortController();
  const lease = acquireSharedMicrophone(null, false, start.signal);
  await vi.waitFor(() => expect(microphones.requests.length).toBeGreaterThan(0));
  start.abort();
  await expect(lease).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
  microphones.setPermission('granted');
  // The permission comes after the abort, and the browser may still deliver the stream. A fixed
  // wait gives it time to arrive, since a check repeated until it passes would succeed at once.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(microphones.open()).toEqual([]);
});

test('the host hears that nobody listens any more, also when the microphone died before', async () => {
  const desk = microphones.add('Desk');
  const { release } = await acquireSharedMicrophone(null);
  desk.pull();
  // This attempt finds the open stream dead, so it clears it away and tells the host false before
  // its own opening fails. The release afterwards has nothing left to stop, which is why the host
  // hears false just once.
  await expect(acquireSharedMicrophone(null)).rejects.toThrow('not found');
  release();
  const told = host.calls.filter(({ member }) => member === 'linuxAudio.routeMic').map(({ input }) => input[0]);
  expect(told).toEqual([true, false]);
});

async function openRelay() {
  const events: RelayEvent[] = [];
  const stream = await openMicrophoneStream(useSettingsStore.getState().audioDevice, (event) => events.push(event));
  return { stream, events };
}

test('a capture goes on with another microphone when its own is pulled, and as soon as there is one again', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('alsa_input.usb-Studio_Mic-00.analog-stereo');
  headset.makeDefault();
  const { stream, events } = await openRelay();
  headset.pull();
  await vi.waitFor(() => expect(events).toEqual([{ type: 'lost' }, { type: 'restored', label: 'Desk' }]));
  expect(microphones.open()).toEqual(['Desk']);

  // The clock stands still before another try would be due by itself.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    desk.pull();
    await vi.advanceTimersByTimeAsync(400);
    headset.plugIn();
    await vi.advanceTimersByTimeAsync(400);
  } finally {
    vi.useRealTimers();
  }
  await vi.waitFor(() => expect(events).toHaveLength(4));
  expect(events.slice(2)).toEqual([{ type: 'lost' }, { type: 'restored', label: 'Studio Mic (USB)' }]);
  // The stream handed out at the start is still the one in use, with a single live track, although
  // the microphone behind it changed twice.
  expect(stream.getAudioTracks().map(({ readyState }) => readyState)).toEqual(['live']);
  // The next capture takes the place of this one, and its microphone.
  await openRelay();
  expect([stream.active, microphones.open()]).toEqual([false, [headset.name]]);
});

test('a headset that becomes the default is followed after a second, and a choice of the person never left', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('Headset');
  const { events } = await openRelay();
  // Five times within ten seconds, as with a bad plug.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    // A round lasts 1.8 s, so five take 9 s. Neither pause of 900 ms reaches the full second that
    // a new default has to last, so nothing may change yet.
    for (let times = 0; times < 5; times += 1) {
      headset.pull();
      await vi.advanceTimersByTimeAsync(900);
      headset.plugIn();
      headset.makeDefault();
      await vi.advanceTimersByTimeAsync(900);
    }
    expect([events, microphones.open(), microphones.requests]).toEqual([[], ['Desk'], [desk.id]]);
    // With the 900 ms since the last plug this makes 1100 ms, just past the second.
    await vi.advanceTimersByTimeAsync(200);
  } finally {
    vi.useRealTimers();
  }
  const left = { label: 'Desk', deviceId: desk.id };
  await vi.waitFor(() => expect(events).toEqual([{ type: 'restored', label: 'Headset', left }]));
  expect(microphones.open()).toEqual(['Headset']);

  useSettingsStore.setState({ audioDevice: headset.id });
  desk.makeDefault();
  // Longer than the second after which a new default would have been followed, had no microphone
  // been chosen.
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(microphones.open()).toEqual(['Headset']);
});

test('the microphone that the app took in place of a silent one gives way as soon as another can serve', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('Headset');
  const studio = microphones.add('Studio');
  // Marks the headset as the app's own replacement for the desk. Without such a record, a headset
  // in the settings counts as the person's choice and is kept, as in the test before.
  const record = { use: headset.id, insteadOf: desk.id, wasDefault: true, recovered: false };
  const take = (changes: Partial<typeof record> = {}) => {
    useSettingsStore.getState().setAudioDevice(headset.id);
    saveAutomaticInputFallback({ ...record, ...changes });
  };
  take();
  const { events } = await openRelay();
  expect(microphones.open()).toEqual(['Headset']);
  studio.makeDefault();
  await vi.waitFor(() => expect(events).toMatchObject([{ type: 'restored', label: 'Studio' }]));
  // The replaced choice was the default, so the setting goes back to null and not to an id.
  expect(useSettingsStore.getState().audioDevice).toBeNull();
  closeMicRelay();

  take({ wasDefault: false, recovered: true });
  const { stream, release } = await acquireSharedMicrophone(headset.id);
  // Here the desk had been chosen by its id and has recovered, so asking for the headset opens the
  // desk, and the setting names it again.
  expect([stream.getAudioTracks()[0]?.label, useSettingsStore.getState().audioDevice]).toEqual(['Desk', desk.id]);
  release();
});
