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
  /** Takes the text on screen as known to the host. */
  accept(document: Node, text: string): void;
  /** Emits a waiting change at once. */
  flush(): void;
}

interface EmitterPorts {
  readonly document: () => Node | null;
  readonly noteText: (document: Node) => string;
  readonly emit: (document: Node, text: string) => void;
}

const SHORTEST_WAIT_MS = 200;
const LONGEST_WAIT_MS = 2_000;
const CHEAP_SERIALIZATION_MS = 40;

/** How long to wait after a change, when the last serialization took `duration`. */
export function changeDebounceWait(duration: number): number {
  if (duration <= CHEAP_SERIALIZATION_MS) return SHORTEST_WAIT_MS;
  return Math.min(Math.round(SHORTEST_WAIT_MS + 4 * duration), LONGEST_WAIT_MS);
}

export function createChangeEmitter({ document: liveDocument, noteText, emit }: EmitterPorts): ChangeEmitter {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastDuration = 0;
  let known: { readonly document: Node; readonly text: string } | null = null;

  const flush = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    const document = liveDocument();
    if (!document || document === known?.document) return;
    const start = performance.now();
    const text = noteText(document);
    lastDuration = performance.now() - start;
    const isNew = text !== known?.text;
    known = { document, text };
    if (isNew) emit(document, text);
  };

  return {
    flush,
    accept: (document, text) => {
      known = { document, text };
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
