/** Rows of lists: a note with a preview and its size in place of its text. */
import {
  buildDocumentListing,
  dataUrlByteSize,
  type DocumentListing,
  extractContentUrls,
  isDataUrl,
} from '@quenvarlis/api-client';
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, isRecord, numberFrom, textsOf } from '@/domain/unknown-value';
import { rowText } from '@/foundation/cloud/backend/row-values';
import { parseImageUrlFragment } from '@/text/images/image-url-fragment';
import { coverImageSrc } from '@/text/images/note-cover';
import type { DocumentRow, NoteWeight } from './document-row';

/** A row without its text stays as it is. So does a vault note, whose text is at hand anyway. */
export function toListingPreview(row: DocumentRow): DocumentRow {
  return isVaultId(row.id) || row.content_state !== 'full' ? row : withListing(row, buildDocumentListing(row.content));
}

export function withListing(row: DocumentRow, listing: DocumentListing): DocumentRow {
  const { preview, words } = listing;
  return {
    ...row,
    content: '',
    content_state: 'preview',
    listing: { preview, words, weight: listingWeight(row, listing) },
  };
}

/** A listing that the backend made; undefined where it has none yet. */
export function readListing(value: unknown): DocumentListing | undefined {
  if (!isRecord(value)) return undefined;
  const { refs, attachments } = value;
  return {
    preview: rowText(value['preview']),
    words: numberFrom(value['words']) ?? 0,
    textBytes: numberFrom(value['textBytes']) ?? 0,
    dataBytes: numberFrom(value['dataBytes']) ?? 0,
    refs: textsOf(refs),
    refsComplete: value['refsComplete'] === true,
    attachments: (Array.isArray(attachments) ? attachments : []).map((attachment) => {
      const { url, bytes } = fieldsOf(attachment);
      return { url: rowText(url), bytes: numberFrom(bytes) ?? 0 };
    }),
  };
}

export function listingWeight(row: DocumentRow, listing: DocumentListing): NoteWeight {
  const attachments = new Map(listing.attachments.map(({ url, bytes }) => [url, bytes]));
  const sizes = documentImageSources(row, listing.refs).map((url) => {
    if (isDataUrl(url)) return dataUrlByteSize(url);
    const known = row.media_sizes && Object.hasOwn(row.media_sizes, url) ? row.media_sizes[url] : undefined;
    const bytes = typeof known === 'number' ? known : attachments.get(url);
    return bytes !== undefined && bytes >= 0 ? bytes : null;
  });
  return {
    bytes: sizes.reduce<number>((sum, bytes) => sum + (bytes ?? 0), listing.textBytes + listing.dataBytes),
    complete: listing.refsComplete && !sizes.includes(null),
  };
}

/** The addresses of a note's files, each once; its cover, icon and sound first. */
export function documentImageSources(
  { cover, icon, audio_url: audioUrl, content }: DocumentRow,
  contentUrls: readonly string[] = extractContentUrls(content),
): string[] {
  const isAddress = icon !== null && /^(?:data:|https?:|qv-vault:|\.{0,2}\/)/.test(icon);
  const urls = [coverImageSrc(cover) ?? cover, isAddress ? icon : null, audioUrl, ...contentUrls];
  return [...new Set(urls.map((url) => parseImageUrlFragment(url ?? '').src))].filter((url) => url !== '');
}
