/**
 * Decides over every change before it applies. A note that can only be read stays as it is; all else goes to the journal
 * first. A text that takes the place of another one brings its own head, and undo brings back the old one's.
 */
import type { Fragment, Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';
import { EXTERNAL_SYNC_META, WHOLE_NOTE_META } from '@/domain/transaction-meta';
import type { HeadText } from '../document/note-head';
import { TextPrefsStep } from '../document/text-prefs-step';
import { isWordTyped } from '../document/word-typed';
import type { ShownNote } from './shown-note';

interface EditFilterPorts {
  readonly note: () => ShownNote;
  readonly document: () => Node | null;
  /** Hears of each change that a note refused because it can only be read. */
  readonly onRefused: () => void;
}

export function createEditFilter({ note, document, onRefused }: EditFilterPorts): Plugin {
  /** By the body that was on screen with it: undo and redo bring back that very object. */
  const heads = new WeakMap<Fragment, HeadText>();

  const headOf = (transaction: Transaction): HeadText | undefined => {
    if (isWordTyped(transaction)) return undefined;
    const [step] = transaction.steps;
    if (step instanceof TextPrefsStep) return { ...note().head.kept(), prefs: step.prefs };
    const given = transaction.getMeta(WHOLE_NOTE_META) as HeadText | undefined;
    const bodies = transaction.steps.flatMap((step) => (step instanceof ReplaceStep ? [step.slice.content] : []));
    return given ?? bodies.map((body) => heads.get(body)).find((head) => head);
  };

  const replace = (transaction: Transaction, next: HeadText): boolean => {
    const { head, journal } = note();
    const before = head.kept();
    heads.set(transaction.before.content, transaction.doc === transaction.before ? next : before);
    head.keep(next);
    if (journal.admits(transaction.setMeta(WHOLE_NOTE_META, next))) return true;
    head.keep(before);
    return false;
  };

  return new Plugin({
    key: new PluginKey('qv-edit-filter'),
    filterTransaction: (transaction) => {
      if (!transaction.docChanged) return true;
      const next = headOf(transaction);
      if (next) return replace(transaction, next);
      const { head, journal } = note();
      const isRefused = head.isLocked() && transaction.getMeta(EXTERNAL_SYNC_META) !== true;
      if (!isRefused) return journal.admits(transaction);
      // What a plugin adds by itself is no edit that anybody waits for.
      if (transaction.before === document()) onRefused();
      return false;
    },
  });
}
