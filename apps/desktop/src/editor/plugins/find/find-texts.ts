/** The words of finding, and of what changed between two versions. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * English comes first in each pair, Spanish second. Titles that name a key repeat by hand what
 * `actionOfKey` in find-toolbar does with Enter, Shift+Enter and Escape, so a change there needs
 * new words here in both languages. Enter replaces only while the field for the replacement has
 * the focus.
 */
export const findTexts = {
  'txtc.search.inNote': ['Find in this note', 'Buscar en esta nota'],
  'txtc.search.placeholder': ['Find', 'Buscar'],
  'txtc.search.prev': ['Previous match', 'Coincidencia anterior'],
  'txtc.search.prevTitle': ['Previous match (Shift+Enter)', 'Coincidencia anterior (Mayús+Intro)'],
  'txtc.search.next': ['Next match', 'Coincidencia siguiente'],
  'txtc.search.nextTitle': ['Next match (Enter)', 'Coincidencia siguiente (Intro)'],
  'txtc.search.close': ['Close the search', 'Cerrar la búsqueda'],
  'txtc.search.closeTitle': ['Close (Esc)', 'Cerrar (Esc)'],
  'txtc.search.replaceWith': ['Replace with', 'Reemplazar por'],
  'txtc.search.replaceOne': ['Replace', 'Reemplazar'],
  'txtc.search.replaceOneTitle': ['Replace this match (Enter)', 'Reemplazar esta coincidencia (Intro)'],
  'txtc.search.replaceAll': ['All', 'Todo'],
  'txtc.search.replaceAllTitle': ['Replace all matches', 'Reemplazar todas las coincidencias'],
  'txtc.compare.words': ['words', 'palabras'],
} as const satisfies TextTable;
