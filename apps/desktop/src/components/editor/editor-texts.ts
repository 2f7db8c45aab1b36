/** What the note editor says to people. */
import type { TextTable } from '@/lib/i18n/text-table';

export const editorTexts = {
  'editor.crashJournal.storageLocked': [
    'This note can’t be changed now: its edits could not be stored. Free some space, then open it again.',
    'Esta nota no se puede cambiar ahora: sus cambios no se pudieron guardar. Libera espacio y ábrela de nuevo.',
  ],
} as const satisfies TextTable;
