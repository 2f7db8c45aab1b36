/*
 * Checks how JSON Schemas become validators and how actions refuse bad input. The first table goes
 * straight to `jsonSchemaToValidator`; the tests after it go through `parseRegisteredActionInput`,
 * with small schemas under the made-up id `a.b` and then with registered actions. Many refusals
 * are compared by their text, so the prefix, the path format and some of the wording in
 * `action-input` are pinned here.
 */
import { ACTION_DEFINITIONS, type JsonSchema, actionBindingForId, object } from '@quenvarlis/action-registry';
import { expect, test } from 'vitest';
import { jsonSchemaToValidator, parseRegisteredActionInput } from './action-input';

const ONE = 'Value must match exactly one oneOf variant';
/**
 * Strings of 2 or 3 characters fit both string variants, so 'ab' is refused, while 'a' fits only
 * the first and 'abcd' only the second.
 */
const oneOf = [{ type: 'string', maxLength: 3 }, { type: 'string', minLength: 2 }, { type: 'null' }] as const;
const anyOf = [
  object({ limit: { type: 'integer', maximum: 5 } }),
  { type: 'object', additionalProperties: true },
] as const;

/** A schema, the values it takes, and those it refuses. */
test.each<[JsonSchema, unknown[], unknown[]]>([
  [{ type: 'string', minLength: 1, maxLength: 2 }, ['a', '😀'], ['', 'abc', 1]],
  [{ type: 'string', pattern: '^[A-Z]{3}$' }, ['USD'], ['usd', 'USDX']],
  [{ type: 'string', format: 'uri' }, ['https://a.example/b', 'mailto:a@b.example'], ['a.example', '/b']],
  [{ type: 'string', enum: ['a', 'b'], maxLength: 0 }, ['a'], ['c']],
  [{ type: 'string', enum: ['a', null] }, ['c'], [null]],
  [{ type: 'integer', minimum: 2 }, [2.0], [2.5, 1, '2']],
  [{ type: 'number', maximum: 3 }, [2.5, 3], [3.1, Number.NaN]],
  [{ type: 'array', items: { type: 'null' }, minItems: 1, maxItems: 2 }, [[null]], [[], [1], [null, null, null], {}]],
  [{ type: ['boolean', 'null'] }, [true, null], ['true', 0]],
  [{ type: 'string', const: 5 }, [5], ['5']],
  [{ const: { a: 1 } }, [{ b: 2 }], []],
  [{}, [undefined, [], 'a'], []],
  [{ oneOf }, ['a', 'abcd', null], ['ab', 5]],
  [{ oneOf: oneOf.slice(0, 1) }, ['ab'], ['abcd']],
  [{ anyOf }, [{ limit: 'many' }], ['a']],
  [{ type: 'object' }, [{}], [{ a: 1 }, []]],
  [{ type: 'object', additionalProperties: true, maxProperties: 1 }, [{ a: [1] }], [{ a: 1, b: 1 }]],
  [{ type: 'object', additionalProperties: { type: 'number' } }, [{ a: 1, constructor: 2 }], [{ a: 'b' }]],
  [{ type: 'object', required: ['a', 'b'], properties: { a: {} } }, [{ a: null }], [{}]],
])('%j', (schema, accepted, refused) => {
  // In the rows above, `const` and a list of string words win over what stands beside them: 5
  // passes under type 'string', and 'a' passes a `maxLength` of 0. The emoji counts as 2
  // characters.
  const validator = jsonSchemaToValidator(schema);
  for (const value of accepted) expect(validator.safeParse(value)).toEqual({ success: true, data: value });
  for (const value of refused) expect(validator.safeParse(value).success, JSON.stringify(value)).toBe(false);
});

const parse = (inputSchema: JsonSchema, input: unknown) =>
  parseRegisteredActionInput({ id: 'a.b', inputSchema }, input);

test('a page that is too long is shortened, at any depth', () => {
  const page = object({
    limit: { type: 'integer', minimum: 1, maximum: 40 },
    numItems: { type: 'number', maximum: 9 },
    cursor: { type: 'integer', maximum: 9 },
  });
  const schema = object({ pages: { type: 'array', items: page } });
  const parsePage = (input: unknown) => parse(schema, { pages: [input] });
  // The maximum is applied before the check for whole numbers: 40.5 becomes 40 and passes, but 2.5
  // lies below the maximum, stays and is refused. `cursor` isn't a page size, so 10 is refused.
  expect(parsePage({ limit: 40.5, numItems: 10 })).toEqual({ pages: [{ limit: 40, numItems: 9 }] });
  // `toEqual` overlooks keys that hold undefined, so the names are compared: absent optional
  // fields must not be added.
  expect(Object.keys(Object(parse(page, { cursor: 3 })))).toEqual(['cursor']);
  for (const refused of [{ limit: 0 }, { limit: 2.5 }, { limit: '50' }, { cursor: 10 }]) {
    expect(() => parsePage(refused)).toThrow(`Invalid input for a.b: pages.0.${Object.keys(refused)[0]}: `);
  }
  // With several variants of `oneOf`, what came in passes on.
  expect(parse({ oneOf: [page, object({})] }, { limit: 50 })).toEqual({ limit: 50 });
  // The first variant of `anyOf` that accepts the value also gives the result, with its lowered
  // limit.
  expect(parse({ anyOf: [page, object({})] }, { limit: 50 })).toEqual({ limit: 40 });
});

test('a refusal names the action, the place and what was expected', () => {
  for (const input of [undefined, null, 'a', 5, []]) {
    // An `Error` as the expectation compares the whole message, where a string would match a part
    // of it.
    expect(() => parse(object({}), input)).toThrow(new Error('Invalid input for a.b: expected an object'));
  }
  const message = (schema: JsonSchema, input: unknown) => {
    try {
      return JSON.stringify(parse(schema, input));
    } catch (error) {
      return String(error).replace('Error: Invalid input for a.b: ', '');
    }
  };
  expect(message({ ...object({ a: {} }), minProperties: 1 }, {})).toBe(
    '(root): Object must have at least 1 properties',
  );
  // Both variants accept the empty object: two matches are refused just as none would be.
  expect(message({ oneOf: [object({}), object({})] }, {})).toBe(`(root): ${ONE}`);
  expect(message(object({}), { other: 1 })).toMatch(/^\(root\): .*"other"/);

  const items = { type: 'array', items: { type: 'string' } } as const;
  const faults = message(object({ items }), { items: Array.from({ length: 11 }, (_, index) => index) }).split('; ');
  // Eleven faults arise, and the message keeps the first eight.
  expect(faults.map((fault) => fault.split(': ')[0])).toEqual([0, 1, 2, 3, 4, 5, 6, 7].map((at) => `items.${at}`));

  // None of the variants accepts the value: each says what it wanted, with the whole path.
  const choice = {
    anyOf: [{ type: 'string' }, { anyOf: [{ type: 'null' }, object({ b: { type: 'null' } })] }],
  } as const;
  const places = message(object({ a: choice }), { a: { b: 5 } }).split('; ');
  // The object with `b` set to 5 is no string and no null, both faults at `a`; in the object
  // variant the fault lies deeper, at `a.b`.
  expect(places.map((fault) => fault.split(':')[0])).toEqual(['a', 'a', 'a.b']);
  expect(places[0]).toContain('string');
});

test('keys that name parts of every object are refused or carried as data', () => {
  // `JSON.parse` makes `__proto__` a key of its own; in an object literal it would set the
  // prototype instead.
  const input = JSON.parse('{"__proto__": {"admin": true}, "constructor": 1}');
  expect(() => parse(object({}), input)).toThrow('"__proto__", "constructor"');
  // An open object refuses only `__proto__`; `constructor` is plain data there.
  expect(() => parse({ type: 'object', additionalProperties: true }, input)).toThrow('"__proto__"');
  expect(parse(object({ any: {} }), { any: input })).toEqual({ any: input });
  // `in` also looks along the prototype chain, so this fails if parsing wrote to
  // `Object.prototype`.
  expect(Object.hasOwn({}, 'admin') || 'admin' in {}).toBe(false);
});

test('the examples of every action pass its own check', () => {
  const examples = ACTION_DEFINITIONS.flatMap((action) => action.examples.map(({ input }) => ({ action, input })));
  // Without this bound the loop would pass even if no action had examples.
  expect(examples.length).toBeGreaterThan(10);
  for (const { action, input } of examples) expect(parseRegisteredActionInput(action, input)).toEqual(input);
});

/** An action, an input, and what comes of it: the parsed input, or the beginning of the refusal. */
test.each<[string, Record<string, unknown>, Record<string, unknown> | string]>([
  ['notes.list', { limit: 500 }, { limit: 40 }],
  ['notes.list', { request_id: 'a' }, '(root): '],
  ['notes.get', { id: 'a', maxChars: 30_000 }, 'maxChars: '],
  ['flow_cards.create', { name: 'a' }, 'request_id: '],
  ['flow_cards.update', { id: 'a', request_id: 'r' }, { id: 'a', request_id: 'r' }],
  ['flow_cards.bulk_update', { ids: ['a'], patch: {}, request_id: 'r' }, 'patch: '],
  ['flow_cards.list', { cursor: 'a' }, 'cursor: '],
  ['flow_cards.import', { cards: [{ name: 'a', flowId: '', probability: null }] }, 'cards.0.probability: '],
  ['flow_activities.complete', { id: 'a', next: { type: 'call', summary: 'b' } }, 'next.dueAt: '],
  ['flow_fields.create', { flowId: 'a', label: 'b', kind: 'person' }, 'kind: '],
  ['flow_cards.set_fields', { cardId: 'a', fields: [{ field: 'b' }] }, 'fields.0.value: '],
  ['flows.create', { name: 'a', goalConfig: { measure: 'b', target: 1, source: 'c' } }, 'goalConfig.deadline: '],
  ['entity_versions.create', { module: 'note', entityId: 'a', title: 'b', content: '' }, 'module: '],
  ['assistant_chats.merge', { chatIds: ['a'] }, 'chatIds: '],
])('%s with %j', (id, input, expected) => {
  const run = () => {
    // With no binding, `run` throws nothing, so a row that expects a refusal fails instead of
    // passing by mistake.
    const binding = actionBindingForId(id);
    return binding && parseRegisteredActionInput(binding.action, input);
  };
  // A string matches a part of the message: the row gives the path, and the wording after it stays
  // open.
  if (typeof expected === 'string') expect(run).toThrow(`Invalid input for ${id}: ${expected}`);
  else expect(run()).toEqual(expected);
});
