/**
 * `npm run bench`: how long the hot paths take, as tables. A word after `--` picks the files whose name holds it;
 * `note-speed` is the long note beside the framework's own editor, `unusual-texts` other texts beside prose of their length.
 */
import { spawnSync } from 'node:child_process';
import { measureNoteSpeed, measureUnusualTexts } from '../dev/note-speed/measure';

export default async function bench(names: readonly string[]): Promise<void> {
  const isOfNotes = names.length > 0 && names.every((name) => name === 'note-speed' || name === 'unusual-texts');
  if (!isOfNotes) runBenchmarks(names);
  if (names.length === 0 || names.includes('unusual-texts')) await measureUnusualTexts();
  if (names.length === 0 || names.includes('note-speed')) await measureNoteSpeed();
}

function runBenchmarks(names: readonly string[]): void {
  const { status } = spawnSync('npx', ['--no-install', 'vitest', 'bench', '--run', ...names], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
}
