/*
 * Feeds the line-by-line check texts that go over one of its limits, each beside similar ones that
 * must pass. The large harmless texts matter as much: a wrong true would show a normal note as
 * plain text.
 */
import { expect, test } from 'vitest';
import { exceedsParserLimits } from './parser-limits';

/**
 * Each level adds two blanks, which count as one: the line at level 100 has a nesting of 101, the
 * first over the limit.
 */
const nested = (depth: number) => Array.from({ length: depth }, (_, level) => `${'  '.repeat(level)}- item`).join('\n');

// Closing 2,000 open brackets costs 2,000 + 1,999 + … = 2,001,000 steps, over the million, while
// the log closes each at once and costs two a line. The 200 short rows lack 199 cells each, 39,800
// in all.
test.each([
  ['quotes 101 deep', '>'.repeat(101) + ' x', true],
  ['lists on one line', '- '.repeat(150) + 'x', true],
  ['lists by indentation', nested(120), true],
  ['unmatched brackets', '['.repeat(100_000), true],
  ['unmatched backticks', '` '.repeat(50_000), true],
  ['images in each other', '![a'.repeat(2_000) + '](b)'.repeat(2_000), true],
  ['formats in each other', '**a '.repeat(2_000) + ' a**'.repeat(2_000), true],
  ['comments without an end', 'a <!-- '.repeat(3_000), true],
  ['escaped brackets', '\\['.repeat(50_000), false],
  ['a long list of bold words', '- **a** and **b**\n'.repeat(10_000), false],
  ['links and formats one after another', '[a](b) *c* '.repeat(4_000), false],
  ['a log without blank lines', '[12:30] [info] some_long_name\n'.repeat(30_000), false],
  ['a deep but sane outline', nested(40), false],
  ['a long rule', '- '.repeat(160), false],
  ['JSON in a code block', `\`\`\`json\n${'[[1],[2]]\n'.repeat(10_000)}\`\`\`\n`, false],
  ['a wide table of short rows', `${'|a'.repeat(200)}|\n${'|-'.repeat(200)}|\n${'|\n'.repeat(200)}`, true],
  ['one long row in a narrow table', `> |a|\n> |-|\n${'> |b|\n'.repeat(200)}> ${'|c'.repeat(200)}|\n`, true],
  [
    'a large table without gaps',
    `${'|a'.repeat(60)}|\n${'|-'.repeat(60)}|\n${`${'| '.repeat(60)}|\n`.repeat(500)}`,
    false,
  ],
  ['many lines below a wide table', `${'|a'.repeat(60)}|\n${'|-'.repeat(60)}|\n\n${'word\n'.repeat(9_000)}`, false],
  ['many formats in many paragraphs', '*a* _b_ [c](d)\n\n'.repeat(20_000), false],
])('%s', (_name, text, exceeds) => {
  expect(exceedsParserLimits(text)).toBe(exceeds);
});
