/**
 * Texts that are no prose: those that people have, and those that somebody made to hurt. Each has to open, and take a key,
 * within three times what prose of its length needs.
 */
const LONG = 1_000_000;

/**
 * These are fourteen words, and word() takes its remainder by that length, so adding or dropping
 * one changes nearly every text built here.
 */
const WORDS = 'harbour a letter from the mill and seven boats came back late on Monday'.split(' ');

/**
 * Each entry is a function, so a text of a million characters is built only when its entry is
 * called. `satisfies` checks the entries yet keeps their names as literal keys.
 */
export const unusualTexts = {
  'short lines': () => fill(LONG, (index) => `${words(index, 3 + (index % 5))}\n`),
  'a mail thread': () =>
    fill(LONG, (index) => {
      // The depth of quoting changes every twelve pieces: indexes 0 to 11 get one sign, 48 to 59
      // get five, and 60 starts again with one.
      const signs = '>'.repeat(1 + (Math.floor(index / 12) % 5));
      if (index % 12 === 0)
        return `>\n${signs} On Monday, ${word(index)} <${word(index)}@example.org> wrote:\n${signs}\n`;
      return index % 4 === 0 ? `${signs}\n` : `${signs} ${words(index, 9)}\n`;
    }),
  'a log': () => log(LONG),
  /** 5,000 lines, each a paragraph. */
  'a log in a file of plain text': () => log(375_000),
  'a table': () =>
    `| Hour | Place | Words |\n| --- | --- | --- |\n${fill(LONG, (index) => `| ${index} | ${word(index)} | ${words(index, 6)} |\n`)}`,
  'a paragraph of links': () => fill(LONG, (index) => `[${word(index)} ${index}](https://example.org/${index}) `),
  'data in one line, 95 KB': () => code('json', `[${fill(95_000, dataRow)}0]`),
  'data in one line, 287 KB': () => code('json', `[${fill(287_000, dataRow)}0]`),
  'data in lines': () => code('json', `[${fill(287_000, (index) => `${dataRow(index)}\n`)}0]`),
  '50,000 tabs': () => `a${'\t'.repeat(50_000)}b\n`,
  'brackets in a row': () => '[a]'.repeat(8_000),
  'links without an end': () => '[a]('.repeat(6_000),
  'templates in C++': () => code('cpp', 'a<b('.repeat(25_000)),
  'parentheses in TypeScript': () => code('typescript', '(a'.repeat(50_000)),
  'comments without an end': () => 'a <!-- '.repeat(14_000),
  'empty lines': () => `a${'\n'.repeat(100_000)}b\n`,

  // Five more: an outline, subtitles and a picture inside the text; a word without end, and letters with thousands of accents.
  'an outline': () => fill(LONG, (index) => `${'  '.repeat(index % 4)}- ${words(index, 5)}\n`),
  subtitles: () => fill(LONG, (index) => `${index + 1}\n00:12:07,000 --> 00:12:09,500\n${words(index, 6)}\n\n`),
  'a picture in the text': () =>
    `A map.\n\n![map](data:image/png;base64,${'iVBORw0KGgo'.repeat(LONG / 11)})\n\nIts end.\n`,
  'a word without end': () => 'harbour'.repeat(LONG / 7),
  'letters with thousands of accents': () => fill(200_000, () => `a${'\u0301\u0323'.repeat(1_000)} `),
} satisfies Record<string, () => string>;

/**
 * The remainders are added to 10 so that day and minute keep two digits: index 25 gives day 15 and
 * minute 35.
 */
function log(chars: number): string {
  return fill(chars, (index) => {
    const time = `2024-05-${10 + (index % 20)} 12:${10 + (index % 50)}:07`;
    return `${time} [info] worker_${index % 9}: ${words(index, 6)} (${index} ms)\n`;
  });
}

/**
 * Adds whole pieces until the length is reached, so the text may run over by part of the last one.
 * A piece must not stay empty, or the loop would never end.
 */
function fill(chars: number, piece: (index: number) => string): string {
  let text = '';
  for (let index = 0; text.length < chars; index += 1) text += piece(index);
  return text;
}

/**
 * Index 0 gives place 0, index 1 place 7, and index 8 gives (56 + 1) % 14 = 1. Nothing is random,
 * so every run measures the same text.
 */
function word(index: number): string {
  return WORDS[(index * 7 + Math.floor(index / 8)) % WORDS.length] ?? '';
}

function words(index: number, count: number): string {
  return Array.from({ length: count }, (_, at) => word(index * 3 + at)).join(' ');
}

function dataRow(index: number): string {
  // Every row ends with a comma, which is why the callers put a 0 before the closing bracket:
  // without it the list would not be valid JSON.
  return `{"id":${index},"name":"${word(index)}","tags":["a","b"],"at":${index * 17.5},"ok":true},`;
}

function code(language: string, text: string): string {
  return `\`\`\`${language}\n${text}\n\`\`\`\n`;
}
