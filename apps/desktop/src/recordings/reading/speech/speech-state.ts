/**
 * A text that is read aloud, in chunks, each of which becomes sound shortly before its turn:
 *
 *     loading ── its sound is there ──> playing <──> paused
 *        ^                                 │
 *        └───── the next one isn't ────────┘
 *     any of them ── played to the end, stopped or broken ──> idle
 *
 * Whoever ends a reading aborts `end`. All that was on its way looks there after each wait, and does nothing more.
 */
export interface SpeechChunk {
  readonly text: string;
  blob?: Blob;
  /** Played from there when its download failed. */
  url?: string;
  /** How long it lasts; guessed from the text until the sound is there. */
  seconds: number;
  /** The run that makes its sound. */
  making?: Promise<void> | undefined;
}

export interface ReadAloudState {
  readonly chunks: readonly SpeechChunk[];
  /** Undefined: the cloud chooses by the text. */
  readonly voice: string | undefined;
  readonly language: string | undefined;
  /** Whose words these are, and whose session pays for them. */
  readonly accountOwner: string | null;
  readonly end: AbortController;
  /** Hears of every change. */
  readonly onChange: (reading: ReadAloudState) => void;

  status: 'idle' | 'loading' | 'playing' | 'paused';
  /** Which chunk is heard, and how far it is, in seconds. */
  currentIdx: number;
  currentTime: number;
  playbackRate: number;
  /** False once the person paused: what becomes ready then stays silent. */
  wantsPlay: boolean;
  /** All of it is one stream, to which chunks are added while it plays; once "left", each chunk is a sound of its own. */
  stream: 'possible' | 'playing' | 'left';
  /** The stream has played all that it got. */
  isStarved: boolean;
  failure: SpeechFailure | null;
  sound: ReadingSound | null;
  /** How it ended; null while it lasts. */
  outcome: 'completed' | 'canceled' | { readonly error: string } | null;
}

/** What is heard: a chunk, or the stream. */
export interface ReadingSound {
  readonly audio: HTMLAudioElement;
  /** Aborts when another sound takes its place, or none. */
  readonly dropped: AbortSignal;
  readonly drop: () => void;
}

/** Why a chunk has no sound. */
export interface SpeechFailure {
  readonly chunk: number;
  /** For the person. */
  readonly message: string;
  /** A session that ran out is renewed by itself; one that is gone needs the person. */
  readonly sessionIssue: 'renewing' | 'signed-out' | null;
  readonly at: number;
}

export type ReadingOptions = Pick<ReadAloudState, 'voice' | 'language' | 'accountOwner' | 'onChange' | 'playbackRate'>;

/** As quick as most voices speak. */
const LETTERS_A_SECOND = 15;

export function newReading(texts: readonly string[], options: ReadingOptions): ReadAloudState {
  return {
    ...options,
    chunks: texts.map((text) => ({ text, seconds: Math.max(1, text.length / LETTERS_A_SECOND) })),
    end: new AbortController(),
    status: 'loading',
    currentIdx: 0,
    currentTime: 0,
    wantsPlay: true,
    stream: 'possible',
    isStarved: false,
    failure: null,
    sound: null,
    outcome: null,
  };
}

export function hasSound({ blob, url }: SpeechChunk): boolean {
  return blob !== undefined || url !== undefined;
}

const waiting = new WeakMap<ReadAloudState, Set<() => void>>();

export function changeReading(reading: ReadAloudState, change: Partial<ReadAloudState> = {}): void {
  Object.assign(reading, change);
  const woken = [...(waiting.get(reading) ?? [])];
  waiting.delete(reading);
  for (const wake of woken) wake();
  reading.onChange(reading);
}

/** Waits until something is otherwise, or the reading has ended. */
export function nextChange(reading: ReadAloudState): Promise<void> {
  const { signal } = reading.end;
  if (signal.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const wake = () => {
      signal.removeEventListener('abort', wake);
      resolve();
    };
    signal.addEventListener('abort', wake);
    waiting.set(reading, (waiting.get(reading) ?? new Set()).add(wake));
  });
}
