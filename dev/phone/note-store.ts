/**
 * What the phone keeps of one note: its Markdown file and, in a folder of its own, the last compaction and the
 * transactions after it. Everything runs synchronously and in an order that a crash between any two steps leaves
 * either the old state or the new one; what somebody else wrote is put aside, never deleted.
 */
import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import {
  appendFileSync,
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';

/** Ids of inserted texts that the note holds since the last report, or holds no more. */
export interface DeliveryReports {
  readonly deliveries: readonly string[];
  readonly undeliveries: readonly string[];
}

export interface Append extends DeliveryReports {
  readonly generation: string;
  readonly txSeq: number;
  readonly steps: readonly unknown[];
}

export interface Compaction extends DeliveryReports {
  readonly generation: string;
  readonly throughSeq: number;
  /** An editor arms its journal with this compaction: it may begin a new generation. */
  readonly arms: boolean;
  readonly title: string;
  readonly body: string;
  readonly editorDocumentJson: string;
}

export type Receipt =
  | {
      readonly ok: true;
      readonly revision: number;
      readonly generation: string;
      readonly txSeq: number;
      /** Where the text lies now that another program has written into the file since. */
      readonly putAside?: string;
    }
  | { readonly ok: false; readonly error: RefusalCode };

/** `note_changed_elsewhere`: another page has written since the asking one read the note. */
type RefusalCode = 'no_compaction_yet' | 'note_changed_elsewhere' | 'wrong_number';

export interface Recovery {
  readonly documentId: string;
  readonly title: string;
  readonly revision: number;
  readonly delivered: readonly string[];
  readonly body: string;
  readonly replay?: {
    readonly generation: string;
    readonly baseThroughSeq: number;
    readonly transactions: readonly Pick<Append, 'generation' | 'txSeq' | 'steps'>[];
    readonly editorDocument: unknown;
  };
}

export interface NoteStore {
  recovery(): Recovery;
  append(append: Append): Receipt;
  compact(compaction: Compaction): Receipt;
}

/** The last compaction. It names its journal, so that renaming this one file swaps both. */
interface Base extends Pick<Compaction, 'generation' | 'throughSeq' | 'title' | 'body' | 'editorDocumentJson'> {
  readonly revision: number;
  readonly delivered: readonly string[];
  readonly journal: string;
  /** Random, and part of every generation that readers are offered, so that nobody else can name one. */
  readonly offerKey: string;
}

/** One line of the journal. */
type Entry = Append & { readonly revision: number };

interface Stored {
  readonly base: Base;
  readonly entries: readonly Entry[];
}

export function openNoteStore(documentId: string, noteFile: string, folder: string): NoteStore {
  const baseFile = join(folder, 'base.json');
  const pendingFile = join(folder, 'pending.md');

  /** What the disk holds; absent while that must be read (again). */
  let known: { readonly stored: Stored | undefined } | undefined;

  const load = (): Stored | undefined => (known ??= { stored: read() }).stored;

  /** A write that fails half-way leaves it to the next reading to tell how far it came. */
  function change(write: () => Stored | undefined): void {
    known = undefined;
    known = { stored: write() };
  }

  return { recovery, append, compact };

  function recovery(): Recovery {
    const stored = load();
    const bytes = readFileSync(noteFile);
    if (!stored || !bytes.equals(Buffer.from(stored.base.body))) {
      if (stored) change(() => dropAside(stored.base));
      if (!isUtf8(bytes)) {
        throw new Error('This note can’t be opened: its text is in an old encoding. Save the file as UTF-8 first.');
      }
      const body = bytes.toString();
      return { documentId, title: basename(noteFile, '.md'), revision: 0, delivered: [], body };
    }

    const { base, entries } = stored;
    const generation = offeredGeneration(stored) + randomUUID();
    return {
      documentId,
      title: base.title,
      revision: revisionOf(stored),
      delivered: deliveredAfter(base.delivered, entries),
      body: base.body,
      replay: {
        generation,
        baseThroughSeq: base.throughSeq,
        transactions: entries.map(({ txSeq, steps }) => ({ generation, txSeq, steps })),
        editorDocument: JSON.parse(base.editorDocumentJson),
      },
    };
  }

  function append(given: Append): Receipt {
    const stored = load();
    if (!stored) return refuse('no_compaction_yet');
    if (!continues(stored, given.generation)) return refuse('note_changed_elsewhere');
    const { base, entries } = stored;
    if (given.txSeq !== (entries.at(-1) ?? { txSeq: base.throughSeq }).txSeq + 1) return refuse('wrong_number');

    const entry: Entry = { ...given, revision: revisionOf(stored) + 1 };
    change(() => {
      appendFileSync(join(folder, base.journal), toLine(entry), { flush: true });
      return { base, entries: [...entries, entry] };
    });
    return { ok: true, revision: entry.revision, generation: entry.generation, txSeq: entry.txSeq };
  }

  function compact(given: Compaction): Receipt {
    const stored = load();
    const continued = stored && continues(stored, given.generation) ? stored : undefined;
    if (stored && !continued && !given.arms) return refuse('note_changed_elsewhere');
    if (continued && given.throughSeq < continued.base.throughSeq) return refuse('wrong_number');

    const { generation, throughSeq, title, body, editorDocumentJson } = given;
    const revision = stored ? revisionOf(stored) + 1 : 1;
    const covered = continued?.entries.filter(({ txSeq }) => txSeq <= throughSeq) ?? [];
    const entries = continued?.entries.filter(({ txSeq }) => txSeq > throughSeq) ?? [];
    const delivered = deliveredAfter(continued?.base.delivered ?? [], [...covered, given]);
    const journal = `journal-${revision}.jsonl`;
    const offerKey = randomUUID();
    const base = { generation, throughSeq, title, body, editorDocumentJson, revision, delivered, journal, offerKey };

    let putAside: string | undefined;
    change(() => {
      if (stored && !continued) copyAside(stored.base);
      writeFileSync(join(folder, journal), entries.map(toLine).join(''), { flush: true });
      writeFileSync(pendingFile, body, { flush: true });
      writeFileSync(`${baseFile}.new`, JSON.stringify(base), { flush: true });
      renameSync(`${baseFile}.new`, baseFile);
      putAside = publish(body, stored?.base.body);
      if (stored) rmSync(join(folder, stored.base.journal));
      return { base, entries };
    });
    return { ok: true, revision, generation, txSeq: throughSeq, ...(stored && putAside && { putAside }) };
  }

  /** Finishes a compaction that a crash interrupted once its base was in place, and forgets one that came less far. */
  function read(): Stored | undefined {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const base: Base | undefined = existsSync(baseFile) ? JSON.parse(readFileSync(baseFile, 'utf8')) : undefined;
    if (base && existsSync(pendingFile) && readFileSync(pendingFile).equals(Buffer.from(base.body))) publish(base.body);
    rmSync(pendingFile, { force: true });
    for (const name of readdirSync(folder)) {
      if (name.startsWith('journal-') && name !== base?.journal) rmSync(join(folder, name));
    }
    return base && { base, entries: readJournal(join(folder, base.journal)) };
  }

  /** Puts the pending text in the note's place. A text there that isn't the one expected is somebody else's: answers where it is. */
  function publish(body: string, expected = body): string | undefined {
    let aside: string | undefined;
    if (existsSync(noteFile)) {
      const found = readFileSync(noteFile);
      const isOurs = [expected, body].some((text) => found.equals(Buffer.from(text)));
      if (!isOurs) copyFileSync(noteFile, (aside = join(newAside(), basename(noteFile))));
      chmodSync(pendingFile, statSync(noteFile).mode);
    }
    renameSync(pendingFile, noteFile);
    return aside;
  }

  function dropAside(base: Base): undefined {
    copyAside(base);
    rmSync(baseFile);
    rmSync(join(folder, base.journal));
  }

  function copyAside({ journal }: Base): void {
    const aside = newAside();
    for (const name of [basename(baseFile), journal]) copyFileSync(join(folder, name), join(aside, name));
  }

  function newAside(): string {
    mkdirSync(join(folder, 'aside'), { recursive: true });
    return mkdtempSync(join(folder, 'aside', `${new Date().toISOString().replaceAll(':', '-')}-`));
  }
}

const refuse = (error: RefusalCode): Receipt => ({ ok: false, error });

const toLine = (entry: Entry): string => `${JSON.stringify(entry)}\n`;

/** A last line without its end was cut short by a crash, so nobody was told that it is stored. */
function readJournal(file: string): Entry[] {
  const bytes = readFileSync(file);
  const end = bytes.lastIndexOf('\n') + 1;
  if (end < bytes.length) truncateSync(file, end);
  const lines = bytes.toString('utf8', 0, end).split('\n').slice(0, -1);
  return lines.map((line): Entry => JSON.parse(line));
}

const revisionOf = ({ base, entries }: Stored): number => Math.max(base.revision, entries.at(-1)?.revision ?? 0);

/**
 * Only one page at a time may write, or the steps of one would be replayed over the text of another. So each reader
 * gets a generation of its own, which is good for as long as nobody else has written since.
 */
const offeredGeneration = (stored: Stored): string => `phone-${revisionOf(stored)}-${stored.base.offerKey}-`;

function continues(stored: Stored, generation: string): boolean {
  const current = (stored.entries.at(-1) ?? stored.base).generation;
  return generation === current || generation.startsWith(offeredGeneration(stored));
}

function deliveredAfter(delivered: readonly string[], reports: readonly DeliveryReports[]): string[] {
  const ids = new Set(delivered);
  for (const { deliveries, undeliveries } of reports) {
    for (const id of deliveries) ids.add(id);
    for (const id of undeliveries) ids.delete(id);
  }
  return [...ids];
}
