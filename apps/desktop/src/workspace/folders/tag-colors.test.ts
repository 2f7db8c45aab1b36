import { expect, test } from 'vitest';
import {
  farthestTagColor,
  hexToHsl,
  hslToHex,
  parseTagColorReply,
  pickTagColor,
  TAG_COLOR_PALETTE,
  tagColorPrompt,
} from './tag-colors';

const palette = [...TAG_COLOR_PALETTE.keys()];

test.each([
  [[], 'indigo'],
  [['indigo', 'sky'], 'violet'],
  [palette, 'indigo'],
])('the next colour beside %j is %s', (used, expected) => expect(pickTagColor(used)).toBe(expected));

test.each([
  [[], 'indigo'],
  [['no colour'], 'indigo'],
  [['#3b82f6'], 'amber'],
  // Red and the hues next to it: the distance goes around the circle.
  [['#ff0000', 'amber'], 'sky'],
])('the colour that is farthest from %j is %s', (used, expected) => expect(farthestTagColor(used)).toBe(expected));

test.each([
  ['#808080', [0, 0, 50]],
  [' FF0000 ', [0, 100, 50]],
  ['#3b82f6', [217, 91, 60]],
  ['#fff', null],
])('%s is read as %j', (hex, expected) => expect(hexToHsl(hex)).toEqual(expected));

test('colours are written for a model as it is to answer', () => {
  expect(hslToHex([-120, 100, 50])).toBe('#0000ff');
  expect(tagColorPrompt(['#A1B2C3', 'unknown', 'indigo'])).toContain('in use: #a1b2c3, #808080, #594ce6.');
  expect(tagColorPrompt([])).toContain('in use: (none yet).');
});

test.each([
  ['I take #A1B2C3.', '#a1b2c3'],
  ['4f46e5', '#4f46e5'],
  ['#a1b2c', null],
  ['none', null],
])('the answer "%s" gives %s', (reply, expected) => expect(parseTagColorReply(reply)).toBe(expected));
