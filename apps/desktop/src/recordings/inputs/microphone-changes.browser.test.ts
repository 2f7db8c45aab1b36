/*
 * Runs the meeting and dictation microphone code in a real browser page against pretended
 * microphones and a pretended screen. Each meeting test opens a capture, starts the health watch
 * on a fast clock and then changes devices, permissions or accounts. What is expected is read from
 * the stores, from the notices and from the label of the track that is recorded. The tests share
 * one page, so the hooks reset settings, notices and account before each test, and afterwards wait
 * until no device is open.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreenSound } from '@dev/host/system-audio-scope';
import { type PretendedMicrophones, SOUNDS, pretendMicrophones } from '@dev/testing/recording/microphones';
import { type PretendedScreen, pretendScreen } from '@dev/testing/recording/screen-sound';
import { openWindow } from '@dev/testing/window';
import type * as Account from '@/foundation/account/account-session';
import { setAccountSession } from '@/foundation/account/account-session';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  closeMeetingCapture,
  currentCaptureStreams,
  openMeetingCapture,
} from '@/recordings/audio/meeting/meeting-audio';
import { answerMeetingNotice, clearMeetingNotices, useMeetingNoticesStore } from '@/recordings/audio/meeting-notices';
import { startDictationInputHealth, useDictationInputHealthStore } from './dictation-input-health';
import {
  type MeetingHealthOptions,
  resetMeetingMicState,
  setMeetingMicMuted,
  startMeetingInputHealth,
  stopMeetingInputHealth,
} from './meeting-input-health';
import { useMeetingInputHealthStore } from './meeting-input-store';
import type * as Hold from './mic-hold';
import { restoreMeetingMicHold } from './mic-hold';
import { chooseMeetingMicBack, switchMeetingMic } from './mic-switch';

let microphones: PretendedMicrophones;
let screen: PretendedScreen;
let offset = 0;
/** Ten times as fast as the test. */
const now = () => performance.now() * 10 + offset;

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(async () => {
  microphones = pretendMicrophones();
  screen = pretendScreen();
  const host = recordingHost();
  host.answers.set('platform', 'darwin');
  answerForScreenSound(host, screen);
  Object.assign(window, { quenvarlis: host.bridge });
  // Puts ten minutes of clock time between two tests, so that times kept from the one before are
  // long past.
  offset += 600_000;
  localStorage.clear();
  await setAccountSession(null);
  useSettingsStore.getState().setAudioDevice(null);
  useNotificationsStore.getState().clear();
  clearMeetingNotices();
});
afterEach(async () => {
  stopMeetingInputHealth();
  resetMeetingMicState();
  await closeMeetingCapture();
  // Checked before the pretended devices are removed: a stream that a test has left open fails
  // that test here.
  await vi.waitFor(() => expect([microphones.open(), screen.open()]).toEqual([[], []]));
  screen.remove();
  microphones.remove();
});

/**
 * The capture opens with the stored setting, and only then does the watch start. Options given by
 * a test override the defaults.
 */
async function meet(options: Partial<MeetingHealthOptions> = {}) {
  await openMeetingCapture(useSettingsStore.getState().audioDevice, () => undefined);
  const capturing = () => true;
  startMeetingInputHealth({ mode: 'virtual', reset: true, capturing, ...options }, { now });
}
const health = useMeetingInputHealthStore.getState;
const chosen = () => useSettingsStore.getState().audioDevice;
const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
const micNotice = () => useMeetingNoticesStore.getState().notices.find(({ kind }) => kind === 'mic');
/**
 * Taken from the live track and not from a store, so it shows what is really captured, even where
 * the setting says something else.
 */
const recorded = () => currentCaptureStreams()?.mic?.getAudioTracks()[0]?.label;

test('a dead microphone makes way for one that works, never for the computer’s own sound, and a press goes back', async () => {
  microphones.add('Desk', SOUNDS['exact zeros']);
  for (const name of ['Stereo Mix (Realtek)', 'CABLE Output', 'Monitor of Built-in Audio']) microphones.add(name);
  microphones.add('Broken', SOUNDS['exact zeros']);
  const headset = microphones.add('Headset', SOUNDS['spoken numbers']);
  const started = now();
  await meet();
  // The notice comes after the change, so once it is there the new microphone can be checked.
  await vi.waitFor(() => expect(micNotice()).toBeDefined());
  // Opening and listening take their real time, which counts tenfold here.
  expect(now() - started).toBeLessThan(25_000);
  const message = 'Your microphone gave no sound. You are now heard through Headset.';
  expect([recorded(), chosen(), micNotice()?.message]).toEqual(['Headset', headset.id, message]);
  // Not even a request may go to one of these three; opening and closing it again would fail, too.
  // Broken isn't in the pattern, because trying it is allowed.
  expect(microphones.requests.filter((id) => /stereo|cable|monitor/.test(id))).toEqual([]);
  expect(microphones.open()).toEqual(['Headset']);

  const notice = micNotice();
  const [back] = notice?.answers ?? [];
  if (!notice || !back) throw new Error('There is no way back');
  expect(back.label).toBe('Back to Desk');
  answerMeetingNotice(notice, back);
  await vi.waitFor(() => expect(recorded()).toBe('Default - Desk'));
  // Going back to Desk means going back to the default, so the setting is null again and not the
  // id of Desk.
  await vi.waitFor(() => expect([chosen(), health().switching]).toEqual([null, false]));
  // The person has decided, also for the time after a pause.
  startMeetingInputHealth({ mode: 'virtual', reset: false }, { now: () => now() + 120_000 });
  await vi.waitFor(() => expect(health().micAlert).toBe(true));
  expect(recorded()).toBe('Default - Desk');
});

test('without another microphone the dead one is named; one that is muted is left alone', async () => {
  microphones.add('Desk', SOUNDS['exact zeros']);
  await meet();
  await vi.waitFor(() => expect(told()).toEqual(['No sound comes from Desk (default)']));
  expect(health().micAlert).toBe(true);

  microphones.add('Headset', SOUNDS['spoken numbers']);
  // A new watch with `reset: true`, now with a working Headset beside the dead Desk. Without the
  // mute it would be a reason to change.
  await meet();
  expect(setMeetingMicMuted(true)).toBe(true);
  // Counted after muting, so that one more request during the wait would show.
  const asked = microphones.requests.length;
  // Ten seconds.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect([microphones.requests.length, health().micAlert, recorded()]).toEqual([asked, false, 'Default - Desk']);
});

test('a microphone for one meeting goes when it ends, after a crash too, and into no other account', async () => {
  const [desk, headset] = ['Desk', 'Headset'].map((name) => microphones.add(name));
  if (!desk || !headset) throw new Error('There are none');
  const choose = ({ id }: typeof desk) => chooseMeetingMicBack({ deviceId: id, name: '', forThisMeeting: true });
  await setAccountSession({ ownerId: 'ana', token: 'a' });
  await meet();
  // One after the other, so that the second choice finds the hold of the first. What counts as
  // before stays the default, which is why the reset below gives null and not Headset.
  for (const microphone of [headset, desk]) await choose(microphone);
  expect([chosen(), recorded()]).toEqual([desk.id, 'Desk']);
  resetMeetingMicState();
  expect(chosen()).toBeNull();

  stopMeetingInputHealth();

  // The next meeting runs in another window, and that one is killed.
  const other = await openWindow<{ readonly account: typeof Account; readonly hold: typeof Hold }>({
    account: 'apps/desktop/src/foundation/account/account-session.ts',
    hold: 'apps/desktop/src/recordings/inputs/mic-hold.ts',
  });
  await other.account.setAccountSession({ ownerId: 'ana', token: 'a' });
  useSettingsStore.getState().setAudioDevice(headset.id);
  other.hold.setMeetingMicHold({ device: headset.id, before: desk.id, beforeName: 'Desk' });
  // Without this wait the restore could run before the other window has its lock, and would find
  // nobody to wait for.
  await vi.waitFor(async () => expect((await navigator.locks.query()).held).toHaveLength(1));
  const restored = restoreMeetingMicHold();
  await new Promise((resolve) => setTimeout(resolve, 50));
  // As long as the other window lives, its meeting may still run, so its microphone must stay
  // chosen.
  expect(chosen()).toBe(headset.id);
  // Removing the frame ends the window without any cleanup of its own, and the browser frees its
  // lock. Only then can the restore finish.
  other.page.frameElement?.remove();
  await restored;
  expect(chosen()).toBe(desk.id);

  await meet();
  useSettingsStore.getState().setAudioDevice(null);
  await choose(headset);
  await setAccountSession({ ownerId: 'ben', token: 'b' });
  // Ben has the very device that Ana's meeting held. A reset that compared only the device would
  // take his choice away.
  useSettingsStore.getState().setAudioDevice(headset.id);
  resetMeetingMicState();
  expect(chosen()).toBe(headset.id);
  stopMeetingInputHealth();
  await setAccountSession({ ownerId: 'ana', token: 'a' });
  // What was held for Ana is undone once she is back: her setting was null before the meeting.
  await vi.waitFor(() => expect(chosen()).toBeNull());
});

test('while one is plugged in and out, choices are made one at a time, and the last one holds', async () => {
  const [desk, headset, studio] = ['Desk', 'Headset', 'Studio'].map((name) => microphones.add(name));
  if (!desk || !headset || !studio) throw new Error('There are none');
  // With Desk at zero the watch looks for another microphone by itself, so its own change competes
  // with the choices below.
  desk.give(SOUNDS['exact zeros']);
  await meet();
  // The app is just about to change by itself.
  await vi.waitFor(() => expect(microphones.open()).toContain('Headset'));
  const choices: Promise<void>[] = [];
  for (let times = 0; times < 20; times += 1) {
    headset.pull();
    // Seven choices, at 0, 3, 6 and so on up to 18, in turn Desk and Headset. None is awaited, so
    // they overtake each other, and each is made just after Headset was pulled.
    if (times % 3 === 0) choices.push(switchMeetingMic(times % 2 ? headset.id : desk.id));
    await new Promise((resolve) => setTimeout(resolve, 10));
    headset.plugIn();
    headset.makeDefault();
  }
  choices.push(switchMeetingMic(studio.id));
  await Promise.all(choices);
  // Twelve seconds on the fast clock, enough for a late change by the app to show itself.
  await new Promise((resolve) => setTimeout(resolve, 1200));
  // The list of open devices proves that none of the choices that were overtaken has left its
  // microphone open.
  expect([chosen(), recorded(), microphones.open()]).toEqual([studio.id, 'Studio', ['Studio']]);
  expect(health()).toMatchObject({ switching: false, switchError: false });
});

test('a microphone that doesn’t finish opening holds up no other choice, and a failure is told once', async () => {
  const [, headset, camera] = ['Desk', 'Headset', 'Camera'].map((name) => microphones.add(name));
  if (!headset || !camera) throw new Error('There are none');
  await meet();
  headset.setBusy(true);
  // The switch resolves although the device is busy; the failure shows as a message.
  await switchMeetingMic(headset.id);
  expect(told()).toHaveLength(1);

  const opening = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  // Only the next opening hangs, and for good. The one after it reaches the pretended devices
  // again.
  opening.mockImplementationOnce(() => new Promise(() => undefined));
  const stuck = switchMeetingMic(headset.id);
  // The change must have reached the browser. If it were overtaken earlier, it would end without
  // opening anything, and the test would show nothing.
  await vi.waitFor(() => expect(opening).toHaveBeenCalled());
  await switchMeetingMic(camera.id);
  // This settles though its opening never does, because the next choice aborts the wait. The count
  // of messages stays at one: being overtaken is no failure.
  await stuck;
  expect([recorded(), chosen(), health().switching, told().length]).toEqual(['Camera', camera.id, false, 1]);
});

test('a permission that is withdrawn leaves the others recorded, and a choice that fails leaves the one before', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('Headset');
  await meet();
  headset.setBusy(true);
  await switchMeetingMic('gone');
  // An id that no device has is no error here: the default is recorded, and the id stays the
  // choice.
  expect([health().switchError, recorded(), chosen()]).toEqual([false, 'Default - Desk', 'gone']);
  await switchMeetingMic(desk.id);

  microphones.setPermission('denied');
  await vi.waitFor(() => expect(micNotice()?.tone).toBe('warning'));
  await switchMeetingMic(headset.id);
  // The choice from before is back, and the computer's sound goes on without a microphone.
  expect([health().switchError, chosen(), currentCaptureStreams()?.system?.active]).toEqual([true, desk.id, true]);
  expect(told()[0]).toContain('can’t be used right now');
});

test('who dictates into the wrong microphone hears of the right one, and all that was tried is closed', async () => {
  const far = microphones.add('Far', SOUNDS['a hum']);
  const headset = microphones.add('Headset', SOUNDS['spoken numbers']);
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: far.id } } });
  // `times` speeds the clock up once more: with 5 it runs fifty times as fast as the test.
  const start = (times = 1) =>
    startDictationInputHealth(stream, undefined, { now: () => now() * times }, { switchTo: async () => undefined });
  const dictation = useDictationInputHealthStore.getState;
  const stop = start();
  await vi.waitFor(() => expect(dictation().voiceElsewhere).toEqual({ deviceId: headset.id, label: 'Headset' }));
  expect([dictation().micAlert, dictation().micQuiet, told()]).toEqual([
    true,
    true,
    ['Your voice is heard by Headset'],
  ]);
  // Far belongs to the test's own stream. Headset was open only to listen, and must be closed
  // again.
  await vi.waitFor(() => expect(microphones.open()).toEqual(['Far']));
  far.give(SOUNDS['spoken numbers']);
  await vi.waitFor(() => expect(dictation()).toMatchObject({ micAlert: false, voiceElsewhere: null }));
  stop();

  // Somebody has been heard through it.
  far.give(SOUNDS['a hum']);
  // Because Far has carried a voice before, the second run blames no other microphone: it asks for
  // no device and only says that Far hardly hears.
  const asked = microphones.requests.length;
  const stopAgain = start(5);
  await vi.waitFor(() => expect(dictation()).toMatchObject({ micAlert: true, micQuiet: true }));
  expect([microphones.requests.length, told()[0]]).toEqual([asked, 'Far hardly hears you']);
  stopAgain();
  expect(dictation()).toMatchObject({ active: false, micAlert: false, micLabel: 'Far' });
  // The watch doesn't own this stream, so stopping the watch leaves it open, and the hook after
  // the test would wait for it in vain.
  for (const track of stream.getTracks()) track.stop();
});
