/** What is said about copied texts and their history. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const clipboardTexts = {
  'errors.clipboard': [
    'This could not be copied. Select it and copy it yourself.',
    'No se pudo copiar. Selecciónalo y cópialo tú.',
  ],
  'clipboard.exclusionCheckFailed': [
    'It could not be checked whether a copied text may be kept, so it is not in the clipboard history yet.',
    'No se pudo comprobar si un texto copiado se puede guardar, así que aún no está en el historial del portapapeles.',
  ],
  'clipHistory.partlyDamaged': [
    'Part of the clipboard history was damaged. Everything else is still there.',
    'Una parte del historial del portapapeles estaba dañada. Lo demás sigue ahí.',
  ],
  'clipHistory.readFailed': [
    'The clipboard history could not be read. It stays as it is, and nothing new is kept.',
    'No se pudo leer el historial del portapapeles. Queda como está y no se guarda nada nuevo.',
  ],
  'clipHistory.storageUnavailable': [
    'Nothing can be stored on this device, so there is no clipboard history.',
    'En este dispositivo no se puede guardar nada, así que no hay historial del portapapeles.',
  ],
  'clipHistory.allPinned': [
    'The clipboard history is full of pinned texts. Unpin one to bring this one back.',
    'El historial del portapapeles está lleno de textos fijados. Suelta uno para recuperar este.',
  ],
  'clipHistory.clear': ['Clear', 'Vaciar'],
  'clipHistory.clearPinnedTitle': ['Clear everything, pinned texts too?', '¿Vaciar todo, también los textos fijados?'],
  'clipHistory.clearPinned': [
    'Pinned texts in the history: {count}. Once they are gone, nothing brings them back.',
    'Textos fijados en el historial: {count}. Una vez eliminados, no se pueden recuperar.',
  ],
  'clipHistory.clearAll': ['Clear all', 'Vaciar todo'],
  'clipHistory.keep': ['Keep everything', 'Conservar todo'],
} as const satisfies TextTable;
