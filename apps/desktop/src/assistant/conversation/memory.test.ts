/*
 * Checks what an assistant carries from one turn to the next: the quotes a person attached, the
 * entities that tool results mention, and the writes of a turn that broke off. Most tests feed
 * plain data to one function; the last one folds a list of steps into a turn record and reads the
 * text made from it.
 */
import { expect, test } from 'vitest';
import { collectFoundEntities, isLookupCall, mergeFoundEntities, toolTargetKind } from './found-entities';
import {
  type AssistantQuote,
  formatQuoteBlock,
  mergeAssistantQuotes,
  normalizeAssistantQuotes,
  trimLocalFolderMention,
} from './quotes';
import type { AgentStep } from '../calls/agent-types';
import { recordTurnStep } from './turn-record/record-turn';
import { newTurnRecord } from './turn-record/turn-record';
import { turnWorkLog, unfinishedWorkText, workingMemoryText } from './working-memory';

/**
 * The cast lets a test leave out fields, and what is passed in more wins over the source given
 * here.
 */
const quote = (id: string, text: string, more: object = {}) =>
  ({ id, text, source: 'note', ...more }) as AssistantQuote;

test('stored quotes are taken as far as they can be used', () => {
  // The first quote loses its card fields because it has no mention source, and the third its
  // unknown role. The blank one, the one that repeats x after trimming, and the bare string are
  // dropped whole.
  const stored = [
    { id: 'a', text: ' x ', mentionKind: 'card', entityId: 'c', from: Number.NaN, openNote: true },
    { id: 'b', text: ' ' },
    { id: 'c', text: 'y', source: 'mention', mentionKind: 'card', entityId: 'c1', role: 'nobody' },
    { id: 'd', text: 'x' },
    'x',
  ];
  expect(normalizeAssistantQuotes(stored)).toEqual([
    { id: 'a', source: 'note', text: 'x' },
    { id: 'c', source: 'mention', text: 'y', mentionKind: 'card', entityId: 'c1' },
  ]);
  expect(normalizeAssistantQuotes({})).toEqual([]);
  const eleven = Array.from({ length: 11 }, (_, index) => quote(`${index}`, `${index}`));
  expect(mergeAssistantQuotes([], eleven)).toMatchObject({ quotes: { length: 10 }, overCount: true, trimmed: false });
  // The texts share 40,000 characters: the first takes 30,000, the second is cut to the remaining
  // 10,000, and nothing is left for the third.
  const long = mergeAssistantQuotes(
    [],
    [quote('a', 'a'.repeat(30_000)), quote('b', 'b'.repeat(30_000)), quote('c', 'c')],
  );
  expect([long.quotes.map(({ text }) => text.length), long.trimmed]).toEqual([[30_000, 10_000], true]);
});

test('a folder of the computer goes to the cloud without what lies in it', () => {
  const folder = quote('a', 'Letters\nto Ana.txt', { source: 'mention', mentionKind: 'localFolder' });
  expect(trimLocalFolderMention(folder).text).toBe('Letters');
  expect(trimLocalFolderMention(quote('a', 'x\ny')).text).toBe('x\ny');
});

test('a quoted text can’t end its quotation', () => {
  const quotes = [
    quote('a', 'a'.repeat(1_000), { noteTitle: 'My\nplan', noteId: 'n1' }),
    quote('b', 'b'.repeat(1_000)),
  ];
  // The 500 count only quoted characters: 400 of the first text and 100 of the second. Heading,
  // titles, quotation marks and ellipses come on top, so the block is longer than what it reports
  // as used.
  const { text, used } = formatQuoteBlock(quotes, 500);
  expect(used).toBe(500);
  expect(text.split('\n')).toEqual([
    'El usuario citó (extractos):',
    `[1] Nota «My plan» [id n1]: """${'a'.repeat(400)}…"""`,
    `[2] Nota «Sin título»: """${'b'.repeat(100)}…"""`,
  ]);
  expect(formatQuoteBlock([quote('a', 'say """ x')], 500).text.match(/"""/g)).toHaveLength(2);
  expect(formatQuoteBlock([], 500)).toEqual({ text: '', used: 0 });
});

test('a result is searched for what has a name and an id, also in JSON inside JSON', () => {
  const plan = { id: 'abc123', title: ' My\nplan ' };
  // The records lie in a string within an object that is a string itself. They differ only in
  // their ids, and the one with the four-character id is passed over.
  const inside = JSON.stringify({ text: JSON.stringify([plan, { ...plan, id: 'ab12' }]) });
  expect(collectFoundEntities(inside, 'note')).toEqual([{ kind: 'note', id: 'abc123', label: 'My plan' }]);
  expect(collectFoundEntities([{ taskId: 'task-1', name: 'Peas' }], 'note', true)).toEqual([
    { kind: 'task', id: 'task-1', label: 'Peas', listed: true },
  ]);
  expect(collectFoundEntities({ ...plan, inputSchema: {} })).toEqual([]);
  // This JSON is never closed and is nested 50,000 deep; it has to yield nothing instead of
  // throwing.
  expect(collectFoundEntities('{"a":'.repeat(50_000))).toEqual([]);
  // Plain objects inherit a constructor property, so a bare lookup by action id would find a
  // function where undefined is expected.
  expect([
    toolTargetKind('run_registry_action', { actionId: 'flow_cards.get' }),
    toolTargetKind('x', { actionId: 'constructor' }),
  ]).toEqual(['flow_card', undefined]);
  expect([isLookupCall('x', { actionId: 'notes.list' }), isLookupCall('read_note', {})]).toEqual([true, false]);
});

// No record here has both a name and an id, so the whole input has to be searched before the empty
// answer is certain.
test.each([
  ['one text', 'x'.repeat(10_000_000)],
  ['many texts', Array.from({ length: 30 }, () => JSON.stringify(Array.from({ length: 30_000 }, () => ({ a: 1 }))))],
  ['many records', Array.from({ length: 1_000_000 }, (_, index) => ({ index }))],
])('a result of 10 MB in %s is searched without a pause', (_, result) => {
  const start = performance.now();
  expect(collectFoundEntities(result)).toEqual([]);
  expect(performance.now() - start).toBeLessThan(10_000);
});

test('what was opened is remembered longer than what was only listed', () => {
  const entity = (id: string, listed?: true) => ({ kind: 'note', id, label: id, ...(listed && { listed }) });
  // An entity counts as opened once it was opened in either list: a gains that standing, b keeps
  // it although it was listed again. Both move behind c, which wasn't seen anew.
  const seen = mergeFoundEntities(
    [entity('a', true), entity('b'), entity('c', true)],
    [entity('a'), entity('b', true)],
  );
  expect(seen).toEqual([entity('c', true), entity('a'), entity('b')]);
  const many = Array.from({ length: 70 }, (_, index) => entity(`${index}`));
  expect(mergeFoundEntities(many, [])).toEqual(many.slice(6));
  // The listed x goes first although it is the newest; the tighter fourth argument then leaves
  // only the last two opened ones.
  expect(mergeFoundEntities(many, [entity('x', true)], 64, 40)).toEqual(many.slice(-2));
  expect(workingMemoryText([{}, { found: [entity('a')] }]).split('\n')[1]).toBe('- note "a" id=a');
  expect(workingMemoryText([{}])).toBe('');
});

test('the log of a turn names what it found and wrote', () => {
  expect(turnWorkLog([], [])).toBe('');
  expect(
    turnWorkLog([], [{ action: 'notes.update', target: '', status: 'verified' }])
      .split('\n')
      .slice(1),
  ).toEqual(['Writes:', '- notes.update: verified']);
});

test('who asks again after a crash has the changes that were made before it among what is known', () => {
  const action = (actionId: string, phase: 'ok' | 'failed', code?: string): readonly AgentStep[] => {
    const call = { callId: `${actionId} ${phase}`, tool: 'run_registry_action', actionId };
    const facts = { targets: [{ kind: 'task', id: 't1', label: 'Beans' }] };
    return [
      { type: 'action_started', ...call, input: {} },
      { type: 'action_finished', ...call, phase, ...(phase === 'ok' && { facts }), ...(code && { code }) },
    ];
  };
  // Only writes that may have taken effect should remain. Listing changes nothing, and a plain
  // failure is left out, but write_not_verified leaves the outcome open. That line names no target
  // because the helper gives facts only to successful calls.
  const steps = [
    ...action('tasks.create', 'ok'),
    ...action('tasks.list', 'ok'),
    ...action('notes.create', 'failed', 'write_not_verified'),
    ...action('notes.archive', 'failed'),
  ];
  const turn = steps.reduce((before, step) => recordTurnStep(before, step), newTurnRecord());
  expect(unfinishedWorkText(turn).split('\n').slice(1)).toEqual([
    '- tasks.create "Beans": unverified',
    '- notes.create: unverified',
  ]);
  expect(unfinishedWorkText(newTurnRecord())).toBe('');
});
