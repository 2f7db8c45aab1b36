/** Joins front matter field by field: one that stands there twice makes all of it unreadable. */
import { mergeWords } from './merge-words';

/**
 * Merges front matter, each text with its fences or empty. Null if both changed the same field, unless it is a list.
 */
export function mergeFrontMatter(base: string, theirs: string, ours: string): string | null {
  const [old, their, own] = [base, theirs, ours].map(fieldsOf) as [Fields, Fields, Fields];
  const fields: string[] = [];
  for (const name of new Set([...their.keys(), ...own.keys()])) {
    const field = mergeField(old.get(name) ?? '', their.get(name) ?? '', own.get(name) ?? '');
    if (field === null) return null;
    fields.push(field);
  }
  const [fence = '---\n'] = /^---.*\r?\n?/.exec(theirs || ours) ?? [];
  return fields.length === 0 ? '' : fence + fields.join('') + fence;
}

function mergeField(base: string, theirs: string, ours: string): string | null {
  if (base === theirs || theirs === ours) return ours;
  if (base === ours) return theirs;
  const areLists = [base, theirs, ours].every((field) => /^[^:]*:\s*(\[|-\s)/.test(field));
  return areLists ? mergeWords(base, theirs, ours) : null;
}

type Fields = ReadonlyMap<string, string>;

/** The fields by name, each with the lines that belong to it. */
function fieldsOf(frontMatter: string): Fields {
  const fields = new Map<string, string>();
  let name = '';
  const lines = frontMatter.match(/[^\n]*\n|[^\n]+$/g) ?? [];
  for (const line of lines.slice(1, -1)) {
    name = /^[^\s#-][^:]*(?=:)/.exec(line)?.[0] ?? name;
    fields.set(name, (fields.get(name) ?? '') + line);
  }
  return fields;
}
