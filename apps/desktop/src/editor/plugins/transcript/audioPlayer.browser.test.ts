/*
 * Checks the mounted player from outside: keys, clicks and seekTo go in, and the audio element,
 * the page's text, the notifications and the cloud's list of requests show what came of them. The
 * recording is the tones file, played directly or first uploaded by keptRecording. Orders to the
 * cloud must be given before the player opens, as they decide how its requests are answered.
 * Players are removed when their test finishes, which keeps audio() unambiguous.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { connectToCloud } from '@dev/testing/cloud-page';
import tones from '@dev/workbench/recordings/tones.ogg';
import '@/ui/kit.css';
import type { InlinePlayerOptions } from './AudioPlayer';

const cloud = await connectToCloud();
/**
 * Loaded after the connection stands, as a static import would run ahead of it.
 */
const { mountInlinePlayer } = await import('./mountInlinePlayer');
const { api } = await import('@/foundation/cloud/api/api');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');

const audio = () => document.querySelector('audio')!;
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Retries until the sound runs within one second of the place, on either side, since playback
 * moves on between checks.
 */
const isHeardAt = (from: number) =>
  vi.waitFor(() => {
    expect(audio().paused).toBe(false);
    expect(Math.abs(audio().currentTime - from)).toBeLessThan(1);
  });

function open(options: InlinePlayerOptions) {
  const player = mountInlinePlayer(document.body, options);
  onTestFinished(() => new Promise((resolve) => player.unmount(resolve)));
  return player;
}

async function keptRecording() {
  await cloud.signIn('ana@example.org');
  const { id } = (await api.transcribe.createJob({})) as { id: string };
  // The import gives an address, so the bytes are fetched before they can be uploaded.
  const sound = await (await fetch(tones)).blob();
  const answer = await api.transcribe.uploadOriginalAudio(id, { audio: sound });
  return { id, audioUrl: (answer as { audio_url: string }).audio_url };
}

test('it plays from any second that is asked for, as often as it is asked', async () => {
  const onTimeUpdate = vi.fn();
  const player = open({ audioUrl: tones, onTimeUpdate });
  await button('Play').click();
  for (const [asked, from] of [
    [65, 65],
    [65, 65],
    [-3, 0],
  ] as const) {
    player.seekTo(asked);
    await isHeardAt(from);
    expect(onTimeUpdate).toHaveBeenCalledWith(from);
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  // Far behind the end of a recording of 90 seconds: it has to finish there and show its full
  // length.
  player.seekTo(500);
  await vi.waitFor(() => expect(audio().ended).toBe(true));
  await expect.element(page.getByText('1:30 / 1:30')).toBeVisible();
});

test('keys on the timeline leave a paused recording paused, and a press plays from there', async () => {
  open({ audioUrl: tones });
  const timeline = page.getByRole('slider');
  await expect.element(timeline).toBeEnabled();
  timeline.element().focus();
  // Steps of five seconds: 5, 10, back to 5, then 10.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}{ArrowUp}');
  await vi.waitFor(() => expect(audio().currentTime).toBe(10));
  expect(audio().paused).toBe(true);
  await timeline.click();
  await isHeardAt(45);
  // Home has no step of its own in the player; the slider's change to 0 must keep the sound
  // playing.
  await userEvent.keyboard('{Home}');
  await isHeardAt(0);
});

test('an address that runs out while it plays is renewed, and the place is kept', async () => {
  const { audioUrl } = await keptRecording();
  const path = new URL(audioUrl).pathname;
  // The first answer breaks off after 60,000 bytes, so reaching second 65 takes another request,
  // and that one is refused with 403.
  await cloud.order({ call: path, cutAfterBytes: 60_000 });
  await cloud.order({ call: path, status: 403 });
  const player = open({ audioUrl });
  await button('Play').click();
  await isHeardAt(0);
  player.seekTo(65);
  await isHeardAt(65);
  const signings = (await cloud.requests()).filter((request) => request.path === '/v1/transcribe/audio-url');
  // Counted over the whole test: asking for a new address again and again would fail here.
  expect(signings).toHaveLength(2);
});

test('a recording that was deleted says so, and one that can’t be loaded is reported', async () => {
  const { id, audioUrl } = await keptRecording();
  await api.transcribe.deleteJob(id);
  const onAudioGone = vi.fn();
  open({ audioUrl, onAudioGone });
  await expect.element(page.getByText('This recording no longer exists.')).toBeVisible();
  // Exactly one call, although the player may be drawn several times.
  expect(onAudioGone).toHaveBeenCalledOnce();

  open({ audioUrl: 'data:audio/ogg,nothing' });
  const errors = () => useNotificationsStore.getState().items.filter(({ tone }) => tone === 'error');
  await vi.waitFor(() => expect(errors()).toMatchObject([{ message: 'The recording can’t be loaded.' }]));
  expect(audio().paused).toBe(true);
});
