/**
 * While a note is open, comments mark in its text where the desktop's blocks stand. A region reaches from a start marker to
 * its end marker; a card marker stands for the whole text of a block. None of them is ever stored.
 */
export type MarkerKind = 'source-start' | 'source-end' | 'card';

export function markerOf(kind: MarkerKind, id: string): string {
  return `<!--qv-android-${kind}:${id}-->`;
}

export const START_MARKER = /<!--qv-android-source-start:([^\s<>]+)-->/g;
export const CARD_MARKER = /<!--qv-android-card:([^\s<>]+)-->/g;
/** Region markers with nothing but blanks between and behind them. */
export const REGION_MARKERS = /(?:<!--qv-android-source-(?:start|end):[^\s<>]+-->\s*)+/g;

export function isRegionMarker(comment: string): boolean {
  return comment !== '' && comment.replace(REGION_MARKERS, '') === '';
}

/** What ends the region that this marker starts. */
export function regionEndOf(comment: string): string | undefined {
  const [, id] = /^<!--qv-android-source-start:([^\s<>]+)-->$/.exec(comment) ?? [];
  return id && markerOf('source-end', id);
}

export interface Stretch {
  readonly from: number;
  readonly to: number;
  /** What stands there from now on. */
  readonly text: string;
}

/** The stretches are given in order. */
export function replaceStretches(text: string, stretches: readonly Stretch[]): string {
  let at = 0;
  const kept = stretches.map((stretch) => {
    const before = text.slice(at, stretch.from);
    at = stretch.to;
    return before + stretch.text;
  });
  return kept.join('') + text.slice(at);
}

/** New lines are written as the note's first one. */
export function lineBreakOf(text: string): string {
  return /\r?\n/.exec(text)?.[0] ?? '\n';
}
