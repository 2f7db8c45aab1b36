/**
 * Finds the addresses in a note's text, which is Markdown with HTML blocks. Notes can measure many megabytes, so each search
 * goes through the text once, however it is written.
 */
import { attributeOf } from './html-tags';

export interface AttachmentBlock {
  readonly url: string;
  /** As written; it may be no number. */
  readonly size: string;
}

/** With repetitions: sounds and pictures first, then links, then what lies in the text itself. */
export function extractContentUrls(body: string): string[] {
  const tags = openingTags(body);
  const valuesOf = (names: string, attribute: string) =>
    tags.filter((tag) => isTag(tag, names)).map((tag) => attributeOf(tag, attribute) ?? '');
  return [
    ...valuesOf('audio|source', 'src'),
    ...valuesOf('img', 'src'),
    ...markdownTargets(body, /!\[/),
    ...attachmentsIn(tags).map(({ url }) => url),
    ...valuesOf('a', 'href'),
    ...markdownTargets(body, /(?<!!)\[/),
    ...(body.match(/data:[^"')\s]*/g) ?? []),
  ].filter((url) => url !== '');
}

export function attachmentBlocks(body: string): AttachmentBlock[] {
  return attachmentsIn(openingTags(body));
}

/** The opening tags that can hold addresses. */
function openingTags(body: string): string[] {
  return body.slice(0, body.lastIndexOf('>') + 1).match(/<(?:audio|source|img|a|div)(?=[\s/>])[^>]*>/gi) ?? [];
}

function isTag(tag: string, names: string): boolean {
  return new RegExp(`^<(?:${names})[\\s/>]`, 'i').test(tag);
}

function attachmentsIn(tags: readonly string[]): AttachmentBlock[] {
  return tags
    .filter((tag) => isTag(tag, 'div') && attributeOf(tag, 'class') === 'qv-attachment')
    .map((tag) => ({ url: attributeOf(tag, 'data-url') ?? '', size: attributeOf(tag, 'data-size') ?? '' }));
}

/** The targets of all links `[text](target)` whose text begins with `opening`. */
function markdownTargets(body: string, opening: RegExp): string[] {
  const targets: string[] = [];
  const targetEnd = /[)\s]|$/g;
  let textStart = 0;
  for (let close = body.indexOf(']'); close >= 0; close = body.indexOf(']', textStart)) {
    const isTarget = body[close + 1] === '(' && opening.test(body.slice(textStart, close));
    textStart = close + 1;
    if (!isTarget) continue;
    targetEnd.lastIndex = close + 2;
    textStart = targetEnd.exec(body)?.index ?? body.length;
    targets.push(body.slice(close + 2, textStart));
  }
  return targets;
}
