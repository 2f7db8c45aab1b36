/**
 * Another program in the files of a vault, such as an editor, a sync or a version control. It never saw what it writes over, and
 * who uses it wants what it does: what it takes away counts as deleted.
 */
import { readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Sentences } from './sentences';

export type NeighbourAct = 'append' | 'rewrite' | 'saveByRename' | 'renameFile' | 'deleteFile' | 'checkOut';

export interface Neighbour {
  /** Answers the file. */
  does(act: NeighbourAct, choice: number): string;
  /** Files that it made. */
  create(name: string): void;
}

export function notesIn(vault: string): readonly string[] {
  return readdirSync(vault)
    .filter((name) => name.endsWith('.md'))
    .toSorted();
}

/** There most happens at once. */
function lastChanged(vault: string, files: readonly string[]): string | undefined {
  const times = new Map(files.map((name) => [name, statSync(join(vault, name)).mtimeMs]));
  return files.toSorted((a, b) => (times.get(b) ?? 0) - (times.get(a) ?? 0))[0];
}

export function createNeighbour(vault: string, sentences: Sentences): Neighbour {
  /** The texts of each file that it has seen, the oldest first. */
  const history = new Map<string, string[]>();
  let names = 0;

  const save = (path: string, text: string, put = writeFileSync as (path: string, text: string) => void) => {
    put(path, text);
    sentences.wrote(text, 'neighbour');
  };
  const throughAnother = (path: string, text: string) => {
    const beside = join(vault, `.${basename(path)}.swp`);
    writeFileSync(beside, text);
    renameSync(beside, path);
  };
  const withLine = (text: string) => `${text.trimEnd()}\n\n${sentences.next()}\n`;
  const create = (name: string) => save(join(vault, name), `${sentences.next()}\n`);

  return {
    create,
    does(act, choice) {
      // People delete notes, too, and a walk without any finds nothing.
      if (notesIn(vault).length < 2) create(`New ${++names}.md`);
      const files = notesIn(vault);
      const name = choice % 3 === 0 ? files[choice % Math.max(1, files.length)] : lastChanged(vault, files);
      if (name === undefined) return 'nothing';
      const path = join(vault, name);
      const text = readFileSync(path, 'utf8');
      const versions = history.get(name) ?? [];
      const older = versions[choice % Math.max(1, versions.length)];
      history.set(name, [...versions, text]);
      if (act === 'append') save(path, withLine(text));
      if (act === 'saveByRename') save(path, withLine(text), throughAnother);
      if (act === 'rewrite') {
        const lines = text.split('\n\n');
        const kept = withLine(lines.toSpliced(choice % lines.length, 1).join('\n\n'));
        sentences.deleted(text, kept);
        save(path, kept);
      }
      if (act === 'renameFile') renameSync(path, join(vault, `Renamed ${++names}.md`));
      // Rarely, so that there is something to delete.
      if (act === 'deleteFile' && files.length > 1 && choice < 50) {
        sentences.deleted(text);
        rmSync(path);
      }
      if (act === 'checkOut' && older !== undefined) {
        sentences.deleted(text, older);
        save(path, older);
      }
      return name;
    },
  };
}
