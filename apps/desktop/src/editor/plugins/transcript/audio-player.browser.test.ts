/*
 * Drives the mounted player in a real browser and judges it by its audio element, its visible text
 * and the reported errors. Each test opens a player through open, which also removes it at the
 * end, so that audio() finds the right element in the next test. Tests of stored recordings first
 * upload half a minute of silence to the test cloud and may then order how it answers calls to
 * that path.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { connectToCloud } from '@dev/testing/cloud-page';
import tones from '@dev/workbench/recordings/tones.ogg';
import '@/ui/kit.css';
import type { InlinePlayerOptions } from './AudioPlayer';

/** For what goes to the cloud and comes back. */
const SOON = 10_000;
const cloud = await connectToCloud();
/**
 * Imported only after the cloud is connected; static imports would be evaluated before that line.
 */
const { mountInlinePlayer } = await import('./mount-inline-player');
const { api } = await import('@/foundation/cloud/api/api');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');

const audio = () => document.querySelector('audio')!;
const button = (name: string) => page.getByRole('button', { name, exact: true });
const isHeardAt = (from: number) =>
  vi.waitFor(() => {
    expect(audio().paused).toBe(false);
    expect(Math.abs(audio().currentTime - from)).toBeLessThan(1);
  });

function open(options: InlinePlayerOptions) {
  const player = mountInlinePlayer(document.body, options);
  // Waits for the callback, because unmounting happens in a later task.
  onTestFinished(() => new Promise((resolve) => player.unmount(resolve)));
  return player;
}

/** Keeps the sound in the cloud, as a transcription does. */
async function keptRecording(sound: Blob) {
  await cloud.signIn('ana@example.org');
  const { id } = (await api.transcribe.createJob({})) as { id: string };
  const answer = await api.transcribe.uploadOriginalAudio(id, { audio: sound });
  return { id, audioUrl: (answer as { audio_url: string }).audio_url };
}

/** Half a minute in which nothing is heard, in several parts for a player. */
function silence(): Blob {
  // Unsigned 8-bit sound rests at 128, not 0. At 48,000 one-byte samples a second, 1,440,000 of
  // them last 30 seconds.
  const samples = new Uint8Array(1_440_000).fill(128);
  const format = new Uint32Array([16, 0x10001, 48_000, 48_000, 0x80001]);
  const size = new Uint32Array([samples.length]);
  return new Blob(['RIFF', size, 'WAVEfmt ', format, 'data', size, samples], { type: 'audio/wav' });
}

test('it plays from any second that is asked for, as often as it is asked', async () => {
  const onTimeUpdate = vi.fn();
  const player = open({ audioUrl: tones, onTimeUpdate });
  await button('Play').click();
  // The repeated 65 shows that the same second is a new jump, and -3 that the start is the lower
  // limit.
  for (const [asked, from] of [
    [65, 65],
    [65, 65],
    [-3, 0],
  ] as const) {
    player.seekTo(asked);
    await isHeardAt(from);
    expect(onTimeUpdate).toHaveBeenCalledWith(from);
    // Lets the sound move on, so the next jump has something to undo.
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  player.seekTo(500);
  await vi.waitFor(() => expect(audio().ended).toBe(true), SOON);
  await expect.element(page.getByText('1:30 / 1:30')).toBeVisible();
});

test('keys on the timeline leave a paused recording paused, and a press plays from there', async () => {
  open({ audioUrl: tones });
  const timeline = page.getByRole('slider');
  await expect.element(timeline).toBeEnabled();
  timeline.element().focus();
  // 5, 10, 5 and 10 again: the four keys end at second 10.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}{ArrowUp}');
  await vi.waitFor(() => expect(audio().currentTime).toBe(10), SOON);
  expect(audio().paused).toBe(true);
  // A click lands in the middle of the slider, which is second 45 of 90.
  await timeline.click();
  await isHeardAt(45);
  await userEvent.keyboard('{Home}');
  await isHeardAt(0);
});

test('an address that runs out while it plays is renewed, and the sound goes on', async () => {
  const { audioUrl } = await keptRecording(silence());
  const path = new URL(audioUrl).pathname;
  // The first part comes, and the second one too late.
  await cloud.order({ call: path });
  await cloud.order({ call: path, delayMs: 1_500, status: 403 });
  open({ audioUrl });
  await vi.waitFor(() => expect(audio().duration).toBe(30), SOON);
  // Kept before playing, so that a different src later proves the renewal.
  const signed = audio().src;
  await button('Play').click();
  await vi.waitFor(() => expect(audio().src).not.toBe(signed), SOON);
  await isHeardAt(1.5);
});

test('a recording that was deleted says so, and one that can’t be loaded is reported', async () => {
  const { id, audioUrl } = await keptRecording(silence());
  await api.transcribe.deleteJob(id);
  const onAudioGone = vi.fn();
  open({ audioUrl, onAudioGone });
  await expect.element(page.getByText('This recording no longer exists.')).toBeVisible();
  expect(onAudioGone).toHaveBeenCalledOnce();

  // The first player now shows a notice without an audio element, so audio() finds this second
  // one.
  open({ audioUrl: 'data:audio/ogg,nothing' });
  const errors = () => useNotificationsStore.getState().items.filter(({ tone }) => tone === 'error');
  await vi.waitFor(() => expect(errors()).toMatchObject([{ message: 'The recording can’t be loaded.' }]), SOON);
  expect(audio().paused).toBe(true);
});
