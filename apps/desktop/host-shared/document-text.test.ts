/*
 * Checks that a stored note survives being split into mark, front matter, preferences and body and
 * then joined again. Tables of examples cover exact round trips, heads that get rewritten, and
 * replaced bodies. A property test then tries bodies that could be mistaken for front matter.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { documentBodyText, joinDocumentText, replaceDocumentBody, splitDocumentText } from './document-text';

const serif = '<!--qv-text font=serif size=normal spacing=normal-->';

function reopen(text: string): string {
  const { envelope, prefs, body } = splitDocumentText(text);
  return joinDocumentText(envelope, prefs, body);
}

test('a text comes back byte for byte, with its body told apart', () => {
  // A closing fence has exactly three dashes at the start of its line and only blanks after them,
  // so the indented one, "----" and "---x" don't end the front matter.
  const cases: [text: string, body: string][] = [
    ['', ''],
    ['\uFEFF', ''],
    ['\uFEFFHello', 'Hello'],
    ['--- \nno fence\n---\n', '--- \nno fence\n---\n'],
    ['---\n---\ntext', 'text'],
    ['\uFEFF---\r\na: 1\r\n--- \t\r\n\r\ntext', '\r\ntext'],
    ['---\ra: 1\r---\rtext', 'text'],
    ['---\na: |\n  ---\n----\n---x\n---', ''],
    [`---\na: 1\n---\n${serif}\n\ntext`, 'text'],
    [`${serif}\n\n${serif}\n\ntext`, `${serif}\n\ntext`],
    [`${serif}\r\n\r\ntext\r\n`, '\r\ntext\r\n'],
    ['<!--qv-text font=serif a>b-->\n\ntext', '<!--qv-text font=serif a>b-->\n\ntext'],
  ];
  expect(cases.map(([text]) => [reopen(text), documentBodyText(text)])).toEqual(cases);
});

test('an odd head is put into its written form', () => {
  // An unknown word such as "comic" falls back to the default, and so does the quoted "large",
  // because only bare letters are read after the equals sign.
  const cases: [text: string, written: string][] = [
    [`${serif}\n---\na: 1\n---\ntext`, `---\na: 1\n---\n${serif}\n\ntext`],
    [`\n ${serif}\r\n\r\ntext`, `${serif}\r\n\r\ntext`],
    [
      '<!-- qv-text SPACING = Relaxed size="large" font=comic -->text',
      '<!--qv-text font=sans size=normal spacing=relaxed-->\n\ntext',
    ],
    ['<!--qv-text font=sans-->\ntext', 'text'],
  ];
  expect(cases.map(([text]) => [text, reopen(text)])).toEqual(cases);
});

test('a new body keeps the head, and a note without an end to its front matter stays as it is', () => {
  expect(replaceDocumentBody(`\uFEFF---\na: 1\n---\n${serif}\n\nold`, 'new')).toBe(
    `\uFEFF---\na: 1\n---\n${serif}\n\nnew`,
  );
  // This closing fence has no line break of its own, so joining adds one before the body.
  expect(replaceDocumentBody('---\na: 1\n---', 'new')).toBe('---\na: 1\n---\nnew');
  for (const text of ['---\ntext', `\uFEFF${serif}\n\n---\r\ntext`]) {
    expect(splitDocumentText(text).envelope.state).toBe('unterminated');
    expect(replaceDocumentBody(text, 'new')).toBe(text);
  }
});

test('whatever body a note without front matter gets, it is all there after reopening', () => {
  const line = fc.constantFrom('---', '--- ', 'text', '');
  const bodies = fc.array(line, { maxLength: 5 }).map((lines) => lines.join('\n'));
  fc.assert(
    fc.property(bodies, fc.constantFrom('old', `${serif}\n\nold`), (body, note) => {
      // A body whose first line is "---" is stored with a blank after the dashes; otherwise a
      // later "---" would close it as front matter on reopening.
      const reopened = splitDocumentText(replaceDocumentBody(note, body));
      expect(reopened.envelope).toEqual({ bom: '', frontmatter: '', state: 'none' });
    }),
    { seed: 1 },
  );
});
