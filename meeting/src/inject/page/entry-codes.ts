/**
 * Says what the entry page shows, each situation once per page load. Never inside the call, where the chat and the
 * captions can carry the same words.
 */
import { post } from '../../frame';
import { isLive, tracks } from '../media/page-media';
import { isMeet } from './control-maps';
import { entryAt, entryState, guest, reached, tellAsked } from './entry';
import { MEET_CODES, NAMED_BY, PATRONES } from './word-tables';

const ROBOT_CHECK = 'iframe[src*="recaptcha"],iframe[src*="hcaptcha"]';

const saidCodes = new Set<string>();
const causes: ReadonlyMap<string, readonly string[]> = isMeet ? NAMED_BY.meet : NAMED_BY.zoom;

export function words(text: string, inside: boolean): void {
  if (inside) return;
  if (!saidCodes.has('captcha') && showsRobotCheck()) say('captcha');
  for (const [code, pattern] of PATRONES) {
    if (saidCodes.has(code) || !pattern.test(text)) continue;
    const named = causes.get(code)?.some((cause) => PATRONES.get(cause)?.test(text));
    if (named) continue;
    if (code === 'sala_espera' || code === 'no_empieza') reached('wait');
    say(code);
  }
}

function say(code: string): void {
  saidCodes.add(code);
  said((isMeet && MEET_CODES.get(code)) || code);
}

function said(code: string): void {
  tellAsked();
  const now = Date.now();
  post({
    k: 'pant',
    c: code,
    st: entryState(),
    ms: now - entryAt.open,
    jms: entryAt.join ? now - entryAt.join : -1,
    cam: tracks.cameras.some(isLive) ? 1 : 0,
    g: guest.seen ? 1 : undefined,
  });
}

function showsRobotCheck(): boolean {
  return [...document.querySelectorAll(ROBOT_CHECK)].some((frame) => {
    const { width, height } = frame.getBoundingClientRect();
    return width > 100 && height > 60 && getComputedStyle(frame).visibility === 'visible';
  });
}
