/** What becomes of conversations that local storage refuses, or that it gives back damaged. */
import { fieldsOf } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { translateNow } from '../../translate';

const QUOTA_ERRORS = ['QuotaExceededError', 'NS_ERROR_DOM_QUOTA_REACHED'];

export function isQuotaError(failure: unknown): boolean {
  return QUOTA_ERRORS.some((name) => name === fieldsOf(failure)['name']);
}

/** The person has heard that storage is full. */
let isFullTold = false;

/** Tells the person once that storage is full; later failures only go to the log. */
export function reportFullStorage(failure: unknown, message = translateNow('assistant.storageFull')): void {
  const report = isFullTold ? logErrorOnly : reportErrorWith;
  isFullTold = true;
  report('assistant.saveState.quota', failure, message);
}

const reportErrorWith: typeof logErrorOnly = (context, failure, message) => reportError(context, failure, { message });

/** Notes that storage has room again, so that the next time it is full the person is told. */
export function storageHasRoom(): void {
  isFullTold = false;
}

export function reportStorageFailure(context: string, failure: unknown): void {
  if (isQuotaError(failure)) reportFullStorage(failure);
  else reportError(context, failure);
}

/** Runs a step without which the conversation goes on. What fails is reported under the context. */
export function reportingFailure<Result>(context: string, run: () => Result): Result | undefined {
  try {
    return run();
  } catch (failure) {
    reportStorageFailure(context, failure);
    return undefined;
  }
}

/** Keeps what can't be read beside its place, once: whoever comes back to a damaged note shall not fill the storage with it. */
export function setDamagedAside(key: string, text: string): void {
  const aside = `${key}.corrupt-`;
  const names = Object.keys(localStorage).filter((name) => name.startsWith(aside));
  if (names.some((name) => localStorage.getItem(name) === text)) return;
  localStorage.setItem(aside + Date.now(), text);
}
