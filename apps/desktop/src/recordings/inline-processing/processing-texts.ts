/** The words on the block of a running process. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Pairs each key with its English wording and then its Spanish one, for the buttons, states and
 * hints of the block. `as const` keeps keys and strings as literal types, and `satisfies` checks
 * them against TextTable without widening them. Only the position in a pair tells the languages
 * apart, so new entries keep this order.
 */
export const processingTexts = {
  'editor.processing.cancel': ['Cancel', 'Cancelar'],
  'editor.processing.converting': ['Converting document…', 'Convirtiendo el documento…'],
  'editor.processing.transcribing': ['Transcribing…', 'Transcribiendo…'],
  'editor.processing.transcribeSub': ['Transcribing audio', 'Transcribiendo el audio'],
  'editor.processing.pausedSub': ['Audio transcription', 'Transcripción de audio'],
  'editor.processing.pause': ['Pause', 'Pausar'],
  'editor.processing.resume': ['Resume', 'Reanudar'],
  'editor.processing.background': ['Background', 'Segundo plano'],
  'editor.processing.openInActivity': ['View in Activity', 'Ver en Actividad'],
  'editor.processing.discard': ['Dismiss', 'Descartar'],
  'editor.processing.destination': ['The result will be inserted here', 'El resultado se insertará aquí'],
  'editor.processing.unavailable': ['This process is no longer available', 'Este proceso ya no está disponible'],
  'editor.processing.ready': ['ready', 'listos'],
} as const satisfies TextTable;
