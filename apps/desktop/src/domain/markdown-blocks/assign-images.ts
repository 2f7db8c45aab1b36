/**
 * Gives each image of a note to the text that it belongs to: the text around it, else the nearer neighbour. The
 * assistant sees the result and names blocks by their place in it, so both must be cut by this function.
 */
import { type MarkdownToken, type TextKind, type TextToken, tokenizeMarkdownBlocks, withoutImages } from './tokenize';

export interface LocatedImage {
  readonly start: number;
  readonly length: number;
  readonly order: number;
  readonly promptRef: string;
}

export interface MarkdownBlock {
  readonly id: number;
  readonly kind: TextKind | 'image_only';
  readonly start: number;
  readonly end: number;
  readonly markdown: string;
  readonly text: string;
  readonly imageOrders: readonly number[];
  readonly promptRefs: readonly string[];
}

export function assignImagesToTextBlocks(markdown: string, images: readonly LocatedImage[]): MarkdownBlock[] {
  const texts = tokenizeMarkdownBlocks(markdown).filter(isText);
  const sorted = images.toSorted((a, b) => a.start - b.start);
  const owners = ownersOf(markdown, texts, sorted);

  const blocks = texts.map((token) => {
    const own = sorted.filter((image) => owners.get(image) === token);
    const start = Math.min(token.start, ...own.map((image) => image.start));
    const end = Math.max(token.end, ...own.map(endOf));
    return { kind: token.textKind, start, end, text: token.text, own };
  });
  const lone = sorted
    .filter((image) => !owners.has(image))
    .map((image) => ({ kind: 'image_only' as const, start: image.start, end: endOf(image), text: '', own: [image] }));

  return [...blocks, ...lone]
    .map(({ own, ...block }, index) => ({
      id: index + 1,
      ...block,
      markdown: markdown.slice(block.start, block.end).replace(/(?<!\n)\n+$/, ''),
      imageOrders: own.map((image) => image.order),
      promptRefs: own.map((image) => image.promptRef),
    }))
    .sort((a, b) => a.start - b.start || a.id - b.id);
}

type Owners = Map<LocatedImage, TextToken>;

function ownersOf(markdown: string, texts: readonly TextToken[], images: readonly LocatedImage[]): Owners {
  const owners: Owners = new Map();
  const assign = (image: LocatedImage, owner: TextToken | undefined): void => {
    if (owner) owners.set(image, owner);
  };
  for (const image of images) assign(image, textAround(texts, image) ?? nearerText(markdown, texts, image));

  images.forEach((image, index) => {
    const previous = images[index - 1];
    if (!previous || !/^[^\S\n]*(?:\n[^\S\n]*)?$/.test(markdown.slice(endOf(previous), image.start))) return;
    assign(image, owners.get(previous));
  });

  // Blocks may not overlap: what lies between a text and its image belongs to both.
  for (const image of images) {
    const owner = owners.get(image);
    if (!owner) continue;
    const start = Math.min(owner.start, image.start);
    const end = Math.max(owner.end, endOf(image));
    for (const other of images) if (other.start >= start && endOf(other) <= end) owners.set(other, owner);
  }
  return owners;
}

function textAround(texts: readonly TextToken[], image: LocatedImage): TextToken | undefined {
  const middle = image.start + image.length / 2;
  return texts.find((token) => token.start <= middle && middle <= token.end);
}

/** The text with fewer line breaks between it and the image; the one above wins a tie. */
function nearerText(markdown: string, texts: readonly TextToken[], image: LocatedImage): TextToken | undefined {
  const above = texts.findLast((token) => token.end <= image.start);
  const below = texts.find((token) => token.start >= endOf(image));
  if (!above || !below) return above ?? below;
  if (isStatusTitle(above.text)) return below;
  const breaksAbove = countLineFeeds(markdown.slice(above.end, image.start));
  const breaksBelow = countLineFeeds(markdown.slice(endOf(image), below.start));
  return breaksAbove > breaksBelow ? below : above;
}

/** "Done", "To do": such a title speaks about what follows, so no image belongs to it. */
function isStatusTitle(text: string): boolean {
  const words = withoutImages(text)
    .replace(/~~|<\/?(?:s|del|strike)>/gi, '')
    .replace(/^[\s>#]+/gm, '')
    .replace(/^(?:[-*+]|\d+\.)\s+(?:\[[ x]\]\s+)?/i, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();
  return /^(?:hecho|por hacer|to do|todo|done|pendiente|completad)/.test(words);
}

function isText(token: MarkdownToken): token is TextToken {
  return token.kind === 'text';
}

function endOf(image: LocatedImage): number {
  return image.start + image.length;
}

function countLineFeeds(text: string): number {
  return text.split('\n').length - 1;
}
