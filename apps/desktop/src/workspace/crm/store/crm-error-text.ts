import { personFacingMessage } from '@/foundation/failures/person-facing';
import { serverErrorMessage } from '@/foundation/failures/server-codes';
import { plainText } from '@/foundation/failures/technical-text';
import { currentUiLocale, translateNow } from '@/workspace/translate';

/** For people. The names of the backend's functions say nothing to them. */
export function crmErrorText(failure: unknown): string {
  const told = serverErrorMessage(failure, currentUiLocale());
  if (told) return told;
  return FUNCTION_NAMES.test(plainText(failure)) ? translateNow('errors.genericRetry') : personFacingMessage(failure);
}

const FUNCTION_NAMES = /Could not find public function for ['"][^'"]+['"]|\bcrm(?:\.js)?:\w+/;
