/**
 * Repeats the person's request to join after the meeting refused it: as they made it, and once per page load however
 * often the app asks, because its answer can reach the app late.
 */
import { post } from '../../frame';
import type { JoinRefusal, Tri } from '../../records';
import { requests } from '../media/page-media';
import { JOIN_BUTTON } from '../page/control-maps';
import { nameField } from '../page/fields';
import { find } from '../page/find-control';
import { cameraState, mutedState } from '../page/readings';
import { click } from './press';

/** While the entry page starts up its buttons can show off and flip to on shortly after. */
const MEDIA_SETTLE_MS = 3000;

export interface MediaChoice {
  readonly mu: Tri;
  readonly cam: Tri;
}

let hasPressed = false;
let isPressing = false;

/** Whether the click that is being handled is the add-on's own. */
export const isOwnJoinPress = () => isPressing;

export function join(choice: MediaChoice | undefined): void {
  const why = hasPressed ? undefined : refusal(choice);
  if (!hasPressed && !why) press();
  post({ k: 'join', ok: !why, why: why ?? '' });
}

function refusal(choice: MediaChoice | undefined): JoinRefusal | undefined {
  if (!nameField()?.value.trim()) return 'name';
  const button = find(JOIN_BUTTON);
  if (!button || isDisabled(button)) return 'button';
  if (!choice) return undefined;
  if (mutedState() !== choice.mu || cameraState() !== choice.cam) return 'state';
  return (choice.mu === 1 || choice.cam === 0) && !mediaSettled() ? 'media' : undefined;
}

function press(): void {
  const button = find(JOIN_BUTTON);
  if (!button) return;
  hasPressed = true;
  isPressing = true;
  try {
    click(button);
  } finally {
    isPressing = false;
  }
}

export const isDisabled = (button: Element) => button.matches(':disabled,[aria-disabled="true"]');

const mediaSettled = () =>
  requests.waiting === 0 && requests.grantedAt > 0 && Date.now() - requests.grantedAt >= MEDIA_SETTLE_MS;
