/*
 * Holds the words shown while a suggestion is written and when none come, English first, then
 * Spanish.
 */
import type { TextTable } from '@/foundation/i18n/text-table';

export const autocompleteTexts = {
  'autocompletado.generando': ['Writing a suggestion…', 'Generando sugerencia…'],
  'autocompletado.aviso.sinRespuesta': [
    'There are no suggestions at the moment. The note works as always.',
    'Por el momento no hay sugerencias. La nota funciona como siempre.',
  ],
} as const satisfies TextTable;
