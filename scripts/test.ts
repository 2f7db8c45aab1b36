/** Everything that must hold before a change lands, quickest first: `npm test`, or `npm test -- lint types` for some. */
import { spawnSync } from 'node:child_process';
import { ensureChromium } from './chromium';

const STEPS: Readonly<Record<string, readonly string[]>> = {
  format: ['oxfmt', '--check', '.'],
  lint: ['oxlint', '-c', 'oxlint.config.mjs'],
  types: ['tsc', '-p', '.'],
  node: ['vitest', 'run', '--project', 'node'],
  browser: ['vitest', 'run', '--project', 'browser'],
  build: ['node', 'scripts/run.mjs', 'build'],
  // One file after another: many browsers at once starve the ones that wait for a camera.
  e2e: ['vitest', 'run', '--project', 'e2e', '--no-file-parallelism'],
};

export default function test(chosen: readonly string[]): void {
  const unknown = chosen.find((name) => !Object.hasOwn(STEPS, name));
  if (unknown) stop(`There is no step "${unknown}"; there are: ${Object.keys(STEPS).join(', ')}.`);

  const chromium = ensureChromium();
  if (!chromium) stop('Chromium is needed for the browser tests: install it, or put its path into CHROMIUM.');
  process.env['CHROMIUM'] = chromium;
  for (const [name, words] of Object.entries(STEPS)) {
    if (chosen.length > 0 && !chosen.includes(name)) continue;
    console.log(`\n— ${name}`);
    const [program = '', ...options] = words[0] === 'node' ? words : ['npx', '--no-install', ...words];
    const { status } = spawnSync(program, options, { stdio: 'inherit', shell: process.platform === 'win32' });
    if (status === 0) continue;
    stop(`\n"${name}" failed. Alone: npm test -- ${name}`);
  }
  console.log('\nAll of it holds.');
}

function stop(message: string): never {
  console.error(message);
  process.exit(1);
}
