import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';
import { asOwnStep } from '../../document/changes';
import { insertDictatedText } from './insert-dictated-text';

const TABLE = (cell: string) => `| A | B |\n| - | - |\n| ${cell} | x |`;

test.each([
  ['a line', 'We go§', 'home', 'We go home'],
  ['a line that goes on', 'We go§home', 'back', 'We go back home'],
  ['two blanks are too many', 'We go § home', 'back', 'We go back home'],
  ['a mark needs none', 'We go§', ', then we eat', 'We go, then we eat'],
  ['nor does a bracket', 'We go (§)', 'home', 'We go (home)'],
  ['an empty note', '§', 'We go', 'We go'],
  ['a list', '* We go§\n* Home', 'on', '* We go on\n* Home'],
  ['a heading', '# We§\n\nHome', 'go', '# We go\n\nHome'],
  ['a cell', TABLE('We§'), 'go', TABLE('We go')],
  ['bold words', '**We§**', 'go', '**We go**'],
  [
    'behind a picture',
    '![](data:image/gif;base64,R0lGODlhAQABAAAAACw=)§',
    'we go',
    '![](data:image/gif;base64,R0lGODlhAQABAAAAACw=)\n\nwe go',
  ],
  ['code', '```\nlet a§\n```', 'we go', '```\nlet a we go\n```'],
  ['paragraphs in a line', 'We§home', 'go.\n\nThen we\nare', 'We go.\n\nThen we are home'],
  ['paragraphs in a list', '* We§\n* Home', 'go.\n\nThen', '* We go.\n\n  Then\n* Home'],
  ['paragraphs in a heading', '# We§', 'go.\n\nThen', '# We go.\n\nThen'],
  ['paragraphs in a cell', TABLE('We§'), 'go.\n\nThen', TABLE('We go.<br>Then')],
])('%s', async (_, marked, text, expected) => {
  const note = await openNote(marked);
  note.select('§');
  await note.press('Delete');
  const before = note.text();
  note.pause();
  const inserted = insertDictatedText(note.view.state, note.view.state.selection.from, text);
  if (inserted) asOwnStep(note.view, () => note.view.dispatch(inserted.tr));
  // Columns are drawn as wide as their widest cell.
  expect(note.text().trim().replace(/ +\|/g, ' |').replace(/-+/g, '-')).toBe(expected);
  const { doc } = note.view.state;
  expect(inserted?.words.map(({ from, to }) => doc.textBetween(from, to))).toEqual(text.match(/\S+/g));
  note.handle.undo();
  expect(note.text()).toBe(before);
  note.close();
});
