/**
 * Every document format that a vault can hold or an import can read: how it is read and written, how much of it survives the
 * editor, and what of a note's own features it can hold.
 */

import { NATIVE_PORTABLE_FEATURES, type PortableFeatures, portableFeatures } from './portable-features';

export type FormatFamily =
  | 'markdown'
  | 'plain-text'
  | 'structured-text'
  | 'web'
  | 'word'
  | 'open-document'
  | 'ebook'
  | 'pdf'
  | 'pages';

export type ConversionRoute = 'direct' | 'structured' | 'html' | 'pandoc' | 'poi' | 'odf' | 'pdfium' | 'pages';

export interface DocumentFormat {
  /** In lower case and without its dot, as everywhere here. */
  readonly extension: FormatExtension;
  readonly label: string;
  readonly family: FormatFamily;
  readonly mime: string;
  /** Read through a converter, not as text. */
  readonly binary: boolean;
  /** The text of the editor is the file, or is converted to it and back, or the file is built anew from its layout. */
  readonly roundTrip: 'direct' | 'translated' | 'reconstructed';
  readonly inbound: ConversionRoute;
  readonly outbound: ConversionRoute;
  /** Whether such a file can come with a password. */
  readonly encrypted: boolean;
  /** Macros stay in the file but never run. */
  readonly macros: 'none' | 'inert-preserve';
  readonly features: PortableFeatures;
}

// The table

/** What a row leaves out is as usual. Most formats are written the way they are read. */
type FormatRow = Pick<DocumentFormat, 'label' | 'family' | 'mime' | 'inbound'> &
  Partial<Omit<DocumentFormat, 'extension'>>;

const USUAL = {
  binary: false,
  roundTrip: 'translated',
  encrypted: false,
  macros: 'none',
  features: portableFeatures(),
} as const satisfies Partial<DocumentFormat>;

const TEXT_FEATURES = portableFeatures({ wikilink: 'text', embed: 'attachment-link' });

const MARKDOWN = {
  label: 'Markdown',
  family: 'markdown',
  mime: 'text/markdown',
  inbound: 'direct',
  roundTrip: 'direct',
  features: NATIVE_PORTABLE_FEATURES,
} as const satisfies FormatRow;

const PLAIN_TEXT = {
  label: 'Texto',
  family: 'plain-text',
  mime: 'text/plain',
  inbound: 'direct',
  roundTrip: 'direct',
  features: TEXT_FEATURES,
} as const satisfies FormatRow;

const structuredText = (label: string, mime: string) =>
  ({ label, family: 'structured-text', mime, inbound: 'structured', features: TEXT_FEATURES }) as const;

const HTML = { label: 'HTML', family: 'web', mime: 'text/html', inbound: 'pandoc', outbound: 'html' } as const;
const MHTML = { label: 'MHTML', family: 'web', mime: 'multipart/related', inbound: 'html' } as const;

const richText = (label: string, mime: string) =>
  ({ label, family: 'word', mime, inbound: 'pandoc', binary: true }) as const;
const word = (label: string, mime: string) =>
  ({ label, family: 'word', mime, inbound: 'poi', binary: true, encrypted: true }) as const;
const openDocument = (label: string) =>
  ({
    label,
    family: 'open-document',
    mime: 'application/vnd.oasis.opendocument.text',
    inbound: 'odf',
    binary: true,
    encrypted: true,
  }) as const;

const WORD_97 = 'application/msword';
const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
const WPS = 'application/vnd.kingsoft-wps';

const ROWS = {
  md: MARKDOWN,
  markdown: MARKDOWN,
  txt: PLAIN_TEXT,
  text: PLAIN_TEXT,
  log: { ...PLAIN_TEXT, label: 'Registro de texto' },
  adoc: structuredText('AsciiDoc', 'text/asciidoc'),
  asciidoc: structuredText('AsciiDoc', 'text/asciidoc'),
  rst: structuredText('reStructuredText', 'text/x-rst'),
  org: structuredText('Org Mode', 'text/org'),
  tex: structuredText('LaTeX', 'application/x-tex'),
  fountain: structuredText('Fountain', 'text/vnd.fountain'),
  html: HTML,
  htm: HTML,
  mht: MHTML,
  mhtml: MHTML,
  rtf: richText('RTF', 'application/rtf'),
  rtfd: richText('RTFD', 'application/rtfd'),
  doc: word('Word 97-2003', WORD_97),
  dot: word('Plantilla Word 97-2003', WORD_97),
  docx: word('Word', WORD),
  dotx: word('Plantilla Word', WORD),
  docm: { ...word('Word con macros', WORD), macros: 'inert-preserve' },
  dotm: { ...word('Plantilla Word con macros', WORD), macros: 'inert-preserve' },
  wps: word('WPS Writer', WPS),
  wpt: word('Plantilla WPS Writer', WPS),
  odt: openDocument('OpenDocument'),
  ott: openDocument('Plantilla OpenDocument'),
  fodt: openDocument('OpenDocument plano'),
  epub: { label: 'EPUB', family: 'ebook', mime: 'application/epub+zip', inbound: 'pandoc', binary: true },
  fb2: { label: 'FictionBook', family: 'ebook', mime: 'application/x-fictionbook+xml', inbound: 'pandoc' },
  pdf: {
    label: 'PDF',
    family: 'pdf',
    mime: 'application/pdf',
    inbound: 'pdfium',
    binary: true,
    roundTrip: 'reconstructed',
    encrypted: true,
  },
  pages: {
    label: 'Pages',
    family: 'pages',
    mime: 'application/vnd.apple.pages',
    inbound: 'pages',
    binary: true,
    roundTrip: 'reconstructed',
  },
  textbundle: { ...MARKDOWN, label: 'TextBundle', mime: 'application/octet-stream', binary: true },
  textpack: { ...MARKDOWN, label: 'TextPack', mime: 'application/zip', binary: true },
} as const satisfies Readonly<Record<string, FormatRow>>;

export type FormatExtension = keyof typeof ROWS;

export const DOCUMENT_FORMATS = Object.fromEntries(
  Object.entries<FormatRow>(ROWS).map(([extension, row]) => [
    extension,
    { ...USUAL, outbound: row.inbound, ...row, extension },
  ]),
) as Readonly<Record<FormatExtension, DocumentFormat>>;

/** Null for a name without an extension, and for a file that is no document. */
export function formatExtensionOf(path: string): FormatExtension | null {
  const extension = extensionOf(path);
  return isFormatExtension(extension) ? extension : null;
}

function isFormatExtension(extension: string): extension is FormatExtension {
  return Object.hasOwn(DOCUMENT_FORMATS, extension);
}

function extensionOf(path: string): string {
  return /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

/** The name of a file without its folders and the extension of its format. */
export function fileStemOf(path: string): string {
  const name = /(?<![^/\\])[^/\\]*$/.exec(path)?.[0] ?? '';
  const extension = formatExtensionOf(name);
  return extension === null ? name : name.slice(0, -extension.length - 1);
}

export function documentFormat(extension: FormatExtension): DocumentFormat {
  return DOCUMENT_FORMATS[extension];
}

const FULLY_SUPPORTED_FORMATS: ReadonlySet<string> = new Set<FormatExtension>([
  'md',
  'markdown',
  'txt',
  'text',
  'html',
  'htm',
  'doc',
  'dot',
  'docx',
  'dotx',
  'wps',
  'wpt',
  'odt',
  'ott',
  'epub',
  'pages',
  'pdf',
]);

export function formatSupportLevel(extension: FormatExtension): 'full' | 'beta' {
  return FULLY_SUPPORTED_FORMATS.has(extension) ? 'full' : 'beta';
}

export function isMarkdownFormat(extension: string): boolean {
  return extension === 'md' || extension === 'markdown';
}

/** The file holds the very text that the editor shows. */
export function isTextFormat(extension: string): boolean {
  return isMarkdownFormat(extension) || ['txt', 'text', 'log'].includes(extension);
}

// Files that can be imported

/** Importable, though no note can be kept in them. */
const EXTRA_DOCUMENT_MIME = {
  csv: 'text/csv',
  tsv: 'text/tab-separated-values',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
} as const;

type ExtraExtension = keyof typeof EXTRA_DOCUMENT_MIME;

/** Those of folders that look like a file are missing: such a document can't be handed over as one file. */
export const DOCUMENT_MIME_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ...Object.values(DOCUMENT_FORMATS)
    .filter(({ extension }) => !isFolderFormat(extension))
    .map(({ extension, mime }) => [extension, mime] as const),
  ...Object.entries(EXTRA_DOCUMENT_MIME),
]);

function isFolderFormat(extension: FormatExtension): boolean {
  return extension === 'rtfd' || extension === 'textbundle';
}

export function extraDocumentExtensionOf(name: string): ExtraExtension | null {
  const extension = extensionOf(name);
  return isExtraExtension(extension) ? extension : null;
}

function isExtraExtension(extension: string): extension is ExtraExtension {
  return Object.hasOwn(EXTRA_DOCUMENT_MIME, extension);
}

/** Whether a converter makes a note of the file. A PDF has a way of its own. */
export function isConvertibleDocumentName(name: string): boolean {
  const extension = formatExtensionOf(name);
  if (extension === null) return extraDocumentExtensionOf(name) !== null;
  return extension !== 'pdf' && !isFolderFormat(extension);
}
