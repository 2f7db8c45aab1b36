/** The line that a person reads of one call. */
import { translateNow } from '../translate';
import type { ActionStatusLabels } from './tool-status';

type CallState = 'run' | 'done' | 'fail';

/** `count` is how many things a finished call found or changed, where that is known. */
export function statusLine(labels: ActionStatusLabels, state: CallState, count = 0): string {
  const { one, many } = labels;
  const counted = state !== 'done' ? undefined : count > 1 ? many : count === 1 ? one : undefined;
  const text = translateNow(counted ?? labels[state], { count });
  // The object of a search is what was sought. That of a change is one thing of those it counts.
  const object = counted && one === undefined ? '' : objectText(labels);
  return object === '' ? text : `${text} · ${object}`;
}

function objectText({ object, objectKey, params }: ActionStatusLabels): string {
  return object ?? (objectKey ? translateNow(objectKey, params) : '');
}
