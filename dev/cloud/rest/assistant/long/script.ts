/**
 * A model's part in a task of a hundred rounds. It is written as a generator, because such a model remembers what it has read, and makes
 * the mistakes of a long day: wrong fields, and writes whose answer gets lost on the line.
 */
import { action, type Conversation, codesOf, dataOf, found, type ModelRequest, type PlayedCall } from '../conversation';
import type { PlayedRound } from '../conversation';

export type Script<Result = PlayedRound> = Generator<PlayedRound, Result, ModelRequest>;

export interface LongConversation extends Pick<Conversation, 'request'> {
  readonly play: () => Script;
  /** What is there before: actions of the catalog, one after another. */
  readonly workspace: readonly SetUp[];
}

export type SetUp = readonly [actionId: string, input: Readonly<Record<string, unknown>>];

export function* ask(...calls: readonly PlayedCall[]): Script<readonly string[]> {
  const { results } = yield { calls };
  return results;
}

interface Titled {
  readonly id: string;
  readonly title: string;
}

/** Of a module, page by page. The first try fails. */
export function* titlesOf(module: 'notes' | 'tasks' | 'flows'): Script<readonly Titled[]> {
  const all: Titled[] = [];
  const list = (cursor: unknown) => ({ name: 'list_titles', arguments: { module, cursor } });
  yield { calls: [list(null)], faults: [{ call: 'agentMap:listTitlesPaged', status: 500 }] };
  for (let cursor: unknown = null; ;) {
    const [result] = yield* ask(list(cursor));
    const { isDone, continueCursor } = dataOf(result);
    all.push(...found(result));
    if (isDone !== false) return all;
    cursor = continueCursor;
  }
}

/** `lost` is the function of the backend whose answers get lost. Gives what came of the write. */
export function carelessHand(lost: string): (actionId: string, input: object) => Script<string> {
  let writes = 0;
  return function* write(actionId, input) {
    writes += 1;
    if (writes % 11 === 3) yield* ask(action(actionId, { ...input, colour: 'green' }));
    let faults = writes % 7 === 5 ? [{ call: lost, cutAfterBytes: 0 }] : [];
    for (;;) {
      const { results } = yield { calls: [action(actionId, input)], faults };
      if (codesOf(results)[0] !== 'write_not_verified') return results[0] ?? '';
      faults = [];
    }
  };
}

/** The id of what a write made. */
export function madeId(result: string): string {
  const [, id = ''] = /"(?:id|_id)\\?":\s*\\?"([^"\\]+)/.exec(result) ?? [];
  return id;
}

/** Text as a person's notes have it: long, and each its own. */
export function filler(topic: string, index: number, length: number): string {
  const line = `On day ${index} we spoke about ${topic}, and about what it takes to keep ${topic} in order. `;
  return line.repeat(Math.ceil(length / line.length)).slice(0, length);
}
