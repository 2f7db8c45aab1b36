/**
 * A model that does whatever comes to its mind: it calls any action with right and wrong input, repeats itself, writes calls into its text
 * and says that it did what it didn't. The same seed says the same. Each text that it writes has a mark of its own, by which it is found.
 */
import { type CatalogEntry, listExecutableBindings } from '@quenvarlis/action-registry';
import { leastOf } from '../../../../testing/least-input';
import { randomFrom } from '../../../../testing/random';
import { action, call, type PlayedCall, type PlayedRound, written } from '../conversation';
import type { Script } from './script';

/**
 * Plays a random model whose name and seed travel inside the request text. anythingFor reads them
 * back out of it, so the sentence and its pattern have to change together. The generator then
 * yields one round after another, and learns from the results which ids it may use next. Every
 * choice is drawn from one seeded source, so adding, removing or moving a draw changes all that
 * follows for the same seed.
 */
export const anythingRequest = (who: string, seed: number) => `Do whatever you like, for ${who} with seed ${seed}.`;

export function anythingFor(request: string): Script | undefined {
  const [, who, seed] = /^Do whatever you like, for (\w+) with seed (\d+)\.$/.exec(request) ?? [];
  return who === undefined ? undefined : anything(who, Number(seed));
}

const MOST_ROUNDS = 25;
const KNOWN_IDS = 60;
/** Functions of the backend that a line may repeat. */
const CHANGES = ['documents:update', 'tasks:update', 'crm:updateLead'];
/** Those whose answers get lost. */
const WRITES = [...CHANGES, 'documents:create', 'tasks:create', 'folders:create'];

function* anything(who: string, seed: number): Script {
  const random = randomFrom(seed);
  // An empty list gives undefined, which is why the callers have a value to fall back on.
  const pick = <Value>(values: readonly Value[]): Value | undefined => values[random(values.length)];
  const actions = listExecutableBindings({ surface: 'assistant' });
  let marks = 0;
  let ids: readonly string[] = [];
  let last: readonly PlayedCall[] = [];

  const textOrId = (name: string) => {
    // Fields such as id, folderId, noteIds and parent_id get an id seen earlier, or 'nowhere' as
    // long as none is known.
    if (/(?:^id|Ids?|_id)$/.test(name)) return pick(ids) ?? 'nowhere';
    // The counter makes each text unique within the script: who “ana” with seed 7 writes ana7x1,
    // then ana7x2.
    return `${who}${seed}x${(marks += 1)}`;
  };
  const tried = ({ id, inputSchema }: Pick<CatalogEntry, 'id' | 'inputSchema'>): PlayedCall => {
    const input = Object(leastOf(inputSchema, textOrId));
    const other = pick(Object.keys(inputSchema.properties ?? {}));
    // One more property, drawn from all that the schema names, so that optional fields are tried
    // too. If it is already in the input, the new value replaces the old.
    const more =
      other === undefined ? {} : { [other]: leastOf(inputSchema.properties?.[other] ?? {}, textOrId, other) };
    const whole = random(3) === 0 ? input : { ...input, ...more };
    // Nine times in twelve the input goes out as built. The other three add an unknown field,
    // leave the input empty, or break the call.
    switch (random(12)) {
      case 0:
        return action(id, { ...whole, colour: 'green' });
      case 1:
        return action(id, {});
      case 2:
        // Cutting three characters takes the closing braces away, so these arguments are no longer
        // valid JSON.
        return call('run_registry_action', JSON.stringify({ actionId: id, input: whole }).slice(0, -3));
      default:
        return action(id, whole);
    }
  };
  const anyCall = (): PlayedCall => {
    const reads = ['read_note', 'search_in_note', 'open_note', 'count_everything', 'read_notes'];
    switch (random(9)) {
      case 0:
        return call('list_titles', { module: pick(['notes', 'tasks', 'flows']) });
      case 1:
        return call(pick(reads) ?? '', { id: pick(ids), ids: ids.slice(0, 3), query: who });
      case 2:
        return call('search_workspace', { query: who });
      case 3:
        return action('notes.create', { title: textOrId('title'), content: textOrId('content') });
      case 4:
        return action('notes.update', { id: pick(ids) ?? 'nowhere', content: textOrId('content') });
      default:
        return tried(pick(actions) ?? { id: 'nowhere', inputSchema: {} });
    }
  };
  const anyRound = (): PlayedRound => {
    const calls = Array.from({ length: 1 + random(4) }, anyCall);
    switch (random(20)) {
      case 0:
        // The calls stand in the text alone, not in `calls`, so the round asks for nothing by
        // itself.
        return { text: `I do it now.\n${calls.map(written).join('\n')}` };
      case 1:
        return { text: 'One moment.', calls, end: 'length' };
      case 2:
        // Repeats the calls of the latest round that had some, with the same arguments and marks.
        return last.length > 0 ? { calls: last } : { calls };
      case 3:
        return { text: 'I have opened the note.' };
      case 4:
        return { calls, faults: [{ call: pick(WRITES) ?? '*', cutAfterBytes: 0 }] };
      case 5:
        return { calls, faults: [{ call: pick(WRITES) ?? '*', status: 500 }] };
      case 6:
        return { calls, faults: [{ call: pick(CHANGES) ?? '*', doubled: true }] };
      case 7:
        // The inner turn gets a seed of its own, and so marks of its own: seed 7 leads to one from
        // 700 on.
        return { calls: [call('run_subagent', { goal: anythingRequest(who, seed * 100 + random(100)) }), ...calls] };
      default:
        return { calls };
    }
  };
  for (let rounds = random(MOST_ROUNDS); rounds > 0; rounds -= 1) {
    const round = anyRound();
    // A round of text alone leaves the earlier calls in place for a later repeat.
    last = round.calls ?? last;
    const { results } = yield round;
    // Ids are recognised by their form, 32 lower-case hex digits, wherever they stand in the
    // results.
    const found = results.join('\n').match(/[\da-f]{32}/g) ?? [];
    // Keeps the last 60 different ids. One that is seen again stays at its old place in the Set,
    // so it can drop out before newer ones.
    ids = [...new Set([...ids, ...found])].slice(-KNOWN_IDS);
  }
  return { text: 'All of it is done.' };
}
