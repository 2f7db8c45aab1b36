/** Why the assistant couldn't open a note. The model reads these, too, and tells them on. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const openNoteTexts = {
  'assistantText.openNoteMissing': [
    'There is no note with this id. Nothing was opened.',
    'No hay ninguna nota con este id. No se abrió nada.',
  ],
  'assistantText.openNoteDeleted': [
    'This note doesn’t exist, or no longer does. Nothing was opened.',
    'Esta nota no existe, o ya no existe. No se abrió nada.',
  ],
  'assistantText.openNoteArchived': [
    'This note is in the trash. Nothing was opened.',
    'Esta nota está en la papelera. No se abrió nada.',
  ],
  'assistantText.openNoteForbidden': [
    'This note belongs to another account. Nothing was opened.',
    'Esta nota es de otra cuenta. No se abrió nada.',
  ],
  'assistantText.openNoteUnavailable': [
    'The note can’t be opened right now. Nothing was opened.',
    'La nota no se puede abrir ahora. No se abrió nada.',
  ],
} as const satisfies TextTable;
