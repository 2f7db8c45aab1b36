import { expect, test } from 'vitest';
import { judge, placeFrame, type Sizing, sizeInForce, SIZES } from './canvas-size';

const FULL = SIZES[0];

const after = (looks: readonly number[], sizing: Sizing, cap = FULL) =>
  looks.reduce((before, width) => judge(before, width, cap), sizing);

test('an upright frame stands whole in the middle', () => {
  expect(placeFrame({ width: 720, height: 1280 }, FULL)).toEqual({ width: 324, height: 576, x: 350, y: 0 });
  expect(placeFrame({ width: 480, height: 500 }, { width: 512, height: 256 })).toMatchObject({ height: 256, y: 0 });
});

test('the canvas follows what the encoders need, down after three looks and up after six', () => {
  const start: Sizing = { index: 0, low: 0, full: 0 };
  expect(after([500, 500], start).index).toBe(0);
  expect(after([500, 1024, 500, 500], start).index).toBe(0);
  const small = after([500, 500, 500], start);
  expect(sizeInForce(small.index, FULL)).toEqual({ width: 512, height: 256 });

  expect(after(Array(5).fill(512), small).index).toBe(small.index);
  expect(sizeInForce(after(Array(6).fill(512), small).index, FULL)).toEqual({ width: 768, height: 384 });
  // A look that says nothing begins the count anew, and the heat allows no more than its cap.
  expect(after([...Array(5).fill(512), 0, 512], small).index).toBe(small.index);
  expect(after(Array(6).fill(512), small, { width: 512, height: 256 }).index).toBe(small.index);
});

test('the heat sets the largest size', () => {
  expect(sizeInForce(0, { width: 800, height: 576 })).toEqual({ width: 768, height: 384 });
  expect(sizeInForce(0, { width: 100, height: 100 })).toEqual({ width: 256, height: 128 });
  expect(sizeInForce(3, FULL)).toEqual({ width: 384, height: 192 });
});
