/**
 * Tells the host about changes after a pause in typing. The pause grows with what writing the note costs, so that a long
 * note never spends its time on being written; the same text never goes out twice.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';

export interface ChangeEmitter {
  /** Watches the editor's transactions. */
  readonly plugin: Plugin;
  /** Takes the text on screen as known to the host; an edit that still waits was made to another text and is dropped. */
  accept(text: string): void;
  /** Tells the host at once what it doesn't know yet. */
  flush(): void;
  /** The host isn't told about the next change. */
  muteNext(): void;
  /** An edit waits to be told. */
  isWaiting(): boolean;
  /** The note text as it was last written; null when nothing changed since it was accepted. */
  writtenText(): string | null;
  /** True when the host gives back a text that it got from here; the ones before it are then no echoes any more. */
  takeEcho(text: string): boolean;
}

interface EmitterPorts {
  readonly document: () => Node | null;
  readonly noteText: (document: Node) => string;
  readonly emit: (document: Node, text: string) => void;
}

const SHORTEST_WAIT_MS = 200;
const LONGEST_WAIT_MS = 2_000;
const CHEAP_SERIALIZATION_MS = 40;
const MOST_ECHOES = 16;

/** How long to wait after a change, when the last serialization took `duration`. */
export function changeDebounceWait(duration: number): number {
  if (duration <= CHEAP_SERIALIZATION_MS) return SHORTEST_WAIT_MS;
  return Math.min(Math.round(SHORTEST_WAIT_MS + 4 * duration), LONGEST_WAIT_MS);
}

export function createChangeEmitter({ document: liveDocument, noteText, emit }: EmitterPorts): ChangeEmitter {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastDuration = 0;
  let knownText: string | null = null;
  let writtenText: string | null = null;
  let emitted: string[] = [];
  let isMuted = false;

  const stopWaiting = () => {
    clearTimeout(timer);
    timer = undefined;
  };

  const flush = () => {
    stopWaiting();
    const document = liveDocument();
    if (!document || knownText === null) return;
    const start = performance.now();
    const text = noteText(document);
    lastDuration = performance.now() - start;
    if (text === knownText) return;
    knownText = text;
    writtenText = text;
    const wasMuted = isMuted;
    isMuted = false;
    if (wasMuted) return;
    emitted = [...emitted, text].slice(-MOST_ECHOES);
    emit(document, text);
  };

  return {
    flush,
    accept: (text) => {
      stopWaiting();
      knownText = text;
      writtenText = null;
      emitted = [];
    },
    muteNext: () => {
      isMuted = true;
    },
    isWaiting: () => timer !== undefined,
    writtenText: () => writtenText,
    takeEcho: (text) => {
      const index = emitted.indexOf(text);
      emitted.splice(0, index + 1);
      return index >= 0;
    },
    plugin: new Plugin({
      key: new PluginKey('qv-change-emitter'),
      state: {
        init: () => null,
        apply: (transaction) => {
          const isEdit =
            transaction.docChanged &&
            transaction.getMeta('addToHistory') !== false &&
            transaction.getMeta(EXTERNAL_SYNC_META) !== true;
          if (isEdit) {
            clearTimeout(timer);
            timer = setTimeout(flush, changeDebounceWait(lastDuration));
          }
          return null;
        },
      },
    }),
  };
}
