/**
 * Tells the host about changes after a pause in typing. The pause grows with what writing the note costs, so that a long
 * note never spends its time on being written; the same text never goes out twice. Where no journal keeps each edit, the host
 * hears of them in the middle of a sentence, too: what it doesn't know is lost with the window.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { EXTERNAL_SYNC_META, TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { whenIdle } from '@/foundation/storage/when-idle';

export interface ChangeEmitter {
  /** Watches the editor's transactions. */
  readonly plugin: Plugin;
  /** Takes note that the host knows this document. Edits on screen that aren't in it still wait to be told. */
  accept(document: Node): void;
  /** Takes note that the host has this document already, though it is told about the change like about others. */
  rebase(document: Node): void;
  /** The document that the host knows, while an edit of it waits to be told. */
  editedDocument(): Node | null;
  /** Tells the host at once what it doesn't know yet. */
  flush(): void;
  /** Waits anew, if an edit waits: a text of the host is about to come in, and should be told together with it. */
  postpone(): void;
  /** Runs a change of the note without telling the host about it, but about all before and after it. */
  withoutTelling(change: () => void): void;
  /** Whether an edit waits to be told. */
  isWaiting(): boolean;
  /** The note text as it was last written; null when nothing changed since it was accepted. */
  writtenText(): string | null;
  /** Whether a text of the host is one that it got from here. The ones before it are then no echoes any more. */
  takeEcho(text: string): boolean;
}

interface EmitterPorts {
  readonly document: () => Node | null;
  readonly noteText: (document: Node) => string;
  /** `before` is the text that the host got last; null when it was accepted since, and nothing has gone out yet. */
  readonly emit: (document: Node, text: string, before: string | null) => void;
  /** Whether each edit is kept by itself until the host hears of it. */
  readonly isJournaled: () => boolean;
}

const SHORTEST_WAIT_MS = 200;
const LONGEST_WAIT_MS = 2_000;
const CHEAP_SERIALIZATION_MS = 40;
/** How long an edit waits at most while somebody types on. */
const LATEST_MS = 2_000;
/** Before that, the text is written in a moment without a key. */
const IDLE_WITHIN_MS = 500;
const MOST_ECHOES = 16;

/** How long to wait after a change, when the last serialization took `duration`. */
export function changeDebounceWait(duration: number): number {
  if (duration <= CHEAP_SERIALIZATION_MS) return SHORTEST_WAIT_MS;
  return Math.min(Math.round(SHORTEST_WAIT_MS + 4 * duration), LONGEST_WAIT_MS);
}

/** The longest wait without a pause. Writing a note takes a twentieth of the time at most, however long it is. */
function latestWait(duration: number): number {
  return Math.max(LATEST_MS, 20 * duration) - IDLE_WITHIN_MS;
}

export function createChangeEmitter(ports: EmitterPorts): ChangeEmitter {
  const { document: liveDocument, noteText, emit, isJournaled } = ports;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let latest: ReturnType<typeof setTimeout> | undefined;
  let due = 0;
  let lastDuration = 0;
  let known: { readonly document: Node; readonly text: string } | null = null;
  let writtenText: string | null = null;
  let emitted: string[] = [];

  const stopWaiting = () => {
    clearTimeout(timer);
    clearTimeout(latest);
    timer = latest = undefined;
  };

  /** Puts off the next report of changes. Each key does, so one timer is used for all. */
  const wait = () => {
    const pause = changeDebounceWait(lastDuration);
    due = performance.now() + pause;
    timer ??= setTimeout(flushWhenDue, pause);
    if (!isJournaled()) latest ??= setTimeout(flushWhenIdle, latestWait(lastDuration));
  };

  const flushWhenDue = () => {
    const left = due - performance.now();
    if (left > 0) timer = setTimeout(flushWhenDue, left);
    else flush();
  };

  const flushWhenIdle = () => {
    const due = latest;
    whenIdle(() => latest === due && flush(), IDLE_WITHIN_MS);
  };

  const flush = () => {
    stopWaiting();
    const document = liveDocument();
    if (!document || !known) return;
    const start = performance.now();
    const text = noteText(document);
    lastDuration = performance.now() - start;
    const isNews = text !== known.text;
    known = { document, text };
    if (!isNews) return;
    const before = writtenText;
    writtenText = text;
    emitted = [...emitted, text].slice(-MOST_ECHOES);
    emit(document, text, before);
  };

  const accept = (document: Node) => {
    if (document === liveDocument()) stopWaiting();
    known = { document, text: noteText(document) };
    writtenText = null;
    emitted = [];
  };

  return {
    flush,
    accept,
    rebase: (document) => {
      if (known) known = { ...known, document };
    },
    editedDocument: () => (timer === undefined ? null : (known?.document ?? null)),
    postpone: () => {
      if (timer === undefined) return;
      stopWaiting();
      wait();
    },
    withoutTelling: (change) => {
      if (timer !== undefined) flush();
      change();
      const document = liveDocument();
      if (!document) return;
      accept(document);
      writtenText = known?.text ?? null;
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
          if (isEdit) wait();
          // A block without a text is no news, but the host's next text is compared with the note that holds it.
          else if (transaction.getMeta(TRANSIENT_ANCHOR_META) && known && timer === undefined) {
            known = { ...known, document: transaction.doc };
          }
          return null;
        },
      },
    }),
  };
}
