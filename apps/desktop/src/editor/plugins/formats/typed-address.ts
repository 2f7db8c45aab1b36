/** An address that somebody types leads there once a blank or a new line stands behind it, as when the note is opened again. */
import type { Node } from '@milkdown/kit/prose/model';
import { PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, noteMarks } from '@/text/note-schema/note-types';
import { isPersonsEdit } from '../../document/edit-origin';
import { addressesIn } from '../../markdown/syntax/bare-addresses';
import { isAutolink } from '../../markdown/syntax/conventions';
import { upkeepPlugin } from '../upkeep-plugin';

const KEY = new PluginKey('qv-typed-address');

export const typedAddressPlugin = $prose(() =>
  upkeepPlugin(KEY, ({ ranges, transactions, state: { doc, schema, tr } }) => {
    if (!transactions.every(isPersonsEdit)) return null;
    const { link, markdownConvention } = noteMarks({ schema });
    for (const { from, to, href } of ranges.flatMap((range) => addressesEndingIn(doc, range))) {
      if (isTaken(doc, from, to)) continue;
      tr.removeMark(from, to, markdownConvention).addMark(from, to, link.create({ href }));
    }
    return tr;
  }),
);

/** The addresses that a blank, or the end of their text, has just closed. */
function addressesEndingIn(doc: Node, { from, to }: TextRange) {
  const { parent, parentOffset } = doc.resolve(from);
  if (from === to || !parent.isTextblock || parent.type.spec.code) return [];
  const start = Math.max(0, parentOffset - LONGEST_ADDRESS);
  const end = Math.min(parentOffset + to - from, parent.content.size);
  const text = parent.textBetween(start, end, '', ' ');
  const isTextEnded = parentOffset + to - from > end;
  const words = isTextEnded ? text : text.slice(0, text.search(LAST_WORD));
  const first = words.slice(0, parentOffset - start).search(LAST_WORD);
  const offset = from - parentOffset + start + first;
  return addressesIn(words.slice(first)).map((address) => ({
    ...address,
    from: offset + address.from,
    to: offset + address.to,
  }));
}

const LAST_WORD = /(?<!\S)\S*$/;
const LONGEST_ADDRESS = 2_000;

/** Code, a link with words of its own, and a formula or a link to a note of which the address is a part. */
function isTaken(doc: Node, from: number, to: number): boolean {
  let isFound = false;
  doc.nodesBetween(from, to, ({ marks, text = '', nodeSize }, position) => {
    const isPart = position < from || position + nodeSize > to;
    isFound ||= marks.some((mark) => {
      if (isMark(mark, 'link')) return !isAutolink(mark.attrs.href, text);
      if (isMark(mark, 'markdownConvention')) return isPart;
      return isMark(mark, 'inlineCode') || isMark(mark, 'escapedMarkdownConvention');
    });
  });
  return isFound;
}
