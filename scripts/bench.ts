/**
 * `npm run bench`: how long the hot paths take. What matters most comes first, within half a minute or two: a short note beside
 * the framework's own editor. A word after `--` picks: `short-note` is that one, `note-speed` the long note beside the
 * framework, `unusual-texts` other texts beside prose of their length, `desk` the whole program around a note beside that note alone,
 * and any other word the files whose name holds it.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { measureDesk } from '../dev/note-speed/desk';
import { measureNoteSpeed, measureUnusualTexts } from '../dev/note-speed/measure';
import { measureShortNote } from '../dev/note-speed/short-note';

const OF_NOTES: readonly string[] = ['short-note', 'desk', 'unusual-texts', 'note-speed'];

export default async function bench(names: readonly string[]): Promise<void> {
  const isWanted = (name: string) => names.length === 0 || names.includes(name);
  if (isWanted('short-note')) await measureShortNote();
  if (names.length === 0 || names.some((name) => !OF_NOTES.includes(name))) runBenchmarks(names);
  if (isWanted('desk')) await measureDesk();
  if (isWanted('unusual-texts')) await measureUnusualTexts();
  if (isWanted('note-speed')) await measureNoteSpeed();
}

/** What each benchmark took when it ran for the first time, in paces of that machine. New ones are added by themselves. */
const FIRST_FIGURES = 'scripts/first-figures.json';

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
  rmSync(folder, { recursive: true });
  const pace = measurePace();
  const before: Readonly<Record<string, number>> = JSON.parse(readFileSync(FIRST_FIGURES, 'utf8'));
  const first: Record<string, number> = { ...before };
  for (const { fullName, benchmarks } of files.flatMap(({ groups }) => groups)) {
    // The file comes first, and then what its benchmarks have in common.
    const [, ...titles] = fullName.split(' > ');
    for (const { name, median } of benchmarks) {
      const title = [...titles, name].join(': ');
      const atFirst = (first[title] ??= Number((median / pace).toPrecision(3)));
      console.log(`${title}: ${shown(median)}, at first ${shown(atFirst * pace)}`);
    }
  }
  if (Object.keys(first).length > Object.keys(before).length) {
    writeFileSync(FIRST_FIGURES, `${JSON.stringify(first, null, 2)}\n`);
  }
}

function shown(milliseconds: number): string {
  return `${Number(milliseconds.toPrecision(3))} ms`;
}

/** Milliseconds that this machine takes for a fixed piece of work. */
function measurePace(): number {
  const times = Array.from({ length: 15 }, () => {
    const start = performance.now();
    const words = Array.from({ length: 20_000 }, (_, index) => `${(index * 7_919) % 20_011} ${index}`);
    JSON.parse(JSON.stringify(words.sort()));
    return performance.now() - start;
  });
  return times.toSorted((a, b) => a - b)[7] ?? 1;
}

/** The part of Vitest's results that is shown; times are in milliseconds. */
interface BenchResults {
  readonly files: readonly {
    readonly groups: readonly {
      readonly fullName: string;
      readonly benchmarks: readonly { readonly name: string; readonly median: number }[];
    }[];
  }[];
}
