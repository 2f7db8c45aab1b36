/** What people read about their notes as such. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const notesTexts = {
  'editor.untitled': ['Untitled', 'Sin título'],
  'notes.restoredCopyTitle': ['{title} (restored)', '{title} (restaurada)'],
  'meeting.noNoteToRecord': [
    'The meeting wasn’t recorded, because no note was open. Open one and try again.',
    'No se grabó la reunión porque no había ninguna nota abierta. Abre una e inténtalo de nuevo.',
  ],
  'notes.saveConflictStuck': [
    'This note was also changed elsewhere. What you wrote is kept as a version of it.',
    'Esta nota también se cambió en otro lugar. Lo que escribiste se conserva como una versión.',
  ],
  'notes.saveConflictPreserved': [
    'Your draft was preserved in version history to avoid replacing another version. You can keep writing.',
    'Tu borrador se conservó en el historial para evitar sustituir otra versión. Puedes seguir escribiendo.',
  ],
} as const satisfies TextTable;
