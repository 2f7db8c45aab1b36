/*
 * Compares two versions of a Markdown text and expects the first thing that the later one lacks: a
 * run of more than five words, or else an address. Added headings, moved paragraphs and small
 * corrections count as no loss and give null.
 */
import { expect, test } from 'vitest';
import { lostText } from './lost-text';

/**
 * Seven words here and nine in the next: both are over the limit of five, so losing either counts.
 */
const WALK = 'We walked to the lake and swam.';
const RAIN = 'Then it rained, and we all went home again.';
/**
 * Without day 3, its "On day" still finds a partner, so the lost run starts at "3" and takes in
 * the next "On day": eight words.
 */
const days = (count: number) =>
  Array.from({ length: count }, (_, day) => `On day ${day + 1} we went to the lake`).join('\n\n');

test.each([
  ['headings between the paragraphs', `${WALK}\n\n${RAIN}`, `# Walk\n\n## Lake\n\n${WALK}\n\n## Rain\n\n${RAIN}`, null],
  ['a list under headings', 'Milk\n\nEggs\n\nSalt', '## A\n\nMilk\n\n## B\n\nEggs\n\n## C\n\nSalt', null],
  ['a paragraph that moved', `${WALK}\n\n${RAIN}`, `${RAIN}\n\n${WALK}`, null],
  ['names that were corrected', 'Jon Smit and Ane Bel met us there', 'John Smith and Anne Bell met us there', null],
  ['a line break less', `${WALK}\n${RAIN}`, `${WALK} ${RAIN}`, null],
  ['a paragraph less', `${WALK}\n\n${RAIN}`, `# Rain\n\n${RAIN}`, WALK.slice(0, -1)],
  ['one of two that say the same', `${WALK}\n\n${RAIN}\n\n${WALK}`, `${WALK}\n\n${RAIN}`, WALK.slice(0, -1)],
  ['one of two in a row', `${WALK} ${WALK}`, WALK, WALK.slice(0, -1)],
  ['a summary', RAIN, 'Rain ended the trip.', RAIN.slice(0, -1)],
  ['a heading in place of its paragraph', `${WALK}\n\n${RAIN}`, `## The lake\n\n${RAIN}`, WALK.slice(0, -1)],
  [
    'one of many that are alike',
    days(6),
    days(6).replace(/^.* 3 .*$/m, '## Part 3'),
    '3 we went to the lake\n\nOn day',
  ],
  ['headings among many that are alike', days(6), days(6).replace(/^/gm, '## Part 2\n\n'), null],
  ['a link less', 'See [it](https://a.example).', 'See it.', 'https://a.example'],
  ['a bare address less', 'See https://a.example/b now', 'See now', 'https://a.example/b'],
  ['a link to a note less', 'See [[Lake]].', 'See Lake.', 'Lake'],
  ['a picture less', `![](a.png)\n\n${WALK}\n\n![](a.png)`, `![](a.png)\n\n${WALK}`, 'a.png'],
  ['a recording less', `<audio src="a.ogg"></audio>\n\n${WALK}`, WALK, 'a.ogg'],
])('%s', (_name, before, after, lost) => {
  // A passage ends with its last word, so the expected one has no full stop.
  expect(lostText(before, after)).toBe(lost);
});
