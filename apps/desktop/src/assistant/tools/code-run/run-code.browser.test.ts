import { expect, test } from 'vitest';
import { runCodeInWorker } from './run-code';
import { type CodeRunRequest, validateCodeRun } from './run-request';

const file = (name: string, text: string) => ({ name, mime: 'text/csv', bytes: new TextEncoder().encode(text) });

async function run(code: string, options: Partial<CodeRunRequest> = {}) {
  const outcome = await runCodeInWorker({ code, files: [], ...options });
  return { ...outcome, value: outcome.ok ? JSON.parse(outcome.resultJson ?? 'null') : undefined };
}

test('a column of a megabyte is summed at once, and what the code writes comes out', async () => {
  const rows = Array.from({ length: 70_000 }, (_, index) => `a bean ${index};${index % 10}`);
  const beans = file('beans.csv', rows.join('\n'));
  expect(beans.bytes.length).toBeGreaterThan(1_000_000);
  const code = `
    const rows = task.files[0].text.split('\\n').map((line) => line.split(';'));
    const sum = rows.reduce((total, [, price]) => total + Number(price), 0);
    console.log('rows', rows.length, { sum });
    task.writeFile('sum.txt', String(sum));
    task.writeFile('../first', task.files[0].bytes.subarray(0, 4), 'application/x-beans');
    task.setResult({ sum: await sum });`;
  const outcome = await run(code, { files: [beans] });
  expect(outcome).toMatchObject({ ok: true, value: { sum: 315_000 }, stdout: 'rows 70000 {"sum":315000}' });
  expect(outcome.durationMs).toBeLessThan(2_000);
  const written = outcome.ok ? outcome.files.map(({ name, bytes }) => [name, new TextDecoder().decode(bytes)]) : [];
  expect(written).toEqual([
    ['sum.txt', '315000'],
    ['-first', 'a be'],
  ]);
});

test('the box has no door', async () => {
  const names = [
    'fetch',
    'XMLHttpRequest',
    'WebSocket',
    'importScripts',
    'localStorage',
    'indexedDB',
    'caches',
    'Worker',
    'postMessage',
    'self',
    'window',
    'document',
    'navigator',
    'setTimeout',
    'process',
    'require',
  ];
  const outcome = await run(`
    const box = constructor.constructor('return this')();
    const imported = await import('data:text/javascript,export default 1').then(() => 'imported', () => 'refused');
    const climbed = task.files.constructor.constructor('return typeof fetch')();
    task.setResult({ isBox: box === globalThis, imported, climbed, found: ${JSON.stringify(names)}.filter((name) => name in box) });`);
  expect(outcome.value).toEqual({ isBox: true, imported: 'refused', climbed: 'undefined', found: [] });
});

/** Each with what the model is told. */
const BROKEN: Readonly<Record<string, string>> = {
  'while (true) {}': 'timeout',
  'const next = () => { Promise.resolve().then(next); }; next();': 'timeout',
  '/(a+)+$/.test("a".repeat(40) + "b")': 'timeout',
  'throw { get message() { while (true) {} } }': 'timeout',
  'const dig = () => dig() + 1; dig();': 'exception',
  'JSON.parse("[".repeat(1e6))': 'exception',
  'await new Promise(() => {})': 'exception',
  '"x".repeat(2 ** 29)': 'memory_limit',
  'const text = "x".repeat(1e6); while (true) console.log(text);': 'output_limit',
  'try { task.writeFile("big", new Uint8Array(2e6)) } catch {} task.setResult(1)': 'output_limit',
  'for (let i = 0; i < 1e4; i += 1) task.writeFile("file " + i, "")': 'output_limit',
};
/** The interpreter can't be interrupted in the middle of it. */
const STUBBORN = 'new Array(1e8).join()';

test('code that would never end is refused in time, the page goes on, and so does the next run', async () => {
  const outcomes: Record<string, unknown> = {};
  const frames = countFrames();
  for (const code of [...Object.keys(BROKEN), STUBBORN]) {
    const from = performance.now();
    const outcome = await run(code, { limits: { timeoutMs: 200 } });
    expect(performance.now() - from, code).toBeLessThan(5_000);
    outcomes[code] = outcome.ok ? 'ok' : outcome.cause;
  }
  const { [STUBBORN]: stubborn, ...others } = outcomes;
  expect(others).toEqual(BROKEN);
  expect(['timeout', 'memory_limit']).toContain(stubborn);
  expect(frames()).toBeLessThan(500);
  expect((await run('task.setResult(1)')).value).toBe(1);
});

test('what is too much is refused before anything starts', async () => {
  const megabytes = (count: number) => ({ name: 'x', mime: '', bytes: new Uint8Array(count * 2 ** 20) });
  const refused = (request: object) => {
    const checked = validateCodeRun({ code: '1', files: [], ...request });
    return checked.ok ? 'ok' : checked.message;
  };
  expect(refused({ files: Array(8).fill(megabytes(0.25)), limits: { timeoutMs: 60_000 } })).toBe('ok');
  expect(refused({ files: Array(9).fill(megabytes(0)) })).toBe('code.run accepts at most 8 input files (9).');
  expect(refused({ files: [megabytes(2), { ...megabytes(0), bytes: new Uint8Array(1) }] })).toMatch('(2097153).');
  expect(refused({ limits: { timeoutMs: 60_001 } })).toBe('code.run timeoutMs must be within 1..60000.');
  expect(refused({ code: ' ' })).toBe('code.run needs non-empty JavaScript code.');

  const stopped = new AbortController();
  const running = run('while (true) {}', { signal: stopped.signal });
  stopped.abort();
  await expect(running).rejects.toThrow('code.run was cancelled.');
});

/** Gives the longest time between two pictures of the screen. */
function countFrames(): () => number {
  let [last, longest, isOver] = [performance.now(), 0, false];
  const step = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!isOver) requestAnimationFrame(step);
  };
  requestAnimationFrame(step);
  return () => {
    isOver = true;
    return Math.round(longest);
  };
}
