/** Starts the phone from the command line: `--notes <folder>` for notes of one's own, `--port <n>` for another port. */
import { cpSync, existsSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { type PhoneOptions, startPhone } from './server';

const SAMPLE_NOTES = 'dev/phone/sample-notes';
const DEFAULT_NOTES = 'dev-notes';
const DEFAULT_PORT = '4870';

/** The page is made only once the options are known to be good. */
export async function runPhone(options: string[], makePage: () => Promise<PhoneOptions['page']>): Promise<void> {
  const { notes, port } = readOptions(options);
  // Nothing to wait for: whatever was answered is whole on disk.
  process.once('SIGINT', () => process.exit(0));

  const phone = await startPhone({ notes, port, page: await makePage() }).catch((error: unknown) => {
    const isTaken = error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';
    return isTaken ? stop(`Port ${port} is taken. Choose another one with --port.`) : stop(error);
  });
  console.log(`Open ${phone.url}`);
}

function readOptions(args: string[]): { notes: string; port: number } {
  const { notes, port } = parse(args);
  if (!/^\d{1,5}$/.test(port) || Number(port) > 65_535) stop(`"${port}" is no port.`);
  return { notes: notes === undefined ? sampleNotes() : ownNotes(notes), port: Number(port) };
}

function parse(args: string[]): { notes?: string; port: string } {
  try {
    const options = { notes: { type: 'string' }, port: { type: 'string', default: DEFAULT_PORT } } as const;
    return parseArgs({ args, options }).values;
  } catch (error) {
    return stop(error instanceof Error ? error.message : error);
  }
}

function sampleNotes(): string {
  if (!existsSync(DEFAULT_NOTES)) cpSync(SAMPLE_NOTES, DEFAULT_NOTES, { recursive: true });
  return DEFAULT_NOTES;
}

/** A path is meant from where the command was typed, which npm remembers. */
function ownNotes(folder: string): string {
  const path = resolve(process.env['INIT_CWD'] ?? '', folder);
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ? path : stop(`There is no folder ${path}.`);
}

function stop(reason: unknown): never {
  console.error(reason);
  process.exit(1);
}
