/*
 * Runs the whole meeting capture in a real page against pretended microphones, a pretended screen
 * share and a pretended host, and judges it by what comes out of the stream it gives. Each test
 * opens a meeting through `open`, disturbs the devices, and reads the result from three places:
 * the blocks that `listen` measures, the notices on show, and the lists of what is still open. The
 * setup before each test renews the pretended devices and empties the shared stores, since
 * notices, mute and settings outlive a single test. The teardown closes the meeting and demands
 * that nothing stays open, so every test checks for leaks as well. The last test plays random
 * events and expects both sides to be heard at the end.
 */
import fc from 'fast-check';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { answerForLinuxAudio, LINUX_SOURCE as SOURCE } from '@dev/host/linux-audio';
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreenSound } from '@dev/host/system-audio-scope';
import { createEar } from '@dev/sound/numbers';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/recording/microphones';
import { type PretendedScreen, pretendScreen } from '@dev/testing/recording/screen-sound';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  answerMeetingNotice,
  clearMeetingNotices,
  runSystemAudioRecovery,
  useMeetingNoticesStore,
} from '../meeting-notices';
import { type MicToGoBackTo, setMicRecoveryHandler } from '../mic-notice';
import { rmsOf } from '../mic-level';
import { createPcmCapture } from '../pcm-capture';
import {
  adoptStandbySystemStream,
  chooseMeetingMicrophone,
  closeMeetingCapture,
  currentCaptureStreams,
  dropStandbySystemStream,
  isMeetingCaptureRunning,
  isMicMuted,
  meetingChannelCount,
  openMeetingCapture,
  openStandbySystemStream,
  resetMicMute,
  setMicMuted,
} from './meeting-audio';

let microphones: PretendedMicrophones;
let screen: PretendedScreen;
let host: ReturnType<typeof recordingHost>;
/**
 * Collects the statuses that a running capture reports through `open`. Its length counts how often
 * a side was replaced, and an untouched meeting leaves it empty.
 */
const told: unknown[] = [];

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(() => {
  microphones = pretendMicrophones();
  screen = pretendScreen();
  host = recordingHost();
  host.answers.set('platform', 'darwin');
  host.answers.set('audioCapture.begin', () => ({}));
  answerForScreenSound(host, screen);
  Object.assign(window, { quenvarlis: host.bridge });
  useSettingsStore.setState({ audioDevice: null });
  useNotificationsStore.getState().clear();
  clearMeetingNotices();
  resetMicMute();
  // Emptied in place because `open` hands its statuses to this same array.
  told.length = 0;
});
afterEach(async () => {
  await closeMeetingCapture();
  // Checked before the pretended devices are removed, while they can still tell what is in use.
  expect([microphones.open(), screen.open()]).toEqual([[], []]);
  const count = (member: string) => host.calls.filter((call) => call.member === member).length;
  // Compares the two counts with each other instead of with a number, because the tests open a
  // meeting once, several times or in a loop.
  expect(count('audioCapture.end')).toBe(count('audioCapture.begin'));
  screen.remove();
  microphones.remove();
});

const notices = () => useMeetingNoticesStore.getState().notices.map(({ message }) => message);
const open = (device: string | null = null) => openMeetingCapture(device, (status) => told.push(status));

/** As long as it takes to hear so many blocks. */
const blocks = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 64));
/**
 * The computer's sound is a tone of 1000 Hz, so pitch tells it from silence. Microphones are told
 * apart by level: -20 decibels is 10^(-20/20) = 0.1, and -40 decibels is 0.01. Compared to two
 * decimals, a level may be off by less than 0.005, so 0.01 can't pass for silence.
 */
const TONE = 1000;
const LOUD = 0.1;
const QUIET = 0.01;

/** Hears a capture as those do who send it on. */
function listen(stream: MediaStream) {
  // `mic` and `system` hold the latest block alone, while `words`, `lengths` and `loudestMic`
  // gather over time. A test that must prove silence sets `loudestMic` to 0 first and reads it
  // some blocks later, so a short burst in between can't be overlooked.
  const heard = { words: ['', ''], lengths: new Set<number>(), mic: 0, loudestMic: 0, system: 0 };
  const ears = [createEar(16_000), createEar(16_000)];
  const capture = createPcmCapture();
  capture.start({
    stream,
    channels: 2,
    targetSampleRate: 16_000,
    onChannels(channels) {
      const [mic = new Float32Array(), system = new Float32Array()] = channels;
      heard.lengths.add(mic.length).add(system.length);
      // Joins the new words to those before. With nothing heard yet, '' and a first word give '
      // word', and the trim takes the leading space away; a block without words leaves '' as it
      // is, which the tests compare with.
      heard.words = heard.words.map((before, at) =>
        [before, ...(ears[at]?.(channels[at] ?? mic) ?? []).map(({ word }) => word)].join(' ').trim(),
      );
      heard.mic = rmsOf(mic);
      heard.loudestMic = Math.max(heard.loudestMic, heard.mic);
      heard.system = pitchOf(system);
    },
  });
  // Adds `stop` to the same object that the callback writes to. A copy would keep the values of
  // this moment and never show a later block.
  return Object.assign(heard, { stop: capture.stop });
}

/** Of a tone, to the next 500 Hz, because a busy machine leaves a few samples out; 0 for silence. */
function pitchOf(samples: Float32Array): number {
  // A tone changes its sign twice in each period. 1000 Hz in a block of 1024 samples at 16,000 a
  // second gives 64 periods and 128 changes, and 128 / 2 / 1024 * 16,000 is 1000 again. From 96 to
  // 159 changes still round to 1000. An empty block gives NaN, which equals neither the tone nor
  // silence.
  const crossings = samples.filter((sample, at) => at > 0 && sample > 0 !== (samples[at - 1] ?? 0) > 0).length;
  return Math.round(((crossings / 2 / samples.length) * 16_000) / 500) * 500;
}

test('the person is on the first channel alone and the others on the second', async () => {
  microphones.add('Desk', { speech: true });
  const headset = microphones.add('Headset');
  // Two starts at once must share one capture, and a third call gets the running one. The request
  // lists below prove it, with one entry for each side after three calls.
  const [stream, again] = await Promise.all([open(), open()]);
  expect(again).toBe(stream);
  expect(await open()).toBe(stream);
  expect([microphones.requests, screen.requests, screen.open()]).toEqual([['default'], ['loopback'], ['loopback']]);
  expect([meetingChannelCount(), isMeetingCaptureRunning(), notices()]).toEqual([2, true, []]);

  const heard = listen(stream);
  await vi.waitFor(() => expect([heard.words, heard.system]).toEqual([[expect.stringMatching(/\w/), ''], TONE]));
  // At 16,000 samples a second, 1024 of them last 64 ms, which is the length that `blocks` reckons
  // with. One entry in the set means that both channels had this length in each block so far.
  expect([...heard.lengths]).toEqual([1024]);

  // Muted, also with a microphone that comes now, and then heard again.
  expect([setMicMuted(true), isMicMuted()]).toEqual([true, true]);
  // The headset is chosen while muted, so the mute has to hold for a stream that didn't exist when
  // it was set.
  await chooseMeetingMicrophone(headset.id);
  await vi.waitFor(() => expect(heard.mic).toBe(0));
  // Reset after the first silent block, because the peak still holds what was heard before the
  // mute.
  heard.loudestMic = 0;
  await blocks(4);
  expect(heard.loudestMic).toBe(0);
  // A block that a busy machine tore has another pitch.
  await vi.waitFor(() => expect(heard.system).toBe(TONE));
  setMicMuted(false);
  await vi.waitFor(() => expect(heard.mic).toBeCloseTo(LOUD, 2));
  expect(microphones.open()).toEqual(['Headset']);
  heard.stop();
});

test('each side comes back in the same stream when its device is pulled, and the other never pauses', async () => {
  // The two levels show which microphone is heard: 0.1 is Desk and 0.01 is Headset.
  microphones.add('Desk', { decibels: -20 });
  const headset = microphones.add('Headset', { decibels: -40 });
  const heard = listen(await open(headset.id));
  await vi.waitFor(() => expect(heard.mic).toBeCloseTo(QUIET, 2));
  const before = currentCaptureStreams();
  headset.pull();
  await vi.waitFor(() => expect(heard.mic).toBeCloseTo(LOUD, 2));
  await vi.waitFor(() => expect(notices()).toEqual(['You are now heard through Desk.']));
  // The same system stream as before the pull shows that this side was left alone, not merely
  // opened again quickly. The check of `mic` after the screen's end is the same in the other
  // direction.
  expect([told, currentCaptureStreams()?.system]).toEqual([[{ mic: true, system: true }], before?.system]);

  const between = currentCaptureStreams();
  screen.end();
  await vi.waitFor(() => expect(told).toHaveLength(2));
  await vi.waitFor(() => expect([heard.system, screen.open()]).toEqual([TONE, ['loopback']]));
  expect(currentCaptureStreams()?.mic).toBe(between?.mic);

  // Both in the same second: a new default one takes over where the old one was.
  headset.plugIn();
  screen.end();
  microphones.all()[0]?.pull();
  await vi.waitFor(() => expect(heard.mic).toBeCloseTo(QUIET, 2));
  // About half a second in which a second status could still come. Without the wait, the next
  // check could pass before a surplus status had arrived.
  await blocks(8);
  expect(told.slice(2)).toEqual([{ mic: true, system: true }]);
  expect([microphones.open(), screen.open()]).toEqual([['Headset'], ['loopback']]);
  await vi.waitFor(() => expect(heard.system).toBe(TONE));
  heard.stop();
});

test('a new default microphone is followed, with a way back', async () => {
  const desk = microphones.add('Desk');
  const headset = microphones.add('Headset');
  const goBack = vi.fn(async ({ deviceId }: MicToGoBackTo) => chooseMeetingMicrophone(deviceId));
  setMicRecoveryHandler(goBack);
  await open();
  // Nothing is pulled here: Desk still works, and the capture moves because the meeting was opened
  // without naming a device.
  headset.makeDefault();
  await vi.waitFor(() => expect(notices()).toEqual(['You are now heard through Headset.']));
  const [notice] = useMeetingNoticesStore.getState().notices;
  const [back] = notice?.answers ?? [];
  expect(back?.label).toBe('Back to Desk');
  if (notice && back) answerMeetingNotice(notice, back);
  await vi.waitFor(() => expect(microphones.open()).toEqual(['Desk']));
  expect([goBack.mock.lastCall?.[0].deviceId, notices()]).toEqual([desk.id, []]);
  // The handler lies outside the stores that are emptied before each test, so it has to be taken
  // back here.
  setMicRecoveryHandler(undefined);
});

test('who looks elsewhere hears of a lost side from the system, once, until it is back', async () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  // Hides the outer `told` within this test: here it gives the first input of each host call of
  // one name.
  const told = (member: string) => host.calls.filter((call) => call.member === member).map(({ input }) => input[0]);
  const desk = microphones.add('Desk');
  await open();
  // Set before the sound ends, so that the attempts to get it back already meet the refusal.
  screen.answerWith('refused');
  screen.end();
  await vi.waitFor(() => expect(notices()).toEqual([expect.stringContaining('The computer’s sound is gone.')]));
  // Every new device is a chance, but no news.
  const headset = microphones.add('Headset');
  // The repeated requests prove that attempts went on, which gives the single system notice below
  // its meaning: each of them failed without telling the person again.
  await vi.waitFor(() => expect(screen.requests.length).toBeGreaterThan(4));
  await blocks(2);
  expect(told('notify')).toMatchObject([{ tag: 'meeting.notice.computerAudio', urgent: true }]);
  screen.answerWith('sound');
  headset.pull();
  await vi.waitFor(() => expect(notices()).toEqual([]));
  expect([told('notify').length, told('closeNotices')]).toEqual([1, [['meeting.notice.computerAudio']]]);

  desk.pull();
  await vi.waitFor(() => expect(notices()).toEqual([expect.stringContaining('No microphone can be used')]));
  // Busy before it is plugged in, so the attempt that the new device sets off fails. Freeing it
  // later makes no event, and the capture has to come back to it by itself.
  desk.setBusy(true);
  desk.plugIn();
  await blocks(6);
  // Nothing tells when another program gives it back.
  desk.setBusy(false);
  await vi.waitFor(() => expect(notices()).toEqual(['You are now heard through Desk.']));
  expect(told('notify')).toHaveLength(3);
  // Without both nothing goes on.
  screen.answerWith('refused');
  // Both sides go in the same turn. `showComputerAudioNotice` adds the sentence about the
  // microphone only while that is heard, so neither text may promise that something goes on.
  screen.end();
  desk.pull();
  await vi.waitFor(() => expect(notices()).toHaveLength(2));
  expect(notices().join()).not.toContain('goes on');
  vi.restoreAllMocks();
});

test('when the computer plays on another output, a second stream hears it and takes over', async () => {
  microphones.add('Desk');
  const heard = listen(await open());
  await vi.waitFor(() => expect(heard.system).toBe(TONE));
  screen.play('another');
  // The old stream isn't ended by the move, it just carries silence, so no status comes until the
  // standby stream is adopted.
  await vi.waitFor(() => expect(heard.system).toBe(0));
  expect([await openStandbySystemStream('devices'), screen.open()]).toEqual([true, ['loopback', 'loopbackAllDevices']]);
  // Adopting uses the standby stream up, so the second call has nothing left to take and gives
  // false.
  expect([adoptStandbySystemStream(), adoptStandbySystemStream()]).toEqual([true, false]);
  await vi.waitFor(() => expect(heard.system).toBe(TONE));
  expect([screen.open(), told]).toEqual([['loopbackAllDevices'], [{ mic: true, system: true }]]);
  // From then on all outputs are asked for at once.
  screen.end();
  await vi.waitFor(() => expect(screen.open()).toEqual(['loopbackAllDevices']));
  heard.stop();
  await closeMeetingCapture();

  // A host that can't is asked once in a meeting.
  resetMicMute();
  answerForScreenSound(host, screen, false);
  await open();
  // Counted after the start, which makes its own call to the host. The first mode then asks for
  // all outputs and is refused; `isEveryDeviceRefused` makes the second return before it reaches
  // the host, which leaves one call for two modes.
  const before = host.calls.length;
  for (const mode of ['beside', 'silent'] as const) expect(await openStandbySystemStream(mode)).toBe(false);
  expect(host.calls.slice(before)).toEqual([{ member: 'chooseSystemAudioScope', input: [true] }]);
});

test('without the computer’s sound the microphone does alone, and the person reads why', async () => {
  microphones.add('Desk');
  const texts = new Set<string>();
  for (const uiLanguage of ['en', 'es'] as const) {
    useSettingsStore.setState({ uiLanguage });
    for (const answer of ['refused', 'no sound', 'ended'] as const) {
      screen.answerWith(answer);
      useNotificationsStore.getState().clear();
      const stream = await open();
      // With one side alone there is no mix: the stream is the microphone's own, it has one
      // channel, and the call to mute gives false.
      expect([stream, meetingChannelCount(), setMicMuted(true)]).toEqual([currentCaptureStreams()?.mic, 1, false]);
      // The newest item comes first. The older one is from attempt 0 and ends with the words on
      // trying again; the newer one has the same text as the notice in the meeting.
      const [second = '', first = ''] = useNotificationsStore.getState().items.map(({ message }) => message);
      expect([notices(), first.endsWith('…')]).toEqual([[second], true]);
      texts.add(second);
      await closeMeetingCapture();
    }
  }
  useSettingsStore.setState({ uiLanguage: 'en' });
  // Two languages times three answers: each reason has its own words in each language.
  expect(texts.size).toBe(6);

  // It tries again as the person wishes, and says nothing more once that has worked.
  for (const answer of ['refused', 'sound'] as const) {
    screen.answerWith(answer);
    await runSystemAudioRecovery(open);
    if (answer === 'refused') expect(notices()[0]).toContain('That didn’t help.');
    await closeMeetingCapture();
  }
  expect([notices(), useNotificationsStore.getState().items]).toEqual([[], []]);
});

test.each(['Windows', 'Linux'])('on %s a start that is closed at any step leaves nothing open', async (system) => {
  const desk = microphones.add('Desk');
  const linux = system === 'Linux' ? answerForLinuxAudio(host, microphones, { headset: desk }) : undefined;
  const nextTask = () => new Promise((resolve) => setTimeout(resolve));
  // Each round closes the meeting one step later than the round before: at once, after one turn,
  // after two, until a start finishes before the close. Round 102 waits 100 promise turns and then
  // two tasks. So the loop needs no knowledge of the steps inside and still covers new ones.
  for (let [turns, isOpen] = [0, false]; !isOpen; turns += 1) {
    const start = open(desk.id);
    // Most steps are turns of the event loop, and the mix takes a few tasks.
    for (let turn = 0; turn < turns; turn += 1) await (turn < 100 ? Promise.resolve() : nextTask());
    // Not awaited, so that the start has to settle through the close itself, with the stop as its
    // reason and not some failure of a device.
    void closeMeetingCapture();
    const [end] = await Promise.allSettled([start]);
    isOpen = end.status === 'fulfilled';
    if (!isOpen) expect(end).toMatchObject({ reason: { message: 'Meeting capture stopped' } });
  }
  await closeMeetingCapture();
  expect([microphones.open(), screen.open(), linux?.held() ?? []]).toEqual([[], [], []]);
  const stream = await open();
  // Who has stopped what they got gets a new one.
  for (const track of stream.getTracks()) track.stop();
  expect((await open()).active).toBe(true);
  // A start that the person stopped is no failure, so none of the rounds may have left a warning.
  expect(useNotificationsStore.getState().items.filter(({ tone }) => tone !== 'info')).toEqual([]);
});

test('on Linux the computer’s sound is told from other inputs of its name, and found again when it moves', async () => {
  const desk = microphones.add('Desk', { decibels: -40 });
  const linux = answerForLinuxAudio(host, microphones, { frequency: TONE });
  // With a twin, `findInputByLabel` sees two inputs of one name, excludes both ids and gives none.
  // `findSourceAgain` then has the host make the source anew, and its new id is the one that
  // remains.
  linux.addTwins(1);
  const heard = listen(await open(desk.id));
  await vi.waitFor(() => expect(heard.system).toBe(TONE));

  linux.loseSource();
  await vi.waitFor(() => expect(told).toHaveLength(1));
  await vi.waitFor(() => expect(heard.system).toBe(TONE));
  linux.movePlayback();
  await vi.waitFor(() => expect(heard.system).toBe(0));
  // The tone returns below without a call to `adoptStandbySystemStream`: on Linux the mode
  // 'devices' moves the capture over by itself.
  expect([await openStandbySystemStream('beside'), await openStandbySystemStream('devices')]).toEqual([false, true]);
  await vi.waitFor(() => expect(heard.system).toBe(TONE));

  linux.reportLoss(true);
  expect(notices()).toEqual([expect.stringContaining('The computer’s sound is gone.')]);
  linux.reportLoss(false);
  expect(notices()).toEqual([]);

  // The only microphone that the system still names is the computer itself.
  heard.loudestMic = 0;
  desk.pull();
  await vi.waitFor(() => expect(notices()).toEqual([expect.stringContaining('No microphone can be used')]));
  // Desk plays at 0.01, so twice that leaves room for its last blocks. Were the computer's own
  // input taken as the microphone, its tone would be on the person's channel.
  expect(heard.loudestMic).toBeLessThan(2 * QUIET);
  expect(microphones.open()).toEqual([SOURCE]);
  heard.stop();
  await closeMeetingCapture();
  expect(linux.held()).toEqual([]);

  // Once the system opens another input than the one that was asked for.
  desk.plugIn();
  const { getUserMedia } = navigator.mediaDevices;
  // Gives Desk for the first request, whatever id that names. `openVirtualSourceTrack` compares
  // the label of the opened track with the source's, so such a stream is stopped and never passes
  // for the computer's sound.
  const wrong = vi.fn(async () => getUserMedia({ audio: { deviceId: { exact: desk.id } } }));
  Object.assign(navigator.mediaDevices, { getUserMedia: vi.fn(getUserMedia).mockImplementationOnce(wrong) });
  await open(desk.id);
  expect([wrong.mock.calls.length, microphones.open(), notices()]).toEqual([1, [SOURCE, 'Desk'], []]);
  await closeMeetingCapture();

  // One opening looks for the source twice at most. When twins spoil both looks, it fails and
  // gives the source back, so the host holds nothing and the microphone goes on alone.
  linux.addTwins(9);
  await open(desk.id);
  expect([microphones.open(), linux.held(), notices()]).toEqual([['Desk'], [], [expect.stringContaining('alone')]]);
});

test('a headset that changes as it is opened is found again, and the person hears once what that means', async () => {
  const headset = microphones.add('Headset');
  microphones.add('Desk');
  const linux = answerForLinuxAudio(host, microphones, { headset });
  await open(headset.id);
  expect([microphones.open(), linux.held()]).toEqual([
    [SOURCE, 'Headset'],
    [SOURCE, 'Headset'],
  ]);
  const message = 'Your headset sounds like a telephone while its microphone is in use.';
  // Both lists are compared with their length, so a second telling in either place would fail.
  expect([notices(), useNotificationsStore.getState().items]).toMatchObject([[message], [{ message }]]);

  await closeMeetingCapture();
  expect([linux.held(), headset.isThere()]).toEqual([[], true]);
  headset.pull();
  await open(headset.id);
  // The chosen headset is away, so the start takes Desk instead of failing.
  expect(microphones.open()).toEqual([SOURCE, 'Desk']);
});

/** Those with an even number lead over a computer with Linux. */
test.each(walkedSeeds(16, 17))(
  'whatever is pulled, refused and chosen, each side ends up heard through one device (seed %i)',
  async (seed) => {
    const [desk, headset] = [microphones.add('Desk'), microphones.add('Headset')];
    const linux = seed % 2 === 0 ? answerForLinuxAudio(host, microphones, { headset, frequency: TONE }) : undefined;
    // Kept for the whole walk: the same stream is listened to at the end, so no event may force a
    // new one on those who send it on. Seed 6, for example, has both Linux and the headset chosen
    // from the start.
    const stream = await open(seed % 3 === 0 ? headset.id : null);
    // An event that is listed twice is drawn more often. Plugging in outweighs pulling, so the
    // walk doesn't spend most of its time without devices.
    const events: readonly (() => unknown)[] = [
      ...[desk, headset].flatMap((one) => [one.pull, one.plugIn, one.plugIn, one.makeDefault]),
      () => headset.setBusy(true),
      () => headset.setBusy(false),
      ...(linux ? [linux.loseSource, linux.movePlayback, () => linux.addTwins(1)] : [screen.end, screen.end]),
      () => screen.answerWith('refused'),
      () => screen.answerWith('sound'),
      () => setMicMuted(!isMicMuted()),
      () => chooseMeetingMicrophone(headset.id),
      () => openStandbySystemStream('devices'),
      adoptStandbySystemStream,
      dropStandbySystemStream,
    ];
    const step = fc.record({ event: fc.constantFrom(...events), wait: fc.constantFrom(0, 0, 1, 20, 300) });
    // The seed fixes the drawn events and waits, so a failing walk can be drawn again by its
    // number.
    for (const { event, wait } of fc.sample(step, { numRuns: walkedSteps(30), seed })) {
      // Some fail, as they should while a device is away.
      Promise.resolve(event()).catch(() => undefined);
      // Waits for the time alone and not for the event, so the next one may come while the last is
      // still at work.
      await new Promise((resolve) => setTimeout(resolve, wait));
    }
    // Takes back what the walk may have left refused, busy or unplugged. Desk alone is enough, as
    // either microphone plays at the same level.
    screen.answerWith('sound');
    headset.setBusy(false);
    desk.plugIn();
    const heard = listen(stream);
    setMicMuted(false);
    await vi.waitFor(async () => {
      // Nothing tells the page that the sound has moved, unless somebody looks.
      if (linux && heard.system === 0) await openStandbySystemStream('devices');
      expect([heard.mic, heard.system]).toEqual([expect.closeTo(LOUD, 2), TONE]);
    });
    // A standby stream left over from the walk would count as a third open device.
    dropStandbySystemStream();
    // One device for each side. On Linux both are in the list of microphones, since the computer's
    // sound is an input there; elsewhere each list has one.
    expect([...microphones.open(), ...screen.open()]).toHaveLength(2);
    const shown = [notices(), useNotificationsStore.getState().items.map(({ message }) => message)];
    // A set drops repeated texts, so equal sizes mean that no message is shown twice in the same
    // place.
    expect(shown.map((messages) => new Set(messages).size)).toEqual(shown.map(({ length }) => length));
    heard.stop();
    await closeMeetingCapture();
    expect(linux?.held() ?? []).toEqual([]);
  },
  walkedSteps(30) * 1000,
);
