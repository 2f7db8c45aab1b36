/**
 * A picture in the text, with the size that it is shown in and what is cut away from it. In Markdown both stand at the end
 * of its address, in HTML they make a frame around it; the attribute `src` never holds them.
 */
import { imageAttr, imageSchema } from '@milkdown/kit/preset/commonmark';
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { $inputRule } from '@milkdown/kit/utils';
import { textOrNull } from '@/domain/unknown-value';
import { IMAGE_CROP_FRAME_ATTR, imageAttributes } from '@/text/images/image-html';
import {
  imageNodeAttrs,
  imageUrl,
  readImageElement,
  readImageNode,
  readImageUrl,
  shownImageUrl,
} from '@/text/images/note-image';

export const noteImageSchema = imageSchema.extendSchema((base) => (ctx) => {
  const image = base(ctx);
  return {
    ...image,
    attrs: {
      ...image.attrs,
      width: { default: null },
      height: { default: null },
      cropLeft: { default: 0 },
      cropTop: { default: 0 },
      cropRight: { default: 0 },
      cropBottom: { default: 0 },
      cropZoom: { default: null },
      cropX: { default: null },
      cropY: { default: null },
      cropAspect: { default: null },
    },
    parseDOM: [
      {
        tag: `span[${IMAGE_CROP_FRAME_ATTR}]`,
        // Before the formats that a span can mean.
        priority: 60,
        getAttrs: (frame) => {
          const picture = frame.querySelector('img[src]');
          return picture ? imageNodeAttrs(readImageElement(picture, frame)) : false;
        },
      },
      { tag: 'img[src]', getAttrs: (picture) => imageNodeAttrs(readImageElement(picture)) },
    ],
    toDOM: (node) => {
      const shown = readImageNode(node);
      const { image: own, frame } = imageAttributes({ ...shown, src: shownImageUrl(shown) });
      const picture = ['img', { ...ctx.get(imageAttr.key)(node), ...own }] as const;
      return frame ? ['span', frame, picture] : picture;
    },
    parseMarkdown: {
      match: image.parseMarkdown.match,
      runner: (state, { url, alt, title }, type) => {
        const words = { alt: textOrNull(alt) ?? '', title: textOrNull(title) ?? '' };
        state.addNode(type, imageNodeAttrs({ ...readImageUrl(String(url)), ...words }));
      },
    },
    toMarkdown: {
      match: image.toMarkdown.match,
      runner: (state, node) => {
        const { alt, title, ...sized } = readImageNode(node);
        state.addNode('image', undefined, undefined, { title, url: imageUrl(sized), alt });
      },
    },
  };
});

/** Makes a picture of its Markdown when the last bracket is typed. */
export const imageInputRule = $inputRule((ctx) => {
  const typed = /!\[([^[\]]*)\]\(([^\s()]+)(?:\s+"([^"]*)")?\)$/;
  return new InputRule(typed, ({ tr }, [, alt = '', url = '', title = ''], start, end) => {
    const attrs = imageNodeAttrs({ ...readImageUrl(url), alt, title });
    return tr.replaceWith(start, end, imageSchema.type(ctx).create(attrs));
  });
});
