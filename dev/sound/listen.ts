/** Writes down what is said in a recording. It works in a thread of its own, so that a server goes on answering. */
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { HeardNumber } from './numbers';

export interface HeardRecording {
  readonly seconds: number;
  /** The words of each channel, in their order. */
  readonly channels: readonly (readonly HeardNumber[])[];
}

export function listen(recording: Uint8Array): Promise<HeardRecording> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(join(import.meta.dirname, 'listen-worker.mjs'), { workerData: recording });
    worker.once('message', resolve);
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The ear has stopped.')));
  });
}

/** The lower eight numbers are said by one person, the rest by another. */
export function speakerOf(word: string): 0 | 1 {
  return LOW.has(word) ? 0 : 1;
}

const LOW = new Set(['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven']);
