/** For random walks in tests that can be walked again: gives whole numbers below `end`, the same ones for one seed. */
export function randomFrom(seed: number): (end: number) => number {
  let state = seed;
  return (end) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    // The lower bits repeat soon.
    return (state >>> 8) % end;
  };
}
