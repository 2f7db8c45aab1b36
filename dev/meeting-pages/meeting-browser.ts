/**
 * Opens the stand-in pages under the meetings' real host names, in a Chromium that has the built add-on installed and
 * whose camera, microphone and network are all made up.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import { numbersRecording } from '../sound/recording';
import { copyAddOn, type FramePort, listenForPorts } from './add-on';
import { makeIdentity } from './certificate';
import { writeFilm } from './film';
import type { NativePort } from './native-port';
import { servePages } from './page-server';

export interface MeetingBrowser {
  /** Its other tabs can record what the meeting plays: a request for a screen is answered with the page that looks like Meet. */
  readonly context: BrowserContext;
  /** Opens a meeting page in place of the one before. */
  open(address: string): Promise<Meeting>;
  close(): Promise<void>;
}

export interface Meeting {
  readonly page: Page;
  readonly port: NativePort;
  /** Asks to join, and is let in at once. */
  enter(): Promise<void>;
  /** The ports of the page's other frames. */
  framePorts(): readonly NativePort[];
}

export async function openMeetingBrowser(): Promise<MeetingBrowser> {
  const folder = await mkdtemp(join(tmpdir(), 'meeting-'));
  const identity = makeIdentity();
  const addOn = join(folder, 'add-on');
  const film = join(folder, 'camera.y4m');
  const voice = join(folder, 'microphone.wav');
  const [server] = await Promise.all([
    servePages(identity),
    copyAddOn(addOn, identity.publicKey),
    writeFilm(film),
    writeFile(voice, numbersRecording({ seconds: 4 })),
  ]);
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findChromium(),
    ignoreHTTPSErrors: true,
    ignoreDefaultArgs: ['--disable-extensions', '--mute-audio'],
    permissions: ['camera', 'microphone'],
    viewport: { width: 412, height: 780 },
    args: [
      ...CHROMIUM_FLAGS,
      `--disable-extensions-except=${addOn}`,
      `--load-extension=${addOn}`,
      `--host-resolver-rules=MAP * 127.0.0.1:${server.port}, EXCLUDE 127.0.0.1, EXCLUDE localhost, EXCLUDE *.localhost`,
      // Without the made-up answers of "use-fake-ui", which would share a made-up sound.
      '--auto-select-tab-capture-source-by-title=Meet-like',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
      `--use-file-for-fake-audio-capture=${voice}`,
      '--autoplay-policy=no-user-gesture-required',
      '--allow-loopback-in-peer-connection',
      // The second one takes a person who speaks at the same time as the others for their echo.
      '--disable-features=WebRtcHideLocalIpsWithMdns,ChromeWideEchoCancellation',
    ],
  });
  const ports: FramePort[] = [];
  let opened: (port: FramePort) => void = () => undefined;
  await listenForPorts(context, identity.publicKey, (port) => {
    ports.push(port);
    if (port.isTop) opened(port);
  });

  let last: Page | undefined;

  return {
    context,
    async open(address) {
      await last?.close();
      const page = await context.newPage();
      last = page;
      const top = new Promise<FramePort>((resolve) => {
        opened = resolve;
      });
      await page.goto(address);
      const { port, tab } = await top;
      return {
        page,
        port,
        async enter() {
          await page.locator('[data-does="ask"]').click();
          await page.evaluate(() => window.meeting.admit());
        },
        framePorts: () => ports.filter((other) => other.tab === tab && !other.isTop).map((other) => other.port),
      };
    },
    async close() {
      await context.close();
      server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
