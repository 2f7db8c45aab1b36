/** Makes a Word document of Markdown. The library knows HTML but no cropped pictures, so their paragraphs are put together here. */
import { Document, ImageRun, Packer, Paragraph, type ParagraphChild, type Table, TextRun } from 'docx';
import { htmlToContent, htmlToRuns } from 'docx/html';
import type { Nodes } from 'mdast';
import { hasRightToLeftText } from '../../../apps/desktop/src/domain/text-direction';
import { htmlOfNode, readForHtml } from '../../../apps/desktop/src/text/export/markdown-html';
import { hasImageCrop, imageCropLayout } from '../../../apps/desktop/src/text/images/image-crop';
import { parseImageUrlFragment } from '../../../apps/desktop/src/text/images/image-url-fragment';
import { openingTag } from '../../../apps/desktop/src/text/note-text/html-code';
import { walkMarkdownTree } from '../../../apps/desktop/src/text/note-text/markdown-tree';

export interface WordRequest {
  readonly markdown: string;
  /** From the addresses in the Markdown to the pictures. */
  readonly imageBindings?: Readonly<Record<string, string>>;
}

/**
 * Each top-level block of the Markdown is converted by itself and in order, and the results land
 * in one section. A block may give several paragraphs or tables, hence the flatMap.
 */
export async function makeWordDocument({ markdown, imageBindings = {} }: WordRequest): Promise<Uint8Array> {
  // A binding wins over the address itself; an address without one is parsed as it stands.
  const imageOf = (address: string) => parseImageUrlFragment(imageBindings[address] ?? address);
  const isCropped = (node: Nodes) => node.type === 'image' && hasImageCrop(imageOf(node.url).crop);
  // Changes the node it is given: images met on the walk become html nodes that hold a finished
  // tag. So isCropped has to be asked before this runs, as a changed node no longer has the type
  // `image`.
  const htmlOf = (node: Nodes) => {
    walkMarkdownTree(node, (image) => {
      if (image.type === 'image')
        Object.assign(image, { type: 'html', value: imageTag(imageOf(image.url), image.alt) });
    });
    return htmlOfNode(node);
  };

  const children = readForHtml(markdown).children.flatMap((block): readonly (Paragraph | Table)[] => {
    const inline = block.type === 'paragraph' ? block.children : [];
    // Looks at the direct children of a top-level paragraph. Everything else takes the HTML way as
    // a whole block.
    if (!inline.some(isCropped)) {
      return htmlToContent(inItsDirection(htmlOf(block)), { images: (address) => imageOf(address).src });
    }
    // Each part becomes runs on its own, and the parts keep their order, so the text before and
    // after a cropped picture stays in the same paragraph as the picture.
    const runs = inline.flatMap((part): readonly ParagraphChild[] => {
      if (part.type === 'image' && isCropped(part)) return [croppedRun(imageOf(part.url), part.alt ?? '')];
      const html = htmlOf(part);
      // The library takes blanks at the ends for those of a whole paragraph.
      const [before, after] = [/^\s/, /\s$/].map((blank) => (blank.test(html) ? [new TextRun(' ')] : []));
      // In `see ` before a picture, the blank at the end gives one extra run with a space, so the
      // word doesn't stick to the picture. A part without such blanks adds nothing.
      return [...(before ?? []), ...htmlToRuns(html), ...(after ?? [])];
    });
    return [new Paragraph({ children: runs })];
  });
  return new Uint8Array(await Packer.toBuffer(new Document({ sections: [{ children }] })));
}

type SizedImage = ReturnType<typeof parseImageUrlFragment>;

/**
 * A width of null is handed on as null, because String would make the text "null" of it.
 */
function imageTag({ src, width }: SizedImage, alt?: string | null): string {
  return openingTag('img', { src, alt: alt ?? '', width: width === null ? null : String(width) });
}

/** The text names no directions; each block takes that of its letters. */
function inItsDirection(html: string): string {
  // Tags are cut out before the test, so Hebrew in an `alt` attribute alone doesn't turn the block
  // round.
  return hasRightToLeftText(html.replace(/<[^>]*>/g, '')) ? `<div dir="rtl">${html}</div>` : html;
}

function croppedRun({ src, width, height, crop }: SizedImage, alt: string): ImageRun {
  const { visibleWidth, visibleHeight } = imageCropLayout({ width: width ?? 1, height: height ?? 1, crop });
  // `data:image/jpeg;base64,…` gives `jpeg`, which the library calls `jpg`. An address without
  // such a beginning counts as png.
  const [, type = 'png'] = /^data:image\/(\w+)/.exec(src) ?? [];
  // The picture's bytes are what follows the first comma of `src`. The crop comes as shares of one
  // and leaves as percentages: 0.25 off the left becomes 25.
  return new ImageRun({
    type: type === 'jpeg' ? 'jpg' : (type as 'png' | 'gif'),
    data: Buffer.from(src.slice(src.indexOf(',') + 1), 'base64'),
    transformation: { width: Math.round(visibleWidth), height: Math.round(visibleHeight) },
    crop: { left: crop.left * 100, top: crop.top * 100, right: crop.right * 100, bottom: crop.bottom * 100 },
    altText: { name: alt, description: alt, title: '' },
  });
}
