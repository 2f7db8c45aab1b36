/** What a review says beside the texts that notes have for passages changed by two. Its labels bring these with them. */
import type { TextTable } from '@/foundation/i18n/text-table';
import { DEFAULT_REVIEW_LABELS as ENGLISH } from './review-labels';

/**
 * Each entry holds English first and Spanish second. Where a label exists, its English is taken
 * from `DEFAULT_REVIEW_LABELS`, so a review without a table and a translated one can't drift
 * apart; texts of the panel have no label there and are written out here. Names in braces must be
 * the same in both languages, since they mark where values go: with 3 for `{n}` the pending text
 * reads "3 proposed changes", and the `#one` entry words the singular. `satisfies` checks the
 * shape while `as const` keeps the exact keys, which `translatedReviewLabels` asks for by name.
 */
export const reviewTexts = {
  'editor.review.noText': [ENGLISH.noText, 'Sin texto'],
  'editor.review.expandProposed': [ENGLISH.expandProposed, 'Haz clic para ver entero el texto propuesto'],
  'editor.review.acceptChange': [ENGLISH.acceptChange, 'Aceptar y aplicar este cambio'],
  'editor.review.rejectChange': [ENGLISH.rejectChange, 'Rechazar y descartar este cambio'],
  'editor.review.changeReplaces': [ENGLISH.changeReplaces, '«{before}» pasa a ser «{after}»'],
  'editor.review.changeAdds': [ENGLISH.changeAdds, 'se añade «{after}»'],
  'editor.review.changeRemoves': [ENGLISH.changeRemoves, 'se quita «{before}»'],
  'editor.review.editorialChange': [ENGLISH.editorialChange, 'Cambio editorial'],
  'editor.review.details': [ENGLISH.details, 'Ver el antes, el después y la trazabilidad'],
  'editor.review.before': [ENGLISH.before, 'Antes'],
  'editor.review.after': [ENGLISH.after, 'Después'],
  'editor.review.previousText': [ENGLISH.previousText, 'Texto anterior'],
  'editor.review.proposedText': [ENGLISH.proposedText, 'Texto propuesto'],
  'editor.review.reducedText': [ENGLISH.reducedText, 'Texto reducido de {before} a {after} caracteres.'],
  'editor.review.preserved': [ENGLISH.preserved, 'Se conserva'],
  'editor.review.removed': [ENGLISH.removed, 'Contenido que no está en la propuesta'],
  'editor.review.noteKeys': [
    ENGLISH.noteKeys,
    'Aquí hay cambios propuestos: desde un párrafo, Tab lleva a ellos, y Escape los rechaza todos.',
  ],
  'editor.review.wholeProposal': [ENGLISH.wholeProposal, 'Cambio propuesto para toda la nota'],
  'editor.review.previewKeys': [ENGLISH.previewKeys, 'Escape lo rechaza.'],
  'editor.review.originalDocument': [ENGLISH.originalDocument, 'Documento original'],
  'editor.review.proposedDocument': [ENGLISH.proposedDocument, 'Documento propuesto'],

  // The panel beside the note
  'editor.review.panel': ['Proposed changes', 'Cambios propuestos'],
  'editor.review.pending': ['{n} proposed changes', '{n} cambios propuestos'],
  'editor.review.pending#one': ['{n} proposed change', '{n} cambio propuesto'],
  'editor.review.acceptAll': ['Accept all', 'Aceptar todo'],
  'editor.review.rejectAll': ['Reject all', 'Rechazar todo'],
  'editor.review.shownAs': ['Shown as', 'Se muestra como'],
  'editor.review.showInNote': ['In the note', 'En la nota'],
  'editor.review.showDocument': ['Before and after', 'Antes y después'],
  'editor.review.showCompare': ['Side by side', 'Lado a lado'],
  'editor.review.showResult': ['Result', 'Resultado'],
  'editor.review.notApplied': [
    'Not every change could be put into the note. What is still proposed isn’t in it.',
    'No se pudieron poner todos los cambios en la nota. Lo que sigue propuesto no está en ella.',
  ],
} as const satisfies TextTable;
