/** `npm run bench`: how long the hot paths take, as tables; a word after `--` picks the files whose name holds it. */
import { spawnSync } from 'node:child_process';

export default function bench(names: readonly string[]): void {
  const { status } = spawnSync('npx', ['--no-install', 'vitest', 'bench', '--run', ...names], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
}
