/** Whoever corrects an address in the text means where it leads, too. A link with words of its own keeps its address. */
import type { Mark, Node } from '@milkdown/kit/prose/model';
import { PluginKey } from '@milkdown/kit/prose/state';
import { Mapping } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { stepsStayInTextblocks } from '../../document/changed-ranges';
import { markOf } from '../../document/selected-formats';
import { isAutolink } from '../../markdown/syntax/conventions';
import { isPlainEdit, originOf } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

const KEY = new PluginKey('qv-corrected-address');

export const correctedAddressPlugin = $prose(() =>
  upkeepPlugin(KEY, ({ ranges, transactions, state: { doc, tr } }) => {
    const [first] = transactions;
    const edits = transactions.filter((change) => originOf(change) === change);
    // Enter, or a Backspace that joins two lines, gives up here: half an address would otherwise
    // pass for a corrected one. An empty list passes `every`, hence the check of the length below.
    const isCorrection = edits.every((change) => isPlainEdit(change) && stepsStayInTextblocks(change));
    if (!first || edits.length === 0 || !isCorrection) return null;
    // Leads from a place in the new document back to the one before the first transaction, where
    // the old texts are read.
    const back = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps)).invert();
    for (const { from, to } of ranges) {
      // Thousands of others may stand in the same paragraph.
      const links = linksAround(doc, from).filter((link) => link.from <= to && from <= link.to);
      const addresses = new Set(links.map(({ link }) => link.attrs['href']));
      const earlier = links.length > 0 ? linksAround(first.before, back.map(from, -1)) : [];
      const before = textsByAddress(earlier.filter(({ link }) => addresses.has(link.attrs['href'])));
      for (const { link, text, ...range } of links) {
        // Without an entry the address is new here, and with the same text among the earlier ones
        // nothing was corrected.
        const same = before.get(link.attrs['href']);
        if (!same || same.has(text)) continue;
        const shown = [...same].find((other) => isAutolink(link.attrs['href'], other));
        if (shown === undefined) continue;
        const href = String(link.attrs['href']).slice(0, -shown.length) + text;
        if (ADDRESS.test(href)) tr.addMark(range.from, range.to, link.type.create({ ...link.attrs, href }));
      }
    }
    return tr;
  }),
);

const ADDRESS = /^(?:https?:\/\/[^\s/]\S*|mailto:[^\s@]+@[^\s@]+)$/i;

interface ShownLink extends TextRange {
  readonly link: Mark;
  readonly text: string;
}

/**
 * One address can stand in a paragraph under several texts, so each keeps a set of them.
 */
function textsByAddress(links: readonly ShownLink[]): ReadonlyMap<unknown, ReadonlySet<string>> {
  const texts = new Map<unknown, Set<string>>();
  for (const { link, text } of links) {
    const address: unknown = link.attrs['href'];
    texts.set(address, (texts.get(address) ?? new Set()).add(text));
  }
  return texts;
}

/** The links of the textblock in which a place lies. */
function linksAround(doc: Node, place: number): readonly ShownLink[] {
  const $place = doc.resolve(place);
  const links: ShownLink[] = [];
  $place.parent.forEach(({ marks, text = '', nodeSize }, offset) => {
    const link = markOf(marks, 'link');
    if (!link) return;
    const from = $place.start() + offset;
    // Other formats cut it into pieces.
    const last = links.at(-1);
    // Joins a piece to the one before only if they touch and their links are equal. Two links to
    // one address with a space between them stay two.
    const begun = last?.to === from && last.link.eq(link) ? links.pop() : undefined;
    links.push({ link, from: begun?.from ?? from, to: from + nodeSize, text: (begun?.text ?? '') + text });
  });
  return links;
}
