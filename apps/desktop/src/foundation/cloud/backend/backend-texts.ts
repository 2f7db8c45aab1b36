/** What people read about the cloud and the space that their files take there. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const backendTexts = {
  'almacenamiento.error.full': [
    'Your cloud storage is full. Delete files that you no longer need, and try again.',
    'Tu almacenamiento en la nube está lleno. Borra archivos que ya no necesites e inténtalo de nuevo.',
  ],
  'almacenamiento.error.fileTooLarge': [
    'This file is too large for the cloud.',
    'Este archivo es demasiado grande para la nube.',
  ],
  'almacenamiento.warn.title': ['Your cloud storage is {pct}% full', 'Tu almacenamiento en la nube está al {pct} %'],
  'almacenamiento.warn.body': [
    'Once it is full, no more recordings, pictures or files can be saved there.',
    'Cuando se llene, no se podrán guardar más grabaciones, imágenes ni archivos.',
  ],
  'appText.inboxUnavailable': [
    'The cloud isn’t set up in this version of the app.',
    'La nube no está configurada en esta versión de la aplicación.',
  ],
} as const satisfies TextTable;
