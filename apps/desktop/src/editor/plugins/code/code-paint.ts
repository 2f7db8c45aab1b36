/**
 * Paints the tokens of the code that is near the screen. Chromium colours stretches of the text as it stands, so the
 * page's markup stays as the editor drew it, and a word that is being composed is safe. Spans in the text would cost the
 * editor more than half a second for each key in a long block.
 */
/** Where two meet, the later one shows. The sheet gives each its colour, "qv-code-comment" and so on. */
const CODE_COLOURS = ['comment', 'text', 'plain', 'number', 'name', 'variable', 'keyword'] as const;

export interface CodeToken {
  readonly from: number;
  readonly to: number;
  readonly colour: (typeof CODE_COLOURS)[number];
}

export interface PaintedCode {
  /** Holds the code and nothing else. */
  readonly element: Element;
  readonly tokens: () => readonly CodeToken[];
}

const nearScreen = new Set<PaintedCode>();

export function setNearScreen(code: PaintedCode, isNear: boolean): void {
  if (nearScreen.size === 0) document.addEventListener('scroll', paintAfterScroll, { capture: true, passive: true });
  if (isNear) nearScreen.add(code);
  else nearScreen.delete(code);
  if (nearScreen.size === 0) document.removeEventListener('scroll', paintAfterScroll, { capture: true });
  paintSoon();
}

let frame = 0;

/** For whoever changed tokens or text: paints with the next picture of the page. */
export function paintSoon(): void {
  frame ||= requestAnimationFrame(() => {
    frame = 0;
    paint();
  });
}

const SCROLL_MS = 100;
let scrolled: ReturnType<typeof setTimeout> | undefined;

function paintAfterScroll(): void {
  scrolled ??= setTimeout(() => {
    scrolled = undefined;
    paintSoon();
  }, SCROLL_MS);
}

const highlights = new Map(CODE_COLOURS.map((colour) => [colour, new Highlight()]));
for (const [colour, highlight] of highlights) CSS.highlights.set(`qv-code-${colour}`, highlight);

function paint(): void {
  for (const highlight of highlights.values()) highlight.clear();
  for (const { element, tokens } of nearScreen) {
    const near = textsIn(element).filter(({ node }) => isNear(boxAround(node, element)));
    const [first, last] = [near[0], near.at(-1)];
    if (!first || !last) continue;
    const end = last.start + last.node.data.length;
    for (const token of tokens()) {
      if (token.to <= first.start || token.from >= end) continue;
      const [startContainer, startOffset] = placeIn(near, Math.max(token.from, first.start));
      const [endContainer, endOffset] = placeIn(near, Math.min(token.to, end));
      highlights.get(token.colour)?.add(new StaticRange({ startContainer, startOffset, endContainer, endOffset }));
    }
  }
}

interface PlacedText {
  readonly node: Text;
  readonly start: number;
}

/** The texts in an element with their places: long code is divided, and so is what a search found. */
function textsIn(element: Element): PlacedText[] {
  const texts: PlacedText[] = [];
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let start = 0;
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    texts.push({ node, start });
    start += node.data.length;
  }
  return texts;
}

/** The run that holds a text. The text itself would be laid out if it were asked, wherever it is. */
function boxAround(text: Text, element: Element): DOMRect {
  let child: Element | Text = text;
  while (child.parentElement && child.parentElement !== element) child = child.parentElement;
  return (child.assignedSlot ?? element).getBoundingClientRect();
}

/**
 * Whether code is on the screen, or within one above or below it. More isn't painted, because Chromium looks at all of
 * it after each key.
 */
function isNear({ top, bottom }: DOMRect): boolean {
  return bottom > -innerHeight && top < 2 * innerHeight;
}

function placeIn(texts: readonly PlacedText[], offset: number): readonly [Node, number] {
  const place = texts.findLast(({ start }) => start < offset) ?? texts[0];
  if (!place) throw new Error('There is no text to paint.');
  return [place.node, offset - place.start];
}
