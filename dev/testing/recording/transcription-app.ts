/** Opens windows of the app in which recordings become text, and tells what became of them. For browser tests. */
import { afterAll, beforeAll } from 'vitest';
import { commands } from 'vitest/browser';
import type { LoggedRequest } from '../../cloud/cloud';
import type { Fault } from '../../cloud/faults';
import { NUMBER_WORDS } from '../../sound/numbers';
import type { TranscriptionJob } from '@/recordings/transcription/jobs/job';
import type * as TranscriptionWindow from './transcription-window';
import { openWindow } from '../window';

/**
 * Empty until the hooks below have run, so whatever uses these addresses has to be called from
 * within a test or a later hook.
 */
let cloudUrl = '';
let hostUrl = '';

/** For the whole test file: a cloud, and a shell that keeps files. */
export function startTranscriptionServices(): void {
  beforeAll(async () => {
    cloudUrl = await commands.startCloud();
    hostUrl = (await commands.startVaults(location.origin)).url;
  });
  afterAll(async () => {
    await commands.stopVaults(hostUrl);
    await commands.stopCloud(cloudUrl);
  });
}

/**
 * Wait for this before setting off the request that is to fail, or that request may arrive first.
 */
export const orderFault = (fault: Fault) =>
  fetch(`${cloudUrl}/control/faults`, { method: 'POST', body: JSON.stringify(fault) });

export async function transcribeCalls(): Promise<readonly string[]> {
  const requests: readonly LoggedRequest[] = await (await fetch(`${cloudUrl}/control/requests`)).json();
  return requests.map(({ path }) => path).filter((path) => path.startsWith('/v1/transcribe/'));
}

export interface AppWindow {
  readonly app: typeof TranscriptionWindow;
  readonly page: Window;
  /** As when the power fails. */
  kill(): void;
}

/**
 * A divisor for long waits, not a time.
 */
const SHORTER_WAITS = 20;

interface WindowOptions {
  readonly hasEngine?: boolean;
  /** Runs before anything is loaded. */
  readonly prepare?: (page: Window) => void;
}

export async function openApp(email: string, options: WindowOptions = {}): Promise<AppWindow> {
  const { hasEngine = false } = options;
  const prepare = (page: Window) => {
    // Taken before the page's own is replaced below, or the new one would call itself without end.
    const { setTimeout: wait } = page;
    const env = { VITE_API_URL: cloudUrl, VITE_BACKEND_URL: cloudUrl, VITE_BACKEND_HTTP_URL: cloudUrl };
    Object.assign(page, {
      world: { cloudUrl, hostUrl, hasEngine },
      __vitest_worker__: { metaEnv: { ...import.meta.env, ...env } },
      __vitest_browser_runner__: { wrapDynamicImport: (load: () => unknown) => load() },
      // Waits up to 500 ms stay as they are, and longer ones shrink: 10,000 ms become 500, and 600
      // become 30. A long wait can thus end before a shorter one.
      setTimeout: (run: () => void, ms = 0) => wait.call(page, run, ms > 500 ? ms / SHORTER_WAITS : ms),
    });
    // Comes last, so a test can replace what was just set, the timer included.
    options.prepare?.(page);
  };
  const paths = { app: 'dev/testing/recording/transcription-window.ts' };
  const { app, page } = await openWindow<{ readonly app: typeof TranscriptionWindow }>(paths, prepare);
  // The window is handed over with its account in place, so a test can start jobs at once.
  await app.signIn(email);
  return { app, page, kill: () => page.frameElement?.remove() };
}

export const jobsIn = ({ app }: AppWindow) => app.useTranscriptionStore.getState().jobs;

/** Ends as soon as the job of this name or id satisfies this. */
export function whenJob(
  { app }: AppWindow,
  name: string,
  isMeant: (job: TranscriptionJob) => boolean,
): Promise<TranscriptionJob> {
  const { getState, subscribe } = app.useTranscriptionStore;
  return new Promise((resolve, reject) => {
    const look = () => {
      const job = getState().jobs.find(({ id, filename }) => id === name || filename === name);
      if (!job || !isMeant(job)) return;
      // Let go before resolving, so later changes of the store don't look again.
      unfollow();
      resolve(job);
    };
    const unfollow = subscribe(look);
    // The job may already be as meant, and then no change would come to tell. This has to follow
    // the subscription, since look() uses unfollow.
    look();
    // This is the test page's own timer, which isn't shortened as in the app's frame. It isn't
    // cleared either, but a rejection after the job was found has no effect.
    setTimeout(() => reject(new Error(`${name}: ${JSON.stringify(getState().jobs.map(jobInBrief))}`)), 60_000);
  });
}

/**
 * Fields without a value leave a gap: a finished job may read "call.webm,completed,,".
 */
export const jobInBrief = ({ filename, status, stage, error }: TranscriptionJob) =>
  [filename, status, stage, error].join();

/**
 * A failed job doesn't count, so waiting for this with whenJob lasts the full minute and then
 * shows the error in its message.
 */
export const isJobDone = ({ status }: TranscriptionJob) => status === 'completed';

/** The number words of a note that stand outside of tags. */
export const spokenWordsIn = (content: string) =>
  (content.replace(/<[^>]*>/g, '').match(/\w+/g) ?? []).filter((word) => NUMBER_WORDS.includes(word)).join(' ');
