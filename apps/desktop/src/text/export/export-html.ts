/** A note as HTML that stands by itself: without links into the app, and with its pictures in the sizes that they have there. */
import { parseInternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import {
  displaySourceUrl,
  isSensitiveSource,
  parseTranscriptionProvenance,
  provenanceTitle,
} from '@/domain/sound/transcription-provenance';
import { hasImageCrop } from '../images/image-crop';
import { cropFrameAttributes } from '../images/image-html';
import { parseImageUrlFragment } from '../images/image-url-fragment';
import { escapeHtmlCodeSpans, findWikiLinksOutsideOpaque } from '../note-text/markdown-ranges';
import { markdownTextLine } from '../note-text/markdown-text';
import { applyTextReplacements } from '../note-text/url-refs';
import { isWholeHtmlOrTable } from '../note-text/html-head';
import { changeHtml, cleanExportHtml } from './clean-html';
import { markdownToHtml } from './markdown-html';
import { translateNow } from './translate';

/** Pictures keep their addresses, whatever these are: see `cleanExportHtml` before anybody shows it. */
export function noteExportHtml(markdown: string): string {
  if (markdown === '') return '';
  // Text that is HTML already skips the Markdown steps: its entity links aren't rewritten and the
  // sizes in its picture addresses aren't applied, but it goes through the same cleaning.
  if (isWholeHtmlOrTable(markdown)) return cleaned(markdown);
  const html = markdownToHtml(escapeHtmlCodeSpans(withoutEntityLinks(markdown)));
  // Sizes go in before the cleaning, so the styles and frames made for them pass the cleaner like
  // everything else.
  return cleaned(changeHtml(html, showImageSizes));
}

function cleaned(html: string): string {
  // Comments have to be gone before `cleanExportHtml` sees the text. Links that `addSources` makes
  // are already there when `nameInternalLinks` looks through the body.
  const readable = changeHtml(html, (body) => {
    removeComments(body);
    addSources(body);
    nameInternalLinks(body);
  });
  // With "all", each picture keeps its `src`, which `withEmbeddedImages` needs to find the
  // pictures and tell which are missing.
  return cleanExportHtml(readable, 'all');
}

/** A paragraph in which one stands beside a written "<b>" looks like an attack to the cleaner, which would take all of it out. */
function removeComments(body: HTMLElement): void {
  const comments = body.ownerDocument.createNodeIterator(body, NodeFilter.SHOW_COMMENT);
  // A node iterator moves its own position when the node it stands on is removed, so the loop goes
  // on to the next comment.
  for (let comment = comments.nextNode(); comment; comment = comments.nextNode()) (comment as Comment).remove();
}

/** "[Task] Buy beans" in place of a link that leads to the task in the app alone. */
function withoutEntityLinks(markdown: string): string {
  const links = findWikiLinksOutsideOpaque(markdown).flatMap(({ from, to, target, inner, label }) => {
    const entity = parseEntityWikiTarget(target);
    // Other wiki links stay as they are written, and `htmlOfNode` later writes them as plain text.
    if (!entity) return [];
    const kind = translateNow(`export.entityRef.${entity.entityType}`);
    // A target with "|Buy beans" after it gives "[Task] Buy beans"; without a bar the kind stands
    // in for the label, "[Task] Task".
    return [{ start: from, end: to, value: markdownTextLine(`[${kind}] ${inner.includes('|') ? label : kind}`) }];
  });
  return applyTextReplacements(markdown, links);
}

// Pictures

function showImageSizes(body: HTMLElement): void {
  for (const image of body.querySelectorAll('img')) {
    const { src, width, height, crop, framing } = parseImageUrlFragment(image.getAttribute('src') ?? '');
    if (width === null) continue;
    if (!framing) image.setAttribute('src', src);
    // A crop needs both width and height. Otherwise the width alone is set, 320.4 as "320px", and
    // `showImages` then leaves it as it is.
    if (height === null || !hasImageCrop(crop)) {
      image.style.width = `${Math.round(width)}px`;
      continue;
    }
    const cropped = cropFrameAttributes({ width, height, crop });
    const frame = image.ownerDocument.createElement('span');
    setAttributes(frame, cropped.frame ?? {});
    setAttributes(image, cropped.image);
    // The frame must take the picture's place first. With the picture already inside, this would
    // try to put the frame into itself and throw.
    image.replaceWith(frame);
    frame.append(image);
  }
}

function setAttributes(element: Element, attributes: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
}

// Links

function nameInternalLinks(body: HTMLElement): void {
  for (const link of body.querySelectorAll('a[href]')) {
    const reference = parseInternalReference(link.getAttribute('href') ?? '');
    if (!reference) continue;
    const kind = translateNow(`export.refType.${reference.kind}`);
    const name = body.ownerDocument.createElement('span');
    name.dataset['qvReferenceKind'] = reference.kind;
    // A link "Plans" to a folder becomes "[Folder] Plans", and one without text "[Folder] Folder".
    // Only the text is taken over, not the elements within the link.
    name.textContent = `[${kind}] ${link.textContent.trim() || kind}`;
    link.replaceWith(name);
  }
}

// Transcriptions

const SOURCE = 'data-qv-transcription-source';

/** Says above a transcription what it was made from, where that is a link or a file. */
function addSources(body: HTMLElement): void {
  for (const section of body.querySelectorAll('section[data-quenvarlis-block="transcription"]')) {
    // A section that has a marked paragraph as a direct child gets no second one.
    const source = section.querySelector(`:scope > [${SOURCE}]`) ? null : sourceOf(section);
    if (source) section.prepend(source);
  }
}

function sourceOf(section: Element): Element | null {
  const value = (name: string) => section.getAttribute(`data-${name}`)?.trim() ?? '';
  const provenance = parseTranscriptionProvenance(value('provenance'));
  const label = value('label');
  // Used only where the provenance names no type: "link" counts as "url" and "audio" as "file",
  // and only if the section has a label. Without a label the lookup finds nothing.
  const guessed = new Map([
    ['link', 'url'],
    ['audio', 'file'],
  ]).get(label === '' ? '' : value('source'));
  const type = provenance?.source_type ?? guessed;
  if (type !== 'url' && type !== 'file') return null;

  const { ownerDocument: page } = section;
  const paragraph = page.createElement('p');
  paragraph.setAttribute(SOURCE, type);
  const name = label || provenanceTitle(provenance, translateNow(`export.provenance.${type}`));
  paragraph.append(`${translateNow('export.provenance.transcription')} · `);
  // Only a provenance can supply an address, so a guessed "url" shows its name without a link.
  const made = type === 'url' ? provenance?.original_url : null;
  const url = provenance && made ? displaySourceUrl(made, provenance) : null;
  if (url === null) {
    paragraph.append(name);
  } else {
    const link = page.createElement('a');
    link.href = url;
    link.textContent = name;
    // The address is also written out, to be readable where the link can't be followed. `append`
    // takes the string as text, so "<" opens no tag.
    paragraph.append(link, ` <${url}>`);
  }
  if (provenance && isSensitiveSource(provenance)) paragraph.append(` ${translateNow('export.provenance.sensitive')}`);
  return paragraph;
}
