/** Says once that no suggestions come, and not again until one has come. Nobody asked for these, so nobody is disturbed twice. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { describeError } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';

let isTold = false;

export function noticeAutocompleteFailure(failure: unknown): void {
  const about = { detail: describeError(failure), context: 'editor.autocomplete', source: 'network' };
  const { pushLog, push } = useNotificationsStore.getState();
  pushLog({ ...about, message: 'Autocomplete (auto) request failed' }, 'error');
  if (!isTold) push({ ...about, message: translateNow('autocompletado.aviso.sinRespuesta') }, 'warning');
  isTold = true;
}

export function autocompleteAnswered(): void {
  isTold = false;
}
