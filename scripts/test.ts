/**
 * Everything that must hold before a change lands, quickest first: `npm test`. `npm test -- lint types` runs some steps,
 * `npm test -- e2e/menu.test.ts` the tests of these files.
 */
import { spawnSync } from 'node:child_process';
import { ensureChromium } from './chromium';

// In a browser a test may fail once: one stall among thousands must not hold up a change. Its name is told, and run alone it
// has one try.
const TWICE = ['--retry=1', '--reporter=default', '--reporter=./scripts/second-tries.ts'];

const STEPS: Readonly<Record<string, readonly string[]>> = {
  format: ['oxfmt', '--check', '.'],
  lint: ['oxlint', '-c', 'oxlint.config.mjs'],
  types: ['tsc', '-p', '.'],
  node: ['vitest', 'run', '--project', 'node'],
  browser: ['vitest', 'run', '--project', 'browser', ...TWICE],
  e2e: ['vitest', 'run', '--project', 'e2e', '--project', 'meetings', ...TWICE],
};

export default function test(chosen: readonly string[]): void {
  const chromium = ensureChromium();
  if (!chromium) stop('Chromium is needed for the browser tests: install it, or put its path into CHROMIUM.');
  process.env['CHROMIUM'] = chromium;

  const files = chosen.filter((name) => !Object.hasOwn(STEPS, name));
  for (const [name, words] of Object.entries(STEPS)) {
    if (chosen.length > 0 && !chosen.includes(name)) continue;
    console.log(`\n— ${name}`);
    if (!run(words)) stop(`\n"${name}" failed. Alone: npm test -- ${name}`);
  }
  if (files.length > 0 && !run(['vitest', 'run', '--no-file-parallelism', ...files])) stop('\nNot all of it holds.');
  console.log('\nAll of it holds.');
}

function run(words: readonly string[]): boolean {
  return (
    spawnSync('npx', ['--no-install', ...words], { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0
  );
}

function stop(message: string): never {
  console.error(message);
  process.exit(1);
}
