/**
 * Runs code that a model wrote in an interpreter of its own, which has no door: no network, no storage, nothing of the page. Only copies
 * go in and out, and what comes out is measured before it is copied. After an exception of the interpreter itself nothing in it can be
 * trusted, nor even closed, so whoever calls this ends the worker around it.
 */
import variant from '@jitl/quickjs-singlefile-browser-release-sync';
import { newQuickJSWASMModuleFromVariant, type QuickJSContext, type QuickJSHandle } from 'quickjs-emscripten-core';
import { utf8Bytes } from '@quenvarlis/api-client';
import type { NamedBytes } from '../../attachments/attachment-kind';
import { sanitizeFileName } from '@/workspace/files/file-name';
import { decodeTextBytes } from '@/workspace/files/txt-import/detect-encoding';
import { PRELUDE } from './prelude';
import type { CodeRun, CodeRunCause, CodeRunResult } from './run-request';

const loaded = newQuickJSWASMModuleFromVariant(variant);

export async function loadBox(): Promise<void> {
  await loaded;
}

class Refusal extends Error {
  constructor(
    readonly reason: CodeRunCause,
    message: string,
  ) {
    super(message);
  }
}

/** Deeper calls would end the interpreter instead of the code. */
const STACK_BYTES = 256 * 1024;
const MOST_FILES = 32;
const JOBS_AT_ONCE = 1_000;

export async function runInBox(run: CodeRun): Promise<CodeRunResult> {
  const from = performance.now();
  const output = createOutput(run.limits.maxOutputBytes);
  const ended = () => ({ stdout: output.stdout(), durationMs: Math.round(performance.now() - from) });
  try {
    await runCode(run, output, from + run.limits.timeoutMs);
    return { ok: true, resultJson: output.result(), files: output.files(), ...ended() };
  } catch (failure) {
    if (failure instanceof Refusal) return { ok: false, cause: failure.reason, message: failure.message, ...ended() };
    const told = failure instanceof Error ? failure.message : String(failure);
    const cause = /memory/i.test(told) ? 'memory_limit' : 'exception';
    return { ok: false, cause, message: `The code ended its interpreter: ${told}`, ...ended() };
  }
}

async function runCode({ code, files, limits }: CodeRun, output: Output, deadline: number): Promise<void> {
  const runtime = (await loaded).newRuntime();
  let isLate = false;
  runtime.setMemoryLimit(limits.memoryBytes);
  runtime.setMaxStackSize(STACK_BYTES);
  runtime.setInterruptHandler(() => (isLate ||= performance.now() > deadline));
  const box = runtime.newContext();
  /** Throws what went wrong first, also when the code went on from there. */
  const check = () => {
    if (isLate) throw new Refusal('timeout', `code.run execution exceeded its ${limits.timeoutMs} ms budget.`);
    const fault = output.fault();
    if (fault) throw fault;
  };
  const fail = (message: string): never => {
    check();
    const isMemory = /out of memory/.test(message);
    throw new Refusal(isMemory ? 'memory_limit' : 'exception', message || 'The code failed without a reason.');
  };

  const describe = furnish(box, files, output);
  const messageOf = (error: QuickJSHandle): string => {
    const told = box.callFunction(describe, box.undefined, error);
    return told.error ? 'InternalError: out of memory or time' : box.getString(told.value);
  };
  const evaluated = box.evalCode(`(async () => {${code}\n})()`, 'code.js');
  if (evaluated.error) return fail(messageOf(evaluated.error));
  while (runtime.hasPendingJob()) {
    const jobs = runtime.executePendingJobs(JOBS_AT_ONCE);
    if (jobs.error) return fail(messageOf(jobs.error));
    check();
  }
  const end = box.getPromiseState(evaluated.value);
  if (end.type === 'rejected') return fail(messageOf(end.error));
  if (end.type === 'pending') return fail('The code waits for something that never comes.');
  return check();
}

/** Puts `task` and `console` into the box. Gives the function that tells an error in a few words. */
function furnish(box: QuickJSContext, files: readonly NamedBytes[], output: Output): QuickJSHandle {
  const door = (name: string, take: (...values: QuickJSHandle[]) => QuickJSHandle | void) =>
    box.newFunction(name, take);
  const textOf = (value: QuickJSHandle) => {
    output.measure(box.getNumber(box.getProp(value, 'length')));
    return box.getString(value);
  };
  const inputs = box.newArray();
  files.forEach(({ name, mime, bytes }, index) => {
    const file = box.newObject();
    box.setProp(file, 'name', box.newString(name));
    box.setProp(file, 'mime', box.newString(mime));
    box.setProp(file, 'bytes', box.newArrayBuffer(bytes.slice().buffer));
    box.setProp(inputs, index, file);
  });
  const made = box.unwrapResult(box.evalCode(PRELUDE, 'box.js'));
  const doors = [
    inputs,
    door('textOf', (index) => {
      const file = files[box.getNumber(index)];
      return box.newString(file ? decodeTextBytes(file.bytes) : '');
    }),
    door('print', (text) => output.print(textOf(text))),
    door('keepResult', (json) => output.keepResult(textOf(json))),
    door('keepText', (name, mime, text) => {
      output.keepFile(textOf(name), textOf(mime), new TextEncoder().encode(textOf(text)));
    }),
    door('keepBytes', (name, mime, data) => {
      const { value: view } = box.getArrayBuffer(data);
      output.measure(view.length);
      output.keepFile(textOf(name), textOf(mime), view.slice());
    }),
  ];
  return box.unwrapResult(box.callFunction(made, box.undefined, ...doors));
}

type Output = ReturnType<typeof createOutput>;

function createOutput(mostBytes: number) {
  const lines: string[] = [];
  const files = new Map<string, NamedBytes>();
  let result: string | null = null;
  let used = 0;
  let fault: Refusal | undefined;
  const refuse = (message: string): never => {
    fault ??= new Refusal('output_limit', message);
    throw fault;
  };
  const measure = (length: number) => {
    if (fault || !(used + length <= mostBytes)) refuse(`code.run output exceeds ${mostBytes} bytes.`);
  };
  const take = (length: number) => {
    measure(length);
    used += length;
  };
  return {
    /** Before anything is copied. */
    measure,
    print(line: string): void {
      take(utf8Bytes(line) + 1);
      lines.push(line);
    },
    keepResult(json: string): void {
      take(utf8Bytes(json));
      result = json;
    },
    keepFile(name: string, mime: string, bytes: Uint8Array<ArrayBuffer>): void {
      take(utf8Bytes(name + mime) + bytes.length);
      files.set(name, { name: sanitizeFileName(name) || 'file', mime, bytes });
      if (files.size > MOST_FILES) refuse(`code.run writes at most ${MOST_FILES} files.`);
    },
    fault: () => fault,
    stdout: () => lines.join('\n'),
    result: () => result,
    files: () => [...files.values()],
  };
}
