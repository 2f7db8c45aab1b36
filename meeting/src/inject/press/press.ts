/**
 * Presses the page's own controls and tells whether the page reacted. A press is a plain click on the element, and a
 * success is only what the page has shown: a control that looks as before was not pressed.
 */
import { post } from '../../frame';
import { type ControlRule, MAP } from '../page/control-maps';
import { clickables, find, isControl, isHidden, labelOf, matches, textOf } from '../page/find-control';
import { micWhich } from '../page/readings';
import { report } from '../page/report';

const POLL_MS = 120;
const MENU_MS = 1500;
const REACTION_MS = 2000;
const CONFIRMATION_MS = 2000;
const CONFIRMED_MS = 3000;

/** The app's press of a control, answered with "tap". */
export async function tap(name: string): Promise<void> {
  const ok = await pressControl(name);
  post({ k: 'tap', b: name, ok, mb: name === 'MUTE' ? micWhich() : undefined });
  report(true);
}

/** Presses a control, through its menu and its confirmation, and waits for the page to react. */
export async function pressControl(name: string): Promise<boolean> {
  const rule = MAP.controls.get(name);
  if (!rule) return false;
  const { element, opener } = await reach(rule);
  const ok = element ? await pressed(rule, element) : false;
  closeMenu(opener);
  return ok;
}

interface Reached {
  readonly element?: Element | undefined;
  /** The menu button that was pressed for it. */
  readonly opener?: Element | undefined;
}

/** Finds a control, opening its menu where it has one; that menu can itself sit behind another. */
export async function reach(rule: ControlRule): Promise<Reached> {
  const element = find(rule);
  if (element) return { element };
  const menu = rule.via === undefined ? undefined : MAP.openers.get(rule.via);
  if (!menu) return {};
  const { element: opener, opener: outer } = await reach(menu);
  if (!opener) return { opener: outer };
  click(opener);
  return { element: await waitFor(() => find(rule), MENU_MS), opener };
}

export function closeMenu(opener: Element | undefined): void {
  if (opener?.isConnected && opener.getAttribute('aria-expanded') === 'true') click(opener);
}

/** Asks at once and then again and again, until there is an answer or the time is over. */
export async function waitFor<T>(check: () => T, ms: number): Promise<T> {
  const end = performance.now() + ms;
  for (;;) {
    const answer = check();
    if (answer || performance.now() >= end) return answer;
    await pause(POLL_MS);
  }
}

export const pause = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

export function click(element: Element): void {
  if (element instanceof HTMLElement) element.click();
  else element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, composed: true }));
}

async function pressed(rule: ControlRule, element: Element): Promise<boolean> {
  const before = sig(rule);
  click(element);
  if (!rule.confirm) return waitFor(() => sig(rule) !== before, REACTION_MS);

  // Whichever comes first: a guest isn't asked, and has left at once.
  await waitFor(() => confirmation(rule) || isGone(rule), CONFIRMATION_MS);
  const button = confirmation(rule);
  if (!button) return !rule.must && waitFor(() => isGone(rule), REACTION_MS);
  click(button);
  return waitFor(() => !confirmation(rule), CONFIRMED_MS);
}

/** The last on the page, where a question stands that has just opened. It can repeat the control's own words. */
function confirmation(rule: ControlRule): Element | undefined {
  const answers: ControlRule = { t: rule.confirm ?? [] };
  return clickables().findLast(
    (element) => matches(element, answers) && !isControl(element, rule) && !isHidden(element),
  );
}

/** Under a question the control is only hidden. */
const isGone = (rule: ControlRule) => !clickables().some((element) => isControl(element, rule));

/** How the control looks; one that left the page looks like nothing. */
function sig(rule: ControlRule): string {
  const element = find(rule);
  if (!element) return '';
  const marks = ['aria-pressed', 'aria-checked', 'aria-expanded', 'data-is-muted'];
  return [labelOf(element), ...marks.map((mark) => element.getAttribute(mark)), textOf(element).slice(0, 40)].join('|');
}
