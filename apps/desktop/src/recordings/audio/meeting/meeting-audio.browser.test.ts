import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreenSound } from '@dev/host/system-audio-scope';
import { createEar } from '@dev/sound/numbers';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/microphones';
import { type PretendedScreen, pretendScreen } from '@dev/testing/screen-sound';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { clearMeetingNotices, useMeetingNoticesStore } from '../meeting-notices';
import { rmsOf } from '../mic-level';
import { createPcmCapture } from '../pcm-capture';
import {
  chooseMeetingMicrophone,
  closeMeetingCapture,
  currentCaptureStreams,
  isMeetingCaptureRunning,
  isMicMuted,
  meetingChannelCount,
  openMeetingCapture,
  resetMicMute,
  setMicMuted,
} from './meeting-audio';

let microphones: PretendedMicrophones;
let screen: PretendedScreen;
let host: ReturnType<typeof recordingHost>;
const told: unknown[] = [];

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(() => {
  microphones = pretendMicrophones();
  screen = pretendScreen();
  host = recordingHost();
  host.answers.set('platform', 'darwin');
  answerForScreenSound(host, screen);
  Object.assign(window, { quenvarlis: host.bridge });
  useSettingsStore.setState({ audioDevice: null });
  useNotificationsStore.getState().clear();
  clearMeetingNotices();
  resetMicMute();
  told.length = 0;
});
afterEach(async () => {
  await closeMeetingCapture();
  expect([microphones.open(), screen.open()]).toEqual([[], []]);
  screen.remove();
  microphones.remove();
});

const notices = () => useMeetingNoticesStore.getState().notices.map(({ message }) => message);
const open = (device: string | null = null) => openMeetingCapture(device, (status) => told.push(status));

/** As long as it takes to hear so many blocks. */
const blocks = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 64));
const TONE = 1000;

/** Hears a capture as those do who send it on. */
function listen(stream: MediaStream) {
  const heard = { words: [] as string[], lengths: new Set<number>(), mic: [] as number[], system: [] as number[] };
  const ear = createEar(16_000);
  const capture = createPcmCapture();
  capture.start({
    stream,
    channels: 2,
    targetSampleRate: 16_000,
    onChannels([mic = new Float32Array(), system = new Float32Array()]) {
      heard.lengths.add(mic.length).add(system.length);
      heard.words.push(...ear(mic).map(({ word }) => word));
      heard.mic.push(rmsOf(mic));
      heard.system.push(pitchOf(system));
    },
  });
  return { ...heard, stop: capture.stop };
}

/** Of a tone, to the next 250 Hz; 0 for silence. */
function pitchOf(samples: Float32Array): number {
  const crossings = samples.filter((sample, at) => at > 0 && sample > 0 !== (samples[at - 1] ?? 0) > 0).length;
  return Math.round(((crossings / 2 / samples.length) * 16_000) / 250) * 250;
}

test('the person is on the first channel alone and the others on the second', async () => {
  microphones.add('Desk', { speech: true });
  const headset = microphones.add('Headset');
  const [stream, again] = await Promise.all([open(), open()]);
  expect(again).toBe(stream);
  expect(await open()).toBe(stream);
  expect([microphones.requests, screen.requests, screen.open()]).toEqual([['default'], ['loopback'], ['loopback']]);
  expect([meetingChannelCount(), isMeetingCaptureRunning(), notices()]).toEqual([2, true, []]);

  const heard = listen(stream);
  await vi.waitFor(() => expect(heard.words).toHaveLength(2));
  expect([...heard.lengths]).toEqual([1024]);
  expect(new Set(heard.system.slice(2))).toEqual(new Set([TONE]));

  // Muted, also with a microphone that comes now, and then heard again.
  expect([setMicMuted(true), isMicMuted()]).toEqual([true, true]);
  await chooseMeetingMicrophone(headset.id);
  await blocks(2);
  heard.mic.length = 0;
  await blocks(4);
  expect(new Set(heard.mic)).toEqual(new Set([0]));
  setMicMuted(false);
  await vi.waitFor(() => expect(heard.mic.at(-1)).toBeCloseTo(0.1, 2));
  expect([microphones.open(), new Set(heard.system.slice(2))]).toEqual([['Headset'], new Set([TONE])]);
  heard.stop();
});

test('a pulled microphone gives way to the default one, in the same stream, and the others never pause', async () => {
  microphones.add('Desk', { decibels: -20 });
  const headset = microphones.add('Headset', { decibels: -40 });
  const stream = await open(headset.id);
  const heard = listen(stream);
  await blocks(4);
  headset.pull();
  await vi.waitFor(() => expect(heard.mic.at(-1)).toBeCloseTo(0.1, 2));
  expect(told).toEqual([{ mic: true, system: true }]);
  await vi.waitFor(() => expect(notices()).toEqual(['You are now heard through Desk.']));
  heard.stop();
});

test('without the computer’s sound the microphone does alone, and the person reads why', async () => {
  microphones.add('Desk');
  const texts = new Set<string>();
  for (const answer of ['refused', 'no sound', 'ended'] as const) {
    screen.answerWith(answer);
    useNotificationsStore.getState().clear();
    const stream = await open();
    expect([stream, meetingChannelCount()]).toEqual([currentCaptureStreams()?.mic, 1]);
    expect(setMicMuted(true)).toBe(false);
    const [second, first] = useNotificationsStore.getState().items.map(({ message }) => message);
    expect(first).toContain('Trying once more');
    expect([second]).toEqual(notices());
    texts.add(second ?? '');
    await closeMeetingCapture();
  }
  expect(texts.size).toBe(3);
});

test('a start that is closed at any step leaves nothing open, and the next one works', async () => {
  microphones.add('Desk');
  const nextTask = () => new Promise((resolve) => setTimeout(resolve));
  for (let [turns, isOpen] = [0, false]; !isOpen; turns += 1) {
    const start = open();
    // Most steps are turns of the event loop, and the mix takes a few tasks.
    for (let turn = 0; turn < turns; turn += 1) await (turn < 100 ? Promise.resolve() : nextTask());
    void closeMeetingCapture();
    const [end] = await Promise.allSettled([start]);
    isOpen = end.status === 'fulfilled';
    if (!isOpen) expect(end).toMatchObject({ reason: { message: 'Meeting capture stopped' } });
  }
  await closeMeetingCapture();
  expect([microphones.open(), screen.open()]).toEqual([[], []]);
  const stream = await open();
  expect([stream.active, useNotificationsStore.getState().items]).toEqual([true, []]);
});
