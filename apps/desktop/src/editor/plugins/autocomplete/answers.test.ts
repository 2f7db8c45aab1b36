/*
 * Checks in tables how an answer is stripped, cleaned, kept or dropped, what of it is shown behind
 * the caret, and which language is detected. The rows pair inputs with the expected result. The
 * functions get plain strings, so neither an editor nor a network is set up.
 */
import { describe, expect, test } from 'vitest';
import {
  cleanCompletionText,
  dropMetaReply,
  dropRepeatedLine,
  keepOnlyKnownFacts,
  stripBlockMarkers,
} from './answer-filters';
import { detectCompletionLanguage } from './completion-language';
import { cursorAnchor, ghostDisplayText } from './ghost-display';

// The cut keeps 279 characters and adds the ellipsis, 280 in all. A leading space survives, and a
// line break with the spaces around it becomes one space, while a double space within a line
// stays.
test.each([
  ['x'.repeat(300), `${'x'.repeat(279)}…`],
  ['“milk and bread”', 'milk and bread'],
  [' milk\n and  bread', ' milk and  bread'],
  ['```js\na\n```\nmilk', 'milk'],
  ['—!', ''],
])('%j is cleaned to %j', (answer, text) => expect(cleanCompletionText(answer)).toBe(text));

// The first row skips the blank line and loses both bullet and checkbox. A paragraph comes back
// whole, marks and second line included.
test.each([
  ['list', '\n- [ ] buy milk\n- bread', 'buy milk'],
  ['list', '12. twelve', 'twelve'],
  ['heading', '## Plans\nWe go', 'Plans'],
  ['table', '| five |', 'five'],
  ['paragraph', '- a\nb', '- a\nb'],
] as const)('in a %s, %j is %j', (kind, answer, text) => expect(stripBlockMarkers(answer, { kind })).toBe(text));

// "gra" is finished to "grandiose", but where it already stands earlier as a word, "granted"
// starts a new one.
describe('what is shown behind the words that stand there', () => {
  test.each([
    ['Compré pan y', 'pan y leche', ' leche'],
    ['Compré pan y', 'leche', ' leche'],
    ['Compré pan y ', ' leche', 'leche'],
    ['The view is gra', 'grandiose here', 'ndiose here'],
    ['The gra is green, gra', 'granted', ' granted'],
    ['We went home.', 'we stayed there', ' We stayed there'],
    ['We went home. ', 'we stayed there', 'We stayed there'],
    ['Bread,', 'milk', ' milk'],
    ['at the end of the', 'end of the day', ' day'],
    ['We like ', '<b>tea</b> &amp; cake', 'tea & cake'],
    ['私は', '猫です', '猫です'],
    ['(so)', 'we left', ' we left'],
    ['We left', 'we left', ''],
  ])('"%s" and "%s": "%s"', (before, answer, text) => expect(ghostDisplayText(answer, before)).toBe(text));

  // A trailing space or an overlong last word leaves no anchor, and words of an earlier line don't
  // count.
  test.each([
    ['Compré pan y', 'pan y'],
    ['Compré pan ', ''],
    ['a\nword', 'word'],
    [`${'x'.repeat(30)} yes`, 'yes'],
    ['x'.repeat(40), ''],
  ])('the anchor of "%s" is "%s"', (before, anchor) => expect(cursorAnchor(before)).toBe(anchor));
});

// Only kept or dropped is compared. "1,200" and "2,200" must be read as 1200 and 2200: split at
// the comma, both would give 200 and pass. A single digit without a dollar sign is not checked.
test.each([
  ['It costs $1,200', 'or 1200 in all', true],
  ['It costs $1,200', 'or $1,200 in all', true],
  ['It costs $1,200', 'or 1,500 in all', false],
  ['It costs 1,200', 'or 2,200 in all', false],
  ['Cuesta $1.500', 'o $1.900 en total', false],
  ['It costs $1.50', 'or $2.50 in all', false],
  ['Room 5', 'for 7 nights', true],
  ['In 2027', 'until 2029', false],
  ['Sum 00/100', 'of 100', false],
  ['We asked claude', 'and Claude said', true],
  ['We asked them', 'and OpenAI said', false],
  ['We asked them', 'to move the cursor', true],
])('of "%s" it may be said "%s": %s', (context, answer, isKnown) =>
  expect(keepOnlyKnownFacts(context, answer) !== '').toBe(isKnown),
);

// "The text ends here" goes because the context never mentions a text; "house" is no such subject,
// so that sentence stays.
test.each([
  ['Here is the continuation: milk', ''],
  ['Aquí tienes una sugerencia: leche', ''],
  ['Hmm, milk', ''],
  ['Let me think about it', ''],
  ['as text_before says', ''],
  ['by the STYLE_RULE', ''],
  ['The text ends here', ''],
  ['La nota termina aquí', ''],
  ['Here is where we live', 'Here is where we live'],
  ['The house ends here', 'The house ends here'],
])('"%s" gives "%s"', (answer, text) => expect(dropMetaReply(answer, 'We bought bread')).toBe(text));

// The answer is judged together with the words before it: "- buy" and " milk" make "buy milk",
// which stands above, while "sell milk" is new.
test.each([
  ['- buy milk\n- buy', ' milk', ''],
  ['- buy milk and some bread\n- buy milk and some', '', ''],
  ['- buy milk\n- sell', ' milk', ' milk'],
])('below the lines %j, "%s" gives "%s"', (before, answer, text) =>
  expect(dropRepeatedLine(before, answer, '')).toBe(text),
);

// "ñ" and "я" decide by themselves, "the" and "and" are just enough votes, and "123" has no words,
// so the fallback stays.
test.each([
  ['El niño', 'en', 'es'],
  ['the bread and milk', 'es', 'en'],
  ['123', 'es', 'es'],
  ['der Hund und die Katze, the cat', 'en', 'de'],
  ['я', 'en', 'ru'],
])('"%s" is written, or else in %s, in %s', (before, fallback, language) =>
  expect(detectCompletionLanguage(before, '', fallback)).toBe(language),
);
