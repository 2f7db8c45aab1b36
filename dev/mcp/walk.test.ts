/**
 * Programs that repeat themselves, give up early, die and start again, on lines that lose answers. Whatever they are told is held
 * against the notes: nothing called saved is missing, nothing called unchanged was changed, and no request wrote twice.
 */
import { OUTCOME_META_KEY, type ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import type { Fault } from '../cloud/faults';
import { notesOf } from '../cloud/backend/notes/stored-notes';
import { type McpWorld, mcpWorld, type Program } from '../testing/mcp';

const SEED = 46;
const PROGRAMS = 8;
/** With calls that are made twice, these are over 2,000 calls. */
const STEPS = 1_600;

interface Step {
  readonly ask: 'create' | 'update' | 'duplicate' | 'same request' | 'same with a new id';
  readonly way: 'once' | 'twice' | 'answer lost' | 'not waited for' | 'killed';
  readonly fault: Fault | undefined;
  readonly choice: number;
}

interface Asked {
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
  /** Whether it has been seen in the notes. */
  isDone: boolean;
}

const BREAKS: readonly Omit<Fault, 'call'>[] = [
  { cutAfterBytes: 0 },
  { status: 503, body: 'upstream failed' },
  { status: 560, body: { status: 'error', errorMessage: '[Request ID: 1] Server Error' } },
  { delayMs: 5 },
];
const BREAKABLE = ['begin', 'complete', 'fail'].map((name) => `actionExecutions:${name}`);
const anyFault = fc.record({
  call: fc.constantFrom(...BREAKABLE, 'documents:create', 'documents:update', 'documents:get'),
  kind: fc.constantFrom(...BREAKS),
});
const anyStep: fc.Arbitrary<Step> = fc.record({
  ask: fc.constantFrom('create', 'update', 'update', 'duplicate', 'same request', 'same request', 'same with a new id'),
  way: fc.constantFrom('once', 'once', 'once', 'twice', 'answer lost', 'not waited for', 'killed'),
  fault: fc.option(
    anyFault.map(({ call, kind }) => ({ call, ...kind })),
    { freq: 2, nil: undefined },
  ),
  choice: fc.nat(999),
});

test('whatever gets lost, a program is told the truth about its notes', async () => {
  const world = await mcpWorld();
  vi.spyOn(console, 'error').mockReturnValue();
  const steps = fc.sample(anyStep, { numRuns: STEPS, seed: SEED });
  const programs = Array.from({ length: PROGRAMS }, (_, index) =>
    walk(world, `program-${index}`, steps.slice((index * STEPS) / PROGRAMS, ((index + 1) * STEPS) / PROGRAMS)),
  );
  const heard = (await Promise.all(programs)).flat();
  // The walk has seen all there is to see.
  for (const claim of ['saved', 'unchanged', 'unknown', 'nothing heard']) expect(heard).toContain(claim);
});

async function walk({ admit, cloud, connect, server }: McpWorld, name: string, steps: readonly Step[]) {
  const token = admit(name);
  const notes = notesOf(cloud.databaseOf(cloud.accounts.byEmail(name)!));
  const asked: Asked[] = [];
  const heard: string[] = [];

  let line: Step['way'] = 'once';
  let running: Promise<unknown>[] = [];
  const send: typeof fetch = async (url, init) => {
    const work = server.respond(new Request(url, { ...init, signal: null }));
    running.push(work);
    if (line === 'not waited for') throw new TypeError('fetch failed');
    const response = await work;
    if (line === 'answer lost') throw new TypeError('fetch failed');
    return response;
  };
  let program = await connect(token, send);

  const choose = ({ ask, choice }: Step, index: number): Asked => {
    const before = asked[choice % asked.length];
    if (before && ask === 'same request') return before;
    const request_id = `${name}:${index}`;
    if (before && ask === 'same with a new id')
      return { ...before, input: { ...before.input, request_id }, isDone: false };
    const note = notes.all()[choice % notes.all().length];
    const words = `words ${index}`;
    if (note && ask === 'update')
      return { tool: 'update_document', input: { id: note._id, content: words, request_id }, isDone: false };
    if (note && ask === 'duplicate')
      return { tool: 'duplicate_document', input: { id: note._id, request_id }, isDone: false };
    return { tool: 'create_document', input: { title: words, content: words, request_id }, isDone: false };
  };

  for (const [index, step] of steps.entries()) {
    const request = choose(step, index);
    const isNew = !asked.includes(request);
    if (isNew) asked.push(request);
    if (step.fault) cloud.order(step.fault);
    const before = new Map(notes.all().map((note) => [note._id, textOf(note)]));

    line = step.way;
    const answers = await ask(program, request, step.way);
    line = 'once';
    if (step.way === 'killed') program = await connect(token, send);
    if (step.way === 'not waited for') answers.push(...(await ask(program, request, 'once')));
    await Promise.allSettled(running);
    running = [];

    const changed = notes.all().filter((note) => before.get(note._id) !== textOf(note));
    const story = JSON.stringify({ program: name, index, step, request, answers, changed });
    expect(changed.length, `It wrote twice: ${story}`).toBeLessThanOrEqual(request.isDone ? 0 : 1);
    if (changed[0]) {
      expect(isEffect(request, changed[0], before), `It wrote something else: ${story}`).toBe(true);
      request.isDone = true;
    }
    const claims = answers.map(claimOf);
    if (claims.includes('saved')) expect(request.isDone || isUnchanged(answers), `It isn't there: ${story}`).toBe(true);
    if (claims.includes('unchanged')) expect(request.isDone, `It was changed: ${story}`).toBe(false);
    const isFirst = isNew && step.way === 'once';
    if (isFirst) expect(answers[0]?.content[0]?.text, story).not.toMatch(/previously failed|Keep this operation/);
    heard.push(...(claims.length > 0 ? claims : ['nothing heard']));
  }
  return heard;
}

const textOf = ({ title, content }: { title: string; content: string }) => `${title}\n${content}`;

/** What the program hears: nothing of an answer that was lost. */
async function ask(program: Program, { tool, input }: Asked, way: Step['way']): Promise<ToolResult[]> {
  const calls = Array.from({ length: way === 'twice' ? 2 : 1 }, () => program.call(tool, input));
  if (way === 'killed') await program.client.close();
  const ended = await Promise.allSettled(calls);
  return ended.flatMap((end) => (end.status === 'fulfilled' ? [end.value] : []));
}

function claimOf({ isError, content, structuredContent, _meta }: ToolResult) {
  if (!isError) return 'saved';
  if (content[0]?.text.includes('could not look up this request_id')) return 'unknown';
  const data = structuredContent?.data;
  const isUnknown =
    _meta?.[OUTCOME_META_KEY] === 'uncertain' || (data as { code?: string })?.code === 'unknown_outcome';
  return isUnknown ? 'unknown' : 'unchanged';
}

const isUnchanged = (answers: readonly ToolResult[]) =>
  answers.some(({ structuredContent }) => (structuredContent?.data as { unchanged?: boolean })?.unchanged);

function isEffect(
  { tool, input }: Asked,
  note: { _id: string; title: string; content: string },
  before: Map<string, string>,
) {
  if (tool === 'update_document') return note._id === input['id'] && note.content === input['content'];
  if (tool === 'duplicate_document') return !before.has(note._id) && note.title.endsWith(' (copia)');
  return !before.has(note._id) && note.title === input['title'];
}
