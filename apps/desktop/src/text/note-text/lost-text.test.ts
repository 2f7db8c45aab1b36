import { expect, test } from 'vitest';
import { lostText } from './lost-text';

const WALK = 'We walked to the lake and swam.';
const RAIN = 'Then it rained, and we all went home again.';

test.each([
  ['headings between the paragraphs', `${WALK}\n\n${RAIN}`, `# Walk\n\n## Lake\n\n${WALK}\n\n## Rain\n\n${RAIN}`, null],
  ['a list under headings', 'Milk\n\nEggs\n\nSalt', '## A\n\nMilk\n\n## B\n\nEggs\n\n## C\n\nSalt', null],
  ['a paragraph that moved', `${WALK}\n\n${RAIN}`, `${RAIN}\n\n${WALK}`, null],
  ['names that were corrected', 'Jon Smit and Ane Bel met us there', 'John Smith and Anne Bell met us there', null],
  ['a line break less', `${WALK}\n${RAIN}`, `${WALK} ${RAIN}`, null],
  ['a paragraph less', `${WALK}\n\n${RAIN}`, `# Rain\n\n${RAIN}`, WALK],
  ['one of two that say the same', `${WALK}\n\n${RAIN}\n\n${WALK}`, `${WALK}\n\n${RAIN}`, WALK],
  ['a summary', RAIN, 'Rain ended the trip.', RAIN.slice(0, -1)],
  ['a link less', 'See [it](https://a.example).', 'See it.', 'https://a.example'],
  ['a bare address less', 'See https://a.example/b now', 'See now', 'https://a.example/b'],
  ['a link to a note less', 'See [[Lake]].', 'See Lake.', 'Lake'],
  ['a picture less', `![](a.png)\n\n${WALK}\n\n![](a.png)`, `![](a.png)\n\n${WALK}`, 'a.png'],
  ['a recording less', `<audio src="a.ogg"></audio>\n\n${WALK}`, WALK, 'a.ogg'],
])('%s', (_name, before, after, lost) => {
  expect(lostText(before, after)).toBe(lost);
});
