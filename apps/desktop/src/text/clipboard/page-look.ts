/**
 * Takes out of a paste how its page was drawn. Browsers and office programs write font, size and colour on every piece of a text;
 * in a note only what somebody meant by them stays, such as one red word.
 */
import { isBlockElement } from './clipboard-html';

const PROPERTIES = ['font-family', 'font-size', 'color'] as const;
type Look = Readonly<Record<(typeof PROPERTIES)[number], string>>;

/** Browsers write down these with all that an element looks like, and nobody sets them by hand. */
const DRAWN_BY_BROWSER = '[style*="font-variant-ligatures"], [style*="-webkit-text-stroke-width"]';

/** These have a look of their own in a note. */
const HEADINGS = 'h1, h2, h3, h4, h5, h6';
const OWN_FONT = `${HEADINGS}, code, pre, kbd, samp, sub, sup, small`;

export function dropPageLook(content: HTMLElement, isOffice: boolean): void {
  if (!isOffice && !content.querySelector(DRAWN_BY_BROWSER)) return;
  const usual = usualLook(content);
  const titles = new Map(Array.from(content.querySelectorAll(HEADINGS), (title) => [title, title.textContent.trim()]));
  for (const element of content.querySelectorAll<HTMLElement>('[style]')) {
    const { style } = element;
    const isPageBlock = !isOffice && isBlockElement(element);
    const isDrawn = (name: keyof Look) => isPageBlock || style.getPropertyValue(name) === usual[name];
    if (isDrawn('font-family') || element.closest(OWN_FONT)) style.removeProperty('font-family');
    if (isDrawn('font-size') || element.closest(OWN_FONT)) style.removeProperty('font-size');
    const isInk = isOffice ? /^(?:black|rgb\(0, 0, 0\))$/.test(style.color) : isDrawn('color') || hasGround(style);
    const title = element.closest(HEADINGS);
    const isWholeTitle = title !== null && titles.get(title) === element.textContent.trim();
    const isInLink = element.closest('a') !== null;
    if (isInk || isWholeTitle || isInLink) style.removeProperty('color');
    if (isInLink && style.textDecorationLine === 'underline') style.removeProperty('text-decoration');
  }
}

/** The font, size and color of most letters. */
function usualLook(content: HTMLElement): Look {
  const letters = PROPERTIES.map(() => new Map<string, number>());
  const count = (node: Node, around: readonly string[]) => {
    if (node instanceof Text) {
      const { length } = node.data.trim();
      letters.forEach((counts, index) => {
        const value = around[index] ?? '';
        counts.set(value, (counts.get(value) ?? 0) + length);
      });
    }
    const own =
      node instanceof HTMLElement
        ? PROPERTIES.map((name, index) => node.style.getPropertyValue(name) || (around[index] ?? ''))
        : around;
    for (const child of node.childNodes) count(child, own);
  };
  count(content, []);
  const [family = '', size = '', color = ''] = letters.map(
    (counts) => [...counts].toSorted(([, a], [, b]) => b - a)[0]?.[0],
  );
  return { 'font-family': family, 'font-size': size, color };
}

/** A colour that was chosen for the ground behind the text, which stays away. */
function hasGround({ backgroundColor }: CSSStyleDeclaration): boolean {
  return !/^(?:|transparent|rgba\(.*, 0\))$/.test(backgroundColor);
}
