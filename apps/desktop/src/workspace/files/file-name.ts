/** Makes names for files out of titles: names that every system takes, and that survive being moved between them. */
import { utf8Bytes } from '@quenvarlis/api-client';

const FILE_NAME_MAX_BYTES = 200;

/** What no name may hold: control characters, and what means something in a path. For the field that takes a name. */
export const FILE_NAME_FORBIDDEN_CHARS = /[^ -~\x80-\uffff]|[<>:"/\\|?*]/;

/** Devices of Windows, which it finds behind such a name in every folder. */
const RESERVED_FILE_NAME = /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[1-9¹²³])(?:\.|$)/i;

/** They turn the letters behind them around, so that "fdp.evil.txt" reads "txt.live.pdf". */
const TURNING_MARKS = /[\u202A-\u202E\u2066-\u2069]/g;

/** The title as the name of a file. It may be empty, because a title can consist of dots. */
export function sanitizeFileName(title: string): string {
  const name = shortened(cleanFileName(title));
  return RESERVED_FILE_NAME.test(name) ? `_${name}` : name;
}

/** The title as a name, however long. */
export function cleanFileName(title: string): string {
  return title
    .replace(TURNING_MARKS, '')
    .trim()
    .replace(/[^ -\uffff]|[<>:"/\\|?*]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/^[.\s]+|(?<![.\s])[.\s]+$/g, '');
}

export function isFileNameTooLong(title: string): boolean {
  return utf8Bytes(cleanFileName(title)) > FILE_NAME_MAX_BYTES;
}

/** Cuts between what people see as characters. */
function shortened(name: string): string {
  if (utf8Bytes(name) <= FILE_NAME_MAX_BYTES) return name;
  let bytes = 0;
  let end = 0;
  for (const { segment, index } of new Intl.Segmenter(undefined, { granularity: 'grapheme' }).segment(name)) {
    bytes += utf8Bytes(segment);
    if (bytes > FILE_NAME_MAX_BYTES) break;
    end = index + segment.length;
  }
  return name.slice(0, end).replace(/(?<![.\s])[.\s]+$/, '');
}
