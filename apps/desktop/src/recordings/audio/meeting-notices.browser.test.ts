/*
 * Runs the meeting notices in a browser against a recording host, whose logged calls show what was
 * told outside the page. The notices live in module state, with their mute, their closed messages
 * and the retry flag, so the tests share it and each starts by clearing it. Within a test the
 * steps build on each other: what was shown, closed or muted before decides what the next call
 * does.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import {
  NO_VOICE_NOTICE,
  answerMeetingNotice,
  clearMeetingNotices,
  meetingNoticeAnswers,
  muteMeetingNotices,
  reportCaptureProblem,
  runSystemAudioRecovery,
  setNoticeActionResolver,
  showMeetingNotice,
  snoozeMeetingNotice,
  useMeetingNoticesStore,
} from './meeting-notices';
import { registerNoticeVisibilityCheck } from './outside-notices';

const host = recordingHost();
Object.assign(window, { quenvarlis: host.bridge });
const messages = () => useMeetingNoticesStore.getState().notices.map(({ message }) => message);
const told = (member: string) => host.calls.filter((call) => call.member === member).length;
const notice = (message: string, kind = 'computerAudio') =>
  ({ kind, tone: 'warning', icon: 'volume_off', message }) as const;

beforeEach(() => {
  // Without kinds this also lifts a mute and forgets closed messages. It can make the host close
  // notifications, so the log is emptied after it.
  clearMeetingNotices();
  host.calls.length = 0;
});

test('there is one notice of a kind; a closed one comes back only with other words', () => {
  for (const message of ['Lost', 'Lost again']) showMeetingNotice(notice(message));
  showMeetingNotice(notice('Headset', 'headset'));
  expect(messages()).toEqual(['Lost again', 'Headset']);
  snoozeMeetingNotice('computerAudio');
  showMeetingNotice(notice('Lost again'));
  expect(messages()).toEqual(['Headset']);
  showMeetingNotice(notice('Lost'));
  // "Lost" differs from the closed "Lost again", so it shows, but at the end, since its old place
  // went with the closing.
  expect(messages()).toEqual(['Headset', 'Lost']);

  muteMeetingNotices();
  showMeetingNotice(notice('Lost'));
  expect(messages()).toEqual([]);
  clearMeetingNotices();
  showMeetingNotice(notice('Lost'));
  expect(messages()).toEqual(['Lost']);
});

test('who doesn’t look at the meeting is told outside, once for the same words', async () => {
  const outside = { title: 'Meeting', body: 'Lost' };
  const element = document.createElement('div');
  element.hidden = true;
  const unregister = registerNoticeVisibilityCheck(() => element);
  for (const again of [false, false, true]) showMeetingNotice(notice('Lost'), { again, outside });
  // The first call tells of new words, the second finds "Lost" already shown, and the third passes
  // through `again`: two in all.
  await vi.waitFor(() => expect(told('notify')).toBe(2));
  clearMeetingNotices(['computerAudio']);
  await vi.waitFor(() => expect(told('closeNotices')).toBe(1));

  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  element.hidden = false;
  // The notice was cleared, so its words count as new; only the visible, focused page keeps the
  // count at 2.
  showMeetingNotice(notice('Lost'), { outside });
  unregister();
  vi.restoreAllMocks();
  await Promise.resolve();
  expect(told('notify')).toBe(2);
});

test('an answer ends the notice and the notification that says the same, unless it stays', async () => {
  const run = vi.fn();
  setNoticeActionResolver((id) => (id === 'retry' ? [{ labelKey: 'meetingSystemLost.retrying', run }] : undefined));
  const item = { context: NO_VOICE_NOTICE, message: 'Nobody speaks.', detail: 'Still?', actionId: 'retry' };
  // Each report first dismisses what its context showed before, which leaves one notification and
  // one notice.
  for (const _ of [1, 2]) reportCaptureProblem(item, 'info');
  expect(useNotificationsStore.getState().items).toHaveLength(1);
  expect(messages()).toEqual(['Nobody speaks. Still?']);
  const [shown] = useMeetingNoticesStore.getState().notices;
  const [answer] = shown ? meetingNoticeAnswers(shown) : [];
  if (!shown || !answer) throw new Error('There is nothing to answer');
  answerMeetingNotice(shown, { ...answer, stays: true });
  expect(messages()).toHaveLength(1);
  answerMeetingNotice(shown, answer);
  expect([messages(), useNotificationsStore.getState().items]).toEqual([[], []]);
  // Answers run in a later task, so both runs are waited for, though the notice went at once.
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2));

  showMeetingNotice({ ...notice('Lost'), actionId: 'retry' });
  const labels = () =>
    useMeetingNoticesStore
      .getState()
      .notices.flatMap(meetingNoticeAnswers)
      .map(({ busy }) => busy);
  const step = vi.fn(async () => expect(labels()).toEqual([true]));
  // The first call sets the flag before it awaits anything, so the second returns without a step.
  await Promise.all([runSystemAudioRecovery(step), runSystemAudioRecovery(step)]);
  expect([step.mock.calls.length, labels()]).toEqual([1, [undefined]]);
});
