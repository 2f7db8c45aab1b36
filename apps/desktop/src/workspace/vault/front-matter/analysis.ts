/** Reads the front matter of a vault note, and decides whether it may be changed at all. */
import { isMap } from 'yaml';
import { type FrontmatterPropertyEntry, propertyEntry } from './property-entries';
import { NO_PROPERTY_SCHEMA, parsePropertySchema, PROPERTY_SCHEMA_KEY, type PropertySchema } from './property-schema';
import { type FrontmatterEditState, frontmatterEditState, pairsOf, parseYaml, type YamlPair } from './yaml-text';

/**
 * For a refused text the lists are empty and the schema holds nothing, with one exception: when
 * only the property schema is malformed, pairs and entries are still filled, so the fields can be
 * shown though they may not be changed.
 */
export interface FrontmatterAnalysis extends FrontmatterEditState {
  readonly pairs: readonly YamlPair[];
  /** The person's own properties, in the order of the file. */
  readonly entries: readonly FrontmatterPropertyEntry[];
  readonly propertySchema: PropertySchema;
  readonly safeToMutate: boolean;
  /** Why it isn't. */
  readonly error: string | null;
}

export function readFrontmatterProperties(text: string): FrontmatterAnalysis {
  const state = frontmatterEditState(text);
  // Spread into the early results, so that they keep the split and the YAML of the text but carry
  // no pairs.
  const nothing = { ...state, pairs: [], entries: [], propertySchema: NO_PROPERTY_SCHEMA };
  const refused = (error: string) => ({ ...nothing, safeToMutate: false, error });
  if (state.split.state === 'unterminated') return refused('Unterminated YAML frontmatter');

  const document = parseYaml(state.yaml);
  const [failure] = document.errors;
  if (failure) return refused(failure.message || 'Invalid YAML frontmatter');
  // No YAML value at all, as between two bare fences or with nothing but comments there. That is
  // no mistake: the first key can still be appended.
  if (document.contents === null) return { ...nothing, safeToMutate: true, error: null };
  if (!isMap(document.contents)) return refused('YAML frontmatter must be a top-level mapping');
  const pairs = pairsOf(document, state.yaml);
  if (!pairs) return refused('YAML frontmatter contains a non-scalar key');

  const schemas = pairs.filter(({ name }) => name === PROPERTY_SCHEMA_KEY);
  const propertySchema = schemas[0] ? parsePropertySchema(schemas[0].value) : NO_PROPERTY_SCHEMA;
  // Null from the parser means that the schema is there but can't be used, which differs from no
  // schema. Two schema keys count as malformed too, since neither could be preferred. Both cases
  // stop every change made through this analysis, not only changes of the schema.
  const isMalformed = schemas.length > 1 || propertySchema === null;
  return {
    ...state,
    pairs,
    entries: pairs.flatMap((pair) => propertyEntry(pair, state.yaml, propertySchema ?? NO_PROPERTY_SCHEMA) ?? []),
    propertySchema: propertySchema ?? NO_PROPERTY_SCHEMA,
    safeToMutate: !isMalformed,
    error: isMalformed ? 'The Quenvarlis property schema is malformed or contains protected syntax' : null,
  };
}
