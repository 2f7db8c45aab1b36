/**
 * What this page asks of strangers. No content policy holds it back here, so whatever the program would load is seen, also
 * what is never put on the screen.
 */
import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/** Addresses there are asked for, but nobody answers. */
export const STRANGER = 'https://stranger.invalid';

interface Request {
  readonly request: { readonly url: string };
}

/** The paths that are asked for from now on. */
export async function listenToStrangers(): Promise<readonly string[]> {
  const asked: string[] = [];
  const listen = ({ request: { url } }: Request) => {
    if (url.startsWith(STRANGER)) asked.push(url.slice(STRANGER.length));
  };
  await cdp().send('Network.enable');
  cdp().on('Network.requestWillBeSent', listen);
  onTestFinished(() => void cdp().off('Network.requestWillBeSent', listen));
  return asked;
}
