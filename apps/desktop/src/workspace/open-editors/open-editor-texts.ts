/** What people and models read when something can't be changed because somebody is writing there. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const openEditorTexts = {
  'assistantText.entityConflict': [
    'Nothing was changed, because it is open with words that aren’t saved yet. Try again in a moment.',
    'No se cambió nada porque está abierto con palabras que aún no se han guardado. Inténtalo de nuevo en un momento.',
  ],
} as const satisfies TextTable;
