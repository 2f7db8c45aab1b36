/*
 * Follows one capture through three streams of the server and checks that speakers, times, turns
 * and ids never fall back. The steps build on each other, because the module keeps a single shared
 * state; hence the reset at the start.
 */
import { expect, test } from 'vitest';
import {
  addTimeHole,
  beginConnectionEpoch,
  mapSegmentId,
  mapSpeaker,
  mapStreamTime,
  mapTurnOrder,
  noteCapturedEnd,
  raiseTimeOffset,
  resetConnectionEpochs,
  timelineEndMs,
} from './connection-epochs';

test('what later streams count from the beginning stands behind what came before', () => {
  resetConnectionEpochs();
  beginConnectionEpoch();
  raiseTimeOffset(0);
  expect([mapTurnOrder(5), mapSegmentId('a'), mapSegmentId('')]).toEqual([5, '0-a', undefined]);
  expect([mapSpeaker(1), mapSpeaker(0), mapSpeaker(Number.NaN)]).toEqual([1, 0, undefined]);
  expect([mapStreamTime(5000, true), mapStreamTime('12')]).toEqual([5000, undefined]);
  noteCapturedEnd(6000);

  beginConnectionEpoch();
  raiseTimeOffset(6000);
  // Speakers 0 and 1 are taken, so 0 becomes 2; 1000 ms lands at 6000 + 1000.
  expect([mapSpeaker(0), mapStreamTime(1000), mapTurnOrder(3), mapSegmentId('a')]).toEqual([
    2,
    7000,
    1_000_000_000_003,
    '1-a',
  ]);

  // The server never got two seconds behind its first four.
  addTimeHole(4000, 2000);
  // At 4000 a start skips the hole (6000 + 4000 + 2000), while an end stays before it.
  expect([mapStreamTime(3999), mapStreamTime(4000), mapStreamTime(4000, true)]).toEqual([9999, 12_000, 10_000]);
  expect(mapStreamTime(5000, true)).toBe(13_000);
  expect(timelineEndMs()).toBe(13_000);
  beginConnectionEpoch();
  expect(mapStreamTime(0)).toBe(13_000);
});
