/** What the app hears of a call, what the others see of the person, and that the page goes on as if nobody listened. */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type MeetingBrowser, openMeetingBrowser } from '../dev/meeting-pages/meeting-browser';
import type { Heard } from '../dev/meeting-pages/native-port';

const MEET = 'https://meet.google.com/abc-defg-hij';
const ZOOM = 'https://app.zoom.us/wc/12345678901/join';

let browser: MeetingBrowser;
beforeAll(async () => {
  browser = await openMeetingBrowser();
});
afterAll(() => browser?.close());

test('a tone that is heard in two places is played once, at its own pitch and pace; silence says so', async () => {
  const { page, port, enter } = await browser.open(ZOOM);
  await enter();
  await port.next('lvl', ({ s, db }) => s === 'rem' && db > -20);
  const from = port.sound.played('rem').length;
  await expect.poll(() => port.sound.played('rem').length - from, { timeout: 20_000 }).toBeGreaterThan(20);
  // The pitch also tells the pace: with one sample in a hundred too many it would stand 4.4 Hz lower.
  expect(Math.abs(peakOf(port.sound.played('rem')) - 440)).toBeLessThanOrEqual(4);
  const alike = [...port.sound.taps.values()].filter((heard) => Math.abs(peakOf(heard) - 440) <= 4);
  expect(alike).toHaveLength(2);
  const tapOf = (buffer: Heard) => alike.findIndex((heard) => heard.includes(buffer));
  expect(new Set(port.sound.played('rem').slice(from).map(tapOf)).size).toBe(1);

  await page.evaluate(() => window.call?.volume.setValueAtTime(0, 0));
  expect((await port.next('lvl', ({ s, db }) => s === 'rem' && db < -60)).db).toBeGreaterThanOrEqual(-120);
  expect((await port.next('pcm', ({ s }) => s === 'rem')).loud).toBe(false);
});

test('an upright camera arrives as a wide picture, a wide one as it is, and the page sees its own camera', async () => {
  const { page, port, enter } = await browser.open(`${MEET}?camera=full`);
  await enter();
  await seenAs(page, 1024, 576);
  const video = port.next('vid');
  // The dark sides, the edges of the picture, and the person between ceiling and floor.
  expect(await coloursAt(page, [40, 288], [342, 288], [682, 288], [984, 288])).toEqual(Array(4).fill('black'));
  expect(await coloursAt(page, [512, 20], [360, 288], [664, 288], [512, 556])).toEqual(['green', 'red', 'red', 'blue']);
  expect(await framesPerSecond(page)).toBeLessThanOrEqual(24);
  const ownTrack = () => page.evaluate(() => window.call?.sender.track === window.call?.camera);
  expect(await ownTrack()).toBe(true);

  const capped = port.next('cam', ({ why }) => why === 'capped');
  port.send({ c: 'heat', w: 512, h: 256, fps: 8 });
  await seenAs(page, 512, 256);
  expect(await framesPerSecond(page)).toBeLessThanOrEqual(8);
  expect(await capped).toMatchObject({ w: 720, h: 1280, fps: 8 });
  expect(await video).toMatchObject({ n: 1, rn: 0, pb: expect.stringMatching(/^\d+x\d+@\d+$/) });

  await page.evaluate(() => window.call?.camera.applyConstraints({ width: 640, height: 360 }));
  await seenAs(page, 640, 360);
  expect(await ownTrack()).toBe(true);
  await expect.poll(() => page.evaluate(() => window.__qvPillarbox)).toMatchObject({ on: 0, out: '', fail: '' });
});

test('a canvas that the engine keeps from the page leaves the camera as it is', async () => {
  const { page, enter } = await browser.open(MEET);
  await page.evaluate(() => {
    const white = (width: number, height: number) =>
      new ImageData(new Uint8ClampedArray(width * height * 4).fill(255), width);
    CanvasRenderingContext2D.prototype.getImageData = (_x: number, _y: number, width: number, height: number) =>
      white(width, height);
  });
  await enter();
  await seenAs(page, 180, 320);
  await expect.poll(() => page.evaluate(() => window.__qvPillarbox?.fail)).toBe('canvas blocked');
});

test('the hooks stand once, and a fault inside them never reaches the page', async () => {
  const { page, port } = await browser.open(MEET);
  const before = await page.evaluateHandle(() => [
    RTCPeerConnection,
    AudioNode.prototype.connect,
    window.__qvPillarbox,
  ]);
  for (const script of ['bridge', 'inject', 'pillarbox']) {
    await page.evaluate(await readFile(`dist/meeting/${script}.js`, 'utf8'));
  }
  const isSame = await page.evaluate(
    (hooks) =>
      [RTCPeerConnection, AudioNode.prototype.connect, window.__qvPillarbox].every((hook, at) => hook === hooks[at]),
    before,
  );
  expect(isSame).toBe(true);

  const outcome = await page.evaluate(async () => {
    const fail = () => {
      throw new Error('a fault in a hook');
    };
    Object.assign(AudioContext.prototype, { createScriptProcessor: fail });
    Object.assign(MediaStream.prototype, { getAudioTracks: fail, getVideoTracks: fail });
    Object.assign(EventTarget.prototype, { addEventListener: fail });

    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    const player = new Audio();
    player.srcObject = stream;
    const context = new AudioContext();
    const connection = new RTCPeerConnection();
    const sender = connection.addTrack(stream.getTracks()[0]!, stream);
    const refused = (() => {
      try {
        return new RTCPeerConnection({ iceServers: [{ urls: 'nonsense' }] });
      } catch (error) {
        return error;
      }
    })();
    return [
      stream instanceof MediaStream,
      player.srcObject === stream,
      new GainNode(context).connect(context.destination) === context.destination,
      connection instanceof RTCPeerConnection && connection.getSenders()[0] === sender,
      sender.track === stream.getTracks()[0],
      refused instanceof DOMException,
    ];
  });
  expect(outcome).toEqual(Array(6).fill(true));
  expect((await port.next('ui')).ent).toBe(1);
});

/** Waits until the others see a picture of this size. */
async function seenAs(page: Page, width: number, height: number): Promise<void> {
  await page.waitForFunction(
    ([w, h]) => window.call?.seen.videoWidth === w && window.call?.seen.videoHeight === h,
    [width, height],
  );
}

async function coloursAt(page: Page, ...points: readonly (readonly [number, number])[]): Promise<readonly string[]> {
  return page.evaluate((places) => {
    const { seen } = window.call!;
    const context = new OffscreenCanvas(seen.videoWidth, seen.videoHeight).getContext('2d')!;
    context.drawImage(seen, 0, 0);
    return places.map(([x, y]) => {
      const [red = 0, green = 0, blue = 0] = context.getImageData(x, y, 1, 1).data;
      const strongest = Math.max(red, green, blue);
      return strongest < 40 ? 'black' : strongest === red ? 'red' : strongest === green ? 'green' : 'blue';
    });
  }, points);
}

/** Of what the others see, by when each picture was taken: on a busy machine they arrive in heaps. */
async function framesPerSecond(page: Page): Promise<number> {
  const { frames, seconds } = await page.evaluate(async () => {
    const next = () =>
      new Promise<VideoFrameCallbackMetadata>((seen) => {
        window.call!.seen.requestVideoFrameCallback((_now, frame) => seen(frame));
      });
    const first = await next();
    for (;;) {
      const last = await next();
      const ticks = (last.rtpTimestamp ?? 0) - (first.rtpTimestamp ?? 0);
      if (ticks > 2 * 90_000) {
        return { frames: last.presentedFrames - first.presentedFrames, seconds: ticks / 90_000 };
      }
    }
  });
  // A first picture that came late brings the others one closer.
  return (frames - 1) / seconds;
}

/** The strongest tone up to 1,000 Hz in the last seconds. */
function peakOf(heard: readonly Heard[]): number {
  const samples = heard.slice(-16).flatMap((buffer) => [...buffer.samples]);
  const strengthOf = (hertz: number) => {
    const turn = 2 * Math.cos((2 * Math.PI * hertz) / 16_000);
    let [last, before] = [0, 0];
    for (const sample of samples) [last, before] = [sample + turn * last - before, last];
    return last * last + before * before - turn * last * before;
  };
  const tones = Array.from({ length: 1000 }, (_, at) => ({ hertz: at, strength: strengthOf(at) }));
  return tones.reduce((best, tone) => (tone.strength > best.strength ? tone : best)).hertz;
}
