/** Puts other text in the place of some stretches of a text. */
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
