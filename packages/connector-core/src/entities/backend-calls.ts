/** Functions of the backend as functions here, each in one line. Arguments without a value aren't sent. */
import type { BackendCaller } from '@quenvarlis/api-client';
import { messageOf } from '../results/connector-errors';

type Send = BackendCaller['query'];
type ValuesOf<Names extends readonly string[]> = { readonly [Place in keyof Names]: unknown };

interface BackendFunctions {
  /** Takes a record of arguments. */
  (name: string): (args?: object) => Promise<unknown>;
  /** Takes the values of these arguments, in this order. */
  <const Names extends readonly string[]>(
    name: string,
    ...names: Names
  ): (...values: ValuesOf<Names>) => Promise<unknown>;
}

export function backendCalls({ query, mutation }: BackendCaller) {
  return { read: functionsOver(query), write: functionsOver(mutation) };
}

function functionsOver(send: Send): BackendFunctions {
  return (name: string, ...names: readonly string[]) =>
    (...values: readonly unknown[]) => {
      const args = names.length === 0 ? values[0] : Object.fromEntries(names.map((key, place) => [key, values[place]]));
      return send(name, withoutUnset(Object(args ?? {})));
    };
}

export function withoutUnset(fields: object): object {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}

export interface PageWish {
  readonly cursor?: string | null | undefined;
  readonly numItems?: number | undefined;
}

/** How the backend is asked for a page. */
export function pageOf({ cursor, numItems }: PageWish, usual = 50) {
  return { cursor: cursor ?? null, numItems: numItems ?? usual };
}

/** For a function that an older backend may lack. */
export async function orWithoutFunction<Answer>(
  ask: () => Promise<Answer>,
  otherwise: () => Promise<Answer>,
): Promise<Answer> {
  try {
    return await ask();
  } catch (failure) {
    if (!messageOf(failure).includes('Could not find public function')) throw failure;
    return otherwise();
  }
}
