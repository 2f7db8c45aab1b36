/**
 * Writes a changed block into its old text, so that only the words that changed are new: the markers of a list and the
 * definitions inside a quote stay as they were. Reading the place again proves that nothing else changed. Blocks of another
 * shape than before are for `run-text`.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { commonEdges } from '@/domain/text-compare/common-edges';
import { isList, isNode, isTableCell, type KnownNodeName } from '@/text/note-schema/note-types';
import { haveMoved, readsAsShown, writeItems } from './in-place-items';
import { writeInParts } from './in-place-parts';
import { indentLike, type InPlaceTools, lettersOf, type Replacement } from './in-place-words';
import { withSpelling } from './kept-spelling';
import { blockText, type Place, placeOf, type SourceRecord } from '../source-record';
import { haveSameLines, withTypedWords } from './typed-words';

/** The block that is written again, its old text in the record, and who reads and writes texts. */
interface Site {
  readonly block: Node;
  readonly text: string;
  readonly record: SourceRecord;
  readonly tools: InPlaceTools;
}

interface Change {
  readonly old: Node;
  readonly now: Node;
  readonly isInCell?: boolean;
}

/** Null when more changed than words, or when they can't stand there. */
export function writeInPlace(record: SourceRecord, index: number, now: Node, tools: InPlaceTools): string | null {
  const old = record.blocks[index]?.parsed[0];
  const changes = old ? changesOf([old], [now]) : null;
  if (!old || !changes?.length) return null;

  const text = blockText(record, index);
  if (changes.some(({ isInCell }) => isInCell) && isTableWrittenWhole(text)) return null;
  const hasOtherItems = changes.some((change) => isList(change.old));
  // With an item its definitions would go, which the whole note may need.
  if (hasOtherItems && record.blocks[index]?.definitions.length) return null;
  const written = withChanges(changes, { start: 0, end: text.length }, { block: old, text, record, tools });
  if (written === null || !hasOtherItems) return written;
  return readsAsShown(old, now, text, written, (stretch) => tools.read(stretch, record)) ? written : null;
}

/** A stretch of the block's text with the changes in it. */
function withChanges(changes: readonly Change[], stretch: Place, site: Site): string | null {
  const { text } = site;
  let written = '';
  let end = stretch.start;
  for (const change of changes) {
    const replacement = replacementOf(change, site);
    if (!replacement || replacement.start < end) return null;
    written += text.slice(end, replacement.start) + replacement.text;
    end = replacement.end;
  }
  return written + text.slice(end, stretch.end);
}

/** Transcripts and callouts of other writers become what ours are. */
const ALWAYS_WHOLE: ReadonlySet<string> = new Set<KnownNodeName>(['transcription_block', 'callout_block']);

/** A table in columns gets new widths, and one of an office document the form that such tables are stored in. */
function isTableWrittenWhole(text: string): boolean {
  const lines = text.split('\n').filter((line) => line.includes('|'));
  const isInColumns = lines.every((line) => line.trimEnd().length === lines[0]?.trimEnd().length);
  return isInColumns || /quenvarlis-(?:office|odf)/.test(text);
}

/** The texts that differ, and lists with other items than before; null when anything else does. */
function changesOf(old: readonly Node[], now: readonly Node[]): Change[] | null {
  if (old.length !== now.length) return null;
  const changes: Change[] = [];
  let stretches: Stretches | undefined;
  for (const [index, before] of old.entries()) {
    const after = now[index];
    if (!after || !before.sameMarkup(after)) return null;
    if (before.eq(after)) continue;
    if (ALWAYS_WHOLE.has(before.type.name)) return null;
    if (before.isTextblock) {
      stretches ??= stretchesOf(old);
      if (isDoubled(before, stretches)) return null;
      changes.push({ old: before, now: after });
      continue;
    }
    const hasOtherItems = isList(before) && haveMoved(before.children, after.children);
    const inside = hasOtherItems ? null : changesOf(before.children, after.children);
    if (!inside && !isList(before)) return null;
    const own = inside ?? [{ old: before, now: after }];
    changes.push(...(isTableCell(before) ? own.map((change) => ({ ...change, isInCell: true })) : own));
  }
  return changes;
}

/** By where it begins in the source: the blocks that come from it. */
type Stretches = ReadonlyMap<number, readonly Node[]>;

function stretchesOf(blocks: readonly Node[]): Stretches {
  const stretches = new Map<number, Node[]>();
  for (const block of blocks) {
    const start = placeOf(block)?.start;
    const beside = start === undefined ? undefined : stretches.get(start);
    if (beside) beside.push(block);
    else if (start !== undefined) stretches.set(start, [block]);
  }
  return stretches;
}

/** Texts around a picture come from one stretch. Where they say the same, reading it doesn't show which of them changed. */
function isDoubled(text: Node, stretches: Stretches): boolean {
  const start = placeOf(text)?.start;
  const beside = start === undefined ? [] : (stretches.get(start) ?? []);
  return beside.some((other) => other !== text && lettersOf(other) === lettersOf(text));
}

const proven = new WeakMap<Node, { readonly old: Node; readonly replacement: Replacement | null }>();

function replacementOf(change: Change, site: Site): Replacement | null {
  const { text, record, tools } = site;
  if (isList(change.old)) {
    const rewrite = (old: Node, now: Node) => {
      const [place, changes] = [placeOf(old), changesOf([old], [now])];
      return place && changes ? withChanges(changes, place, site) : null;
    };
    return writeItems(change.old, change.now, text, record, { ...tools, rewrite });
  }
  const known = proven.get(change.now);
  if (known?.old === change.old) return known.replacement;
  const inParts = writeInParts(change.old, change.now, text, record, tools);
  if (inParts) return inParts;
  // Words mean other things in a cell, where a formula begins with "=" or "fx": the whole table is written then.
  const isFormula = change.isInCell && /^(?:=|fx)/i.test(lettersOf(change.now));
  const typed = writeTyped(change, site) ?? (isFormula ? null : writeChanged(change, site));
  const replacement = typed ?? (change.isInCell ? null : writeAnew(change, site));
  proven.set(change.now, { old: change.old, replacement });
  return replacement;
}

/** The text as it was written last, by the one that was opened: words in several places come one after another. */
const latest = new WeakMap<Node, { readonly node: Node; readonly text: string }>();

/** The old text with nothing but the new words in it. */
function writeTyped(change: Change, site: Site): Replacement | null {
  const { old, now } = change;
  const place = placeOf(old);
  if (!place || old.type.spec.code || now.textContent.trim() === '') return null;
  const opened = { node: old, text: site.text.slice(place.start, place.end) };
  const known = [latest.get(old) ?? opened, opened];
  for (const words of new Set(known.flatMap((each) => withTypedWords(each.node, now, each.text)))) {
    const written = { ...place, text: words };
    const read = readAgain(change, written, site);
    if (!read || !haveSameLines(read, now)) continue;
    latest.set(old, { node: now, text: words });
    return written;
  }
  return null;
}

/** The old text with what changed in it written anew: a format, or words in several places. */
function writeChanged(change: Change, site: Site): Replacement | null {
  const { old, now } = change;
  const place = placeOf(old);
  if (!place || old.type.spec.code) return null;
  const { node, text } = latest.get(old) ?? { node: old, text: site.text.slice(place.start, place.end) };
  const [before, after] = [writeWords({ old, now: node }, site), writeWords(change, site)];
  if (!before || !after) return null;
  const [start, end] = [after.start - place.start, text.length - (place.end - after.end)];
  const words = withSpelling(before.text, text.slice(start, end), after.text);
  const written = { ...place, text: text.slice(0, start) + words + text.slice(end) };
  const read = readAgain(change, written, site);
  if (!read || !haveSameLines(read, now)) return null;
  latest.set(old, { node: now, text: written.text });
  return written;
}

/** Writes all words of the text in the note's style; null if they wouldn't be read back the same. */
function writeAnew(change: Change, site: Site): Replacement | null {
  const written = writeWords(change, site);
  const read = written && readAgain(change, written, site);
  return read && lettersOf(read) === lettersOf(change.now) ? written : null;
}

function writeWords({ old, now }: Change, { text, record, tools }: Site): Replacement | null {
  const place = placeOf(old);
  if (!place || now.textContent.trim() === '') return null;
  if (isNode(old, 'code_block')) return writeCode(old.textContent, now.textContent, text, place, record.eol);
  const isTitle = isNode(old, 'heading');
  const { start, end } = isTitle ? titlePlace(text, place) : behindBox(text, place, old);
  const signs = text.slice(text.lastIndexOf('\n', place.start - 1) + 1, place.start);
  const words = tools.write([now.type.schema.node('paragraph', null, now.content)], record);
  // The blanks behind a title stay where they are, and another one would come with each opening.
  const written = isTitle ? words.replace(/(?<![ \t])[ \t]+$/, '') : words;
  return { start, end, text: indentLike(text.slice(start, end), written, signs) };
}

/** The parser counts the box of a task in when it stands before code or a link. */
function behindBox(text: string, { start, end }: Place, old: Node): Place {
  const box = old.textContent.startsWith('[') ? null : /^\[[ xX]\][ \t]+/.exec(text.slice(start, end));
  return { start: start + (box?.[0].length ?? 0), end };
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

/** Writes changed code. Only its changed lines are new, indented like those that stood there. */
function writeCode(old: string, now: string, text: string, place: Place, eol: string): Replacement {
  const start = text.lastIndexOf('\n', place.start - 1) + 1;
  const lines = text.slice(start, place.end).split(eol);
  const first = /^(?:`{3}|~{3})/.test(text.slice(place.start)) ? 1 : 0;
  const [before, after] = [old.split('\n'), now.split('\n')];
  const { start: above, end: below } = commonEdges(before, after);

  const indentOf = (index: number) => {
    const known = Math.min(index, before.length - 1);
    const line = lines[first + known] ?? '';
    return line.slice(0, Math.max(0, line.length - (before[known]?.length ?? 0)));
  };
  const changed = after.slice(above, after.length - below).map((words, index) => {
    const sameLine = words === before[above + index] ? lines[first + above + index] : undefined;
    const isSameCount = before.length === after.length && before[above + index] !== '';
    return sameLine ?? indentOf(isSameCount ? above + index : above) + words;
  });
  lines.splice(first + above, before.length - below - above, ...changed);
  return { start, end: place.end, text: lines.join(eol) };
}

/** A short block is read whole, of a long one only what is right beside the change. */
const PROOF_CHARS = 2_000;

/** Reads the block again with the changed words; null if they change anything beside them. */
function readAgain(
  { old }: Change,
  { start, end, text: words }: Replacement,
  { block, text, record, tools: { read } }: Site,
): Node | null {
  const around = stretchAround(start, end, text, block);
  // Rows are a table only below their header.
  const header = isNode(block, 'table') && around.start > 0 ? (/^.*\n.*\n/.exec(text)?.[0] ?? '') : '';
  const [head, tail] = [header + text.slice(around.start, start), text.slice(end, around.end)];
  const before = read(head + text.slice(start, end) + tail, record);
  const after = read(head + words + tail, record);
  const changes = before && after && changesOf(before, after);
  if (!changes || changes.length > 1) return null;
  const [change = { old, now: old }] = changes;
  return lettersOf(change.old) === lettersOf(old) ? change.now : null;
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
