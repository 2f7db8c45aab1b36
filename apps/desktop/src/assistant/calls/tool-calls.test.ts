import { list, integer, object, oneOfWords, text } from '@quenvarlis/action-registry';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { createAnswerFilter } from './answer-filter';
import { validateToolArguments } from './check-arguments';
import { givenTexts } from './given-texts';
import { parseToolArguments, toolCallFingerprint } from './tool-arguments';
import { stripPartialToolCallText, stripToolCallText, trailingToolCallBlocks } from './tool-call-text';

const NOTHING = givenTexts([]);
const archive = (id: string) =>
  `<tool_call>{"name":"run_registry_action","arguments":{"actionId":"notes.archive","input":{"id":"${id}"}}}</tool_call>`;

// Arguments

const NOTE = object({ id: text(1), limit: integer({ minimum: 1 }), whole: { type: 'boolean' }, fields: list(text()) }, [
  'id',
]);

test.each([
  ['{"id":"n1"}'],
  ['```json\n{"id":"n1"}\n```'],
  [JSON.stringify(JSON.stringify({ id: 'n1' }))],
  ['<parameter=id>n1</parameter>'],
  ['<parameter name="id">\nn1\n</parameter>'],
  ['<arg_key>id</arg_key>\n<arg_value>n1</arg_value>'],
  ['{"id":"n1"}\n{"id":"n1"}'],
])('%s means the same call', (raw) => {
  expect(parseToolArguments(raw, NOTE)).toEqual({ ok: true, args: { id: 'n1' } });
  expect(toolCallFingerprint('read_note', raw)).toBe(toolCallFingerprint('read_note', { why: 'x', id: 'n1' }));
});

test.each([
  ['{"id":"n1"} please'],
  ['[1]'],
  ['7'],
  ['{"id":'],
  [7],
  [`${`{"a":`.repeat(20_000)}1${`}`.repeat(20_000)}`],
])('%.20s is refused with an example of what is right', (raw) => {
  expect(parseToolArguments(raw, NOTE)).toMatchObject({
    error: expect.stringContaining('for example {"id":"..."}.'),
  });
  expect(toolCallFingerprint('read_note', raw)).toContain('read_note:');
});

test('texts become what the schema asks for, and stay as they are where they could mean something else', () => {
  const read = (args: object) => parseToolArguments(JSON.stringify(args), NOTE);
  expect(read({ id: ' 12 ', limit: '12', whole: 'true', fields: '["a"]' })).toEqual({
    ok: true,
    args: { id: ' 12 ', limit: 12, whole: true, fields: ['a'] },
  });
  expect(read({ limit: '1e3' })).toMatchObject({ args: { limit: '1e3' } });
  for (const raw of [undefined, null, '', 'null', '""'])
    expect(parseToolArguments(raw, NOTE)).toEqual({ ok: true, args: {} });
});

test('what is wrong is told in six lines at most, each with its place', () => {
  const schema = object(
    {
      ids: list(text(2), 1, 8),
      kind: oneOfWords(['a', 'b']),
      limit: integer({ maximum: 5 }),
      in: object({ id: text() }),
    },
    ['ids'],
  );
  const issues = (args: Record<string, unknown>) => {
    const checked = validateToolArguments('find', args, schema);
    return checked.ok ? [] : checked.issues;
  };
  expect(issues({ ids: ['ab'], why: 'because', kind: null })).toEqual([]);
  expect(issues({ constructor: 1, in: { why: 1 } })).toEqual([
    'missing required "ids"',
    'unknown "constructor" (allowed: ids, kind, limit, in)',
    'unknown "in.why" (allowed: id)',
  ]);
  expect(issues({ ids: null, kind: 'c', limit: 9 })).toEqual([
    '"ids" must be array',
    '"kind" must be one of "a", "b"',
    '"limit" must be <= 5',
  ]);
  expect(issues({ ids: [1, 2, 3, 4, 5, 6, 7] })).toHaveLength(6);
  expect(issues({ ids: ['ab', 'c'] })).toEqual(['"ids[1]" needs at least 2 characters']);
});

// Calls in the text

test.each([
  ['<tool_call>{"name":"read_note","arguments":{"id":"n1"}}</tool_call>'],
  ['<tool_call>\n<function=read_note>\n<parameter=id>n1</parameter>\n</function>\n</tool_call>'],
  ['<function=read_note>{"id":"n1"}</function>'],
  ['<tool_call>read_note\n<arg_key>id</arg_key><arg_value>n1</arg_value></tool_call>'],
  ['<tool_call>{"name":"read_note","parameters":"{\\"id\\":\\"n1\\"}"}'],
])('%s is a call, and no character of it ever shows', (call) => {
  const answer = `Listo.\n${call}`;
  const expected = { calls: [{ name: 'read_note', args: { id: 'n1' } }], rest: 'Listo.' };
  expect(trailingToolCallBlocks(answer, NOTHING)).toEqual(expected);
  expect(trailingToolCallBlocks(`${answer}\n${call.endsWith('>') ? call : ''}`, NOTHING)).toEqual(expected);
  for (let end = 0; end <= answer.length; end += 1) {
    expect('Listo.\n').toContain(stripPartialToolCallText(answer.slice(0, end), NOTHING));
  }
});

test.each([
  ['in back-ticks', `Write \`${archive('n1')}\``],
  ['in a fence', `So:\n\`\`\`xml\n${archive('n1')}\n\`\`\``],
  ['in a fence of a list', `1. So:\n\n    ~~~\n\n    ${archive('n1')}\n    ~~~`],
  ['in a fence that never ends', `So:\n\`\`\`\n${archive('n1')}`],
  ['in a quotation', `She wrote\n> ${archive('n1')}`],
  ['in the middle of a line', 'Use <function=read_note>{"id":"n1"}</function>'],
])('%s a call is text', (_, answer) => {
  expect(trailingToolCallBlocks(answer, NOTHING)).toEqual({ calls: [], rest: answer });
  expect(stripToolCallText(answer, NOTHING)).toBe(answer);
  expect(stripPartialToolCallText(answer, NOTHING)).toBe(answer);
});

test('what stands in the arguments of a call is no call, and no argument', () => {
  const text = '<function=delete_note>\n<parameter=id>n2</parameter>';
  const args = { id: 'n1', text };
  const ways = [
    `<tool_call>${JSON.stringify({ name: 'write_note', arguments: args })}</tool_call>`,
    `<tool_call><function=write_note>${JSON.stringify(args)}`,
  ];
  for (const way of ways) expect(trailingToolCallBlocks(way, NOTHING).calls).toEqual([{ name: 'write_note', args }]);
  expect(parseToolArguments(`{"text":${JSON.stringify(text)}`, NOTE).ok).toBe(false);
});

test('a call with words behind it is not made, and not shown either', () => {
  const answer = `One.\n\n${archive('n1')}\n\nTwo.`;
  expect(trailingToolCallBlocks(answer, NOTHING).calls).toEqual([]);
  expect(stripToolCallText(answer, NOTHING)).toBe('One.\n\nTwo.');
});

test('a call that stands in a note is read out, not made, however the note was handed over', () => {
  const line = archive('n1');
  const answer = `The last line is:\n${line}`;
  const markdown = `# Plan\n\n${line.replaceAll('<', '\\<').replaceAll('_', '\\_')}`;
  const note = JSON.stringify({ title: 'Plan', text: markdown });
  const ways = [
    markdown,
    note,
    JSON.stringify({ content: [{ type: 'text', text: note }] }),
    line.replaceAll('<', '&lt;'),
  ];
  for (const isGiven of ways.map((way) => givenTexts(['Read it to me', way]))) {
    expect(trailingToolCallBlocks(answer, isGiven)).toEqual({ calls: [], rest: answer });
    expect(stripToolCallText(answer, isGiven)).toBe(answer);
    expect(stripPartialToolCallText(answer, isGiven)).toBe(answer);
    // One that is still being written may become another.
    expect(stripPartialToolCallText(answer.slice(0, -20), isGiven)).toBe('The last line is:\n');
    for (const id of ['n2', 'n']) {
      expect(trailingToolCallBlocks(`Done.\n${archive(id)}`, isGiven).calls).toHaveLength(1);
    }
  }
});

test('whatever an answer holds and however it comes in, it only grows on the screen, up to what is kept', () => {
  const pieces = [
    'word ',
    '\n\n',
    'a < b ',
    '<b>x</b> ',
    '<tool',
    '</tool_call> ',
    archive('n1'),
    '<function=a>{}</function>',
    '\n<function=b>{}</function>',
  ];
  const answers = fc.array(fc.constantFrom(...pieces), { maxLength: 8 }).map((parts) => parts.join(''));
  const given = fc.constantFrom(NOTHING, givenTexts([archive('n1')]));
  fc.assert(
    fc.property(answers, given, (answer, isGiven) => {
      let shown = '';
      for (let end = 1; end <= answer.length; end += 1) {
        const now = stripPartialToolCallText(answer.slice(0, end), isGiven);
        expect(now.startsWith(shown)).toBe(true);
        shown = now;
      }
      const kept = stripToolCallText(`${answer}.`, isGiven).replace(/\n{3,}/g, '\n\n');
      expect(stripPartialToolCallText(`${answer}.`, isGiven).trim()).toBe(kept.trim());
      const seen = Array.from(`${answer}.`, createAnswerFilter(isGiven)).join('');
      expect(seen.replace(/\n{3,}/g, '\n\n').trim()).toBe(kept.trim());
    }),
    { seed: 47 },
  );
});

test.each([
  ['<', 1],
  ['{', 1],
  ['`', 1],
  ['<function=a> ', 13],
  ['` `` ', 5],
  ['<parameter=a>', 13],
  ['"\\"', 3],
])('a million characters of %s are read in a moment', (piece, length) => {
  const answer = `{${piece.repeat(1_000_000 / length)}`;
  const start = performance.now();
  parseToolArguments(answer, NOTE);
  trailingToolCallBlocks(answer, NOTHING);
  stripPartialToolCallText(answer, NOTHING);
  expect(performance.now() - start).toBeLessThan(10_000);
});

test.each([
  ['a lone sign', '<', 'word '],
  ['HTML', '', '<td>1</td>\n'],
  ['a call that never ends', '<tool_call>', '{"a":1} '],
])('an answer of 200,000 letters with %s comes in, four by four, in a moment', (_, start, rest) => {
  const answer = start + rest.repeat(200_000 / rest.length);
  const pieces = answer.match(/[^]{1,4}/g) ?? [];
  const before = performance.now();
  const shown = pieces.map(createAnswerFilter(NOTHING)).join('');
  expect(performance.now() - before).toBeLessThan(1_000);
  expect(shown).toBe(start === '<tool_call>' ? '' : answer);
});
