/** The words around reading aloud. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text, then the Spanish. `stageOf` and `end` in the reading process
 * return or pass these keys as plain strings, so renaming one here means renaming it there by
 * hand.
 */
export const readingTexts = {
  'processes.stageTtsLoading': ['Preparing the voice', 'Preparando la voz'],
  'processes.stageTts': ['Reading aloud', 'Leyendo en voz alta'],
  'processes.stageTtsPaused': ['Reading paused', 'Lectura en pausa'],
  'processes.stageTtsWaiting': [
    'Waiting: the next part could not be spoken',
    'En espera: no se pudo leer lo que sigue',
  ],
  'processes.stageTtsStopped': ['Reading stopped', 'Lectura detenida'],
  'processes.stageDone': ['Done', 'Listo'],
  'processes.stageFailed': ['Failed', 'Ha fallado'],
  'reading.nothing': ['There is nothing to read aloud here.', 'Aquí no hay nada que leer en voz alta.'],
} as const satisfies TextTable;
