import { expect, test } from 'vitest';
import { mergeTexts } from './merge-texts';

const CASES: Readonly<Record<string, readonly [base: string, ours: string, theirs: string, joined: string | null]>> = {
  'two paragraphs': ['One.\n\nTwo.\n', 'One a.\n\nTwo.\n', 'One.\n\nTwo b.\n', 'One a.\n\nTwo b.\n'],
  'one paragraph': ['We eat at noon.', 'We all eat at noon.', 'We eat at noon today.', 'We all eat at noon today.'],
  'the end of one line': ['We eat', 'We eat a1 a2', 'We eat b1 b2', 'We eat a1 a2 b1 b2'],
  'a line that ends with a blank': ['We eat ', 'We eat a1 a2', 'We eat b1 b2', 'We eat a1 a2 b1 b2'],
  'an empty note': ['', 'Dig the beds.', 'Sow the carrots.', 'Dig the beds.\n\nSow the carrots.'],
  'an empty note with a line break': [
    '\n',
    'Dig the beds.\n',
    'Sow the carrots.\n',
    'Dig the beds.\n\nSow the carrots.\n',
  ],
  'the end of a note': ['One.\n', 'One.\n\nTwo a.\n', 'One.\n\nTwo b is here.\n', 'One.\n\nTwo a.\n\nTwo b is here.\n'],
  'rows of a table': [
    '| a |\n| - |\n| 1 |\n\nEnd',
    '| a |\n| - |\n| 1 |\n| 2 |\n\nEnd',
    '| a |\n| - |\n| 1 |\n| 3 |\n\nEnd',
    '| a |\n| - |\n| 1 |\n| 2 |\n| 3 |\n\nEnd',
  ],
  'two cells': [
    '| a | b |\n| - | - |\n| 1 | 2 |',
    '| a | b |\n| - | - |\n| 1 x | 2 |',
    '| a | b |\n| - | - |\n| 1 | 2 y |',
    '| a | b |\n| - | - |\n| 1 x | 2 y |',
  ],
  'an item and a paragraph': ['- a\n\nEnd', '- a\n\nNew.\n\nEnd', '- a\n- b\n\nEnd', '- a\n- b\n\nNew.\n\nEnd'],
  'a split line': ['a b c d\n\nEnd', 'a b\n\nc d\n\nEnd', 'a b c d e\n\nEnd', 'a b\n\nc d e\n\nEnd'],
  'joined lines': ['a b\n\nc d\n\nEnd', 'a b c d\n\nEnd', 'a b\n\nc d e\n\nEnd', 'a b c d e\n\nEnd'],
  'a block that one moved and the other wrote in': [
    'One.\n\nTwo.\n\nThree.\n',
    'Three.\n\nOne.\n\nTwo.\n',
    'One.\n\nTwo.\n\nThree is long.\n',
    'Three is long.\n\nOne.\n\nTwo.\n',
  ],
  'a block that both moved': [
    'One.\n\nTwo.\n\nThree.\n\nFour.',
    'One.\n\nTwo.\n\nFour.\n\nThree.',
    'Three.\n\nOne.\n\nTwo.\n\nFour.',
    'Three.\n\nOne.\n\nTwo.\n\nFour.',
  ],
  'front matter': [
    '---\na: 1\n---\nOne.',
    '---\na: 1\nstatus: open\n---\nOne.',
    '---\na: 2\n---\nOne b.',
    '---\na: 2\nstatus: open\n---\nOne b.',
  ],
  'one field': ['One.', '---\nstatus: open\n---\nOne.', '---\nstatus: done\n---\nOne.', null],
  'a list of tags': [
    '---\ntags: [a]\n---\nOne.',
    '---\ntags: [a, b]\n---\nOne.',
    '---\ntags: [a, c]\n---\nOne.',
    '---\ntags: [a, b, c]\n---\nOne.',
  ],
  'the end of a line that ends with a blank': [
    'A\n\nfence. ',
    'A\n\nfence. \n\nq20 digs the beds deep.',
    'A\n\nfence. \n\nq22 waters all beans twice.',
    'A\n\nfence. \n\nq20 digs the beds deep.\n\nq22 waters all beans twice.',
  ],
  'one line, which one of them ends': ['Dig the ', 'Dig the \n\nSow.', 'Dig the beds.', 'Dig the beds.\n\nSow.'],
  'one line, which the other ends': ['Dig the ', 'Dig the beds.', 'Dig the \n\nSow.', 'Dig the beds.\n\nSow.'],
  'one line in the middle, which one of them ends': [
    'Dig the \n\nEnd',
    'Dig the \n\nSow.\n\nEnd',
    'Dig the beds.\n\nEnd',
    'Dig the beds.\n\nSow.\n\nEnd',
  ],
  'words that everybody uses': [
    'One.\n\nTwo.',
    'One. We think of the garden.\n\nTwo.',
    'One.\n\nTwo. Look out of the window.',
    'One. We think of the garden.\n\nTwo. Look out of the window.',
  ],
  'one line with such words': [
    'One.',
    'One. We think of the garden in May.',
    'One. Look out of the window.',
    'One. We think of the garden in May. Look out of the window.',
  ],
  'two parts with one heading': [
    'Peas\n\nBeans',
    'Peas\n\n## To do\n\nDig\n\nBeans',
    'Peas\n\nBeans\n\n## To do\n\nSow',
    'Peas\n\n## To do\n\nDig\n\nBeans\n\n## To do\n\nSow',
  ],
  'two items that say much the same': [
    '- a\n- b\n- c',
    '- a\n- Call Smith about the beans\n- b\n- c',
    '- a\n- b\n- Call Jones about the beans\n- c',
    '- a\n- Call Smith about the beans\n- b\n- Call Jones about the beans\n- c',
  ],
  'the same words': ['We eat at 7', 'We eat at 8', 'We eat at 6', null],
  'a number': ['We eat at 7', 'We eat at 1', 'We eat at 11', null],
  'the same change': ['We eat at 7', 'We eat at 8', 'We eat at 8', 'We eat at 8'],
  'a text that arrives twice, mended': [
    'We buy cake.',
    'We buy cake. And bread today.',
    'We buy cake. And brad today.',
    null,
  ],
  'a line that the other deleted': ['One.\n\nTwo.\n', 'One.\n', 'One.\n\nTwo is typed on.\n', null],
};

test.each(Object.entries(CASES))('two change %s', (_, [base, ours, theirs, joined]) => {
  expect(mergeTexts(base, theirs, ours)).toBe(joined);
});
