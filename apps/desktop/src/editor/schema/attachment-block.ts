/**
 * A file that belongs to a note: a tile that names it and says where it is fetched from. Its address comes from the note,
 * so whoever shows or opens one asks the tests below first.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { elementBlock } from './stored-block';
import { optionalNumber, optionalText, type StoredAttributes, text, writtenAlways } from './stored-attributes';

/** What a note knows of an attached file. */
export interface Attachment {
  readonly name: string;
  readonly size: number | null;
  readonly mime: string;
  /** Lies in the cloud, or in the person's own folder. */
  readonly source: 'upload' | 'vault';
  readonly url: string;
  readonly storageId: string | null;
  /** Of a copy that is kept on this device. */
  readonly artifactId?: string | null;
}

const ATTRIBUTES = {
  name: writtenAlways(text('data-name', '')),
  size: emptyWithout(optionalNumber('data-size')),
  mime: writtenAlways(text('data-mime', '')),
  source: {
    stored: 'data-source',
    fallback: 'upload',
    read: (value) => (value === 'vault' ? 'vault' : 'upload'),
    write: (value) => (value === 'vault' ? 'vault' : 'upload'),
  },
  url: writtenAlways(text('data-url', '')),
  storageId: emptyWithout(optionalText('data-storage-id')),
  artifactId: emptyWithout(optionalText('data-artifact-id')),
} satisfies StoredAttributes;

export const attachmentBlock = elementBlock('attachment_block', {
  tag: 'div',
  className: 'qv-attachment',
  kind: 'attachment',
  record: 'qvAttachmentBlock',
  attributes: ATTRIBUTES,
});

export function attachmentOf({ attrs }: Node): Attachment {
  return attrs as Attachment;
}

/** Writes an attribute even if it is empty: the app reads an attachment's attributes by their place. */
function emptyWithout(attribute: StoredAttributes[string]): StoredAttributes[string] {
  return { ...attribute, write: (value) => attribute.write(value) ?? '' };
}

const SAFE_SCHEMES: ReadonlySet<string> = new Set([
  'https',
  'http',
  'blob',
  'data',
  'qv-vault',
  'quenvarlis-txt',
  'quenvarlis-media',
]);

/** Whether an address may be used at all. One without a scheme leads to a place beside the note. */
export function isSafeAttachmentUrl(address: string): boolean {
  const plain = asBrowsersRead(address);
  if (plain === '') return false;
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(plain)?.[1];
  if (scheme !== undefined) return SAFE_SCHEMES.has(scheme.toLowerCase());
  return !/^[^/?#]*:/.test(plain) && !/^[/\\]{2}/.test(plain);
}

/** Whether it may be opened or saved, too: a page inside a data address could run its scripts. */
export function isOpenableAttachmentUrl(address: string): boolean {
  const isPage = /^data:\s*(?:text\/html|application\/xhtml|(?:text|application)\/xml)/i.test(asBrowsersRead(address));
  return isSafeAttachmentUrl(address) && !isPage;
}

/** An address without control characters: browsers read over them, also in the midst of a scheme. */
function asBrowsersRead(address: string): string {
  return address.replace(/[^ -~\u0080-\uffff]/g, '').trim();
}

const IMAGE_NAME = /\.(?:avif|bmp|gif|jpe?g|png|svg|webp)(?:[?#][^]*)?$/i;

export function isImageAttachment(file: {
  readonly mime: string;
  readonly src: string;
  readonly name: string;
}): boolean {
  const { mime, src, name } = file;
  if (/^image\//i.test(mime) || /^(?:data|blob):image\//i.test(src.trim())) return true;
  return IMAGE_NAME.test(name) || IMAGE_NAME.test(src);
}
