/*
 * Draws black boxes on white and checks the box that is found around them. Each expected box is 5
 * pixels wider on every side than what was drawn, as 2.5% of the shorter side, 200, is 5; the
 * picture's edge cuts it off.
 */
import { expect, test } from 'vitest';
import { findOcrTextBlock } from './text-block';

type Box = readonly [left: number, top: number, width: number, height: number];

/** A white picture with black boxes. */
function picture(width: number, height: number, ...boxes: readonly Box[]) {
  const levels = new Uint8Array(width * height).fill(255);
  for (const [left, top, across, down] of boxes) {
    for (let y = top; y < top + down; y++) levels.fill(0, y * width + left, y * width + left + across);
  }
  return { width, height, levels };
}

/** Dark dots that touch each other only at their corners, as no panel does. */
const dots = (left: number, top: number, across: number, down: number): Box[] =>
  Array.from({ length: (across / 2) * down }, (_, index) => {
    // Each row has a dot in every second column, and odd rows are shifted by one. 200 by 40 thus
    // gives 100 dots a row and 20 a column, enough for a band, while each dot is a region of its
    // own and too small for a panel.
    const y = Math.floor(index / (across / 2));
    return [left + (index % (across / 2)) * 2 + (y % 2), top + y, 1, 1];
  });

test.each([
  ['a panel, with a margin', picture(400, 200, [100, 60, 200, 50]), [95, 55, 210, 60]],
  [
    'the panel in the middle, not the larger one below',
    picture(400, 200, [100, 60, 180, 40], [90, 150, 200, 45]),
    [95, 55, 190, 50],
  ],
  ['nothing in a narrow picture', picture(79, 200, [20, 60, 40, 20]), undefined],
  ['nothing in a dark picture', picture(400, 200, [0, 0, 400, 200]), undefined],
  ['nothing where the panel is too flat for a text', picture(400, 200, [100, 60, 200, 8]), undefined],
  ['a dense band', picture(400, 200, ...dots(100, 80, 200, 40)), [95, 75, 210, 50]],
])('finds %s', (_, image, box) => {
  const found = findOcrTextBlock(image);
  expect(found && [found.left, found.top, found.width, found.height]).toEqual(box);
});

test('a bar along the border is no panel, but may be the band that holds the text', () => {
  const bar = picture(400, 200, [50, 180, 300, 20]);
  // As a band the bar would win, with 30 rows × 9,000 dark pixels against 40 × 6,400. The panel is
  // found because panels are looked for first.
  const panelAndBar = picture(400, 200, [50, 170, 300, 30], [120, 60, 160, 40]);
  expect(findOcrTextBlock(bar)).toEqual({ left: 45, top: 175, width: 310, height: 25 });
  expect(findOcrTextBlock(panelAndBar)).toEqual({ left: 115, top: 55, width: 170, height: 50 });
});
