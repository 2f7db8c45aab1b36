/** The notes that are measured, by the names that the tables show. */
import { longNote } from '@dev/testing/long-note';
import { unusualTexts } from './unusual-texts';

/**
 * Every entry is a function, so a long text is built when it is called for and not on import. The
 * satisfies check keeps the exact names, from which DocumentName is made.
 */
export const documents = {
  '1,000,000 characters': () => longNote(1_000_000),
  '200,000 characters': () => longNote(200_000),
  '95,000 characters': () => longNote(95_000),
  '20,000 characters': () => longNote(20_000),
  '2,000 characters': () => longNote(2_000),
  '1,000,000 characters without headings': () => longNote(1_000_000).replace(/^## /gm, ''),
  '1,000,000 characters with a link definition': () =>
    `${longNote(1_000_000)}See [the mill][mill].\n\n[mill]: https://example.org\n`,
  'a list of 2,000 items': () => `A list.\n\n${lines(2_000, (item) => `- item ${item} with *some* words`)}\nIts end.\n`,
  'a table of 200 rows': () =>
    `A table.\n\n| Hour | Place | Words |\n| --- | --- | --- |\n${lines(200, (row) => `| ${row} | Mill | some *more* words |`)}\nIts end.\n`,
  ...unusualTexts,
} satisfies Record<string, () => string>;

export type DocumentName = keyof typeof documents;

/**
 * Numbers start at 1, and each line brings its own newline. The further newline in the texts above
 * leaves a blank line, without which "Its end." would belong to the last item or row.
 */
function lines(count: number, line: (number: number) => string): string {
  return Array.from({ length: count }, (_, index) => `${line(index + 1)}\n`).join('');
}
