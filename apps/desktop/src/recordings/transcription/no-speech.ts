/** A recording in which nobody speaks: no failure of anybody's, and still not what the person waited for. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../translate';

const CODE = '(NO_SPEECH)';

export function isNoSpeechError(error: string | null | undefined): boolean {
  return error?.includes(CODE) === true;
}

/** For the process; with the code everybody knows it again. */
export function noSpeechError(key: TextKey): string {
  return `${translateNow(key)} ${CODE}`;
}
