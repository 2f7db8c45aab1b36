/**
 * Writes a note so that every block that nobody touched stands there byte for byte. Only new and changed blocks are
 * serialized, and each seam is proven by reading it again. Where no proof is found the block at the seam is written
 * anew, too, and in the end the whole note, still in its own style.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Serializer } from '@milkdown/kit/transformer';
import { withDefinitions } from './cutting/definitions';
import { createEarlierTexts } from './earlier-texts';
import { isTypingArea } from './empty-lines';
import { gapsAround } from './gaps';
import { writeInPlace } from './in-place/in-place';
import { endsInKeptParagraph } from './note-end';
import {
  addKept,
  countedChildren,
  groupPieces,
  type MayKeep,
  type Part,
  type Piece,
  stretchOf,
  type WrittenPiece,
} from './pieces';
import { withRecordedTables } from './recorded-tables';
import { takenMarkers, writeRun } from './run-text';
import { createSeamProver, type ProveSeam, type ReadStretch } from './seams';
import {
  blockText,
  EMPTY_RECORD,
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

const MOST_WIDENINGS = 12;
const MOST_RECENT = 50;

export function createSourcePreservingSerializer(
  parse: (markdown: string) => Node,
  report: (failure: unknown) => void,
): PreservingSerializer {
  // Around the place where a person types, the same lines are read after each pause.
  const recent = new Map<string, readonly Node[] | null>();
  const read: ReadStretch = (stretch, record) => {
    const text = withDefinitions(stretch, record.definitions);
    const known = recent.get(text);
    if (known !== undefined) return known;
    if (recent.size >= MOST_RECENT) recent.clear();
    const nodes = parseOrNull(text);
    recent.set(text, nodes);
    return nodes;
  };
  const parseOrNull = (text: string) => {
    try {
      return parse(text).children;
    } catch (failure) {
      report(failure);
      return null;
    }
  };
  const proveSeam = createSeamProver(read);
  const earlierText = createEarlierTexts(read);

  return (given, serialize, live) => {
    if (isRecordingSuppressed()) return null;
    const document = withRecordedTables(given);
    const whole = unchangedText(document);
    if (live && (live === given || sameObjects(live.children, given.children)) && isRecorded(document)) {
      rememberLastSourceRecord(document);
    }
    if (whole !== null) return whole;

    const last = lastSourceRecord(document.type.schema) ?? EMPTY_RECORD;
    // A note can look empty and hold link definitions.
    if (countedChildren(document) === 0) return last.children.every(isTypingArea) ? last.text : '';
    const tools = { document, last, serialize, read, proveSeam, earlierText };
    const rewritten = new Set<SourceBlock>();
    const mayKeep: MayKeep = (block) => !rewritten.has(block);
    for (let round = 0; round <= MOST_WIDENINGS; round += 1) {
      const result = compose(groupPieces(document, last, mayKeep), mayKeep, tools);
      if (typeof result === 'string') return result;
      if (!result) break;
      rewritten.add(result);
    }

    const keepNone = () => false;
    const runs = compose(groupPieces(document, last, keepNone), keepNone, tools);
    if (typeof runs === 'string') return runs;
    const nodes = document.children.slice(0, countedChildren(document));
    return compose([{ kind: 'new', nodes, replaces: null }], keepNone, tools) as string;
  };
}

interface Tools {
  readonly document: Node;
  /** The note as it was opened or written last. */
  readonly last: SourceRecord;
  readonly serialize: Serializer;
  readonly read: ReadStretch;
  readonly proveSeam: ProveSeam;
  readonly earlierText: ReturnType<typeof createEarlierTexts>;
}

function unchangedText(document: Node): string | null {
  const registration = document.firstChild && registrationOf(document.firstChild);
  const record = registration?.record;
  return record && sameObjects(record.children, document.children) ? record.text : null;
}

function isRecorded(document: Node): boolean {
  return document.children.some((node) => registrationOf(node));
}

/** The note's text, or the block that has to be written anew before another try, or null. */
function compose(pieces: readonly Piece[], mayKeep: MayKeep, tools: Tools): string | SourceBlock | null {
  const { document } = tools;
  const reference = pieces.find((piece) => piece.kind === 'kept')?.record ?? tools.last;
  const parts = writePieces(pieces, mayKeep, reference, tools);
  const isOwnEmptyLine = countedChildren(document) < document.childCount && !endsInKeptParagraph(document);
  const gaps = gapsAround(parts, reference, isOwnEmptyLine ? reference.eol + reference.eol : null);

  let text = '';
  for (const [index, { candidates, isAsBefore }] of gaps.entries()) {
    const [before, after] = [parts[index - 1], parts[index]];
    const goesOn = index < parts.length - 1 || (after?.kind === 'kept' && after.last > after.first);
    const gap = isAsBefore ? candidates[0] : tools.proveSeam({ before, after, goesOn, candidates, reference });
    const block = gap === null ? blockToRewrite(before, after) : null;
    // A new block that begins or ends the note leaves nothing to rewrite.
    if (block || (gap === null && before && after)) return block;
    text += (gap ?? candidates.at(-1) ?? '') + (after ? textOf(after) : '');
  }
  return text;
}

function textOf(part: Part): string {
  return part.kind === 'kept' ? blockText(part.record, part.first, part.last) : part.text;
}

/** Runs that write nothing (live cards have no text) leave no trace: their neighbours close up again. */
function writePieces(
  pieces: readonly Piece[],
  mayKeep: MayKeep,
  reference: SourceRecord,
  { document, serialize, read, earlierText }: Tools,
): Part[] {
  const write = (nodes: readonly Node[], record: SourceRecord) =>
    writeRun(document, nodes, record, new Set(), serialize);
  const parts: Part[] = [];
  pieces.forEach((piece, index) => {
    if (piece.kind === 'kept') {
      addKept(parts, piece);
      return;
    }
    const { nodes, replaces } = piece;
    const block = replaces?.record.blocks[replaces.first];
    const [node, ...others] = nodes;
    const isSingle = node && others.length === 0 && replaces && block && mayKeep(block);
    const inPlace = isSingle
      ? (earlierText(replaces.record, replaces.first, node) ??
        writeInPlace(replaces.record, replaces.first, node, { read, write }))
      : null;
    const taken = takenMarkers(pieces[index - 1], piece, pieces[index + 1]);
    const text = inPlace ?? writeRun(document, nodes, reference, taken, serialize);
    if (text !== '') parts.push({ ...piece, nodes: knownNodes(nodes, text), text, isInPlace: inPlace !== null });
  });
  return parts;
}

const written = new WeakMap<Node, Pick<WrittenPiece, 'nodes' | 'text'>>();

/** The same list for the same text: the proofs of its seams are remembered by it. */
function knownNodes(nodes: readonly Node[], text: string): readonly Node[] {
  const [first] = nodes;
  const known = first && written.get(first);
  if (known?.text === text && sameObjects(known.nodes, nodes)) return known.nodes;
  if (first) written.set(first, { nodes, text });
  return nodes;
}

/** The later block gives way: a list that follows another one takes the other marker. */
function blockToRewrite(before: Part | undefined, after: Part | undefined): SourceBlock | null {
  if (after && (after.kind === 'kept' || after.isInPlace)) return blockOf(after, 'first');
  if (before && (before.kind === 'kept' || before.isInPlace)) return blockOf(before, 'last');
  return null;
}

function blockOf(part: Part, side: 'first' | 'last'): SourceBlock | null {
  const stretch = stretchOf(part);
  return stretch?.record.blocks[stretch[side]] ?? null;
}
