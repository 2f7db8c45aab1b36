/** How the text of a document is read, by the ending of its name, or by its type where the name says nothing. */
import { documentFormat, formatExtensionOf, isConvertibleDocumentName } from '@host-shared/document-formats';
import { mainMimeType } from '@/text/images/image-kinds';

/**
 * `routeOf` gives the first five by the LOCAL table and `document` as its last resort. It never
 * gives `pdf`, as that ending takes the service route.
 */
export type ReaderName =
  | 'spreadsheet'
  | 'slides'
  | 'notebook'
  | 'email'
  | 'archive'
  | 'document'
  /** Only for files of the disk: attached ones are converted by the service. */
  | 'pdf';

/**
 * `extension` is in lower case, without a dot, and is the one that decided. It may stem from the
 * type: a file named mail of type message/rfc822 gets eml.
 */
type FormatRoute =
  | { readonly route: 'local'; readonly reader: ReaderName; readonly extension: string }
  | { readonly route: 'service'; readonly extension: string }
  | { readonly route: 'unreadable'; readonly reason: string; readonly extension: string };

/**
 * Spreads keys that list several endings, so 'xlsx xlsm' becomes two entries with the same value.
 * A Map finds no inherited members, so an ending such as constructor has no entry.
 */
const byExtension = <Value>(table: Readonly<Record<string, Value>>) =>
  new Map(Object.entries(table).flatMap(([names, value]) => names.split(' ').map((name) => [name, value] as const)));

const LOCAL = byExtension<ReaderName>({
  'xlsx xlsm xltx xltm ods ots xls xlt': 'spreadsheet',
  'pptx pptm ppsx ppsm potx potm odp otp ppt pps pot': 'slides',
  ipynb: 'notebook',
  eml: 'email',
  zip: 'archive',
});

/**
 * The values are the last part of the `assistant.attachmentRead` keys in attachment-texts.ts.
 */
const UNREADABLE = byExtension({
  numbers: 'numbers',
  key: 'keynote',
  xlsb: 'excelBinary',
  msg: 'outlook',
  '7z rar tar gz tgz bz2 xz zst': 'archive',
});

/**
 * Leads a type to an ending, which then takes the same way as one from a name. An ending that
 * `routeOf` doesn't know would have no effect here.
 */
const EXTENSION_OF_TYPE = new Map([
  ['application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'xlsx'],
  ['application/vnd.ms-excel.sheet.macroenabled.12', 'xlsm'],
  ['application/vnd.oasis.opendocument.spreadsheet', 'ods'],
  ['application/vnd.openxmlformats-officedocument.presentationml.presentation', 'pptx'],
  ['application/vnd.oasis.opendocument.presentation', 'odp'],
  ['application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'docx'],
  ['application/vnd.oasis.opendocument.text', 'odt'],
  ['application/msword', 'doc'],
  ['application/rtf', 'rtf'],
  ['application/x-rtf', 'rtf'],
  ['application/epub+zip', 'epub'],
  ['application/pdf', 'pdf'],
  ['application/x-pdf', 'pdf'],
  ['application/vnd.ms-excel', 'xls'],
  ['application/vnd.ms-powerpoint', 'ppt'],
  ['application/vnd.apple.numbers', 'numbers'],
  ['application/vnd.apple.keynote', 'key'],
  ['application/vnd.ms-outlook', 'msg'],
  ['application/zip', 'zip'],
  ['application/x-zip-compressed', 'zip'],
  ['message/rfc822', 'eml'],
  ['application/x-ipynb+json', 'ipynb'],
]);

export function attachmentFormatRoute(name: string, mime: string): FormatRoute | null {
  // Takes what follows the last dot: a.tar.gz gives gz, which is an archive that can't be read. A
  // dot in a folder's name doesn't count, so x.zip/readme gives nothing.
  const named = /\.([^./\\]+)$/.exec(name)?.[1] ?? '';
  // The type is asked only when the ending leads nowhere. For report.pdf sent as application/zip
  // the name wins, and null means that neither led to a route.
  return routeOf(named.toLowerCase()) ?? routeOf(EXTENSION_OF_TYPE.get(mainMimeType(mime)) ?? '');
}

function routeOf(extension: string): FormatRoute | null {
  const reader = LOCAL.get(extension);
  if (reader) return { route: 'local', reader, extension };
  // Settled ahead of the general check below, so a PDF goes to the service whatever that check
  // would say.
  if (extension === 'pdf') return { route: 'service', extension };
  const reason = UNREADABLE.get(extension);
  if (reason !== undefined) return { route: 'unreadable', reason, extension };
  const format = formatExtensionOf(`.${extension}`);
  // The null check must come first, as `documentFormat` needs a format. Formats that aren't binary
  // get no route here.
  const isDocument = format !== null && documentFormat(format).binary && isConvertibleDocumentName(`.${extension}`);
  return isDocument ? { route: 'local', reader: 'document', extension } : null;
}
