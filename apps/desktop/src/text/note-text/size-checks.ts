/** Refuses notes and recordings that are too large, before anything is sent, in words for people. */
import {
  MEDIA_COPY_MAX_BYTES,
  MEDIA_MAX_SECONDS,
  NATIVE_NOTE_HEADROOM_BYTES,
  NATIVE_NOTE_MAX_BYTES,
} from '@/domain/size-limits';
import { utf8Bytes } from '@quenvarlis/api-client';
import type { UnknownRecord } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { intlLocale } from '@/foundation/i18n/locales';
import { currentUiLocale, translateNow } from '@/foundation/i18n/translate';

/** Thrown before a note is sent whose fields are too large for its record in the cloud. */
export class NativeNoteSizeError extends PersonFacingError {
  override readonly name = 'NativeNoteSizeError';

  constructor(readonly bytes: number) {
    const kb = new Intl.NumberFormat(intlLocale(currentUiLocale())).format(Math.ceil(bytes / 1024));
    super(translateNow('nativeSize.tooLarge', { kb }), 'native-note-too-large');
  }
}

/** Takes a note's fields as they are sent. The text of the note travels apart and doesn't count. */
export function checkNativeNoteSize(record: UnknownRecord): void {
  const fields = JSON.stringify({ ...record, content: '' });
  const bytes = utf8Bytes(fields) + NATIVE_NOTE_HEADROOM_BYTES;
  if (bytes > NATIVE_NOTE_MAX_BYTES) throw new NativeNoteSizeError(bytes);
}

/** Throws, in words for people, when a recording can't be transcribed. */
export function validateMediaFile(size: number, durationSeconds?: number): void {
  if (!Number.isSafeInteger(size) || size <= 0) throw invalidFile('main.media.emptyFile');
  if (durationSeconds === undefined) return;
  if (!Number.isFinite(durationSeconds) || durationSeconds <= 0) throw invalidFile('main.media.durationUnknown');
  if (durationSeconds > MEDIA_MAX_SECONDS) throw invalidFile('main.media.tooLong');
}

/** Throws what is wrong with a file that would be copied. For the screen that takes recordings. */
export function validateMediaCopy(size: number): void {
  validateMediaFile(size);
  if (size > MEDIA_COPY_MAX_BYTES) throw invalidFile('main.media.copyTooLarge');
}

function invalidFile(key: TextKey): PersonFacingError {
  return new PersonFacingError(translateNow(key), 'INVALID_FILE');
}
