/**
 * `npm run bench`: how long the hot paths take, as tables. A word after `--` picks the files whose name holds it;
 * `note-speed` is the long note beside the framework's own editor.
 */
import { spawnSync } from 'node:child_process';
import { measureNoteSpeed } from '../dev/note-speed/measure';

export default async function bench(names: readonly string[]): Promise<void> {
  if (names.join() !== 'note-speed') runBenchmarks(names);
  if (names.length === 0 || names.includes('note-speed')) await measureNoteSpeed();
}

function runBenchmarks(names: readonly string[]): void {
  const { status } = spawnSync('npx', ['--no-install', 'vitest', 'bench', '--run', ...names], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
}
