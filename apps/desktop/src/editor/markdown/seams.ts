/**
 * Proves that two stretches of Markdown may stand one after the other: written together they must read as they do alone.
 * Without that proof a list could swallow its neighbour, or a line of dashes turn a paragraph into a heading.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isList, isNode } from '@/text/note-schema/note-types';
import { cutMarkdown } from './cutting/cut-markdown';
import type { Part } from './pieces';
import { blockText, type SourceBlock, type SourceRecord } from './source-record';

export interface Seam {
  /** Absent at the beginning of the note. */
  readonly before: Part | undefined;
  /** Absent at its end. */
  readonly after: Part | undefined;
  /** Whether more text follows: some lines read otherwise when they are the last ones. */
  readonly goesOn: boolean;
  /** The texts that may stand between the two. */
  readonly candidates: readonly string[];
  readonly reference: SourceRecord;
}

/** The first text that may be written between the parts, or null. */
export type ProveSeam = (seam: Seam) => string | null;

/** Reads a stretch of a note; null when it can't be read. */
export type ReadStretch = (text: string, record: SourceRecord) => readonly Node[] | null;

/** The end or the beginning of a part, with the nodes that it reads as. */
interface Probe {
  readonly text: string;
  readonly nodes: readonly Node[] | null;
}

/** Stays the same object while the part's edge does; proofs are remembered by it. */
type Edge = SourceBlock | readonly Node[];

const NOTHING: Probe = { text: '', nodes: [] };
const NOTE_EDGE: Edge = [];

export function createSeamProver(read: ReadStretch): ProveSeam {
  const proven = new WeakMap<Edge, WeakMap<Edge, Map<string, string | null>>>();
  const probes = new WeakMap<Edge, { head?: Probe; tail?: Probe }>();

  const probeOf = (part: Part | undefined, side: Side, reference: SourceRecord): Probe => {
    if (!part) return NOTHING;
    const edge = edgeOf(part, side);
    const known = probes.get(edge) ?? {};
    probes.set(edge, known);
    return (known[side] ??= makeProbe(part, side, reference));
  };

  const makeProbe = (part: Part, side: Side, reference: SourceRecord): Probe => {
    const index = part.kind === 'kept' ? part[EDGE_BLOCK[side]] : 0;
    const [text, nodes] =
      part.kind === 'kept'
        ? [blockText(part.record, index), part.record.blocks[index]?.nodes ?? []]
        : [part.text, part.nodes];
    const cut = edgeText(text, nodes, side);
    const isKnown = part.kind === 'kept' && cut === text;
    return { text: cut, nodes: isKnown ? nodes : read(cut, reference) };
  };

  return ({ before, after, goesOn, candidates, reference }) => {
    const [left, right] = [edgeOf(before, 'tail'), edgeOf(after, 'head')];
    const ofLeft = proven.get(left) ?? new WeakMap<Edge, Map<string, string | null>>();
    const proofs = ofLeft.get(right) ?? new Map<string, string | null>();
    proven.set(left, ofLeft.set(right, proofs));
    const key = JSON.stringify([goesOn, candidates]);
    const known = proofs.get(key);
    if (known !== undefined) return known;

    const [tail, head] = [probeOf(before, 'tail', reference), probeOf(after, 'head', reference)];
    const next = goesOn ? reference.eol + reference.eol + NEXT_LINE : '';
    const readsAsAlone = (separator: string): boolean => {
      const nodes = read(tail.text + separator + head.text + next, reference);
      if (!nodes || !tail.nodes || !head.nodes) return false;
      if (goesOn && nodes.at(-1)?.textContent !== NEXT_LINE) return false;
      return sameNodes(goesOn ? nodes.slice(0, -1) : nodes, [...tail.nodes, ...head.nodes]);
    };
    const separator = candidates.find(readsAsAlone) ?? null;
    proofs.set(key, separator);
    return separator;
  };
}

const NEXT_LINE = 'next';

type Side = 'head' | 'tail';

const EDGE_BLOCK = { head: 'first', tail: 'last' } as const;

function edgeOf(part: Part | undefined, side: Side): Edge {
  if (!part) return NOTE_EDGE;
  if (part.kind === 'new') return part.nodes;
  const block = part.record.blocks[part[EDGE_BLOCK[side]]];
  if (!block) throw new Error('A kept part names a block that its record lacks.');
  return block;
}

function sameNodes(actual: readonly Node[], expected: readonly Node[]): boolean {
  return actual.length === expected.length && expected.every((node, index) => actual[index]?.eq(node));
}

const PROBE_CHARS = 1_000;

/** Neighbours meet the tags of a transcript, and never what is between them. */
const EMPTY_SECTION = '<section class="qv-transcription-block">\n\n</section>';

/** The first or last lines of a long text, which read like the whole as far as a neighbour is concerned. */
function edgeText(text: string, [block, ...others]: readonly Node[], side: Side): string {
  if (text.length <= 2 * PROBE_CHARS || !block) return text;
  if (isNode(block, 'transcription_block')) return EMPTY_SECTION;
  if (others.length > 0) {
    const pieces = cutMarkdown(text, PROBE_CHARS);
    return (side === 'head' ? pieces[0]?.trimEnd() : pieces.at(-1)) ?? text;
  }
  if (isNode(block, 'table')) {
    const [header = '', delimiters = '', ...rows] = text.split('\n');
    const row = side === 'head' ? rows[0] : rows.at(-1);
    return [header, delimiters, row ?? ''].join('\n');
  }
  if (block.isTextblock || isNode(block, 'blockquote')) return textEdge(text, side);
  if (!isList(block)) return text;
  const starts = itemStarts(text);
  const cut =
    side === 'head'
      ? starts.find((start) => start >= PROBE_CHARS)
      : starts.findLast((start) => start <= text.length - PROBE_CHARS);
  if (!cut) return text;
  return side === 'head' ? text.slice(0, cut).trimEnd() : text.slice(cut);
}

/** The edge of a text that its neighbour can change: the fences of code, otherwise the first or last lines or words. */
function textEdge(text: string, side: Side): string {
  const fenced = /^(?:`{3}|~{3}).*\r?\n/.exec(text)?.[0];
  if (fenced) return fenced + text.slice(text.lastIndexOf('\n') + 1);
  if (/^(?: {4}|\t)/.test(text)) return text;
  const border = /\n(?=[>\p{L}])|(?<=\S) (?=\p{L})/gu;
  border.lastIndex = side === 'head' ? PROBE_CHARS : text.length - PROBE_CHARS;
  const cut = border.exec(text);
  if (!cut) return text;
  return side === 'head' ? text.slice(0, cut.index) : text.slice(cut.index + 1);
}

/**
 * Where the items of a list begin. A line with the list's own marker, no deeper than the first one, ends whatever was open in
 * the item above it.
 */
function itemStarts(text: string): number[] {
  const [, indent = '', marker = ''] = /^([ \t]*)(?:\d+)?([-*+.)])/.exec(text) ?? [];
  const item = new RegExp(`^ {0,${indent.length}}${/[.)]/.test(marker) ? '\\d{1,9}' : ''}\\${marker}(?=[ \\t])`, 'gm');
  return [...text.matchAll(item)].map((match) => match.index);
}
