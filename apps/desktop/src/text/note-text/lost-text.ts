/**
 * What a new version of a Markdown text no longer says, for changes that must keep every word, such as new headings. A passage that
 * only moved isn't lost, and neither is a word that was corrected.
 */
import { commonPlaces } from '@/domain/merging/common-places';
import { isWord, tokensOf, wordsOf } from '@/domain/merging/word-changes';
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
  const places = placedWords(before);
  const old = places.map(({ word }) => word);
  const now = placedWords(withoutNewHeadings(after, before)).map(({ word }) => word);
  const kept = new Set(commonPlaces(old, now).map(([place]) => place));
  for (const [from, to] of withoutChanceMatches(lostRuns(old.length, kept))) {
    const isMoved = () => timesIn(now, old.slice(from, to)) >= timesIn(old, old.slice(from, to));
    if (to - from <= MOST_CORRECTED_WORDS || isMoved()) continue;
    return before.slice(places[from]?.start, places[to - 1]?.end);
  }
  return null;
}

/** Leaves out new headings: one with the words of a passage doesn't replace the passage. */
function withoutNewHeadings(after: string, before: string): string {
  const lines = new Set(before.split('\n').map(wordsOfLine));
  return after
    .split('\n')
    .filter((line) => !/^ {0,3}#{1,6}\s/.test(line) || lines.has(wordsOfLine(line)))
    .join('\n');
}

const wordsOfLine = (line: string) => wordsOf(line).join(' ');

interface PlacedWord {
  readonly word: string;
  readonly start: number;
  readonly end: number;
}

function placedWords(text: string): PlacedWord[] {
  let end = 0;
  return tokensOf(text)
    .map((token) => ({ word: token.toLowerCase(), start: end, end: (end += token.length) }))
    .filter(({ word }) => isWord(word));
}

type Run = readonly [from: number, to: number];

function lostRuns(length: number, kept: ReadonlySet<number>): Run[] {
  const runs: Run[] = [];
  for (let place = 0; place < length; place += 1) {
    if (kept.has(place)) continue;
    const last = runs.at(-1);
    if (last?.[1] === place) runs[runs.length - 1] = [last[0], place + 1];
    else runs.push([place, place + 1]);
  }
  return runs;
}

/** A sentence that was written anew may hold a word of the old one. */
function withoutChanceMatches(runs: readonly Run[]): Run[] {
  const joined: Run[] = [];
  for (const [from, to] of runs) {
    const last = joined.at(-1);
    if (last && from - last[1] < Math.min(last[1] - last[0], to - from) / 2) joined.splice(-1, 1, [last[0], to]);
    else joined.push([from, to]);
  }
  return joined;
}

function timesIn(words: readonly string[], passage: readonly string[]): number {
  const joined = (list: readonly string[]) => list.map((word) => ` ${word} `).join('');
  return joined(words).split(joined(passage)).length - 1;
}

function lostAddress(before: string, after: string): string | null {
  const left = addressesIn(after);
  for (const address of addressesIn(before)) {
    const place = left.indexOf(address);
    if (place < 0) return address;
    left.splice(place, 1);
  }
  return null;
}

/** The addresses of links, also those to notes, and of pictures and recordings. */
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
