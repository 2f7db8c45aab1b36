/** The pages of a test browser share one clipboard, and several tests run at once: who copies has it until their test ends. */
import type { BrowserCommand } from 'vitest/node';

/** A page that is gone gives nothing back. */
const LONGEST_MS = 30_000;

let lastEnd = Promise.resolve();
const ends = new Map<string, () => void>();

const holdClipboard: BrowserCommand<[holder: string]> = async (_, holder) => {
  const isFree = lastEnd;
  let end = () => {};
  lastEnd = new Promise((resolve) => (end = resolve));
  await isFree;
  ends.set(holder, end);
  setTimeout(end, LONGEST_MS).unref();
};

const freeClipboard: BrowserCommand<[holder: string]> = async (_, holder) => {
  ends.get(holder)?.();
  ends.delete(holder);
};

export const clipboardCommands = { holdClipboard, freeClipboard };

declare module 'vitest/browser' {
  interface BrowserCommands {
    holdClipboard(holder: string): Promise<void>;
    freeClipboard(holder: string): Promise<void>;
  }
}
