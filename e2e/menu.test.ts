/** Every function of the app's menus, on one note: what it changes, and that it changes nothing else. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote, select } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

const TABLE = `| Item | Price |
| ---- | ----- |
| b | 2 |
| a | 10 |`;
/** Rows that only change their places keep their spelling. */
const SORTED = TABLE.replace('| b | 2 |\n| a | 10 |', '| a | 10 |\n| b | 2 |');

const NOTE = `Plain **bold** words here

## Heading two

A *red* word

- first
- second
- [ ] third

Between

3. three
4. four

Above

1. again

\`\`\`js
let code;
\`\`\`

> [!info] Careful

See [a page](https://example.org) there

![A hut](/media/hut.png "Hut quenvarlis-drawing:7")

${TABLE}

The end
`;

let hand: PhoneInHand;
let page: Page;
beforeAll(async () => {
  hand = await phoneWithNote(NOTE);
  page = await hand.open();
});
afterAll(() => hand.close());

/** A fresh note with these words selected; answers what the page tells the app about the command, all but its edits. */
async function run(selected: string, id: string, fields: object = {}): Promise<object[]> {
  // What the app doesn't know yet would stay in the note.
  await command(page, 'flush');
  await command(page, 'content', { value: NOTE });
  await select(page, selected);
  await page.evaluate(() => void (messagesToApp.length = 0));
  await command(page, id, fields);
  return (await messagesOf(page)).map(({ payload }) => payload);
}

const purple = { key: 'textColor', value: '#7048e8' };

/** As the editor writes a table that was changed; the cells are given as wide as they come out. */
function table(header: string, ...rows: readonly string[]): string {
  return [header, header.replace(/[^|]/g, '-').replace(/-\|-/g, ' | '), ...rows].map((row) => `| ${row} |`).join('\n');
}

const TOGGLE = `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">

<br />

</details>`;

/** What the function needs, what is selected, and how one stretch of the note reads before and after. */
test.each<[id: string, selected: string, before: string, after: string, fields?: object]>([
  ['AND-055', 'words', 'words here', '**words** here'],
  ['AND-055', 'bold', '**bold**', 'bold'],
  ['AND-056', 'words', 'words here', '*words* here'],
  ['AND-057', 'words', 'words here', '<u>words</u> here'],
  ['AND-058', 'words', 'words here', '~~words~~ here'],
  ['AND-059', 'words', 'words here', '<sub>words</sub> here'],
  ['AND-060', 'words', 'words here', '<sup>words</sup> here'],
  ['AND-061', 'words', 'words here', 'Words here'],
  ['AND-062', 'words', 'words here', '<span style="color:teal">words</span> here', { value: 'teal' }],
  ['AND-063', 'words', 'words here', '<mark style="background-color:#fbbf24">words</mark> here'],
  ['AND-069', 'words', 'words here', '<span class="tg-spoiler">words</span> here'],
  ['AND-071', 'words', 'words here', '`words` here'],
  ['AND-083', 'words', 'words here', '<span style="font-family:serif">words</span> here', { value: 'serif' }],
  ['AND-084', 'words', 'words here', '<span style="font-size:20px">words</span> here', { value: 'large' }],

  ['AND-064', 'Bet|ween', 'Between', '* Between'],
  ['AND-064', 'fir|st', '- first\n- ', 'first\n\n- '],
  ['AND-065', 'The |end', 'The end', '1. The end'],
  ['AND-066', 'Bet|ween', 'Between', '* [ ] Between'],
  ['AND-067', 'sec|ond', '- first\n- second\n- [ ]', '- first\n\nsecond\n\n- [ ]'],
  ['AND-068', 'sec|ond', '- second', '  - second'],
  ['AND-070', 'Bet|ween', 'Between', '> Between'],
  ['AND-075', 'Heading| two', '## Heading two', 'Heading two'],
  ['AND-076', 'Bet|ween', 'Between', '### Between', { value: '3' }],
  ['AND-076', 'Heading| two', '## Heading two', 'Heading two', { value: 'x' }],
  ['AND-077', 'aga|in', '1. again', '1. again'],
  ['AND-078', 'thr|ee', '3. three\n4. four', '1. three\n2. four'],
  ['AND-080', 'Bet|ween', 'Between', '<div data-align="center" style="text-align:center">\n\nBetween\n\n</div>'],
  ['AND-081', 'Bet|ween', 'Between', '<div data-align="right" style="text-align:right">\n\nBetween\n\n</div>'],
  ['AND-082', 'Bet|ween', 'Between', '<div data-align="justify" style="text-align:justify">\n\nBetween\n\n</div>'],
  ['AND-079', 'Bet|ween', 'Between', 'Between'],

  ['AND-088', 'Bet|ween', 'Between', '## Between'],
  ['AND-088', 'Heading| two', '## Heading two', '## Heading two'],
  ['AND-089', 'Bet|ween', 'Between', '```\nBetween\n```'],
  ['AND-092', 'Between|', 'Between', 'Between\n\n***'],
  ['AND-094', 'words', 'words', '[words](https://example.org/a)', { value: 'https://example.org/a' }],
  ['AND-097', 'a p|age', '[a page](https://example.org)', 'a page'],
  ['AND-159', 'words', 'words', '[[quenvarlis:note:n1|Plan]]', { value: 'n1', title: 'Plan' }],
  ['AND-159', 'words', 'words', '[[quenvarlis:note:n1|Plan B]]', { value: 'n1', title: 'Plan\nB' }],
  ['AND-098', 'Bet|ween', '- first\n- second\n- [ ] third\n\nBetween', 'Between\n\n- first\n- second\n- [ ] third'],
  ['AND-099', 'Plain|', 'Plain **bold** words here\n\n## Heading two', '## Heading two\n\nPlain **bold** words here'],
  ['AND-100', 'Bet|ween', 'Between', 'Between\n\nBetween'],
  ['AND-101', 'Bet|ween', 'Between\n\n', ''],
  ['AND-1254', 'thi|rd', '[ ] third', '[x] third'],
  ['AND-1260', 'let| code', '```js', '```typescript', { value: 'typescript' }],
  ['AND-1262', 'Care|ful', '[!info]', '[!tip]', { value: 'tip' }],

  ['AND-103', 'red', '*red*', '<span style="color:#7048e8">red</span>', { operations: [purple] }],
  ['AND-103', 'red', '*red*', '<mark style="background-color:#fbbf24">red</mark>', { value: 'Pendiente' }],
  ['AND-104', 'red', 'A *red* word', '`A red word`', { value: 'Código' }],
  ['AND-105', 'red', '*red*', 'red'],
  ['AND-090', 'Between|', 'Between', `Between\n\n${TOGGLE}`],
  ['AND-091', 'Between', 'Between', '> [!tip]\n> Between'],
  ['AND-1258', 'Between|', 'Between', 'Between'],

  ['AND-171', '1|0', TABLE, table('Item | Price', 'b    | 2    ', 'a    | 10   ', '     |      ')],
  ['AND-171', 'It|em', TABLE, table('Item | Price', '     |      ', 'b    | 2    ', 'a    | 10   '), { after: false }],
  ['AND-172', '1|0', TABLE, table('Item | Price', 'b    | 2    ')],
  [
    'AND-173',
    'It|em',
    TABLE,
    table('Item |    | Price', 'b    |    | 2    ', 'a    |    | 10   ').replace('--- | --', '--- | :-'),
  ],
  ['AND-174', '1|0', TABLE, table('Item', 'b   ', 'a   ')],
  [
    'AND-175',
    '1|0',
    TABLE,
    table('Item | Price', 'b    |     2', 'a    |    10').replace('- |\n', ': |\n'),
    { value: 'right' },
  ],
  ['AND-176', '1|0', TABLE, table('Item | Price', 'b    | 2    ', 'a    | 10   ', 'Σ    |      ')],
  ['AND-177', '1|0', TABLE, TABLE],
  ['AND-178', '1|0', TABLE, TABLE],
  ['AND-179', '1|0', `${TABLE}\n\n`, ''],
  [
    'AND-181',
    '1|0',
    TABLE,
    table('Item | Price      ', 'b    | 2          ', 'a    | =SUM(B1:B1)'),
    { value: 'B1:B1' },
  ],
  [
    'AND-182',
    '1|0',
    TABLE,
    table('Item | Price      ', 'b    | 2          ', 'a    | 10         ', 'Σ    | =AVERAGE(B)'),
  ],
  ['AND-183', '1|0', TABLE, table('Item | Price  ', 'b    | 2      ', 'a    | 10     ', 'Σ    | =MIN(B)')],
  ['AND-184', '1|0', TABLE, table('Item | Price  ', 'b    | 2      ', 'a    | 10     ', 'Σ    | =MAX(B)')],
  ['AND-185', '1|0', TABLE, table('Item | Price    ', 'b    | 2        ', 'a    | 10       ', 'Σ    | =COUNT(B)')],
  ['AND-186', '1|0', TABLE, table('Item | Price   ', 'b    | 2       ', 'a    | =MAX(B1)'), { value: 'B1', fn: 'MAX' }],
  [
    'AND-187',
    '1|0',
    TABLE,
    TABLE.replace('2 |', '$2,0 |').replace('10 |', '$10,0 |'),
    { value: '1', type: 'currency' },
  ],
  ['AND-188', '1|0', TABLE, TABLE.replace('2 |', '2,0 |').replace('10 |', '10,0 |'), { value: 1 }],
  ['AND-188', 'Bet|ween', 'Between', 'Between', { value: 1 }],
  ['AND-189', '1|0', TABLE, SORTED, { descending: true }],
  ['AND-190', '1|0', TABLE, SORTED],
  ['AND-191', '1|0', TABLE, '| Price | Item |\n| ---- | ----- |\n| 2 | b |\n| 10 | a |'],
  ['AND-192', '1|0', `${TABLE}\n\nThe end`, `The end\n\n${TABLE}`, { down: true }],
  ['AND-193', 'Between|', 'Between', 'Between\n\n|    |\n| :- |\n|    |', { rows: 2, cols: 1 }],
  ['AND-1263', '1|0', TABLE, TABLE, { value: 20 }],
  [
    'AND-1264',
    '1|0',
    TABLE,
    table('Item | fx Price = 2 + 1', 'b    | 2               ', 'a    | 10              '),
    { value: '2 + 1' },
  ],
  ['AND-120', 'words', 'words', 'wørds', { value: 'wørds' }],
])('%s on %j', async (id, selected, before, after, fields) => {
  const told = await run(selected, id, fields);
  expect(told).not.toContainEqual(expect.objectContaining({ type: 'error' }));
  expect(await noteText(page)).toBe(NOTE.replace(before, () => after));
});

test.each<[id: string, selected: string, event: object, fields?: object]>([
  ['AND-106', 'red', { type: 'preset', operations: [{ key: 'italic' }] }],
  ['AND-114', 'bold', { type: 'clipboard', text: 'bold', cut: true, html: expect.stringContaining('<strong>') }],
  ['AND-115', 'bold', { type: 'clipboard', text: 'bold', cut: false, html: expect.stringContaining('<strong>') }],
  ['AND-116', 'bold', { type: 'clipboard', text: 'bold', cut: false, html: '' }],
  ['AND-1261', 'let| code', { type: 'clipboard', text: 'let code;', html: '' }],
  ['AND-094', 'words', { type: 'error', message: 'unsafe_link' }, { value: 'javascript:alert(1)' }],
  ['AND-1254', 'fir|st', { type: 'error', message: 'select_checkbox_first' }],
  ['AND-1260', 'words', { type: 'error', message: 'select_block_first' }],
  ['AND-180', '1|0', { type: 'formula', text: 'This cell has no formula.', issues: [] }],
  ['AND-1264', '1|0', { type: 'error', message: 'formula_required' }],
  ['AND-1265', 'words', { type: 'error', message: 'select_block_first' }],
  ['AND-159', 'words', { type: 'error', message: 'unsupported_editor_command' }, { title: 'Plan' }],
  ['AND-833', 'words', { type: 'error', message: 'unsupported_editor_command' }],
])('%s on %j tells the app, and changes nothing', async (id, selected, event, fields) => {
  expect(await run(selected, id, fields)).toContainEqual(expect.objectContaining(event));
  expect(await noteText(page)).toBe(NOTE);
});

test('a speaker turn has its name and a speaker of its own', async () => {
  await run('Between|', 'AND-093', { value: 'Ana' });
  expect(await noteText(page)).toMatch(/Between\n\n<div class="qv-turn" [^>]*data-speaker="[\w-]{36}" data-name="Ana"/);
});

test('selected blocks become a speaker turn with all that is in them', async () => {
  await run('See a page there', 'AND-093', { value: 'Ana' });
  const turn =
    /<div class="qv-turn" [^>]*data-name="Ana"[^>]*>\n\nSee \[a page\]\(https:\/\/example.org\) there\n\n<\/div>/;
  expect(await noteText(page)).toMatch(turn);
});

test('the line behind the last block, which is made when it is missing', async () => {
  await run('The end|', 'AND-1258');
  await page.keyboard.type('More');
  expect(await noteText(page)).toBe(`${NOTE}\nMore\n`);
  await select(page, 'Between|');
  await command(page, 'AND-1258');
  await page.keyboard.type('More ');
  expect(await noteText(page)).toContain('3. More three');
});
