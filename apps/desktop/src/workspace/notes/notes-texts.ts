/** What people read about their notes as such. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds its English text first and the Spanish one second, so the order within a pair
 * matters. Names in braces are filled in by the caller and have to be spelled alike in both
 * languages: `isPolishedTextWhole` passes `passage`, for example, with its white space collapsed
 * and anything beyond 80 characters cut off and ended with "…". The quotation marks around it
 * belong to the text here, as they differ by language. `as const satisfies TextTable` checks the
 * shape of the table while keeping the exact keys and texts in its type, which a plain annotation
 * would widen.
 */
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
  'notes.polishedTextLacks': [
    'The note stays as it was: the new version would have left out “{passage}”.',
    'La nota queda como estaba: la nueva versión habría omitido «{passage}».',
  ],

  // Passages that the person and the assistant both changed
  'notes.assistantConcurrentConflict': [
    'You and the assistant changed this passage. Choose which version to keep.',
    'El asistente y tú habéis cambiado este pasaje. Elige qué versión conservar.',
  ],
  'notes.assistantConcurrentCurrent': ['Your current text', 'Tu texto actual'],
  'notes.assistantConcurrentUseProposal': ['Use the proposal', 'Usar la propuesta'],
  'notes.assistantConcurrentKeepCurrent': ['Keep my text', 'Conservar mi texto'],
  'notes.assistantConcurrentResolve': [
    'Choose a version for the conflicting passages below. Your work is preserved.',
    'Elige una versión para los pasajes en conflicto de abajo. Tu trabajo se conserva.',
  ],
  'notes.assistantConcurrentMergeBlocked': [
    'These overlapping changes could not be combined safely. Both versions are preserved below so you can copy the parts you want.',
    'Estos cambios superpuestos no se pudieron combinar con seguridad. Ambas versiones se conservan abajo para que copies lo que quieras.',
  ],
  'notes.assistantConcurrentApplySafe': ['Apply non-conflicting changes', 'Aplicar los cambios sin conflicto'],
} as const satisfies TextTable;
