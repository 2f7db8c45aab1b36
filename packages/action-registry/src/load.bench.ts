/**
 * How long a program that starts waits for the catalog: the bundled package is imported in a fresh Node process and
 * asked for one action. 20 ms at most; an empty module shows what the machine takes for any import.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { afterAll, bench } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'action-registry-'));
afterAll(() => rmSync(folder, { recursive: true }));

writeFileSync(join(folder, 'empty.mjs'), 'export const actionBindingForId = () => null;');
await build({
  configFile: false,
  logLevel: 'error',
  build: {
    lib: { entry: join(import.meta.dirname, 'index.ts'), formats: ['es'], fileName: () => 'catalog.mjs' },
    outDir: folder,
    emptyOutDir: false,
  },
});

benchImport('load the catalog and ask for an action', 'catalog.mjs');
benchImport('load an empty module', 'empty.mjs');

/** The process itself says how long it waited, so the benchmark's clock moves by that alone. */
function benchImport(name: string, file: string): void {
  const script = `
    const start = performance.now();
    const { actionBindingForId } = await import('${pathToFileURL(join(folder, file)).href}');
    actionBindingForId('notes.get');
    console.log(performance.now() - start);`;
  let clock = 0;
  const load = (): void => {
    clock += Number(execFileSync(process.execPath, ['--input-type=module', '--eval', script], { encoding: 'utf8' }));
  };
  bench(name, load, { now: () => clock, iterations: 30, time: 0, warmupIterations: 2, warmupTime: 0 });
}
