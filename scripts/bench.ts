/**
 * `npm run bench`: how long the hot paths take. What matters most comes first, within half a minute or two: a short note beside
 * the framework's own editor. A word after `--` picks: `short-note` is that one, `note-speed` the long note beside the
 * framework, `unusual-texts` other texts beside prose of their length, and any other word the files whose name holds it.
 */
import { spawnSync } from 'node:child_process';
import { measureNoteSpeed, measureUnusualTexts } from '../dev/note-speed/measure';
import { measureShortNote } from '../dev/note-speed/short-note';

const OF_NOTES: readonly string[] = ['short-note', 'unusual-texts', 'note-speed'];

export default async function bench(names: readonly string[]): Promise<void> {
  const isWanted = (name: string) => names.length === 0 || names.includes(name);
  if (isWanted('short-note')) await measureShortNote();
  if (names.length === 0 || names.some((name) => !OF_NOTES.includes(name))) runBenchmarks(names);
  if (isWanted('unusual-texts')) await measureUnusualTexts();
  if (isWanted('note-speed')) await measureNoteSpeed();
}

function runBenchmarks(names: readonly string[]): void {
  const { status } = spawnSync('npx', ['--no-install', 'vitest', 'bench', '--run', ...names], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
}
