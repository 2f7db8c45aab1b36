/**
 * Finds the blocks in a note's text that the desktop stores as HTML. Each begins a line, outside code and comments, and
 * reaches to its closing tag; without one it takes the rest of the note.
 */
import { VOID_ELEMENTS } from '@/domain/void-elements';

export interface DesktopBlock {
  readonly from: number;
  readonly to: number;
  readonly raw: string;
  readonly kind: string;
}

/** What can begin a line and matters here: a code fence, a comment or a tag. */
const LINE_START = /^ {0,3}(?:(`{3,})(?=[^`\r\n]*$)|(~{3,})|(<!--)|(?=<[a-z]))/gim;

export function findDesktopBlocks(body: string): DesktopBlock[] {
  const blocks: DesktopBlock[] = [];
  LINE_START.lastIndex = 0;
  for (let line = LINE_START.exec(body); line; line = LINE_START.exec(body)) {
    const [written, backticks, tildes, comment] = line;
    const start = line.index + written.length;
    const fence = backticks ?? tildes;
    const block = fence || comment ? null : blockAt(body, start);
    if (block) blocks.push(block);
    // What is open to the end hides everything behind it.
    if (fence) LINE_START.lastIndex = endOfFence(body, start, fence);
    else if (comment) LINE_START.lastIndex = endOfComment(body, start) ?? body.length;
    else LINE_START.lastIndex = block?.to ?? start + 1;
  }
  return blocks;
}

function endOfFence(body: string, start: number, fence: string): number {
  const closing = new RegExp(`^ {0,3}${fence.charAt(0)}{${fence.length},}[ \\t]*$`, 'gm');
  closing.lastIndex = start;
  return closing.test(body) ? closing.lastIndex : body.length;
}

function endOfComment(body: string, start: number): number | null {
  const end = body.indexOf('-->', start);
  return end < 0 ? null : end + 3;
}

/** The rest of a tag behind its name. A quoted value may hold any character. */
export const TAG_REST = `(?=[\\s/>])[^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*)*>`;
const OPENING_TAG = new RegExp(`<([a-z][a-z\\d-]*)${TAG_REST}`, 'iy');

function blockAt(body: string, from: number): DesktopBlock | null {
  OPENING_TAG.lastIndex = from;
  const [opening, name] = OPENING_TAG.exec(body) ?? [];
  const kind = opening && kindOf(opening);
  if (!kind || !name) return null;
  const to = endOfElement(body, from + opening.length, opening, name);
  return { from, to, raw: body.slice(from, to), kind };
}

/** Code of several lines, and code within a line. An unfinished one is text. */
const CODE = '^ {0,3}(`{3,}|~{3,}).*\\r?\\n(?:[^]*?\\n)? {0,3}\\1[`~]*[ \\t]*$|(?<!`)(`+)(?!`).*?(?<!`)\\2(?!`)';

function endOfElement(body: string, start: number, opening: string, name: string): number {
  if (opening.endsWith('/>') || VOID_ELEMENTS.has(name.toLowerCase())) return start;
  // A tag that the person wrote about, in code or behind a backslash, opens and closes nothing.
  const tag = new RegExp(`\\\\[\\\\\`<]|${CODE}|(<!--)|<(/?)${name}${TAG_REST}`, 'gim');
  tag.lastIndex = start;
  let depth = 1;
  let hasOpenComment = false;
  for (let found = tag.exec(body); found; found = tag.exec(body)) {
    const [written, , , comment, slash] = found;
    if (comment && !hasOpenComment) {
      const end = endOfComment(body, tag.lastIndex);
      tag.lastIndex = end ?? tag.lastIndex;
      hasOpenComment = end === null;
    } else if (slash) depth -= 1;
    else if (slash === '' && !written.endsWith('/>')) depth += 1;
    if (depth === 0) return tag.lastIndex;
  }
  return body.length;
}

const KIND_BY_CLASS: readonly (readonly [className: string, kind: string])[] = [
  ['qv-processing-block', 'processing'],
  ['qv-live-block', 'meeting'],
  ['qv-transcription-block', 'transcription'],
  ['qv-toggle', 'toggle'],
  ['qv-callout', 'callout'],
  ['qv-attachment', 'attachment'],
];

/** Begins where a name does: a long word would be read again from each of its letters. */
const QUOTED_ATTRIBUTE = /(?<![^\s"'<>/=])([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

function kindOf(opening: string): string | undefined {
  const attributes = new Map<string, string>();
  for (const [, name = '', double, single] of opening.matchAll(QUOTED_ATTRIBUTE)) {
    if (!attributes.has(name.toLowerCase())) attributes.set(name.toLowerCase(), double ?? single ?? '');
  }
  const named = attributes.get('data-quenvarlis-block');
  if (named) return named;
  const classes = attributes.get('class')?.split(/\s+/) ?? [];
  const byClass = KIND_BY_CLASS.find(([className]) => classes.includes(className));
  return byClass?.[1] ?? (attributes.has('data-qv-collapsed') ? 'heading' : undefined);
}
