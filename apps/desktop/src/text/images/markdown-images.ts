/** Lists the images of a Markdown text in their order, each with the words around it. */
import { openingTagsOf } from '../note-text/html-tags';

export interface ListedImage {
  /** From 1. */
  readonly order: number;
  readonly start: number;
  readonly src: string;
  readonly alt: string;
  readonly title: string;
  /** The image as it is written. */
  readonly markdown: string;
  readonly nearbyText: string;
}

/** The classes leave out the characters that begin an image, so that no text makes each start a long search. */
const IMAGE =
  /!\[((?:\\.|[^\\[\]])*)\]\(([^\s()]+(?:\([^\s()]*\)[^\s()]*)*)(?:\s+"([^"]*)")?\s*\)|<img(?=[\s/])[^<>]*>/gi;

export function extractMarkdownImages(text: string): ListedImage[] {
  return Array.from(text.matchAll(IMAGE), ({ 0: markdown, 1: alt = '', 2: src, 3: title = '', index: start }) => {
    const image = src === undefined ? readHtmlImage(markdown) : { src, alt: alt.trim(), title: title.trim() };
    return { ...image, markdown, start, nearbyText: imageNearbyText(text, start, markdown.length) };
  })
    .filter(({ src }) => src !== '')
    .map((image, index) => ({ order: index + 1, ...image }));
}

/** Reads an HTML image. Only values in quotes count. */
function readHtmlImage(html: string): Pick<ListedImage, 'src' | 'alt' | 'title'> {
  const attributes = openingTagsOf(html)[0]?.attributes ?? [];
  const valueOf = (name: string) => attributes.find((one) => one.name === name && one.isQuoted)?.value.trim() ?? '';
  return { src: valueOf('src'), alt: valueOf('alt'), title: valueOf('title') };
}

const NEARBY_CHARS = 240;
const MOST_NEARBY_CHARS = 400;

/** The text right before and behind an image, in one line. */
export function imageNearbyText(text: string, start: number, length: number): string {
  const before = text.slice(Math.max(0, start - NEARBY_CHARS), start);
  const behind = text.slice(start + length, start + length + NEARBY_CHARS);
  return [before, behind]
    .map((part) => part.replace(/\s+/g, ' ').trim())
    .filter((part) => part !== '')
    .join(' … ')
    .slice(0, MOST_NEARBY_CHARS);
}
