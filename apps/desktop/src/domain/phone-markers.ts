/**
 * While a note is open on the phone, comments mark in its text where the desktop's blocks stand. A region reaches from a
 * start marker to its end marker; a card marker stands for the whole text of a block. None of them is ever stored, and
 * nobody sees or counts them.
 */
export type MarkerKind = 'source-start' | 'source-end' | 'card';

export function markerOf(kind: MarkerKind, id: string): string {
  return `<!--qv-android-${kind}:${id}-->`;
}

export const START_MARKER = /<!--qv-android-source-start:([^\s<>]+)-->/g;
export const CARD_MARKER = /<!--qv-android-card:([^\s<>]+)-->/g;
/** Region markers with nothing but blanks between and behind them. */
export const REGION_MARKERS = /(?:<!--qv-android-source-(?:start|end):[^\s<>]+-->\s*)+/g;

export interface RegionMarker {
  readonly side: 'start' | 'end';
  readonly id: string;
}

/** Null for any other comment. */
export function readRegionMarker(comment: string): RegionMarker | null {
  const [, side, id = ''] = /^<!--qv-android-source-(start|end):([^\s<>]+)-->$/.exec(comment) ?? [];
  return side === 'start' || side === 'end' ? { side, id } : null;
}
