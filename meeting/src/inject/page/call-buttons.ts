/**
 * Inside a call captions, speaker marks and the clock change all the time. Only these buttons and the bar are worth a
 * report at once, so the last report leaves them here.
 */
import type { Flag } from '../../records';
import { MAP } from './control-maps';
import { find, labelOf } from './find-control';
import { barVisible } from './page-bar';

interface KeptButton {
  readonly element: Element;
  readonly stamp: string;
}

const NAMES = ['MUTE', 'VIDEO', 'LEAVE'] as const;

let kept: readonly KeptButton[] = [];
let leave: Element | undefined;
let barShowed: Flag = 0;
let inside = false;

export const isInsideCall = () => inside;

export function keepCallButtons(insideCall: boolean, ob: Flag): void {
  inside = insideCall;
  barShowed = ob;
  leave = find(MAP.controls.get('LEAVE'));
  const elements = insideCall ? NAMES.flatMap((name) => find(MAP.controls.get(name)) ?? []) : [];
  kept = elements.map((element) => ({ element, stamp: stampOf(element) }));
}

export function somethingMoved(): boolean {
  if (kept.some(({ element, stamp }) => !element.isConnected || stampOf(element) !== stamp)) return true;
  return barVisible(leave) !== (barShowed === 1);
}

const stampOf = (element: Element) =>
  [labelOf(element), element.getAttribute('data-is-muted'), element.getAttribute('aria-pressed')].join('|');
