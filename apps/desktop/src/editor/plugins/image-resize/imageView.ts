/**
 * Shows an image of the note. Where the page may not load the stored address itself, its host names another one; the note
 * keeps the address that it had.
 */
import { imageSchema } from '@milkdown/kit/preset/commonmark';
import type { Node } from '@milkdown/kit/prose/model';
import { $view } from '@milkdown/kit/utils';
import { attributesOf } from '@/text/note-schema/note-types';

let displayUrlOf = (url: string): string => url;

export function setImageDisplayUrlResolver(resolve: (url: string) => string): void {
  displayUrlOf = resolve;
}

export const imageView = $view(imageSchema.node, () => (image) => {
  const dom = document.createElement('img');
  const show = (node: Node) => {
    const { src, alt, title } = attributesOf(node, 'image');
    dom.src = displayUrlOf(String(src));
    dom.alt = String(alt);
    dom.title = String(title);
  };
  show(image);
  return {
    dom,
    update: (next) => {
      if (next.type !== image.type) return false;
      show(next);
      return true;
    },
  };
});
