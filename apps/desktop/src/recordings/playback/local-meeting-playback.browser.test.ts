/*
 * Checks against a fake desktop host that a meeting's playback fails without a host, is given back
 * once however often it is released, and is given back unasked after a change of account.
 */
import { expect, test } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { setAccountLocalOwner } from '@/foundation/account/account-local';
import { openLocalMeetingPlayback } from './local-meeting-playback';

test('the host holds a meeting ready until it is released, or somebody else signs in', async () => {
  await expect(openLocalMeetingPlayback(['take-1'])).rejects.toThrow('MEETING_PLAYBACK_DESKTOP_ONLY');
  const host = recordingHost();
  window.quenvarlis = host.bridge;
  host.answers.set('media.meetingPlayback', 'p1');
  const released = () => host.calls.filter(({ member }) => member === 'media.releaseMeetingPlayback');

  const playback = await openLocalMeetingPlayback(['take-1']);
  expect(playback?.audioUrl).toBe('quenvarlis-local://meeting/p1');
  playback?.release();
  playback?.release();
  expect(released()).toMatchObject([{ input: ['p1'] }]);

  // The account changes before the host's answer is awaited, so the opening releases its own
  // playback and the count goes from 1 to 2.
  const opening = openLocalMeetingPlayback(['take-1']);
  setAccountLocalOwner('user_2');
  await expect(opening).resolves.toBeNull();
  expect(released()).toHaveLength(2);
});
