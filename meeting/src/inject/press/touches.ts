/**
 * Watches what the person touches on the page. It listens before the page does, because a press on screen sharing must
 * not reach it: this page cannot share the screen, and the app says so in its own words.
 */
import { quietly } from '../../engine-hooks';
import { post } from '../../frame';
import { JOIN_BUTTON, MAP } from '../page/control-maps';
import { joinTouched } from '../page/entry';
import { nameField } from '../page/fields';
import { clickableAround, isControl, labelOf, textOf } from '../page/find-control';
import { cancelMicRequest } from '../page/mic-request';
import { PRESENT } from '../page/word-tables';
import { isOwnJoinPress } from './join';

export function watchTouches(): void {
  document.addEventListener('click', (event) => quietly(() => clicked(event)), true);
  document.addEventListener('keydown', (event) => quietly(() => typed(event)), true);
}

function clicked(event: MouseEvent): void {
  const element = event.target instanceof Element ? clickableAround(event.target) : undefined;
  if (!element) return;
  if (isControl(element, JOIN_BUTTON)) joinTouched(!isOwnJoinPress());
  if (isControl(element, MAP.controls.get('LEAVE'))) post({ k: 'hang' });
  if (event.isTrusted && isControl(element, MAP.controls.get('MUTE'))) {
    cancelMicRequest();
    post({ k: 'mictouch' });
  }
  if (!isPresenting(element)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  post({ k: 'share' });
}

function typed(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.target !== null && event.target === nameField()) joinTouched(true);
}

function isPresenting(element: Element): boolean {
  const text = textOf(element);
  return PRESENT.test(labelOf(element)) || (text.length < 60 && PRESENT.test(text));
}
