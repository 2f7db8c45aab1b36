/** Writes another text in the place of matches. What is new has the format that the old text began with. */
import { escapeWikiAlias, parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import { foldedSubstringMatches } from '@/text/note-text/case-insensitive-ranges';
import { parseWikiLinkSource, type WikiLink } from '@/text/note-text/wiki-links';

interface Replacement {
  readonly query: string;
  readonly replacement: string;
  /** Also every further place in the label of one link to a note. */
  readonly all: boolean;
}

interface BlockMatches {
  readonly block: Node;
  /** Where the content of the block begins. */
  readonly start: number;
  readonly matches: TextRange[];
}

/** Makes one step for each textblock: with one for each match, a long note would take minutes. */
export function replaceMatches(
  transaction: Transaction,
  matches: readonly TextRange[],
  replacement: Replacement,
): Transaction {
  for (const found of byTextblock(transaction.doc, matches).toReversed()) {
    const changed = rewritten(found, replacement);
    if (changed) transaction.replaceWith(changed.from, changed.to, changed.content);
  }
  return transaction;
}

/** The link with another label and the same target. Null when the label doesn't hold the query, or can't be written so. */
export function replaceInWikiLabel(source: string, { query, replacement, all }: Replacement): WikiLink | null {
  const link = parseWikiLinkSource(source);
  const found = link ? foldedSubstringMatches(link.label, query) : [];
  if (!link || found.length === 0) return null;
  const label = (all ? found : found.slice(0, 1))
    .reduceRight((text, { start, end }) => text.slice(0, start) + replacement + text.slice(end), link.label)
    .trim();
  if (/[[\]\r\n]/.test(label)) return null;

  const [target] = source.slice(2, -2).split('|', 1);
  const isEntity = parseEntityWikiTarget(link.target) !== null;
  // Without a label a link shows its target, which is no name here.
  if (label === '') return isEntity ? null : parseWikiLinkSource(`[[${target}]]`);
  return parseWikiLinkSource(`[[${target}|${isEntity ? escapeWikiAlias(label) : label}]]`);
}

function byTextblock(doc: Node, matches: readonly TextRange[]): BlockMatches[] {
  const groups: BlockMatches[] = [];
  let end = -1;
  for (const match of matches) {
    if (match.from > end) {
      const place = doc.resolve(match.from);
      end = place.end();
      groups.push({ block: place.parent, start: place.start(), matches: [] });
    }
    groups.at(-1)?.matches.push(match);
  }
  return groups;
}

/** The stretch from the first changed match to the last one, with what stands there afterwards. */
function rewritten({ block, start, matches }: BlockMatches, replacement: Replacement) {
  const changes = matches.flatMap(({ from, to }) => {
    const found = block.nodeAt(from - start);
    const written = found && replacementFor(found, replacement);
    return written ? [{ from, to, written }] : [];
  });
  const [first, last] = [changes[0], changes.at(-1)];
  if (!first || !last) return null;
  let end = first.from;
  const content = changes.flatMap(({ from, to, written }) => {
    const kept = block.content.cut(end - start, from - start).content;
    end = to;
    return [...kept, ...written];
  });
  return { from: first.from, to: last.to, content };
}

function replacementFor(found: Node, replacement: Replacement): Node[] | null {
  const { type, marks } = found;
  if (isNode(found, 'wiki_link')) {
    const link = replaceInWikiLabel(String(found.attrs.source), replacement);
    return link && [type.create({ ...link }, null, marks)];
  }
  return replacement.replacement === '' ? [] : [type.schema.text(replacement.replacement, marks)];
}
