/**
 * Browsers lay out all that is selected, which takes a second or more for a very long note. Who selects all of it mostly wants
 * to copy, cut or change it, so the part that is far from the screen is drawn in the next pause.
 */
const PAUSE_MS = 1_000;

/** These need the whole selection at once: a scrolled page, and a menu of the browser that searches or shares the words. */
const NEEDS_ALL = ['scroll', 'contextmenu'] as const;

/** Leaves out what the far ones of these slots hold. Answers how to draw it before the pause. */
export function drawLater(slots: readonly HTMLSlotElement[]): () => void {
  const far = slots.flatMap((slot) => {
    const { top, bottom, height } = slot.getBoundingClientRect();
    const isNear = bottom > -innerHeight && top < 2 * innerHeight;
    return isNear ? [] : [{ slot, height, nodes: slot.assignedNodes().filter(isSlottable) }];
  });
  for (const { slot, height } of far) {
    slot.style.blockSize = `${height}px`;
    slot.assign();
  }

  const waiting = new AbortController();
  const draw = () => {
    if (waiting.signal.aborted) return;
    waiting.abort();
    clearTimeout(pause);
    for (const { slot, nodes } of far) {
      slot.style.blockSize = '';
      slot.assign(...nodes);
    }
  };
  const pause = setTimeout(draw, PAUSE_MS);
  for (const event of NEEDS_ALL) addEventListener(event, draw, { capture: true, signal: waiting.signal });
  return draw;
}

export function isSlottable(node: Node): node is Element | Text {
  return node instanceof Element || node instanceof Text;
}
