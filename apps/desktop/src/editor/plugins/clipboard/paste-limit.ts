/** Refuses to paste more than a note can take in at once, before any of it is read, and says so. */
import { isKeptSlice, readClipboardSliceId, SLICE_ID_MIME } from '@/text/clipboard/slice-store';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { intlLocale } from '@/foundation/i18n/locales';
import { currentUiLocale, translateNow } from '@/foundation/i18n/translate';

/** A text file with more is attached to a note in place of being written into it. */
const MOST_CHARS = 1_000_000;
/** Most of a page are its styles. */
const MOST_MARKUP = 10 * MOST_CHARS;

/** Refuses a paste that is too large, and says so. A copy from a note of this page may have any length. */
export function refusesPaste(data: DataTransfer): boolean {
  const [text, html] = [data.getData('text/plain'), data.getData('text/html')];
  if (!isTooLargeToPaste(text, html)) return false;
  if (isKeptSlice(data.getData(SLICE_ID_MIME)) || isKeptSlice(readClipboardSliceId(html))) return false;
  const most = new Intl.NumberFormat(intlLocale(currentUiLocale())).format(MOST_CHARS);
  reportError(
    'editor.paste.tooLarge',
    new PersonFacingError(translateNow('paste.tooLarge', { most }), 'paste_too_large'),
  );
  return true;
}

export function isTooLargeToPaste(text: string, html: string): boolean {
  return text.length > MOST_CHARS || (html.length > MOST_MARKUP && withoutFiles(html).length > MOST_MARKUP);
}

/** Pictures may stand in the markup itself. */
function withoutFiles(html: string): string {
  return html.replace(/data:[^\s"')>]*/gi, '');
}
