/** Notices when a person writes, undoes or copies a lot, for which the product knows easier ways. */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { Plugin, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isRecord } from '@/domain/unknown-value';
import { recordDiscoverMoment } from '@/guide/discover-moments';

const LONG_TYPING_CHARS = 300;
const TYPING_PAUSE_RESET_MS = 10_000;
const BIG_UNDO_CHARS = 200;
/** What grows by more at once wasn't typed. */
const MAX_TYPED_STEP = 3;

export const usageMomentsPlugin = $prose(() => watchUsage());

export function watchUsage(now: () => number = Date.now): Plugin {
  let typed = 0;
  let typedAt = 0;

  const watch = (transaction: Transaction) => {
    const growth = transaction.doc.content.size - transaction.before.content.size;
    if (isHistoryTransaction(transaction)) {
      typed = 0;
      if (!isRedo(transaction) && Math.abs(growth) >= BIG_UNDO_CHARS) recordDiscoverMoment('big_undo');
      return;
    }
    if (growth < 1) return;
    if (growth > MAX_TYPED_STEP || transaction.getMeta('uiEvent') !== undefined) {
      typed = 0;
      return;
    }
    const time = now();
    if (time - typedAt > TYPING_PAUSE_RESET_MS) typed = 0;
    typedAt = time;
    typed += growth;
    if (typed < LONG_TYPING_CHARS) return;
    typed = 0;
    recordDiscoverMoment('long_typing');
  };

  return new Plugin({
    state: {
      init: () => null,
      apply: (transaction) => {
        if (transaction.docChanged) watch(transaction);
        return null;
      },
    },
    props: {
      handleDOMEvents: {
        copy: ({ state }) => {
          if (!state.selection.empty) recordDiscoverMoment('copy_text');
          return false;
        },
      },
    },
  });
}

function isRedo(transaction: Transaction): boolean {
  const history: unknown = transaction.getMeta('history$');
  return isRecord(history) && history['redo'] === true;
}
