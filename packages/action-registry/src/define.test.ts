/*
 * Checks the defaults that `defineAction` derives from a risk, and where `withRequestId` puts
 * `request_id`.
 */
import { expect, test } from 'vitest';
import { defineAction, withRequestId } from './define';
import { either, object, text } from './json-schema';

/**
 * Leaves out `risk` and `inputSchema`, which each call adds for itself.
 */
const declared = {
  id: 'things.drop',
  toolName: 'quenvarlis_drop_thing',
  title: 'Soltar',
  description: 'Drop a thing.',
  domain: 'things',
  verb: 'drop',
  scope: 'things.delete',
  result: 'operation',
  handlerBackend: 'backend',
} as const;

test('a declaration gets the defaults of its risk', () => {
  const inputSchema = object({});
  const made = (['read', 'reversible', 'destructive'] as const).map((risk) =>
    defineAction({ ...declared, risk, inputSchema }),
  );
  expect(made.map(({ confirmation, idempotent, effects }) => [confirmation, idempotent, effects])).toEqual([
    ['none', true, 'Reads things state (drop).'],
    ['review', false, 'Mutates things (drop).'],
    ['always', false, 'Permanently mutates things (drop).'],
  ]);
  // A declared confirmation wins over the default, which would be `always` here.
  expect(defineAction({ ...declared, risk: 'destructive', confirmation: 'review', inputSchema }).confirmation).toBe(
    'review',
  );
});

test('every write takes a request id, in each variant of its input', () => {
  const required = withRequestId(object({}), 'reversible', true);
  expect(required.required).toEqual(['request_id']);
  // With no required names the key is left out altogether, not set to an empty list.
  expect(withRequestId(object({}), 'reversible', false)).not.toHaveProperty('required');

  // The second variant brings its own `request_id` of up to 200 characters; the shared one of 120
  // replaces it.
  const choice = either([object({ a: text() }, ['a']), object({ request_id: text(0, 200) })]);
  const variants = withRequestId(choice, 'consequential', false).anyOf ?? [];
  expect(variants.map((variant) => variant.properties?.['request_id']?.maxLength)).toEqual([120, 120]);
  // A read gets the very same object back, even when a request id is asked for.
  expect(withRequestId(choice, 'read', true)).toBe(choice);
});
