/** What people read about their notes as such. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const notesTexts = {
  'editor.untitled': ['Untitled', 'Sin título'],
  'notes.restoredCopyTitle': ['{title} (restored)', '{title} (restaurada)'],
  'notes.saveConflictPreserved': [
    'Your draft was preserved in version history to avoid replacing another version. You can keep writing.',
    'Tu borrador se conservó en el historial para evitar sustituir otra versión. Puedes seguir escribiendo.',
  ],
} as const satisfies TextTable;
