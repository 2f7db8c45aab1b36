/**
 * Puts the pictures of a text into what is exported of it. Only those that stand in the text itself go along: a file that asked the
 * web for the others would tell whoever serves them that it was opened. In their place it says that they are missing.
 */
import type { Definition, Nodes } from 'mdast';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { dataUrlOf } from '../images/embed-image-file';
import { imageSrcWithSize, parseImageUrlFragment } from '../images/image-url-fragment';
import { decodeAttributeEntities } from '../note-text/html-code';
import { openingTagsOf } from '../note-text/html-tags';
import { markdownTextLine } from '../note-text/markdown-text';
import { parseMarkdownTree, rangeOfNode, walkMarkdownTree } from '../note-text/markdown-tree';
import { parseHtml } from '../note-text/parse-html';
import { exceedsParserLimits } from '../note-text/parser-limits';
import {
  applyTextReplacements,
  findMarkdownUrlRefs,
  rewriteMarkdownUrls,
  type TextReplacement,
} from '../note-text/url-refs';
import { changeHtml } from './clean-html';
import { noteExportHtml } from './export-html';
import { base64Chars, type InlineImage, isEmbeddable, MAX_EMBEDDED_BYTES, readInlineImage } from './inline-image';
import { reencodeImage } from './reencode-image';
import { translateNow } from './translate';

export interface ExportedText {
  /** For a program that makes a document of Markdown. */
  readonly asMarkdown: () => {
    readonly markdown: string;
    /** From the address of each picture, as it is written there, to the picture. Missing where the pictures are in the text. */
    readonly imageBindings?: Readonly<Record<string, string>>;
  };
  readonly asHtml: () => string;
}

interface EmbedOptions {
  /** All pictures together. */
  readonly maxBytes: number;
  readonly signal?: AbortSignal | undefined;
}

/** Throws when a picture is damaged, or when they are too large together. */
export async function withEmbeddedImages(given: string, options: EmbedOptions): Promise<ExportedText> {
  // What the editor shows as plain text is that here, too.
  const text = exceedsParserLimits(given) ? asCode(given) : given;
  const aside = setImagesAside(text);
  const sources = imageSourcesIn(noteExportHtml(aside.text));
  const images = await resolveImages(sources, aside.restore, options);
  const markdown = withNotices(aside.text, images);
  return {
    asMarkdown() {
      const bindings = bindingsOf(markdown, images);
      if (aside.hasLarge) return { markdown: rewriteMarkdownUrls(markdown, bindings, { inlineReferenceImages: true }) };
      const written = Array.from(bindings, ([address, image]) => [aside.restore(address), image]);
      const imageBindings = written.length > 0 && { imageBindings: Object.fromEntries(written) };
      return { markdown: aside.restore(markdown), ...imageBindings };
    },
    asHtml: () => changeHtml(noteExportHtml(markdown), (body) => showImages(body, images)),
  };
}

function asCode(text: string): string {
  const longest = Math.max(2, ...Array.from(text.matchAll(/`+/g), ([ticks]) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}

// The parser takes a second for a picture of three megabytes, so they stand aside meanwhile

const INLINE_IMAGE = /data:image\/[a-z\d.+-]+;base64,([a-z\d+/=]+)/gi;
const LONGEST_LEFT = 4_000;

function setImagesAside(text: string) {
  const mark = `qv-export-large-image-${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}:`;
  const images: string[] = [];
  let hasLarge = false;
  const light = text.replace(INLINE_IMAGE, (image: string, { length }: string) => {
    if (length <= LONGEST_LEFT) return image;
    hasLarge ||= length > base64Chars(MAX_EMBEDDED_BYTES);
    return `${mark}${images.push(image) - 1}`;
  });
  const marks = new RegExp(`${mark}(\\d+)`, 'g');
  return {
    text: light,
    /** Whether one is so large that nobody should read the text together with it. */
    hasLarge,
    restore: (part: string) => part.replace(marks, (_, index: string) => images[Number(index)] ?? ''),
  };
}

// Finding the pictures

/** The same for an address as it is written, and as it stands in HTML. */
function sourceKey(address: string): string {
  const { src } = parseImageUrlFragment(address);
  try {
    return encodeURI(src).replaceAll('%25', '%');
  } catch {
    // Half of a pair of code units can't be encoded.
    return src;
  }
}

function imageSourcesIn(html: string): readonly string[] {
  const images = parseHtml(html).querySelectorAll('img[src]');
  return [...new Set(Array.from(images, (image) => sourceKey(image.getAttribute('src') ?? '')))];
}

interface EmbeddedImage {
  readonly url: string;
  /** For a picture that has no width of its own in the text. */
  readonly displayWidth?: number;
}

/** By their source; null for those that don't go along. */
type Images = ReadonlyMap<string, EmbeddedImage | null>;

const AT_A_TIME = 3;

async function resolveImages(
  sources: readonly string[],
  restore: (source: string) => string,
  { maxBytes, signal }: EmbedOptions,
): Promise<Images> {
  const images = new Map<string, EmbeddedImage | null>();
  let left = maxBytes;
  for (let from = 0; from < sources.length; from += AT_A_TIME) {
    if (signal?.aborted) throw new DOMException('Export was cancelled', 'AbortError');
    if (left <= 0) throw failureOf('noteExport.imagesTooLarge');
    const group = sources.slice(from, from + AT_A_TIME);
    const resolved = await Promise.all(group.map((source, index) => resolveImage(restore(source), from + index + 1)));
    for (const [index, image] of resolved.entries()) {
      if (image && image.bytes.length > left) throw failureOf('noteExport.imagesTooLarge');
      left -= image?.bytes.length ?? 0;
      const url = image && (await dataUrlOf(new File([image.bytes], '', { type: image.type })));
      images.set(group[index] ?? '', image && url ? { url, displayWidth: image.displayWidth } : null);
    }
  }
  return images;
}

async function resolveImage(source: string, number: number): Promise<(InlineImage & { displayWidth?: number }) | null> {
  if (!/^data:/i.test(source)) return null;
  const image = readInlineImage(source);
  if (!image) throw failureOf('noteExport.imageMissing', { n: number });
  return isEmbeddable(image) ? image : reencodeImage(image);
}

function failureOf(...text: Parameters<typeof translateNow>): PersonFacingError {
  return new PersonFacingError(translateNow(...text));
}

// Notices in the place of the others

function withNotices(markdown: string, images: Images): string {
  if (![...images.values()].includes(null)) return markdown;
  const isMissing = (address: string) => images.get(sourceKey(address)) === null;
  const definitions = new Map<string, Definition>();
  const nodes: Nodes[] = [];
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    nodes.push(node);
    if (node.type === 'definition' && !definitions.has(node.identifier)) definitions.set(node.identifier, node);
  });
  const notices = nodes.flatMap((node): readonly TextReplacement[] => {
    const { from: start, to: end } = rangeOfNode(node);
    if (node.type === 'html') return noticesInHtml(markdown.slice(start, end), start, isMissing);
    if (node.type !== 'image' && node.type !== 'imageReference') return [];
    const address = node.type === 'image' ? node.url : (definitions.get(node.identifier)?.url ?? '');
    return isMissing(address) ? [{ start, end, value: `*${markdownTextLine(noticeFor(node.alt))}*` }] : [];
  });
  return applyTextReplacements(markdown, notices);
}

const IMAGE_TAG = /<img(?=[\s/])(?:[^"'<>]|"[^"]*"|'[^']*')*>/gi;

function noticesInHtml(html: string, at: number, isMissing: (address: string) => boolean): readonly TextReplacement[] {
  return Array.from(html.matchAll(IMAGE_TAG), ({ index, 0: tag }) => {
    const attributes = openingTagsOf(tag)[0]?.attributes ?? [];
    const valueOf = (name: string) =>
      decodeAttributeEntities(attributes.find((attribute) => attribute.name === name)?.value ?? '');
    const value = `<em>${escapeHtml(noticeFor(valueOf('alt')))}</em>`;
    return isMissing(valueOf('src')) ? [{ start: at + index, end: at + index + tag.length, value }] : [];
  }).flat();
}

const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`).replace(/\s+/g, ' ');

function noticeFor(alt: string | null | undefined): string {
  const name = alt?.trim().replace(/\s+/g, ' ');
  return name
    ? translateNow('export.documentImageNotice', { alt: name })
    : translateNow('export.documentImageNotice.untitled');
}

// The pictures themselves

function bindingsOf(markdown: string, images: Images): ReadonlyMap<string, string> {
  const bindings = new Map<string, string>();
  for (const { url, kind } of findMarkdownUrlRefs(markdown)) {
    const image = kind === 'image' ? images.get(sourceKey(url)) : undefined;
    if (!image) continue;
    const size = parseImageUrlFragment(url);
    const width = size.width ?? image.displayWidth ?? null;
    bindings.set(url, imageSrcWithSize({ ...size, src: image.url, width }));
  }
  return bindings;
}

function showImages(body: HTMLElement, images: Images): void {
  for (const element of body.querySelectorAll('img')) {
    const image = images.get(sourceKey(element.getAttribute('src') ?? ''));
    if (!image) {
      const notice = body.ownerDocument.createElement('em');
      notice.textContent = noticeFor(element.alt);
      element.replaceWith(notice);
      continue;
    }
    element.setAttribute('src', image.url);
    const hasWidth = element.hasAttribute('width') || element.style.width !== '' || element.dataset['qvImageWidth'];
    if (image.displayWidth !== undefined && !hasWidth) element.style.width = `${image.displayWidth}px`;
  }
}
