/** How things move, and what stands above what. Plain data, for style sheets and the animation library alike. */

/** Control points of cubic Bézier curves. */
export const MOTION_EASINGS = {
  signature: [0.199, 0.011, 0.279, 0.91],
  standard: [0.77, 0, 0.175, 1],
  out: [0.23, 1, 0.32, 1],
  drawer: [0.32, 0.72, 0, 1],
  spring: [0.34, 1.4, 0.64, 1],
  reflow: [0.2, 0, 0, 1],
  assistantStandard: [0.4, 0, 0.2, 1],
  assistantOut: [0, 0, 0.2, 1],
} as const;

export const MOTION_DURATIONS_MS = { instant: 100, quick: 140, base: 200, slow: 280, signature: 250 } as const;

/**
 * Seconds, where the table above has milliseconds. Neither is derived from the other, so a change
 * to 280 there leaves 0.28 here as it was.
 */
export const MOTION_SECONDS = {
  feedback: 0.14,
  collectionExit: 0.14,
  exit: 0.18,
  enter: 0.22,
  reflow: 0.22,
  layout: 0.26,
  panel: 0.28,
  toast: 0.28,
  rowCollapse: { hold: 0.08, fade: 0.14, collapse: 0.2 },
} as const;

/**
 * Damping divided by twice the root of stiffness times mass tells how far a spring overshoots: 1
 * for `snappy` and `effects`, which don't, 0.9 for `standard`, 0.8 for `smooth` (32 / 40) and 0.6
 * for `expressive`. Whoever changes a stiffness must change its damping to keep that.
 */
export const MOTION_SPRINGS = {
  snappy: { type: 'spring', mass: 1, stiffness: 555, damping: 47.11687595755899 },
  smooth: { type: 'spring', mass: 1, stiffness: 400, damping: 32 },
  expressive: { type: 'spring', mass: 1, stiffness: 800, damping: 33.94112549695428 },
  standard: { type: 'spring', mass: 1, stiffness: 700, damping: 47.62352359916263 },
  effects: { type: 'spring', mass: 1, stiffness: 1600, damping: 80 },
} as const;

export const Z_INDEX = {
  base: 0,
  dropdown: 1000,
  stickyHeader: 1100,
  panel: 1200,
  drawer: 1300,
  modal: 1400,
  popover: 1500,
  toast: 1600,
  contextMenu: 1700,
  tooltip: 1800,
} as const;
