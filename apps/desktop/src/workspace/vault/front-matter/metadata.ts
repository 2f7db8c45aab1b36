/** What the program itself keeps in the front matter of a vault note: icon, cover, page width, and kinds of properties. */
import { isScalar } from 'yaml';
import { type FrontmatterAnalysis, readFrontmatterProperties } from './analysis';
import { normalizePageWidth, type PageWidth } from './page-width';
import { PROPERTY_SCHEMA_KEY, type PropertySchema } from './property-schema';
import {
  appendPair,
  frontmatterEditState,
  isGuarded,
  pairsOf,
  parseYaml,
  removePair,
  replacePair,
  replaceValue,
  UnsafeFrontmatterMutationError,
  type YamlPair,
} from './yaml-text';

const PREFIX = 'quenvarlis-';

/** The texts under such keys, null for each that isn't there; null altogether when the front matter can't be read. */
export function readFrontmatterStrings<const Suffix extends string>(
  text: string,
  suffixes: readonly Suffix[],
): Readonly<Record<Suffix, string | null>> | null {
  const { yaml, split } = frontmatterEditState(text);
  // A note without complete front matter gives null as well, so callers need defaults of their
  // own.
  if (split.state !== 'complete') return null;
  const document = parseYaml(yaml);
  const pairs = document.errors.length === 0 && document.contents ? pairsOf(document, yaml) : null;
  if (!pairs) return null;
  // One unusable key spoils the whole answer: with a list under the icon, a good cover isn't given
  // either.
  try {
    const values = suffixes.map((suffix) => [suffix, textOfPair(onlyPair(pairs, PREFIX + suffix))]);
    return Object.fromEntries(values) as Record<Suffix, string | null>;
  } catch {
    return null;
  }
}

export function readNoteAppearance(text: string): { readonly icon: string | null; readonly cover: string | null } {
  return readFrontmatterStrings(text, ['icon', 'cover']) ?? { icon: null, cover: null };
}

export function readPageWidth(text: string): PageWidth {
  return normalizePageWidth(readFrontmatterStrings(text, ['width'])?.width);
}

// Changes

/** The note, when its front matter may be changed. */
export function requireSafeFrontmatter(text: string): FrontmatterAnalysis {
  const analysis = readFrontmatterProperties(text);
  // Changes start here, so that a text that can't be fully understood is never rewritten.
  if (!analysis.safeToMutate) throw new UnsafeFrontmatterMutationError(analysis.error ?? undefined);
  return analysis;
}

/** Null takes the key away. */
export function setFrontmatterProperty(text: string, name: string, value: string | null): string {
  const state = requireSafeFrontmatter(text);
  const pair = onlyPair(state.pairs, name);
  // Called only for what it throws. A list, a number or guarded syntax under this key must not be
  // overwritten or removed.
  textOfPair(pair);
  if (!pair) return value === null ? text : appendPair(state, name, value);
  return value === null ? removePair(state, pair) : replaceValue(state, pair, value);
}

interface NoteAppearance {
  readonly icon?: string | null;
  readonly cover?: string | null;
  readonly pageWidth?: string | null;
}

/** Writes icon, cover and page width into the front matter. What isn't given stays. */
export function applyNoteAppearanceProps(text: string, { icon, cover, pageWidth }: NoteAppearance): string {
  // Narrow is the default and isn't written: "narrow", an unknown word and null all take the key
  // away, while "wide" is kept. Undefined is told apart below and leaves the key alone.
  const width = pageWidth && normalizePageWidth(pageWidth) !== 'narrow' ? pageWidth : null;
  const changes = [
    ['icon', icon],
    ['cover', cover],
    ['width', pageWidth === undefined ? undefined : width],
  ] as const;
  // Each step parses the text that the step before it gave, because places in the YAML shift with
  // every change. If one is refused, the error leaves the function and none of the changes reach
  // the caller.
  return changes.reduce(
    (changed, [suffix, value]) =>
      value === undefined ? changed : setFrontmatterProperty(changed, PREFIX + suffix, value),
    text,
  );
}

export function setFrontmatterPropertySchema(text: string, schema: PropertySchema): string {
  const state = requireSafeFrontmatter(text);
  // The first match is enough, since a note with two schema keys has already been refused.
  const pair = state.pairs.find(({ name }) => name === PROPERTY_SCHEMA_KEY);
  // An empty schema leaves no key behind.
  if (Object.keys(schema).length === 0) return pair ? removePair(state, pair) : text;
  return pair ? replacePair(state, pair, schema) : appendPair(state, PROPERTY_SCHEMA_KEY, schema);
}

/**
 * Throws on a duplicate instead of picking one: a reader could show the first while a change went
 * to the other.
 */
export function onlyPair(pairs: readonly YamlPair[], name: string): YamlPair | undefined {
  const [first, second] = pairs.filter((pair) => pair.name === name);
  if (second) throw new UnsafeFrontmatterMutationError(`Duplicate ${name} metadata`);
  return first;
}

/**
 * Null stands for a missing key as well as for an empty value. Other kinds aren't converted, so an
 * icon written as the number 5 throws.
 */
function textOfPair(pair: YamlPair | undefined): string | null {
  if (!pair?.value) return null;
  const { name, value: node } = pair;
  const value = isScalar(node) ? node.value : undefined;
  if (!isScalar(node) || (typeof value !== 'string' && value !== null)) {
    throw new UnsafeFrontmatterMutationError(`${name} metadata must be a string`);
  }
  if (isGuarded(node)) throw new UnsafeFrontmatterMutationError(`${name} metadata uses protected YAML syntax`);
  return value;
}
