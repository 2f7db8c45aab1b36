/*
 * Checks the placement arithmetic with plain numbers, without a browser. A table feeds anchors and
 * options to `placeFloatingPanel`, always with the same panel and viewport, and a separate test
 * covers `clampMenuToViewport`. All expected values follow from a margin of 8 and a gap of 6.
 */
import { expect, test } from 'vitest';
import { type Edges, type PlacementOptions, clampMenuToViewport, placeFloatingPanel } from './place';

const viewport = { width: 800, height: 600 };
const panel = { width: 200, height: 100 };
const edges = (left: number, top: number, right: number, bottom: number): Edges => ({ left, top, right, bottom });

/**
 * Each expected object names only the fields that matter to its case. In the first, top is 30 + 6
 * = 36 and the height left is 592 - 36 = 556. In the one that cuts least off, above has 60 - 8 - 6
 * = 46 pixels for a height of 100, while the sides have 6 for a width of 200 and below has less
 * than none.
 */
const cases: [string, Edges, PlacementOptions, object][] = [
  ['below, left edges aligned', edges(100, 10, 200, 30), {}, { left: 100, top: 36, maxWidth: 784, maxHeight: 556 }],
  [
    'above when only there is room',
    edges(100, 550, 200, 570),
    {},
    { top: 444, maxHeight: 536, placement: 'top-start' },
  ],
  ['slid in from the right edge', edges(700, 10, 780, 30), {}, { left: 592, top: 36 }],
  [
    'beside, and on the other side at the edge',
    edges(700, 10, 780, 30),
    { placement: 'right-start' },
    { left: 494, top: 10 },
  ],
  ['"auto" prefers below', edges(350, 290, 450, 310), { placement: 'auto' }, { placement: 'bottom-start' }],
  [
    '"auto" prefers a place without sliding',
    edges(700, 290, 780, 310),
    { placement: 'auto' },
    { placement: 'left-start' },
  ],
  [
    '"auto" takes the side that cuts least off',
    edges(20, 60, 780, 590),
    { placement: 'auto' },
    { top: 8, maxHeight: 46, placement: 'top-start' },
  ],
  [
    'above an anchor near the end of a smaller boundary',
    edges(120, 280, 180, 300),
    { boundary: edges(100, 50, 260, 320) },
    { left: 108, top: 174, maxWidth: 144, maxHeight: 216 },
  ],
  [
    'at least one pixel where there is no room',
    edges(100, 100, 110, 110),
    { boundary: edges(100, 100, 110, 110) },
    { left: 108, top: 108, maxWidth: 1, maxHeight: 1 },
  ],
];

test.each(cases)('a panel stands %s', (_, anchor, options, expected) => {
  expect(placeFloatingPanel(anchor, panel, viewport, options)).toMatchObject(expected);
});

test('a panel at a point is moved inside, and shrinks in a window that is too small', () => {
  const at = (x: number, y: number, width: number) => clampMenuToViewport({ x, y }, { width, height: 100 }, viewport);
  expect(at(30, 40, 200)).toEqual({ left: 30, top: 40, maxWidth: 784, maxHeight: 584 });
  // The far edges are 792 and 592, so the corner goes back to 792 - 200 and 592 - 100.
  expect(at(799, 599, 200)).toMatchObject({ left: 592, top: 492 });
  expect(at(-50, 40, 2000)).toMatchObject({ left: 8, maxWidth: 784 });
});
