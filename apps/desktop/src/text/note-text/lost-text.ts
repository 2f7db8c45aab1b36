/**
 * What a new version of a Markdown text no longer says, for changes that must keep every word, such as new headings. A passage that
 * only moved isn't lost, and neither is a word that was corrected.
 */
import { isWord, tokensOf, wordChanges, wordsOf } from '@/domain/merging/word-changes';
import { openingTagsOf } from './html-tags';
import { findWikiLinksOutsideOpaque } from './markdown-ranges';
import { parseMarkdownTree, rangeOfNode, walkMarkdownTree } from './markdown-tree';

/** As many words in a row may be put in another way. */
const MOST_CORRECTED_WORDS = 5;

/** The first passage of more than five words, or else the first link or picture, that `after` lacks. Null where it has all. */
export function lostText(before: string, after: string): string | null {
  return lostPassage(before, after) ?? lostAddress(before, after);
}

function lostPassage(before: string, after: string): string | null {
  const [old, now] = [before, after].map((text) => ` ${wordsOf(text).join(' ')} `) as [string, string];
  for (const { start, end } of wordChanges(before, after)) {
    const passage = before.slice(start, end);
    if (tokensOf(passage).filter(isWord).length <= MOST_CORRECTED_WORDS) continue;
    const words = ` ${wordsOf(passage).join(' ')} `;
    if (timesIn(now, words) < timesIn(old, words)) return passage.trim();
  }
  return null;
}

const timesIn = (text: string, part: string) => text.split(part).length - 1;

function lostAddress(before: string, after: string): string | null {
  const left = addressesIn(after);
  for (const address of addressesIn(before)) {
    const place = left.indexOf(address);
    if (place < 0) return address;
    left.splice(place, 1);
  }
  return null;
}

/** Of its links, also those to notes, and of its pictures and recordings. */
function addressesIn(markdown: string): string[] {
  const addresses = findWikiLinksOutsideOpaque(markdown).map(({ target }) => target);
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    if (node.type === 'link' || node.type === 'image' || node.type === 'definition') addresses.push(node.url);
    if (node.type !== 'html') return;
    const { from, to } = rangeOfNode(node);
    for (const { name, value } of openingTagsOf(markdown.slice(from, to)).flatMap(({ attributes }) => attributes)) {
      if (name === 'src' || name === 'href') addresses.push(value);
    }
  });
  return addresses;
}
