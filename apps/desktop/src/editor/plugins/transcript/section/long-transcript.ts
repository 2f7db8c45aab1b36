/**
 * Of a long transcript the browser draws only what is near the screen. It reserves the height that the other turns will
 * have, as far as that can be told from how many letters they hold and how many stand in a line.
 */
import { blocks, gatherRuns } from '../../lazy/block-runs';
import { keepLazy } from '../../lazy/lazy-blocks';
import type { SectionPart, ShownSection } from './shown-section';

const LONG_SECTION_TURNS = 60;
const LETTER_WIDTH_PX = 7.33;
const FEWEST_LETTERS = 20;

export function longTranscript({ editor, element, turns, node }: ShownSection): SectionPart {
  let lettersPerLine = 0;
  const measure = () => {
    const width = turns.clientWidth;
    const letters = Math.max(FEWEST_LETTERS, Math.floor(width / LETTER_WIDTH_PX));
    if (width === 0 || letters === lettersPerLine) return;
    lettersPerLine = letters;
    element.style.setProperty('--qv-turn-cpl', String(letters));
  };
  // In the next frame: the turns get another height by this, which the browser would report as an endless loop.
  const sizes = new ResizeObserver(() => requestAnimationFrame(measure));

  let isLong = false;
  /** Kept for as long as the section lives: turns that were gathered once are drawn in runs alone. */
  let endRuns: (() => void) | null = null;
  const refresh = () => {
    if (node().childCount >= LONG_SECTION_TURNS === isLong) return;
    isLong = !isLong;
    element.toggleAttribute('data-qv-long', isLong);
    if (isLong) sizes.observe(turns);
    else sizes.disconnect();
    endRuns ??= keepLazy(editor, gatherRuns(turns, { ...blocks, measure: measureTurns }));
  };
  return {
    refresh,
    followText: refresh,
    destroy: () => {
      sizes.disconnect();
      endRuns?.();
    },
  };
}

function measureTurns(run: HTMLElement, turns: readonly ChildNode[]): void {
  const letters = turns.map((turn) =>
    turn instanceof HTMLElement ? Number(turn.style.getPropertyValue('--qv-turn-chars')) : 0,
  );
  run.style.setProperty('--qv-run-turns', String(turns.length));
  run.style.setProperty('--qv-run-chars', String(letters.reduce((sum, count) => sum + count, 0)));
}
