/** What the assistant’s actions tell the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const actionTexts = {
  'assistant.undo.snapshotFailed': [
    'What the assistant changed can’t be undone by itself, because the earlier values couldn’t be read.',
    'Lo que cambió el asistente no se puede deshacer automáticamente, porque no se pudieron leer los valores anteriores.',
  ],
  'assistant.noteImage.discardFailed': [
    'An image that isn’t used any more couldn’t be removed.',
    'No se pudo eliminar una imagen que ya no se usa.',
  ],
} as const satisfies TextTable;
