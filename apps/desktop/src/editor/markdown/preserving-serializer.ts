/**
 * Writes a note so that every block that nobody touched stands there byte for byte. Only new and changed blocks are
 * serialized, and each seam is proven by reading it again. Where no proof is found the block at the seam is written
 * anew, too, and in the end the whole note, still in its own style.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Serializer } from '@milkdown/kit/transformer';
import { withDefinitions } from './definitions';
import { endsInKeptParagraph } from './note-end';
import { addKept, countedChildren, groupPieces, type Part, type Piece } from './pieces';
import { withRecordedTables } from './recorded-tables';
import { takenMarkers, writeRun } from './run-text';
import { createSeamProver, type SeamProver } from './seams';
import {
  blockText,
  EMPTY_RECORD,
  gapBefore,
  isRecordingSuppressed,
  lastSourceRecord,
  registrationOf,
  rememberLastSourceRecord,
  sameObjects,
  type SourceBlock,
  type SourceRecord,
} from './source-record';

/** Answers nothing while recording is suppressed. */
export type PreservingSerializer = (document: Node, serialize: Serializer, live: Node | null) => string | null;

const MOST_SEAMS = 400;
const MOST_WIDENINGS = 12;

export function createSourcePreservingSerializer(
  parse: (markdown: string) => Node,
  report: (failure: unknown) => void,
): PreservingSerializer {
  const prover = createSeamProver((text, record) => {
    try {
      return parse(withDefinitions(text, record.definitions)).children;
    } catch (failure) {
      report(failure);
      return null;
    }
  });

  return (given, serialize, live) => {
    if (isRecordingSuppressed()) return null;
    const document = withRecordedTables(given);
    const whole = unchangedText(document);
    if (live && (live === given || sameObjects(live.children, given.children)) && isRecorded(document)) {
      rememberLastSourceRecord(document);
    }
    if (whole !== null) return whole;
    if (countedChildren(document) === 0) return '';

    const rewritten = new Set<SourceBlock>();
    for (let round = 0; round <= MOST_WIDENINGS; round += 1) {
      const pieces = groupPieces(document, (block) => !rewritten.has(block));
      if (pieces.length - 1 > MOST_SEAMS) break;
      const result = compose(document, pieces, serialize, prover);
      if (typeof result === 'string') return result;
      if (!result) break;
      rewritten.add(result);
    }

    const runs = compose(
      document,
      groupPieces(document, () => false),
      serialize,
      prover,
    );
    if (typeof runs === 'string') return runs;
    const nodes = document.children.slice(0, countedChildren(document));
    return compose(document, [{ kind: 'new', nodes }], serialize, prover) as string;
  };
}

function unchangedText(document: Node): string | null {
  const registration = document.firstChild && registrationOf(document.firstChild);
  const record = registration?.record;
  return record && sameObjects(record.children, document.children) ? record.text : null;
}

function isRecorded(document: Node): boolean {
  return document.children.some((node) => registrationOf(node));
}

/** The note's text, or the kept block that has to be written anew before another try, or null. */
function compose(
  document: Node,
  pieces: readonly Piece[],
  serialize: Serializer,
  { proveSeam, readsAlone }: SeamProver,
): string | SourceBlock | null {
  const kept = pieces.find((piece) => piece.kind === 'kept');
  const reference = kept?.record ?? lastSourceRecord(document.type.schema) ?? EMPTY_RECORD;
  const parts = writePieces(document, pieces, reference, serialize);
  const hidden = placeHiddenText(parts, reference);
  const { eol } = reference;

  const [first, last] = [parts[0], parts.at(-1)];
  if (first?.kind === 'kept' && first.first > 0 && !readsAlone(first.record, first.first)) {
    return first.record.blocks[first.first] ?? null;
  }
  if (last?.kind === 'kept' && last.last < last.record.blocks.length - 1 && !readsAlone(last.record, last.last)) {
    return last.record.blocks[last.last] ?? null;
  }
  let text = leadingText(first, reference);
  text += hidden[0]?.map((gap) => gap.trim() + eol + eol).join('') ?? '';
  for (const [index, part] of parts.entries()) {
    const previous = parts[index - 1];
    if (previous) {
      const goesOn = index < parts.length - 1 || (part.kind === 'kept' && part.last > part.first);
      const separator = proveSeam({ before: previous, after: part, goesOn, hidden: hidden[index] ?? [], reference });
      if (separator === null) return blockToRewrite(previous, part);
      text += separator;
    }
    text += part.kind === 'kept' ? blockText(part.record, part.first, part.last) : part.text;
  }
  const atEnd = hidden[parts.length]?.map((gap) => eol + eol + gap.trim()).join('') ?? '';
  return text + atEnd + endingOf(document, parts, reference);
}

/** Empty lines above the first block stay, also when that block is a new one. */
function leadingText(first: Part | undefined, reference: SourceRecord): string {
  if (first?.kind === 'kept') return first.first === 0 ? gapBefore(first.record, 0) : '';
  const above = reference.blocks.length > 0 ? gapBefore(reference, 0) : '';
  return above.trim() === '' ? above.slice(0, above.lastIndexOf('\n') + 1) : '';
}

/** Runs that write nothing (live cards have no text) leave no trace: their neighbours close up again. */
function writePieces(document: Node, pieces: readonly Piece[], reference: SourceRecord, serialize: Serializer): Part[] {
  const parts: Part[] = [];
  pieces.forEach((piece, index) => {
    if (piece.kind === 'kept') {
      addKept(parts, piece);
      return;
    }
    const taken = takenMarkers(pieces[index - 1], piece, pieces[index + 1]);
    const run = writeRun(document, piece, reference, taken, serialize);
    if (run.text !== '') parts.push(run);
  });
  return parts;
}

/**
 * Text between blocks that shows nowhere, such as link definitions, is written where it stood, once. Answers it for each
 * seam: at index 0 what goes before everything, at the last index what goes behind.
 */
function placeHiddenText(parts: readonly Part[], reference: SourceRecord): string[][] {
  const seams: string[][] = [...parts, null].map(() => []);
  const records = new Set([reference, ...parts.flatMap((part) => (part.kind === 'kept' ? [part.record] : []))]);
  for (const record of records) {
    const own = parts.map((part) => (part.kind === 'kept' && part.record === record ? part : null));
    for (const gap of hiddenGaps(record)) {
      const isWritten =
        own.some((part) => part && part.first < gap && gap <= part.last) ||
        (gap === 0 && own[0]?.first === 0) ||
        (gap === record.blocks.length && own.at(-1)?.last === gap - 1);
      if (isWritten) continue;
      const after = own.findIndex((part) => part?.last === gap - 1);
      const before = own.findIndex((part) => part && part.first >= gap);
      const seam = gap === 0 ? 0 : after >= 0 ? after + 1 : before >= 0 ? before : parts.length;
      seams[seam]?.push(gapBefore(record, gap));
    }
  }
  return seams;
}

const hiddenGapsOfRecord = new WeakMap<SourceRecord, readonly number[]>();

function hiddenGaps(record: SourceRecord): readonly number[] {
  const known = hiddenGapsOfRecord.get(record);
  if (known) return known;
  const gaps = [...record.blocks.keys(), record.blocks.length].filter((gap) => gapBefore(record, gap).trim() !== '');
  hiddenGapsOfRecord.set(record, gaps);
  return gaps;
}

/** The later block gives way: a list that follows another one takes the other marker. */
function blockToRewrite(before: Part, after: Part): SourceBlock | null {
  if (after.kind === 'kept') return after.record.blocks[after.first] ?? null;
  if (before.kind === 'kept') return before.record.blocks[before.last] ?? null;
  return null;
}

/** A changed note ends as it did; a note that held no text yet gets a last line break. */
function endingOf(document: Node, parts: readonly Part[], reference: SourceRecord): string {
  const { blocks, eol } = reference;
  const isOwnEmptyLine = countedChildren(document) < document.childCount && !endsInKeptParagraph(document);
  if (isOwnEmptyLine) return eol + eol;

  const lastPart = parts.at(-1);
  if (lastPart?.kind === 'kept' && lastPart.last === lastPart.record.blocks.length - 1) {
    return gapBefore(lastPart.record, lastPart.record.blocks.length);
  }
  const lastBlock = blocks.at(-1);
  const trailing = gapBefore(reference, blocks.length);
  return lastBlock && lastBlock.end > lastBlock.start && trailing.trim() === '' ? trailing : eol;
}
