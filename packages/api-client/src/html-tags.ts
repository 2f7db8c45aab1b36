/** Reads and changes the tags of HTML that stands in a note's text, without parsing the note. */

const ATTRIBUTE = /(?<![^\s"'<>/=])([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** Undefined for an attribute that isn't there. */
export function attributeOf(tag: string, name: string): string | undefined {
  for (const [, written = '', double, single] of tag.matchAll(ATTRIBUTE)) {
    if (written.toLowerCase() === name) return double ?? single;
  }
  return undefined;
}

/** The values are written as they are given: they must be escaped. */
export function withAttributes(tag: string, values: Readonly<Record<string, string>>): string {
  return tag.replace(ATTRIBUTE, (attribute, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    return value === undefined ? attribute : `${name}="${value}"`;
  });
}

/** Replaces all tags, each from its "<" to the next ">". */
export function replaceTags(text: string, replacement: string): string {
  // Behind the last ">" every "<" would look for one in vain.
  const end = text.lastIndexOf('>') + 1;
  return text.slice(0, end).replace(/<[^>]*>/g, replacement) + text.slice(end);
}
