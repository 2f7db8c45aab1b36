/** What the page's own buttons say of the microphone, the camera, the chat and whoever waits to be let in. */
import { quietly } from '../../engine-hooks';
import type { Flag, Tri } from '../../records';
import { MAP } from './control-maps';
import { namedChatField } from './fields';
import { clickables, find, isControl, isHidden, labelOf, matches, textOf } from './find-control';
import { ACTIVE, ADMIT_WHO, CAM_OFF, CAM_ON, LIVE, MUTED, UNREAD } from './word-tables';

const MUTE = MAP.controls.get('MUTE');
const BAR = '[data-qv-bar]';
const PRESSED = '[aria-pressed="true"],[aria-expanded="true"]';
const WHICH_MS = 1900;

export function mutedState(): Tri {
  const control = find(MUTE);
  if (!control) return -1;
  return marked(control) ?? said(labelOf(control), MUTED, LIVE);
}

export function cameraState(): Tri {
  const control = find(MAP.controls.get('VIDEO'));
  if (!control) return -1;
  const off = marked(control);
  return off === undefined ? said(labelOf(control), CAM_ON, CAM_OFF) : opposite(off);
}

export function unread(): number {
  const chat = find(MAP.controls.get('CHAT'));
  if (!chat) return 0;
  return Number(/\d+/.exec(textOf(chat))?.[0] ?? UNREAD.exec(labelOf(chat))?.[1] ?? 0);
}

export const PANELS = ['CHAT', 'PARTICIPANTS'] as const;

/**
 * What a press of its control would do tells it, or the control's own state. On a narrow page the control is an entry of
 * a menu, which says neither, and the field of the chat tells.
 */
export function isOpen(panel: string): boolean {
  const control = find(MAP.controls.get(panel));
  if (control && (ACTIVE.test(labelOf(control)) || control.matches(PRESSED))) return true;
  if (panel !== 'CHAT' || control?.matches('button')) return false;
  const field = namedChatField();
  return field !== undefined && !isHidden(field) && field.checkVisibility({ visibilityProperty: true });
}

/** The name stands beside the button, in the first box around it that says more than the button does. */
export function admitName(): string {
  const control = find(MAP.controls.get('ADMIT'));
  if (!control) return '';
  const own = textOf(control);
  let box = control;
  for (let climbed = 0; climbed < 5 && textOf(box).length <= own.length + 2; climbed += 1) {
    box = box.parentElement ?? box;
  }
  const words = textOf(box);
  const named = ADMIT_WHO.exec(words)?.[1] ?? words.slice(0, Math.max(0, words.indexOf(own)));
  return named.trim().slice(0, 60);
}

/** The microphone button as the last report found it, for the app's technical log. */
interface MicrophoneSeen {
  readonly mark: string | undefined;
  readonly mb: string;
  readonly ml: 'on' | 'off' | 'other' | '';
  readonly ob: Flag;
  /** When `mb` was read, which is costly. */
  readonly at: number;
}

export let micSeen: MicrophoneSeen = { mark: undefined, mb: '', ml: '', ob: 0, at: 0 };

export function noteMicrophone(ob: Flag): void {
  const control = find(MUTE);
  const label = control ? labelOf(control) : '';
  const now = Date.now();
  const due = now - micSeen.at >= WHICH_MS;
  micSeen = {
    mark: control?.getAttribute('data-is-muted') ?? undefined,
    ml: !control ? '' : MUTED.test(label) ? 'off' : LIVE.test(label) ? 'on' : 'other',
    ob,
    mb: due ? micWhich() : micSeen.mb,
    at: due ? now : micSeen.at,
  };
}

/** Which of the page's microphone buttons was chosen, told without any label or name. */
export const micWhich = (): string => quietly(describeChoice) ?? '';

function describeChoice(): string {
  if (!MUTE) return '';
  const bySelector = MUTE.q === undefined ? [] : [...document.querySelectorAll(MUTE.q)];
  const byWords = clickables().filter((element) => !bySelector.includes(element) && matches(element, MUTE));
  const all = [...bySelector, ...byWords];
  const chosen = find(MUTE);
  const leave = MAP.controls.get('LEAVE');
  const bar = chosen?.closest(BAR);
  const withLeave = bar && [...bar.querySelectorAll('*')].some((element) => isControl(element, leave));
  const mark = chosen ? (chosen.getAttribute('data-is-muted') ?? '-') : 'none';
  return [
    `n=${all.length}`,
    `pick=${chosen ? all.indexOf(chosen) : -1}`,
    `hid=${chosen && isHidden(chosen) ? 1 : 0}`,
    `bar=${withLeave ? 1 : 0}`,
    `mu=${mark}`,
  ].join(' ');
}

function marked(control: Element): Flag | undefined {
  const mark = control.getAttribute('data-is-muted');
  return mark === 'true' ? 1 : mark === 'false' ? 0 : undefined;
}

const said = (label: string, yes: RegExp, no: RegExp): Tri => (yes.test(label) ? 1 : no.test(label) ? 0 : -1);

const opposite = (flag: Flag): Flag => (flag === 1 ? 0 : 1);
