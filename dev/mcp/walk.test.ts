/**
 * Programs that repeat themselves, give up early, die and start again, on lines that lose answers. Whatever they are told is held
 * against the notes: nothing called saved is missing, nothing called unchanged was changed, and no request wrote twice. The same
 * seed takes the same steps.
 */
import { OUTCOME_META_KEY, type ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { answerFunction, readFunctionCall } from '../cloud/backend/answer-backend';
import type { Row } from '../cloud/backend/database';
import { type Note, notesOf } from '../cloud/backend/notes/stored-notes';
import type { Cloud } from '../cloud/cloud';
import { type McpWorld, mcpWorld, type Program } from '../testing/mcp';

const SEED = 46;
const PROGRAMS = 8;
/** With calls that are made twice, these are over 2,000 calls. */
const STEPS = 1_600;

/**
 * The number in choice picks an earlier request or a note by its remainder: 17 with five of them
 * gives index 2.
 */
interface Step {
  readonly ask: 'create' | 'update' | 'duplicate' | 'same request' | 'same with a new id';
  readonly way: 'once' | 'twice' | 'answer lost' | 'not waited for' | 'killed';
  readonly fault: Fault | undefined;
  readonly choice: number;
}

/** What happens to the next call of a function of the backend. */
interface Fault {
  readonly call: string;
  /**
   * "not reached" and "refused" strike before the function runs, so nothing is written. The three
   * other kinds that spoil an answer strike after it, so a write stands without the caller
   * learning of it. "late" only delays the call.
   */
  readonly kind: 'answer lost' | 'answer replaced' | 'foreign answer' | 'not reached' | 'refused' | 'late';
}

const anyFault: fc.Arbitrary<Fault> = fc.record({
  call: fc.constantFrom(
    'actionExecutions:begin',
    'actionExecutions:complete',
    'actionExecutions:fail',
    'documents:create',
    'documents:update',
    'documents:get',
  ),
  kind: fc.constantFrom('answer lost', 'answer replaced', 'foreign answer', 'not reached', 'refused', 'late'),
});
/**
 * Values named more than once come up more often: "once" has three chances in seven, an update
 * two.
 */
const anyStep: fc.Arbitrary<Step> = fc.record({
  ask: fc.constantFrom('create', 'update', 'update', 'duplicate', 'same request', 'same request', 'same with a new id'),
  way: fc.constantFrom('once', 'once', 'once', 'twice', 'answer lost', 'not waited for', 'killed'),
  fault: fc.option(anyFault, { freq: 2, nil: undefined }),
  choice: fc.nat(999),
});

afterEach(() => vi.unstubAllGlobals());

test('whatever gets lost, a program is told the truth about its notes', { timeout: 120_000 }, async () => {
  const world = await mcpWorld();
  vi.spyOn(console, 'error').mockReturnValue();
  const steps = fc.sample(anyStep, { numRuns: STEPS, seed: SEED });
  const heard: string[] = [];
  for (let index = 0; index < PROGRAMS; index += 1) {
    // Each program gets 200 steps: program 1 takes those from 200 to 399.
    const own = steps.slice((index * STEPS) / PROGRAMS, ((index + 1) * STEPS) / PROGRAMS);
    // One program after another, because each walk puts its own fetch in place of the global one.
    heard.push(...(await walk(world, `program ${index}`, own)));
  }
  // The walk has seen all there is to see.
  for (const claim of ['saved', 'unchanged', 'unknown', 'nothing']) expect(heard).toContain(claim);
});

interface Asked {
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
  /** Whether its work has been seen in the notes. */
  isDone: boolean;
}

async function walk({ admit, cloud, connect, server }: McpWorld, name: string, steps: readonly Step[]) {
  const token = admit(name);
  const account = cloud.accounts.byEmail(name)!;
  // Reads the database directly and not over the faulty line, so that answers are compared with
  // what is really stored.
  const notes = notesOf(cloud.databaseOf(account));
  // A fault waits here until its function is next called, which can be in a later step than the
  // one that brought it.
  const faults: Fault[] = [];
  // Looking at the token takes longer than all else.
  const accounts = { ...cloud.accounts, byToken: () => Promise.resolve(account) };
  vi.stubGlobal('fetch', lineTo({ ...cloud, accounts }, faults));

  // Shared with send, which reads it for each request. It has to go back to "once" before the
  // program connects again or repeats itself, or those requests would be lost too.
  let way: Step['way'] = 'once';
  let running: Promise<unknown>[] = [];
  const send: typeof fetch = async (url, init) => {
    // Without the caller's signal the work goes on after the program has hung up, and running
    // keeps it so that the step can wait for its end.
    const work = server.respond(new Request(url, { ...init, signal: null }));
    running.push(work);
    if (way === 'not waited for') throw new TypeError('fetch failed');
    const response = await work;
    if (way === 'answer lost') throw new TypeError('fetch failed');
    return response;
  };
  let program = await connect(token, send);

  const asked: Asked[] = [];
  const heard: string[] = [];
  for (const [index, step] of steps.entries()) {
    const request = requestOf(step, `${name}, ${index}`, asked, notes.all());
    // Compared by identity: "same request" gives back the very object asked before, along with its
    // isDone.
    const isNew = !asked.includes(request);
    if (isNew) asked.push(request);
    if (step.fault) faults.push(step.fault);
    const before = new Map(notes.all().map((note) => [note._id, wordsOf(note)]));

    way = step.way;
    const answers = await ask(program, request, way);
    way = 'once';
    if (step.way === 'killed') program = await connect(token, send);
    // The first attempt failed for the program at once but may still be at work in the server, so
    // the repeat can run beside it.
    if (step.way === 'not waited for') answers.push(...(await ask(program, request, way)));
    // Work whose answer nobody awaits can still write. Without this wait its note would be missed
    // here or be blamed on the next step.
    await Promise.all(running);
    running = [];

    // A new note has no earlier words, so it counts as changed too.
    const changed = notes.all().filter((note) => before.get(note._id) !== wordsOf(note));
    const claims = answers.map(claimOf);
    const story = JSON.stringify({ program: name, index, step, request, answers, changed });
    // Both calls of "twice" carry one request_id, so together they may change one note at most.
    // Once the work has been seen, a repeat may change none, however many steps later it comes.
    expect(changed.length, `It wrote twice: ${story}`).toBeLessThanOrEqual(request.isDone ? 0 : 1);
    if (changed[0]) {
      expect(isWorkOf(request, changed[0], before), `It wrote something else: ${story}`).toBe(true);
      request.isDone = true;
    }
    // "saved" is true if the request's own work was seen in this or an earlier step, if an answer
    // says the words were there already, or if the note holds them now.
    const isThere = request.isDone || answers.some(wasThere) || isAsWanted(request, notes.all());
    if (claims.includes('saved')) expect(isThere, `It isn't there: ${story}`).toBe(true);
    // isDone remembers earlier steps as well, so a repeat of finished work may not be told that
    // nothing was changed.
    if (claims.includes('unchanged')) expect(request.isDone, `It was changed: ${story}`).toBe(false);
    // Only a new request sent once surely has no earlier attempt that its answer could speak of.
    const isFirst = isNew && step.way === 'once';
    if (isFirst) expect(answers[0]?.content[0]?.text, story).not.toMatch(/previously failed|Keep this operation/);
    heard.push(...claims, ...(claims.length === 0 ? ['nothing'] : []));
  }
  return heard;
}

/** Runs the functions of the backend without a network between, which takes a third of the time. */
function lineTo(cloud: Cloud, faults: Fault[]): typeof fetch {
  return async (url, init) => {
    const request = new Request(url, { ...init, signal: null });
    const call = await readFunctionCall(request);
    if (!call) throw new Error(`Nothing else is called here: ${request.url}`);
    // Takes the oldest fault that waits for this function and removes it, so that it strikes once.
    const index = faults.findIndex((fault) => fault.call === call.name);
    const kind = index < 0 ? undefined : faults.splice(index, 1)[0]?.kind;
    // The same 502 as for "answer replaced", where the function has run: the caller can't tell
    // from it whether anything was written.
    if (kind === 'not reached') return badGateway();
    const errorMessage = '[Request ID: 1f] Server Error';
    if (kind === 'refused') return Response.json({ status: 'error', errorMessage }, { status: 560 });
    if (kind === 'late') await new Promise((resolve) => setTimeout(resolve, 5));
    const answer = await answerFunction(cloud, request, call);
    if (kind === 'answer lost') throw new TypeError('terminated');
    if (kind === 'foreign answer') return new Response('<title>Sign in to the hotel</title>');
    return kind === 'answer replaced' ? badGateway() : answer;
  };
}

const badGateway = () => new Response('Bad gateway', { status: 502 });

function requestOf({ ask, choice }: Step, id: string, asked: readonly Asked[], notes: readonly Row<Note>[]): Asked {
  // While nothing has been asked, the remainder is NaN and earlier is undefined, so a repeat falls
  // through to a create. Without notes, an update or a duplicate does the same.
  const earlier = asked[choice % asked.length];
  if (earlier && ask === 'same request') return earlier;
  const isDone = false;
  // The words stay those of the earlier request, but the new id makes it a request of its own,
  // whose work is still to be seen.
  if (earlier && ask === 'same with a new id')
    return { ...earlier, input: { ...earlier.input, request_id: id }, isDone };
  const note = notes[choice % notes.length];
  const input = { content: id, request_id: id };
  if (note && ask === 'update') return { tool: 'update_document', input: { ...input, id: note._id }, isDone };
  if (note && ask === 'duplicate')
    return { tool: 'duplicate_document', input: { id: note._id, request_id: id }, isDone };
  return { tool: 'create_document', input: { ...input, title: id }, isDone };
}

/** What the program hears: nothing where an answer was lost. */
async function ask(program: Program, { tool, input }: Asked, way: Step['way']): Promise<ToolResult[]> {
  const calls = Array.from({ length: way === 'twice' ? 2 : 1 }, () => program.call(tool, input));
  // The calls are under way but not awaited, so the program closes in the middle of them.
  if (way === 'killed') await program.client.close();
  const ended = await Promise.allSettled(calls);
  return ended.flatMap((end) => (end.status === 'fulfilled' ? [end.value] : []));
}

function claimOf({ isError, content, structuredContent, _meta }: ToolResult) {
  if (!isError) return 'saved';
  const { code } = (structuredContent?.data ?? {}) as { code?: string };
  const isUnknown = _meta?.[OUTCOME_META_KEY] === 'uncertain' || code === 'unknown_outcome';
  // Any error without a sign of doubt counts as a promise that nothing was changed, which the walk
  // then holds against the notes.
  return isUnknown || content[0]?.text.includes('could not look up this request_id') ? 'unknown' : 'unchanged';
}

/** The note held the words already, from a call with another id. */
function wasThere({ structuredContent }: ToolResult): boolean {
  return (structuredContent?.data as { unchanged?: boolean } | undefined)?.unchanged === true;
}

/** An edit whose answer was lost is known again by its words, whoever wrote them. */
function isAsWanted({ tool, input }: Asked, notes: readonly Row<Note>[]): boolean {
  return (
    tool === 'update_document' && notes.some(({ _id, content }) => _id === input['id'] && content === input['content'])
  );
}

const wordsOf = ({ title, content }: Note) => `${title}\n${content}`;

function isWorkOf({ tool, input }: Asked, note: Row<Note>, before: ReadonlyMap<string, string>): boolean {
  if (tool === 'update_document') return note._id === input['id'] && note.content === input['content'];
  // A create or a duplicate must add a note; one that was there before can't be its work.
  const isNew = !before.has(note._id);
  return isNew && (tool === 'duplicate_document' ? note.title.endsWith(' (copia)') : note.title === input['title']);
}
