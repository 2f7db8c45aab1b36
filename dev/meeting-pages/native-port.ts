/**
 * Stands in for the app's end of the native port: one for each frame of a meeting page. It keeps what it hears, except
 * "ui" records: those hold the meeting's passcode and address, and go only to whoever is waiting for one.
 */
import type { AppCommand, PageRecord, Source } from '../../meeting/src/records';

type Kind = PageRecord['k'];
type Of<K extends Kind> = Extract<PageRecord, { readonly k: K }>;
type PcmRecord = Of<'pcm'>;

export interface NativePort {
  /** In the order they came, without sound and without "ui". */
  readonly records: readonly PageRecord[];
  readonly sound: Sound;
  /** An object arrives as its JSON text, a text as it stands. */
  send(command: AppCommand | string): void;
  /** The next record of a kind that comes from now on. */
  next<K extends Kind>(kind: K, fits?: (record: Of<K>) => boolean): Promise<Of<K>>;
  /** Sends a command and waits for its answer. */
  ask<K extends Kind>(command: AppCommand, kind: K): Promise<Of<K>>;
}

export interface HearingPort extends NativePort {
  hear(message: string): void;
}

const PATIENCE_MS = 20_000;

export function openNativePort(send: (command: AppCommand | string) => void): HearingPort {
  const records: PageRecord[] = [];
  const sound = hearSound();
  const waiting = new Set<(record: PageRecord) => void>();

  const next: NativePort['next'] = (kind, fits = () => true) =>
    new Promise((resolve, reject) => {
      const late = setTimeout(() => {
        waiting.delete(wait);
        reject(new Error(`No such "${kind}" record came.`));
      }, PATIENCE_MS);
      const wait = (record: PageRecord) => {
        if (!isOf(record, kind) || !fits(record)) return;
        clearTimeout(late);
        waiting.delete(wait);
        resolve(record);
      };
      waiting.add(wait);
    });

  return {
    records,
    sound,
    send,
    next,
    ask(command, kind) {
      const answer = next(kind);
      send(command);
      return answer;
    },
    hear(message) {
      const record: PageRecord = JSON.parse(message);
      if (record.k === 'pcm') sound.hear(record);
      else if (record.k !== 'ui') records.push(record);
      for (const wait of waiting) wait(record);
    },
  };
}

const isOf = <K extends Kind>(record: PageRecord, kind: K): record is Of<K> => record.k === kind;

export interface Heard {
  readonly at: number;
  readonly samples: Int16Array;
}

/**
 * The same sound can arrive under several taps. All are kept apart, and of each source only one is played: another
 * takes its place once it has been quiet for a second while that one is loud.
 */
interface Sound {
  readonly taps: ReadonlyMap<number, readonly Heard[]>;
  played(source: Source): readonly Heard[];
}

const QUIET_MS = 1000;

function hearSound() {
  const taps = new Map<number, Heard[]>();
  const players = { rem: player(), mic: player() };
  return {
    taps,
    played: (source: Source) => players[source].played,
    hear({ p, s, b, loud }: PcmRecord) {
      const heard = { at: performance.now(), samples: samplesOf(b) };
      const tap = taps.get(p) ?? [];
      taps.set(p, tap);
      tap.push(heard);
      players[s].hear(p, loud, heard);
    },
  };
}

function player() {
  const played: Heard[] = [];
  let chosen: number | undefined;
  let lastLoud = -Infinity;
  return {
    played,
    hear(tap: number, loud: boolean, heard: Heard) {
      if (tap !== chosen && loud && heard.at - lastLoud > QUIET_MS) chosen = tap;
      if (tap !== chosen) return;
      if (loud) lastLoud = heard.at;
      played.push(heard);
    },
  };
}

function samplesOf(base64: string): Int16Array {
  const bytes = Buffer.from(base64, 'base64');
  return Int16Array.from({ length: bytes.length / 2 }, (_, at) => bytes.readInt16LE(at * 2));
}
