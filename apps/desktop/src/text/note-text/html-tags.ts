/**
 * Finds the opening tags of an HTML text and where their attributes stand, as a browser reads them: also in comments, and
 * in pieces of a page that make no whole.
 */

export interface HtmlTag {
  /** In lower case, as the names of the attributes. */
  readonly name: string;
  readonly attributes: readonly HtmlAttribute[];
}

export interface HtmlAttribute {
  readonly name: string;
  /** As written, with its character references. */
  readonly value: string;
  /** Where the value begins, behind its quote if it has one. */
  readonly start: number;
  readonly isQuoted: boolean;
}

export function openingTagsOf(html: string): HtmlTag[] {
  const tags: HtmlTag[] = [];
  const tagStart = /<([a-z][\w:-]*)/gi;
  for (let found = tagStart.exec(html); found; found = tagStart.exec(html)) {
    const attributes = attributesFrom(html, tagStart.lastIndex);
    tags.push({ name: (found[1] ?? '').toLowerCase(), attributes });
    const last = attributes.at(-1);
    if (last) tagStart.lastIndex = last.start + last.value.length;
  }
  return tags;
}

/** A name, and a value in double quotes, in single quotes or bare. */
const ATTRIBUTE = /[\s/]*([^\s/>][^\s/>=]*)(?:(\s*=\s*)(?:"([^"]*)"|'([^']*)'|([^\s"'>][^\s>]*)))?/dy;

function attributesFrom(html: string, start: number): HtmlAttribute[] {
  const attributes: HtmlAttribute[] = [];
  ATTRIBUTE.lastIndex = start;
  for (let found = ATTRIBUTE.exec(html); found; found = ATTRIBUTE.exec(html)) {
    const [, name = '', , doubleQuoted, singleQuoted, bare] = found;
    const place = found.indices?.slice(3).find((indices) => indices !== undefined);
    attributes.push({
      name: name.toLowerCase(),
      value: doubleQuoted ?? singleQuoted ?? bare ?? '',
      start: place?.[0] ?? ATTRIBUTE.lastIndex,
      isQuoted: bare === undefined && place !== undefined,
    });
  }
  return attributes;
}
