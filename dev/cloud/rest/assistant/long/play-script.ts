/**
 * Plays a long part, and watches what the agent tells in each round. However much it leaves out, the request and the end of the latest
 * writes have to be there, and no request is larger than a turn may make it.
 */
import type { ModelRequest, PlayedRound } from '../conversation';
import { anythingFor } from './anything';
import { LONG_CONVERSATIONS, reader } from './conversations';
import type { Script } from './script';

export function scriptFor(request: string): Script | undefined {
  const conversation = LONG_CONVERSATIONS.find((each) => each.request === request);
  if (conversation) return conversation.play();
  return request.startsWith('Read the note ') ? reader(request) : anythingFor(request);
}

export function playScript(script: Script): (request: ModelRequest) => PlayedRound {
  const watch = createWatch();
  let ending: PlayedRound = { text: 'There is nothing more to say.' };
  let recall: ReturnType<typeof earlierResults> | undefined;
  return (request) => {
    try {
      watch(request);
      recall ??= earlierResults(request);
      let { value } = script.next(request);
      // It goes on where an earlier attempt ended.
      for (let results = recall(value); results; results = recall(value)) {
        ({ value } = script.next({ ...request, results }));
      }
      // Who adds a word to a whole answer gets it once more.
      ending = value ?? ending;
      return ending;
    } catch (failure) {
      return { error: { status: 500, code: 'script_failed', message: String(failure) } };
    }
  };
}

/** Finds the results of a round in what a turn begins with. Undefined when they have to be asked for. */
function earlierResults({ messages }: ModelRequest): (round?: PlayedRound) => readonly string[] | undefined {
  const keyOf = (name: string, args: string) => `${name} ${args.replace(/,"request_id":"[^"]*"/, '')}`;
  const known = new Map<string, string[]>();
  for (const { id, name, arguments: args } of messages.flatMap(({ calls }) => calls)) {
    const result = messages.find(({ callId }) => callId === id)?.text ?? '';
    // Of a write its beginning says enough.
    const isWhole = OUTCOME.test(result) || !/result_not_saved|\[clipped\]|\[trimmed\]/.test(result);
    if (isWhole) known.set(keyOf(name, args), [...(known.get(keyOf(name, args)) ?? []), result]);
  }
  return (round) => {
    const { calls = [] } = round ?? {};
    const results = calls.map((call) => known.get(keyOf(call.name, JSON.stringify(call.arguments)))?.shift());
    return calls.length > 0 && results.every((result) => result !== undefined) ? results : undefined;
  };
}

const MOST_ADDED_BYTES = 240_000;
const LATEST_WRITES = 30;
const OUTCOME = /EJECUTADA\.|SIN CAMBIOS\.|APLICADA SIN|RESULTADO INCIERTO|"approved":\s*true/;
const LOGGED = /^- [a-z_]+\.[a-z_]+(?: ".*")?: (?:verified|unverified)$/gm;

/** Throws what a real model would miss. */
function createWatch(): (request: ModelRequest) => void {
  const written = new Set<string>();
  let first: { readonly asked: string; readonly bytes: number } | undefined;
  return ({ body, messages, asked, tools }) => {
    const bytes = Buffer.byteLength(JSON.stringify([body['system'], body['messages'], body['tools']]));
    first ??= { asked, bytes };
    const { asked: request } = first;
    if (bytes > first.bytes + MOST_ADDED_BYTES) throw new Error(`The request has ${bytes} bytes.`);
    if (!messages.some(({ role, text }) => role === 'user' && text === request))
      throw new Error('The request is gone.');
    if (tools.length === 0) return;

    const told = new Set(
      messages.filter(({ text, callId }) => callId && OUTCOME.test(text)).map(({ callId }) => callId),
    );
    for (const id of told) written.add(id);
    const missing = [...written].slice(-LATEST_WRITES).filter((id) => !told.has(id));
    const logged = messages.flatMap(({ role, text }) => (role === 'user' ? (text.match(LOGGED) ?? []) : []));
    if (missing.length > logged.length)
      throw new Error(`${missing.length} writes are gone, and ${logged.length} in the log.`);
  };
}
