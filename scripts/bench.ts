/**
 * `npm run bench`: how long the hot paths take. What matters most comes first, within half a minute or two: a short note beside
 * the framework's own editor. A word after `--` picks: `short-note` is that one, `note-speed` the long note beside the
 * framework, `unusual-texts` other texts beside prose of their length, and any other word the files whose name holds it.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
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

/** One line each. What stands in one file has often nothing in common, so nothing is compared. */
function runBenchmarks(names: readonly string[]): void {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const results = join(folder, 'results.json');
  const { status } = spawnSync('npx', ['--no-install', 'vitest', 'bench', '--run', '--outputJson', results, ...names], {
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: process.platform === 'win32',
  });
  process.exitCode = status ?? 1;
  const { files = [] }: Partial<BenchResults> = existsSync(results) ? JSON.parse(readFileSync(results, 'utf8')) : {};
  for (const { name, median } of files.flatMap(({ groups }) => groups.flatMap(({ benchmarks }) => benchmarks))) {
    console.log(`${name}: ${median.toPrecision(3)} ms`);
  }
  rmSync(folder, { recursive: true });
}

/** The part of Vitest's results that is shown; times are in milliseconds. */
interface BenchResults {
  readonly files: readonly {
    readonly groups: readonly { readonly benchmarks: readonly { readonly name: string; readonly median: number }[] }[];
  }[];
}
