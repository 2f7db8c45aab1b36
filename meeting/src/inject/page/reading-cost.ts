/**
 * What reading the page costs, told in stretches: the first, the first inside the call, and any that held a slow
 * report. A phone on which reading is cheap sends two records in all.
 */
import { post } from '../../frame';
import { isInsideCall } from './call-buttons';

const SLOW_MS = 30;
const FIRST_STRETCH_MS = 10_000;
const STRETCH_MS = 60_000;

const EMPTY = { count: 0, sum: 0, longest: 0, slow: 0 };

let stretch = { ...EMPTY, began: Date.now() };
let isFirst = true;
let toldInside = false;
let elements = 0;

export function noteElements(count: number): void {
  elements = count;
}

export function spent(ms: number): void {
  const { count, sum, longest, slow, began } = stretch;
  stretch = {
    count: count + 1,
    sum: sum + ms,
    longest: Math.max(longest, ms),
    slow: slow + (ms >= SLOW_MS ? 1 : 0),
    began,
  };
  if (Date.now() - began >= (isFirst ? FIRST_STRETCH_MS : STRETCH_MS)) endStretch();
}

function endStretch(): void {
  const { count, sum, longest, slow } = stretch;
  const inside = isInsideCall();
  if (isFirst || slow > 0 || (inside && !toldInside)) {
    post({
      k: 'pass',
      n: count,
      avg: Math.round(sum / count),
      max: Math.round(longest),
      slow,
      els: elements,
      calm: inside ? 1 : 0,
    });
    toldInside ||= inside;
  }
  isFirst = false;
  stretch = { ...EMPTY, began: Date.now() };
}
