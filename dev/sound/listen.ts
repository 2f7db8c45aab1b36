/** Writes down what is said in a recording. It works in threads of their own, so that a server goes on answering. */
import { once } from 'node:events';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { HeardNumber } from './numbers';

export interface HeardRecording {
  readonly seconds: number;
  /** The words of each channel, in their order. */
  readonly channels: readonly (readonly HeardNumber[])[];
}

/** Threads with nothing to do. A new one needs a quarter of a second before it hears anything. */
const idle: Worker[] = [];

export async function listen(recording: Uint8Array): Promise<HeardRecording> {
  const worker = idle.pop() ?? new Worker(join(import.meta.dirname, 'listen-worker.mjs'));
  worker.ref();
  worker.postMessage(recording);
  const [answer] = (await once(worker, 'message')) as [HeardRecording | { readonly failure: string }];
  // It keeps no process from its end.
  worker.unref();
  idle.push(worker);
  if ('failure' in answer) throw new Error(answer.failure);
  return answer;
}

/** Of all channels, in the order in which they were said. What stands in two of them was said once. */
export function wordsIn({ channels }: HeardRecording): readonly HeardNumber[] {
  const all = channels.flat().toSorted((one, other) => one.start - other.start);
  const isSame = (one: HeardNumber, other: HeardNumber) => one.word === other.word && one.start - other.start < 0.5;
  return all.filter((word, at) => !all.slice(Math.max(0, at - 2), at).some((earlier) => isSame(word, earlier)));
}

/** The lower eight numbers are said by one person, the rest by another. */
export function speakerOf(word: string): 0 | 1 {
  return LOW.has(word) ? 0 : 1;
}

const LOW = new Set(['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven']);
