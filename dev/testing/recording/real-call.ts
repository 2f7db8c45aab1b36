/**
 * For end-to-end tests: the workbench in one tab, with a desktop host and Ana signed in, and a call in the next. The person
 * says "zero" to "three" into the microphone, over and over, and the others "eight" to "eleven". Whoever asks for the computer's sound
 * gets that of the call.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { Cloud } from '../../cloud/cloud';
import { startHostProcess } from '../../host/server';
import { type Meeting, openMeetingBrowser } from '../../meeting-pages/meeting-browser';
import { serveWorkbench, signIn } from '../workbench';

export interface RealCall {
  readonly page: Page;
  readonly call: Meeting;
  readonly cloud: Cloud;
  readonly address: string;
  /** Where the host keeps recordings. */
  readonly recordings: string;
  /** As when the computer loses its power. */
  killBrowser(): Promise<void>;
  close(): Promise<void>;
}

async function joinCall() {
  const browser = await openMeetingBrowser();
  const call = await browser.open('https://meet.google.com/abc-defg-hij?others=count');
  await call.enter();
  return { browser, call };
}

export async function openRealCall(pageName: string): Promise<RealCall> {
  const folder = await mkdtemp(join(tmpdir(), 'call-'));
  const [workbench, { browser, call }] = await Promise.all([
    startHostProcess(folder).then((host) => serveWorkbench(pageName, host)),
    joinCall(),
  ]);
  const page = await browser.context.newPage();
  await page.addInitScript(() => localStorage.setItem('workbench.host', 'on'));
  await page.goto(workbench.address);
  await signIn(page, 'Ana');
  return {
    page,
    call,
    cloud: workbench.cloud,
    address: workbench.address,
    recordings: join(folder, '.app/recordings'),
    async killBrowser() {
      const session = await browser.context.newCDPSession(page);
      const closed = browser.context.waitForEvent('close');
      void session.send('Browser.crash').catch(() => undefined);
      await closed;
    },
    async close() {
      await browser.close();
      await workbench.close();
      await rm(folder, { recursive: true });
    },
  };
}
