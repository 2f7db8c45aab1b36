/*
 * Runs the real bar animation in a browser, fed by a pretended microphone, and checks when the
 * bars move and when they rest. Both tests share one stream and one container: each fills the
 * container with fresh bars, starts its own animation and stops it. What was drawn is read back
 * from the inline transform of the bars.
 */
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreen } from '@dev/host/screen';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/recording/microphones';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { animateVuMeter } from './level-meter';

let microphones: PretendedMicrophones;
let stream: MediaStream;
const place = document.createElement('div');
const host = recordingHost();
const screen = answerForScreen(host);

beforeAll(async () => {
  // Sound runs only on a page that somebody has touched.
  await userEvent.click(document.body);
  window.quenvarlis = host.bridge;
  microphones = pretendMicrophones();
  microphones.add('Desk', { decibels: -36 });
  stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  document.body.append(place);
});
afterAll(() => {
  microphones.remove();
  place.remove();
  window.quenvarlis = undefined;
});

function barsOf(count: number): HTMLElement[] {
  place.replaceChildren(...Array.from({ length: count }, () => document.createElement('i')));
  return [...place.children].filter((bar) => bar instanceof HTMLElement);
}

/**
 * Level 0 as `animateVuMeter` writes it: 4 / 13 = 0.3077, cut to three digits.
 */
const REST = 'scaleY(0.308)';

test('the bars rest while nobody can see them: scrolled away, in a window in the tray, and at the end', async () => {
  const bars = barsOf(5);
  const heights = () => new Set(bars.map(({ style }) => style.transform));
  const areResting = () => heights().size === 1 && heights().has(REST);
  const stop = animateVuMeter(bars, stream, false);
  await expect.poll(areResting).toBe(false);
  screen.showWindow(false);
  // No polling here: hiding the window stops the bars within the same call. The scrolled-away case
  // below has to poll, because an `IntersectionObserver` reports later.
  expect(areResting()).toBe(true);
  screen.showWindow(true);
  await expect.poll(areResting).toBe(false);
  place.style.marginBlockStart = '5000px';
  await expect.poll(areResting).toBe(true);
  place.style.marginBlockStart = '';
  await expect.poll(areResting).toBe(false);
  stop();
  expect(areResting()).toBe(true);
});

test('with less motion they move together, four times a second at most', async () => {
  microphones.all()[0]?.give({ speech: true });
  const bars = barsOf(3);
  const times: number[] = [];
  // The bars of one redraw are written in one go, so the observer is called once for them and
  // notes one time. It starts after the first rest, which therefore isn't counted.
  const watch = new MutationObserver(() => times.push(performance.now()));
  const stop = animateVuMeter(bars, stream, true);
  watch.observe(place, { subtree: true, attributes: true });
  await expect.poll(() => times.length, { timeout: 5000 }).toBeGreaterThan(2);
  expect(new Set(bars.map(({ style }) => style.transform)).size).toBe(1);
  watch.disconnect();
  stop();
  // The clock of the page may round.
  const pauses = times.slice(1).map((time, at) => time - (times[at] ?? 0));
  expect(Math.min(...pauses)).toBeGreaterThan(200);
});
