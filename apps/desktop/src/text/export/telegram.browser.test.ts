/*
 * Runs Markdown through the note parser and the Telegram export, and checks the text, the entities
 * and the summary that come out. The message helper cuts each entity's stretch out of the text, so
 * a wrong offset shows up as wrong words. The last test covers the conversion of strike marks,
 * which works on strings and needs no parsed note.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { expect, test } from 'vitest';
import { buildTelegramExport } from './telegram-entities';
import { markdownToTelegramStrike, telegramToMarkdownStrike } from './telegram-md';

const { parse } = await noteMarkdown();
const exported = (markdown: string) => buildTelegramExport(parse(markdown), markdown);
/** The message's text, and what each entity covers in it. */
const message = (markdown: string) => {
  const { text, entities } = exported(markdown);
  return [text, ...entities.map(({ type, offset, length }) => `${type}:${text.slice(offset, offset + length)}`)];
};

test('offsets count UTF-16 units', () => {
  // The backslash before the line feed makes a hard break. The emoji fills units 3 and 4, so "c"
  // begins at 5, not at 4.
  expect(exported('a\\\n**b**😀**c**')).toMatchObject({
    text: 'a\nb😀c',
    entities: [
      { type: 'bold', offset: 2, length: 1 },
      { type: 'bold', offset: 5, length: 1 },
    ],
    entitiesSummary: 'bold×2',
  });
});

// The second code block is empty and leaves neither a line feed nor an entity, and a rule alone
// gives an empty message.
test.each([
  ['one\n\n# **two**', ['one\ntwo', 'bold:two']],
  ['***~~all~~*** `code`', ['all code', 'bold:all', 'italic:all', 'strikethrough:all', 'code:code']],
  ['> one\n>\n> *two*', ['one\ntwo', 'italic:two', 'blockquote:one\ntwo']],
  ['- one\n  - two\n  - **three**\n- four', ['one\ntwo\nthree\nfour', 'bold:three']],
  ['see [[Plans/Sea|the plan]], ![a map](map.png)', ['see the plan,\na map']],
  ['| a | b |\n| - | - |\n| c | d |', ['a\nb\nc\nd']],
  ['```js\nlet a;\n\nlet b;\n```\n\n```\n```', ['let a;\n\nlet b;', 'pre:let a;\n\nlet b;']],
  ['---', ['']],
  ['<u>now</u> <span class="tg-spoiler">hid</span>', ['now hid', 'underline:now', 'spoiler:hid']],
])('%j reads well as a message', (markdown, expected) => {
  expect(message(markdown)).toEqual(expected);
});

test('a link has its address, and code its language', () => {
  const { entities, entitiesSummary } = exported('[site](https://example.org)\n\n```js\n1\n```');
  expect(entities).toEqual([
    { type: 'text_link', offset: 0, length: 4, url: 'https://example.org' },
    { type: 'pre', offset: 5, length: 1, language: 'js' },
  ]);
  expect(entitiesSummary).toBe('text_link×1, pre×1');
});

test('struck text goes there and back', () => {
  // A single "~" inside a struck stretch stays as it is.
  expect(markdownToTelegramStrike('a ~~b ~ c~~ ~~d~~')).toBe('a ~b ~ c~ ~d~');
  // Text that already has double signs isn't doubled again, and a pair split by a line feed isn't
  // taken for a strike.
  expect(telegramToMarkdownStrike('a ~b~ ~~c~~ ~d\ne~')).toBe('a ~~b~~ ~~c~~ ~d\ne~');
});
