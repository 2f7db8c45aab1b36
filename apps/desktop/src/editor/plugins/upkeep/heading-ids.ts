/**
 * Gives every heading an `id` of its own, so that links can lead to it; repeated headings get a number behind it. Only
 * the drawing changes, never the note. A heading's element is drawn once and keeps the id that its text had then, so a
 * heading that was ever touched needs a decoration for as long as it stands there.
 */
import { headingIdGenerator } from '@milkdown/kit/preset/commonmark';
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { holdsFoldable } from '@/text/heading-fold/ranges';
import { isNode } from '@/text/note-schema/note-types';
import { changedRangesOfTransaction, findChangedRange, stepsStayInTextblocks } from '../../document/changed-ranges';

interface HeadingIds {
  readonly decorations: DecorationSet;
  /** How many headings share an id before they are numbered. */
  readonly counts: ReadonlyMap<string, number>;
}

/** Empty for a heading without text. */
type BaseId = (heading: Node) => string;

const KEY = new PluginKey<HeadingIds>('qv-heading-ids');

export const headingIdsPlugin = $prose((ctx) => {
  const generate = ctx.get(headingIdGenerator.key);
  const known = new WeakMap<Node, string>();
  const baseId: BaseId = (heading) => {
    const id = known.get(heading) ?? (heading.textContent.trim() === '' ? '' : generate(heading));
    known.set(heading, id);
    return id;
  };
  return new Plugin<HeadingIds>({
    key: KEY,
    state: {
      init: (_config, { doc }) => numberHeadings(doc, baseId, () => false),
      apply: (transaction, ids) => (transaction.docChanged ? followChange(transaction, ids, baseId) : ids),
    },
    props: { decorations: (state) => KEY.getState(state)?.decorations },
  });
});

function numberHeadings(doc: Node, baseId: BaseId, isTouched: (from: number, to: number) => boolean): HeadingIds {
  const counts = new Map<string, number>();
  const decorations: Decoration[] = [];
  doc.descendants((node, from) => {
    if (!isNode(node, 'heading')) return holdsFoldable(node);
    const base = baseId(node);
    const count = (counts.get(base) ?? 0) + 1;
    if (base) counts.set(base, count);
    const id = base && count > 1 ? `${base}-#${count}` : base;
    const drawn = node.attrs.id || base;
    const to = from + node.nodeSize;
    if (id !== drawn || isTouched(from, to)) decorations.push(Decoration.node(from, to, { id }));
    return false;
  });
  return { decorations: DecorationSet.create(doc, decorations), counts };
}

/** While a person types, only the heading under the caret is looked at, unless its id meets another one. */
function followChange(transaction: Transaction, ids: HeadingIds, baseId: BaseId): HeadingIds {
  if (!stepsStayInTextblocks(transaction)) return renumberHeadings(transaction, ids, baseId);
  const { doc, before, mapping } = transaction;
  let decorations = ids.decorations.map(mapping, doc);
  let { counts } = ids;
  for (const range of changedRangesOfTransaction(transaction, doc)) {
    const place = doc.resolve(range.from);
    const heading = place.parent;
    if (!isNode(heading, 'heading')) continue;
    const [from, to] = [place.before(), place.after()];
    const old = before.nodeAt(mapping.invert().map(from));
    const [oldId, id] = [old ? baseId(old) : '', baseId(heading)];
    if (oldId === id) continue;
    if ((counts.get(oldId) ?? 0) > 1 || counts.has(id)) return renumberHeadings(transaction, ids, baseId);

    const changedCounts = new Map(counts);
    changedCounts.delete(oldId);
    if (id) changedCounts.set(id, 1);
    counts = changedCounts;
    const replaced = decorations.find(from, to).filter((decoration) => decoration.from === from);
    decorations = decorations.remove(replaced).add(doc, [Decoration.node(from, to, { id })]);
  }
  return { decorations, counts };
}

function renumberHeadings({ before, doc }: Transaction, ids: HeadingIds, baseId: BaseId): HeadingIds {
  const changed = findChangedRange(before, doc);
  const growth = doc.content.size - before.content.size;
  // Blocks that came in between others have surely got elements of their own.
  const isAddition = changed && changed.to - changed.from === growth && doc.resolve(changed.from).depth === 0;
  const touched = isAddition ? null : changed;
  const decorated = new Set(
    ids.decorations.find().flatMap(({ from }) => {
      if (!changed || from < changed.from) return [from];
      return from >= changed.to - growth ? [from + growth] : [];
    }),
  );
  return numberHeadings(doc, baseId, (from, to) => {
    return decorated.has(from) || (touched !== null && from < touched.to && to > touched.from);
  });
}
