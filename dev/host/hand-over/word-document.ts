/** Makes a Word document of Markdown. The library knows HTML but no cropped pictures, so their paragraphs are put together here. */
import { Document, ImageRun, Packer, Paragraph, type ParagraphChild, type Table, TextRun } from 'docx';
import { htmlToContent, htmlToRuns } from 'docx/html';
import { Marked, type Token, type Tokens } from 'marked';
import { hasRightToLeftText } from '../../../apps/desktop/src/domain/text-direction';
import { hasImageCrop, imageCropLayout } from '../../../apps/desktop/src/text/images/image-crop';
import { parseImageUrlFragment } from '../../../apps/desktop/src/text/images/image-url-fragment';

export interface WordRequest {
  readonly markdown: string;
  /** From the addresses in the Markdown to the pictures. */
  readonly imageBindings?: Readonly<Record<string, string>>;
}

export async function makeWordDocument({ markdown, imageBindings = {} }: WordRequest): Promise<Uint8Array> {
  const imageOf = (address: string) => parseImageUrlFragment(imageBindings[address] ?? address);
  const marked = new Marked({
    gfm: true,
    breaks: true,
    renderer: {
      image({ href, text }) {
        const { src, width } = imageOf(href);
        return `<img src="${src}" alt="${text.replace(/[&<>"]/g, '')}"${width === null ? '' : ` width="${width}"`}>`;
      },
    },
  });
  // The text names no directions; each block takes that of its letters.
  const direction = (html: string) =>
    hasRightToLeftText(html.replace(/<[^>]*>/g, '')) ? `<div dir="rtl">${html}</div>` : html;
  const content = (tokens: Token[]) =>
    htmlToContent(direction(marked.parser(tokens)), { images: (address) => imageOf(address).src });
  const isCropped = (token: Token): token is Tokens.Image =>
    token.type === 'image' && hasImageCrop(imageOf(String(token['href'])).crop);

  const children = marked.lexer(markdown).flatMap((token): readonly (Paragraph | Table)[] => {
    const inline = token.type === 'paragraph' ? (token as Tokens.Paragraph).tokens : [];
    if (!inline.some(isCropped)) return content([token]);
    const runs = inline.flatMap((part): readonly ParagraphChild[] => {
      if (isCropped(part)) return [croppedRun(imageOf(part.href), part.text)];
      // The library takes blanks at the ends for those of a whole paragraph.
      const [before, after] = [/^\s/, /\s$/].map((blank) => (blank.test(part.raw) ? [new TextRun(' ')] : []));
      return [
        ...(before ?? []),
        ...htmlToRuns(marked.parser([{ ...token, tokens: [part] } as Token])),
        ...(after ?? []),
      ];
    });
    return [new Paragraph({ children: runs })];
  });
  return new Uint8Array(await Packer.toBuffer(new Document({ sections: [{ children }] })));
}

function croppedRun({ src, width, height, crop }: ReturnType<typeof parseImageUrlFragment>, alt: string): ImageRun {
  const { visibleWidth, visibleHeight } = imageCropLayout({ width: width ?? 1, height: height ?? 1, crop });
  const [, type = 'png'] = /^data:image\/(\w+)/.exec(src) ?? [];
  return new ImageRun({
    type: type === 'jpeg' ? 'jpg' : (type as 'png' | 'gif'),
    data: Buffer.from(src.slice(src.indexOf(',') + 1), 'base64'),
    transformation: { width: Math.round(visibleWidth), height: Math.round(visibleHeight) },
    crop: { left: crop.left * 100, top: crop.top * 100, right: crop.right * 100, bottom: crop.bottom * 100 },
    altText: { name: alt, description: alt, title: '' },
  });
}
