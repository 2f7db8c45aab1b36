/** Writes the tags of the HTML that a note is stored with. How their values stand there is the same for every reader of notes. */
import { escapeBlockAttribute } from '@quenvarlis/connector-core/notes/attribute-text';

export { decodeAttributeEntities, escapeBlockAttribute } from '@quenvarlis/connector-core/notes/attribute-text';

/** An opening tag as the editor stores it, on one line. Null leaves an attribute out. */
export function openingTag(name: string, attributes: Readonly<Record<string, string | null>>): string {
  const written = Object.entries(attributes).map(([key, value]) => {
    return value === null ? '' : ` ${key}="${escapeBlockAttribute(value)}"`;
  });
  return `<${name}${written.join('')}>`;
}
