/**
 * Proves that two stretches of Markdown may stand one after the other: written together they must read as they do alone.
 * Without that proof a list could swallow its neighbour, or a line of dashes turn a paragraph into a heading.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Part } from './pieces';
import { blockText, gapBefore, type SourceBlock, type SourceRecord } from './source-record';

export interface Seam {
  readonly before: Part;
  readonly after: Part;
  /** Whether more text follows: some lines read otherwise when they are the last ones. */
  readonly goesOn: boolean;
  /** Text without a block that has to stand here. */
  readonly hidden: readonly string[];
  readonly reference: SourceRecord;
}

/** The text to write between two parts, or null. */
export type ProveSeam = (seam: Seam) => string | null;

/** Reads a stretch of a note; null when it can't be read. */
type ReadStretch = (text: string, record: SourceRecord) => readonly Node[] | null;

/** The end or the beginning of a part, with the nodes that it reads as. */
interface Probe {
  readonly text: string;
  readonly nodes: readonly Node[] | null;
}

/** Stays the same object while the part's edge does; proofs are remembered by it. */
type Edge = SourceBlock | (Part & { readonly kind: 'new' })['nodes'];

export interface SeamProver {
  readonly proveSeam: ProveSeam;
  /** Whether a kept block that now begins or ends the note reads there as it did in the middle. */
  readonly readsAlone: (record: SourceRecord, block: number) => boolean;
}

export function createSeamProver(read: ReadStretch): SeamProver {
  const proven = { inside: new WeakMap<Edge, Proofs>(), atEnd: new WeakMap<Edge, Proofs>() };
  const probes = new WeakMap<Edge, { head?: Probe; tail?: Probe }>();

  const probeOf = (part: Part, side: 'head' | 'tail', reference: SourceRecord): Probe => {
    const edge = edgeOf(part, side);
    const known = probes.get(edge) ?? {};
    probes.set(edge, known);
    known[side] ??= part.kind === 'kept' ? keptProbe(part.record, part[EDGE_BLOCK[side]]) : newProbe(part.text, side);
    return known[side];

    function newProbe(text: string, end: 'head' | 'tail'): Probe {
      const cut = end === 'head' ? headOf(text, reference.eol) : tailOf(text, reference.eol);
      return { text: cut, nodes: read(cut, reference) };
    }
  };

  const proveSeam: ProveSeam = (seam) => {
    const { before, after, goesOn, hidden, reference } = seam;
    const [left, right] = [edgeOf(before, 'tail'), edgeOf(after, 'head')];
    const proofs = proven[goesOn ? 'inside' : 'atEnd'];
    const known = hidden.length === 0 ? proofs.get(left)?.get(right) : undefined;
    if (known !== undefined) return known;

    const [tail, head] = [probeOf(before, 'tail', reference), probeOf(after, 'head', reference)];
    const next = goesOn ? reference.eol + reference.eol + NEXT_LINE : '';
    const readsAsAlone = (separator: string): boolean => {
      const nodes = read(tail.text + separator + head.text + next, reference);
      if (!nodes || !tail.nodes || !head.nodes) return false;
      if (goesOn && nodes.at(-1)?.textContent !== NEXT_LINE) return false;
      return sameNodes(goesOn ? nodes.slice(0, -1) : nodes, [...tail.nodes, ...head.nodes]);
    };
    const separator = separatorCandidates(seam).find(readsAsAlone) ?? null;
    if (hidden.length === 0) {
      const ofLeft = proofs.get(left) ?? new WeakMap<Edge, string | null>();
      proofs.set(left, ofLeft.set(right, separator));
    }
    return separator;
  };

  const alone = new WeakMap<SourceBlock, boolean>();
  const readsAlone: SeamProver['readsAlone'] = (record, index) => {
    const block = record.blocks[index];
    if (!block) return false;
    const reads = alone.get(block) ?? sameNodes(read(blockText(record, index), record) ?? [], block.nodes);
    alone.set(block, reads);
    return reads;
  };

  return { proveSeam, readsAlone };
}

type Proofs = WeakMap<Edge, string | null>;

const NEXT_LINE = 'next';

const EDGE_BLOCK = { head: 'first', tail: 'last' } as const;

function edgeOf(part: Part, side: 'head' | 'tail'): Edge {
  if (part.kind === 'new') return part.nodes;
  const block = part.record.blocks[part[EDGE_BLOCK[side]]];
  if (!block) throw new Error('A kept part names a block that its record lacks.');
  return block;
}

function keptProbe(record: SourceRecord, block: number): Probe {
  return { text: blockText(record, block), nodes: record.blocks[block]?.nodes ?? null };
}

/** What stood there in the note comes first; a blank line between blocks is always worth a try. */
function separatorCandidates({ before, after, hidden, reference: { eol } }: Seam): readonly string[] {
  const blankLine = eol + eol;
  if (hidden.length > 0) {
    const joined = hidden.map((text) => text.trim()).join(blankLine);
    return [...(hidden.length === 1 ? hidden : []), blankLine + joined + blankLine];
  }
  const found = [blankLine];
  if (after.kind === 'kept' && after.first > 0) found.unshift(gapBefore(after.record, after.first));
  if (before.kind === 'kept' && before.last < before.record.blocks.length - 1) {
    found.unshift(gapBefore(before.record, before.last + 1));
  }
  if (before.kind === 'kept' && after.kind === 'kept' && found.length === 1) {
    // A long note is read in pieces, and here two of them meet.
    found.unshift(gapBefore(before.record, before.last + 1) + gapBefore(after.record, after.first));
  }
  return [...new Set(found)].filter((gap) => gap.includes('\n') && gap.trim() === '');
}

function sameNodes(actual: readonly Node[], expected: readonly Node[]): boolean {
  return actual.length === expected.length && expected.every((node, index) => actual[index]?.eq(node));
}

const PROBE_CHARS = 4_000;

/** The beginning of a long text up to a blank line; a short text whole. */
function headOf(text: string, eol: string): string {
  if (text.length <= 2 * PROBE_CHARS) return text;
  const cut = text.lastIndexOf(eol + eol, PROBE_CHARS);
  return cut > 0 ? text.slice(0, cut) : text;
}

/** The end of a long text from a blank line on; a short text whole. */
function tailOf(text: string, eol: string): string {
  if (text.length <= 2 * PROBE_CHARS) return text;
  const cut = text.indexOf(eol + eol, text.length - PROBE_CHARS);
  return cut > 0 ? text.slice(cut + 2 * eol.length) : text;
}
