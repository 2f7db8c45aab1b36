/*
 * Checks how the headings of a section are moved below its title, and what is refused. Notes are
 * written on one line with a slash for each line break, and the helper turns them back and forth,
 * so a row shows the note before and after. The later test needs real line breaks, as its closing
 * tags contain slashes.
 */
import { expect, test } from 'vitest';
import { groupUnderHeading, type GroupRequest } from './heading-groups';

/**
 * Gives the new text, or the refusal code in its place, so one column can hold either outcome.
 */
const group = (lines: string, request: GroupRequest) => {
  const result = groupUnderHeading(lines.replaceAll('/', '\n'), request);
  return result.ok ? result.text.replaceAll('\n', '/') : result.code;
};

// With level 9 the title stops at 5, which leaves level 6 for what is inside. In the case with at
// 6 the two titles start at 0 and 4, so the second is nearer.
test.each<[string, string, GroupRequest, string]>([
  ['headings go below the title', '## A/## B/### C', { heading: 'a' }, '## A/### B/#### C'],
  ['nothing moves that is below already', '## A/### B/#### C', { heading: 'A' }, '## A/### B/#### C'],
  ['the lowest level is the end', '# A/# B/###### C', { heading: 'A' }, '# A/## B/###### C'],
  ['a level is kept to what there is', '# A/# B', { heading: 'A', level: 9 }, '##### A/###### B'],
  ['half a level is none', '# A/# B', { heading: 'A', level: 1.5 }, '# A/## B'],
  ['the section ends where one says', '# A/# B/# C', { heading: 'A', until: '*c*' }, '# A/## B/# C'],
  ['code has no headings', '# A/~~~/# B/~~~~/# C', { heading: 'A' }, '# A/~~~/# B/~~~~/## C'],
  ['front matter has none', '---/# a/---/# A/# B', { heading: 'A' }, '---/# a/---/# A/## B'],
  ['an underlined heading gets signs', '# A//B/c/===/d', { heading: 'A' }, '# A//## B c/d'],
  ['the nearest of two', '# A/# A/# B', { heading: 'A', at: 6 }, '# A/# A/## B'],
  ['a place in the line', '# A/# B', { at: 3 }, '# A/## B'],
  ['two with one text', '# A/# A', { heading: 'A' }, 'heading_ambiguous'],
  ['a place in the text', '# A/b', { at: 5 }, 'at_not_on_heading'],
  ['an end that is none', '# A', { heading: 'A', until: 'B' }, 'until_not_found'],
  ['no title', '# A', {}, 'heading_required'],
  ['an unknown title', '# A', { heading: 'B' }, 'heading_not_found'],
])('%s', (_case, text, request, expected) => {
  expect(group(text, request)).toBe(expected);
});

test('a fold that would hide more is left open, and one that is there is kept', () => {
  const [deeper, folded] = [
    '# A\n\n## B\n',
    '<div data-qv-collapsed="true" data-qv-fold="2">\n\n# A\n\n</div>\n\n# B\n',
  ];
  expect(groupUnderHeading(deeper, { heading: 'A', until: 'B', collapse: true })).toMatchObject({
    text: deeper,
    collapsed: false,
    note: expect.stringContaining('left open'),
  });
  expect(groupUnderHeading(folded, { heading: 'A', collapse: true })).toMatchObject({
    text: '<div data-qv-collapsed="true">\n\n# A\n\n</div>\n\n## B\n',
    collapsed: true,
  });
  // The wrapped title lies in the way of a section that has no end given. Candidates carry their
  // character offset, so each can be passed back as at.
  expect(groupUnderHeading(`# Z\n\n${folded}`, { heading: 'Z' })).toMatchObject({
    code: 'until_required',
    candidates: ['@0 # Z', '@54 # A', '@67 # B'],
  });
});
