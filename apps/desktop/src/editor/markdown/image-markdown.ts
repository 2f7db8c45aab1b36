/** Pictures as Markdown, each by itself: from the note, or from an element that shows one. Its size and its crop come along. */
import type { Node } from '@milkdown/kit/prose/model';
import { IMAGE_CROP_FRAME_ATTR } from '@/text/images/image-html';
import { imageUrl, type NoteImage, readImageElement, readImageNode } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';

export interface ImageMarkdown {
  /** Without the size. */
  readonly src: string;
  readonly alt: string;
  readonly title: string;
  readonly markdown: string;
}

export function imageMarkdown(url: string, alt = '', title = ''): string {
  const words = title.replaceAll('"', '').trim();
  // Unescaped, a bracket in the words or a blank in the address would end them.
  const address = /[\s()<>]/.test(url) ? `<${url.replace(/[<>]/g, encodeURIComponent)}>` : url;
  return `![${alt.replace(/[\\[\]]/g, '\\$&')}](${address}${words && ` "${words}"`})`;
}

/** Null for what is no picture, or has no address. */
export function imageNodeMarkdown(node: Node): ImageMarkdown | null {
  return isNode(node, 'image') ? markdownOf(readImageNode(node)) : null;
}

/** The element is the picture or holds it. */
export function imageElementMarkdown(element: Element): ImageMarkdown | null {
  const picture = element.matches('img') ? element : element.querySelector('img');
  if (!picture) return null;
  const frame = picture.closest(`[${IMAGE_CROP_FRAME_ATTR}]`);
  const title = picture.getAttribute('title') ?? '';
  return markdownOf({ ...readImageElement(picture, frame), title });
}

function markdownOf(image: NoteImage): ImageMarkdown | null {
  const { src, alt, title } = image;
  return src === '' ? null : { src, alt, title, markdown: imageMarkdown(imageUrl(image), alt, title) };
}

export function imagesInRange(document: Node, from: number, to: number): ImageMarkdown[] {
  const images: ImageMarkdown[] = [];
  document.nodesBetween(from, to, (node) => {
    const image = imageNodeMarkdown(node);
    if (image) images.push(image);
  });
  return images;
}

/** One line of text, then each picture once. */
export function joinTextAndImageMarkdown(text: string, images: readonly ImageMarkdown[]): string {
  const parts = [text.replace(/\s+/g, ' '), ...images.map(({ markdown }) => markdown)].map((part) => part.trim());
  return [...new Set(parts)].filter((part) => part !== '').join('\n');
}
