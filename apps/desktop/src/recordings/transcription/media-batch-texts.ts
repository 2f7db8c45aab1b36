/** The words of several recordings that are transcribed together. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each row holds the English words first and the Spanish second. The names in braces must match
 * what mediaBatchLine passes: done and total for the progress, n for the counts. It builds the
 * reason keys from the kinds in its REASONS list, so a kind added there needs a row here too.
 * Silence has no reason row, because a recording without speech is counted apart from the other
 * failures.
 */
export const mediaBatchTexts = {
  'mediaBatch.progress': ['{done} of {total} done', '{done} de {total} listos'],
  'mediaBatch.failed': ['{n} failed', '{n} con error'],
  'mediaBatch.noSpeechCount': ['{n} without speech', '{n} sin voz'],
  'mediaBatch.canceledCount#one': ['{n} cancelled', '{n} cancelado'],
  'mediaBatch.canceledCount': ['{n} cancelled', '{n} cancelados'],
  'mediaBatch.cancelAll': ['Cancel all', 'Cancelar todos'],
  'mediaBatch.cancelOne': ['Cancel this one', 'Cancelar este'],
  'mediaBatch.retry': ['Try again', 'Reintentar'],
  'mediaBatch.delete': ['Delete', 'Eliminar'],
  'mediaBatch.reason.network': ['no connection', 'sin conexión'],
  'mediaBatch.reason.timeout': ['took too long', 'tardó demasiado'],
  'mediaBatch.reason.stalled': ['came to a halt', 'se detuvo'],
  'mediaBatch.reason.too_large': ['too large', 'demasiado grande'],
  'mediaBatch.reason.invalid_file': ['can’t be read', 'no se puede leer'],
  'mediaBatch.reason.auth': ['signed out', 'sin sesión'],
  'mediaBatch.reason.rate_limit': ['too many at once', 'demasiados a la vez'],
  'mediaBatch.reason.server': ['server error', 'error del servidor'],
  'mediaBatch.reason.delivery': ['not delivered', 'sin entregar'],
  'mediaBatch.reason.interrupted': ['interrupted', 'interrumpido'],
  'mediaBatch.reason.no_audio': ['no sound', 'sin sonido'],
  'mediaBatch.reason.other': ['another reason', 'otro motivo'],
} as const satisfies TextTable;
