/**
 * Turns the editor's text into the note's: every block that nobody changed is its source again, and no marker is left. A
 * changed block is written as the editor has it.
 */
import { CARD_MARKER, markerOf, REGION_MARKERS, START_MARKER } from '@/domain/phone-markers';
import { findDesktopBlocks } from './find-blocks';
import { isFollowedAt, isInListItem } from './set-aside';
import type { ProtectedBlockSource } from './sources';
import { lineBreakOf, replaceStretches, type Stretch } from './stretches';

type SourcesById = ReadonlyMap<string, ProtectedBlockSource>;

interface RegionText {
  readonly text: string;
  /** A block that was copied stands in the note twice, with the same markers. */
  readonly isOnly: boolean;
}

type IsUnchanged = (source: ProtectedBlockSource, region: RegionText) => boolean;

export function putBlocksBack(body: string, sources: SourcesById, isUnchanged: IsUnchanged): string {
  const cards = cardsForStrayBlocks(cardsForRegions(body, sources, isUnchanged), sources);
  return sourcesForCards(withoutRegionMarkers(cards, sources), sources);
}

/** The card of each unchanged block, in the place of its whole region. */
function cardsForRegions(body: string, sources: SourcesById, isUnchanged: IsUnchanged): string {
  const starts = [...body.matchAll(START_MARKER)];
  const lastStarts = new Map(starts.map(({ 1: id, index }) => [id, index]));
  const copied = new Set(starts.flatMap(({ 1: id, index }) => (lastStarts.get(id) === index ? [] : [id])));
  const regions: Stretch[] = [];
  for (const { 0: marker, 1: id = '', index: from } of starts) {
    const source = sources.get(id);
    const endMarker = markerOf('source-end', id);
    const end = source ? body.indexOf(endMarker, from) : -1;
    const isInside = from < (regions.at(-1)?.to ?? 0);
    if (!source || end < 0 || isInside) continue;
    const region = body.slice(from + marker.length, end);
    const isQuoted = from > 0 && body.charAt(from - 1) !== '\n';
    const text = (isQuoted ? region.replace(/\n[ \t>]*/g, '\n') : region).trim();
    if (!isUnchanged(source, { text, isOnly: !copied.has(id) })) continue;
    regions.push({ from, to: end + endMarker.length, text: markerOf('card', id) });
  }
  return replaceStretches(body, regions);
}

/** A deletion right beside an unchanged block can take a marker with it, for nobody sees them. */
function cardsForStrayBlocks(text: string, sources: SourcesById): string {
  const found = new Set([...text.matchAll(CARD_MARKER)].map(([, id]) => id));
  const stray = new Map<string, string>();
  for (const { id, canonical } of sources.values()) {
    if (canonical && !found.has(id) && text.includes(canonical)) stray.set(canonical, markerOf('card', id));
  }
  if (stray.size === 0) return text;
  const blocks = findDesktopBlocks(text).flatMap(({ from, to, raw }): Stretch[] => {
    const card = stray.get(raw);
    const isTopLevel = from === 0 || text.charAt(from - 1) === '\n';
    return card && isTopLevel ? [{ from, to, text: card }] : [];
  });
  return replaceStretches(text, blocks);
}

/** A region's text stays where its markers go. */
function withoutRegionMarkers(text: string, sources: SourcesById): string {
  const lineBreak = lineBreakOf(text);
  const gaps: Stretch[] = [];
  for (const { 0: markers, index } of text.matchAll(REGION_MARKERS)) {
    const ids = [...markers.matchAll(/:([^\s<>]+)-->/g)].map(([, id = '']) => id);
    if (!ids.some((id) => sources.has(id))) continue;
    const from = endOfLine(text, text.slice(0, index).trimEnd().length);
    const to = index + markers.length;
    const above = text.slice(from, index);
    const below = markers.slice(markers.trimEnd().length).replace(/^[ \t]+(?=\r?\n)/, '');
    // A note keeps the empty lines that it begins and ends with. In a quote the marker isn't alone in its line.
    if (from === 0) gaps.push({ from, to, text: above + indentOf(below) });
    else if (to === text.length) gaps.push({ from, to, text: below });
    else if (!above.includes('\n')) gaps.push({ from, to, text: above + below });
    else gaps.push({ from, to, text: joinedGap(above, below, lineBreak) + lineStartAt(text, from, to, lineBreak) });
  }
  return replaceStretches(text, gaps);
}

/** Blanks at the end of a line are the line's: in code they count. */
function endOfLine(text: string, end: number): number {
  LINE_END.lastIndex = end;
  return LINE_END.test(text) ? LINE_END.lastIndex : end;
}

const LINE_END = /[ \t]*(?=\r?\n)/y;

/** The wider of two gaps, at least an empty line, so that the text above and below doesn't run together. */
function joinedGap(above: string, below: string, lineBreak: string): string {
  const wider = lineBreaksIn(below) > lineBreaksIn(above) ? below : above;
  return lineBreaksIn(wider) > 1 ? wider.slice(0, wider.lastIndexOf('\n') + 1) : lineBreak.repeat(2);
}

/** What must stand before the block's first line: its indent, and a comment if the list above would take it in. */
function lineStartAt(text: string, from: number, to: number, lineBreak: string): string {
  const indent = indentOf(text.slice(text.lastIndexOf('-->', to) + 3, to));
  const goesOn = isInListItem(text, from + 1, Infinity) || /^[ \t]/.test(indentOf(text.slice(0, from)));
  const isTaken = goesOn && /^(?:[ \t]|(?:[-*+]|\d{1,9}[.)])(?:\s|$))/.test(indent + text.slice(to, to + 20));
  return isTaken ? `<!-- -->${lineBreak.repeat(2)}${indent}` : indent;
}

function lineBreaksIn(gap: string): number {
  return gap.split('\n').length - 1;
}

function indentOf(gap: string): string {
  return gap.slice(gap.lastIndexOf('\n') + 1);
}

function sourcesForCards(text: string, sources: SourcesById): string {
  return text.replace(CARD_MARKER, (marker, id: string, offset: number) => {
    const source = sources.get(id);
    if (!source) return marker;
    const lineStart = text.slice(text.lastIndexOf('\n', offset) + 1, offset);
    if (lineStart !== '') return withinLines(source.raw, lineStart);
    // Under a list that was changed, the block's own indent could make it a part of the list.
    const indent = source.raw.search(/\S/);
    const raw = isInListItem(text, offset, indent) ? source.raw.slice(indent) : source.raw;
    // Text right below would become a part of the block's HTML.
    const needsGap = !source.isFollowed && isFollowedAt(text, offset + marker.length);
    return needsGap ? raw + lineBreakOf(text) : raw;
  });
}

/** A card that was moved into a list or a quote: each line of its block begins as the list or the quote goes on. */
function withinLines(raw: string, lineStart: string): string {
  const prefix = lineStart.replace(/[^>\s]/g, ' ');
  const [first = '', ...others] = raw.split('\n');
  return [first, ...others.map((line) => (line.trim() === '' ? prefix.trimEnd() : prefix) + line)].join('\n');
}
