/**
 * What the parts of the meeting script share about the frame they run in: the way to the app, and the ids that keep
 * this frame's taps and connections apart from those of the page's other frames.
 */
import { quietly } from './engine-hooks';
import type { PageRecord } from './records';

/** Taken once, before the page's own scripts run. */
const bridge = window.qvBridge;

export const isTopFrame = window.top === window;

let lastId = Math.floor(Math.random() * 1_000_000) * 1000;

export function nextId(): number {
  lastId += 1;
  return lastId;
}

/** A record that can't be sent is lost: nothing is queued or sent again. */
export function post(record: PageRecord): void {
  quietly(() => bridge?.postMessage(JSON.stringify(record)));
}
