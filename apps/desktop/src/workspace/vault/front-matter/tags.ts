/** The tags in the front matter of a vault note. Other programs write them as a list or as one text with commas. */
import { isScalar, isSeq } from 'yaml';
import { readFrontmatterProperties } from './analysis';
import { onlyPair, requireSafeFrontmatter } from './metadata';
import {
  appendPair,
  hasProtectedSyntax,
  isGuarded,
  removePair,
  replacePair,
  UnsafeFrontmatterMutationError,
  type YamlPair,
} from './yaml-text';

const KEY = 'tags';

/** The tags in a note's front matter; none when they can't be read. */
export function frontmatterTags(text: string): string[] {
  const { pairs, safeToMutate } = readFrontmatterProperties(text);
  if (!safeToMutate) return [];
  try {
    return normalizeTags(writtenTags(onlyPair(pairs, KEY)));
  } catch {
    return [];
  }
}

export function setFrontmatterTags(text: string, tags: readonly string[]): string {
  const state = requireSafeFrontmatter(text);
  const pair = onlyPair(state.pairs, KEY);
  writtenTags(pair);
  const wanted = normalizeTags(tags);
  if (!pair) return wanted.length === 0 ? text : appendPair(state, KEY, wanted);
  if (wanted.length === 0) return removePair(state, pair);
  const changed = replacePair(state, pair, wanted);
  // An indented comment in the next line would belong to the list, which then couldn't be read.
  if (frontmatterTags(changed).length === 0) throw new UnsafeFrontmatterMutationError();
  return changed;
}

function writtenTags(pair: YamlPair | undefined): string[] {
  const node = pair?.value;
  if (!node) return [];
  if (isSeq(node)) {
    const tags = node.items.map((item) => (isScalar(item) ? item.value : null));
    if (hasProtectedSyntax(node) || !tags.every((tag) => typeof tag === 'string')) {
      throw new UnsafeFrontmatterMutationError('Tags metadata must contain plain strings');
    }
    return tags;
  }
  if (!isScalar(node) || (typeof node.value !== 'string' && node.value !== null)) {
    throw new UnsafeFrontmatterMutationError('Tags metadata must be a string or a list of strings');
  }
  if (isGuarded(node)) throw new UnsafeFrontmatterMutationError('Tags metadata uses protected YAML syntax');
  return node.value?.split(',') ?? [];
}

function normalizeTags(tags: readonly string[]): string[] {
  const names = tags.map((tag) => tag.trim().replace(/^#+/, '').trim());
  return [...new Set(names)].filter((name) => name !== '');
}
