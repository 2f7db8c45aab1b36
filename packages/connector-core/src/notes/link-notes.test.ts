/*
 * Checks that links are put into a note's text once and in the right place, and that the same
 * links are then found from the other side. The first cases feed results of `addNoteLinks` back
 * into it, so a second run must change nothing. The last test builds rows from texts with the
 * api-client's own readers and asks `noteBacklinks` how each row leads to a note.
 */
import { noteInternalReferences, noteWikiLinkTargets } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import { addNoteLinks } from './link-notes';
import { noteBacklinks } from './note-backlinks';

const PLAN = { id: '1', title: 'Plan [B] | notes' };
/**
 * Brackets of the title are escaped, but its bar is not: the first bar ends the target, later ones
 * belong to the title.
 */
const TOKEN = '[[quenvarlis:note:1|Plan \\[B\\] | notes]]';

test.each([
  ['at the end', 'a\n', `a\n\n${TOKEN}\n`],
  ['into an empty note', '', `${TOKEN}\n`],
  ['with the line breaks of the note', 'a\r\n', `a\r\n\r\n${TOKEN}\r\n`],
  ['under the heading for links', '## *Enlaces*\n\na\n\n## Next', `## *Enlaces*\n\na\n\n${TOKEN}\n\n## Next`],
  [
    'before a folded heading',
    '# Links\n\n<div data-qv-collapsed="true">\n\n# Next\n\n</div>\n',
    `# Links\n\n${TOKEN}\n\n<div data-qv-collapsed="true">\n\n# Next\n\n</div>\n`,
  ],
  ['beside a link that is code', `\`${TOKEN}\``, `\`${TOKEN}\`\n\n${TOKEN}\n`],
])('a link goes %s, once', (_case, text, expected) => {
  // The same note is asked for twice in one call: the first goes to `added`, the second to
  // `already`.
  const linked = addNoteLinks(text, [PLAN, PLAN]);
  expect(linked).toMatchObject({ text: expected, added: [PLAN], already: [PLAN] });
  expect(addNoteLinks(expected, [PLAN])).toMatchObject({ text: expected, added: [], already: [PLAN] });
});

test('a link by title is one, and what is no Markdown stays as it is', () => {
  expect(addNoteLinks('See [[plan#Goals|the goals]].', [{ id: '2', title: 'Plan' }])).toMatchObject({ added: [] });
  // The "<" in the title is the case for which `addNoteLinks` also searches the text for the token
  // itself.
  const odd = { id: '3', title: 'a < b' };
  const once = addNoteLinks('x > y', [odd]);
  expect(once.ok && addNoteLinks(once.text, [odd])).toMatchObject({ already: [odd] });
  expect(addNoteLinks('<p>old</p>', [PLAN])).toMatchObject({ code: 'legacy_html' });
  expect(addNoteLinks('```\na', [PLAN])).toMatchObject({ code: 'unsafe_content' });
});

test('a note knows who links to it, by its id or by a title that only it has', () => {
  const row = (id: string, title: string, text: string) => ({
    id,
    title,
    links: noteWikiLinkTargets(text),
    internalReferences: noteInternalReferences(text),
  });
  // Row 2 has both a link by id and a reference, and is expected once, as `link`. Row 4 shows that
  // blanks and case in a title don't count.
  const rows = [
    row('1', PLAN.title, ''),
    row('2', 'A', `[[Other]] ${TOKEN} [x](quenvarlis://ref/v1/note/1)`),
    row('3', 'Goals', '[x](quenvarlis://ref/v1/note/1)'),
    row('4', 'B', '[[ goals ]]'),
  ];
  const viaOf = (id: string, title: string) =>
    noteBacklinks(rows, { id, title }).backlinks.map((one) => [one.id, one.via]);
  expect(viaOf('1', PLAN.title)).toEqual([
    ['2', 'link'],
    ['3', 'reference'],
  ]);
  expect(viaOf('3', 'Goals')).toEqual([['4', 'title_link']]);
  // A second note titled "GOALS" makes the title ambiguous, so row 4 no longer counts.
  expect(noteBacklinks([...rows, row('5', 'GOALS', '')], { id: '3', title: 'Goals' })).toEqual({
    backlinks: [],
    sameTitle: 1,
  });
});
