/**
 * Paints the tokens of the code that is near the screen. Chromium colours stretches of the text as it stands, so the
 * page's markup stays as the editor drew it, and a word that is being composed is safe. Spans in the text would cost the
 * editor more than half a second for each key in a long block.
 */
import { clamp } from '@/domain/numbers';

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
    const placeOf = textPlaces(element);
    const { from, to } = partNearScreen(element);
    for (const token of tokens()) {
      if (token.to <= from || token.from >= to) continue;
      const [startContainer, startOffset] = placeOf(token.from);
      const [endContainer, endOffset] = placeOf(token.to);
      highlights.get(token.colour)?.add(new StaticRange({ startContainer, startOffset, endContainer, endOffset }));
    }
  }
}

/** Of a long block one screen above and below, too. Chromium looks at every painted stretch after each key. */
function partNearScreen(element: Element): { readonly from: number; readonly to: number } {
  const lines = (element.textContent ?? '').split('\n');
  const { top, height } = element.getBoundingClientRect();
  const offsetAt = (y: number) => {
    const line = clamp(Math.ceil(((y - top) / height) * lines.length), 0, lines.length);
    return lines.slice(0, line).reduce((length, { length: own }) => length + own + 1, 0);
  };
  return { from: offsetAt(-innerHeight), to: offsetAt(2 * innerHeight) };
}

/** Other marks, such as those of a search, may divide the text. */
function textPlaces(element: Element): (offset: number) => readonly [Node, number] {
  const texts: { readonly node: Node; readonly start: number }[] = [];
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let length = 0;
  while (walker.nextNode()) {
    texts.push({ node: walker.currentNode, start: length });
    length += walker.currentNode.nodeValue?.length ?? 0;
  }
  return (offset) => {
    const place = texts.findLast(({ start }) => start < offset) ?? texts[0];
    return place ? [place.node, offset - place.start] : [element, 0];
  };
}
