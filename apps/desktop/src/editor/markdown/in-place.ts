/**
 * Writes a changed block into its old text, so that only the words that changed are new: the markers of a list and the
 * definitions inside a quote stay as they were. Reading the place again proves that nothing else changed. Blocks of another
 * shape than before are for `run-text`.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { commonEdges } from '@/domain/common-edges';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { writeInParts } from './in-place-parts';
import { indentLike, type InPlaceTools, lettersOf, type Replacement } from './in-place-words';
import { blockText, type Place, placeOf, type SourceRecord } from './source-record';

interface Change {
  readonly old: Node;
  readonly now: Node;
}

/** Null when more changed than words, or when they can't stand there. */
export function writeInPlace(record: SourceRecord, index: number, now: Node, tools: InPlaceTools): string | null {
  const old = record.blocks[index]?.parsed[0];
  const changes = old ? changesOf([old], [now]) : null;
  if (!old || !changes?.length) return null;

  const text = blockText(record, index);
  let written = '';
  let end = 0;
  for (const change of changes) {
    const replacement = replacementOf(change, text, old, record, tools);
    if (!replacement || replacement.start < end) return null;
    written += text.slice(end, replacement.start) + replacement.text;
    end = replacement.end;
  }
  return written + text.slice(end);
}

/** The columns of a table get new widths; transcripts and callouts of other writers become what ours are. */
const ALWAYS_WHOLE: ReadonlySet<string> = new Set<KnownNodeName>(['table', 'transcription_block', 'callout_block']);

/** The texts that differ, or null when anything else does. */
function changesOf(old: readonly Node[], now: readonly Node[]): Change[] | null {
  if (old.length !== now.length) return null;
  const changes: Change[] = [];
  for (const [index, before] of old.entries()) {
    const after = now[index];
    if (!after || !before.sameMarkup(after)) return null;
    if (before.eq(after)) continue;
    if (ALWAYS_WHOLE.has(before.type.name)) return null;
    if (before.isTextblock) {
      changes.push({ old: before, now: after });
      continue;
    }
    const inside = changesOf(before.children, after.children);
    if (!inside) return null;
    changes.push(...inside);
  }
  return changes;
}

const proven = new WeakMap<Node, { readonly old: Node; readonly replacement: Replacement | null }>();

function replacementOf(
  change: Change,
  text: string,
  block: Node,
  record: SourceRecord,
  tools: InPlaceTools,
): Replacement | null {
  const known = proven.get(change.now);
  if (known?.old === change.old) return known.replacement;
  const inParts = writeInParts(change.old, change.now, text, record, tools);
  if (inParts) return inParts;
  const written = writeWords(change, text, record, tools);
  const replacement = written && readsSo(change, written, text, block, record, tools) ? written : null;
  proven.set(change.now, { old: change.old, replacement });
  return replacement;
}

function writeWords({ old, now }: Change, text: string, record: SourceRecord, tools: InPlaceTools): Replacement | null {
  const place = placeOf(old);
  if (!place || now.textContent.trim() === '') return null;
  if (isNode(old, 'code_block')) return writeCode(old.textContent, now.textContent, text, place, record.eol);
  const isTitle = isNode(old, 'heading');
  const { start, end } = isTitle ? titlePlace(text, place) : place;
  const signs = text.slice(text.lastIndexOf('\n', place.start - 1) + 1, place.start);
  const words = tools.write([now.type.schema.node('paragraph', null, now.content)], record);
  // The blanks behind a title stay where they are, and another one would come with each opening.
  const written = isTitle ? words.replace(/(?<![ \t])[ \t]+$/, '') : words;
  return { start, end, text: indentLike(text.slice(start, end), written, signs) };
}

/** The words of a heading, without the signs before or behind them or the line below. */
function titlePlace(text: string, { start, end }: Place): Place {
  const heading = text.slice(start, end);
  const signs = /^#{1,6}[ \t]+/.exec(heading)?.[0].length;
  if (signs === undefined) return { start, end: start + heading.slice(0, heading.lastIndexOf('\n')).trimEnd().length };
  const title = heading.trimEnd();
  const withoutSigns = title.slice(0, title.length - (/#+$/.exec(title.slice(-MOST_CLOSING_SIGNS))?.[0].length ?? 0));
  const isClosed = /[ \t]$/.test(withoutSigns);
  return { start: start + signs, end: start + (isClosed ? withoutSigns.trimEnd() : title).length };
}

const MOST_CLOSING_SIGNS = 20;

/** Only the lines of the code that changed are new, and they are indented like the one that stood there. */
function writeCode(old: string, now: string, text: string, place: Place, eol: string): Replacement {
  const start = text.lastIndexOf('\n', place.start - 1) + 1;
  const lines = text.slice(start, place.end).split(eol);
  const first = /^(?:`{3}|~{3})/.test(text.slice(place.start)) ? 1 : 0;
  const [before, after] = [old.split('\n'), now.split('\n')];
  const { start: above, end: below } = commonEdges(before, after);

  const known = Math.min(above, before.length - 1);
  const line = lines[first + known] ?? '';
  const indent = line.slice(0, Math.max(0, line.length - (before[known]?.length ?? 0)));
  const changed = after.slice(above, after.length - below).map((words, index) => {
    const sameLine = words === before[above + index] ? lines[first + above + index] : undefined;
    return sameLine ?? indent + words;
  });
  lines.splice(first + above, before.length - below - above, ...changed);
  return { start, end: place.end, text: lines.join(eol) };
}

/** A short block is read whole, of a long one only what is right beside the change. */
const PROOF_CHARS = 2_000;

function readsSo(
  { old, now }: Change,
  { start, end, text: words }: Replacement,
  text: string,
  block: Node,
  record: SourceRecord,
  { read }: InPlaceTools,
): boolean {
  const around = stretchAround(start, end, text, block);
  const [head, tail] = [text.slice(around.start, start), text.slice(end, around.end)];
  const before = read(head + text.slice(start, end) + tail, record);
  const after = read(head + words + tail, record);
  const changes = before && after && changesOf(before, after);
  if (!changes || changes.length > 1) return false;
  const [change = { old, now: old }] = changes;
  return lettersOf(change.old) === lettersOf(old) && lettersOf(change.now) === lettersOf(now);
}

function stretchAround(start: number, end: number, text: string, block: Node) {
  const whole = { start: 0, end: text.length };
  if (text.length <= PROOF_CHARS || block.isTextblock) return whole;
  const places = block.children.map(placeOf);
  const changed = places.findIndex((place) => place && place.start <= start && end <= place.end);
  const [first, last] = [places[Math.max(0, changed - 1)], places[Math.min(places.length - 1, changed + 1)]];
  if (changed < 0 || !first || !last) return whole;
  const lineStart = text.lastIndexOf('\n', first.start - 1) + 1;
  return { start: lineStart, end: last.end };
}
