/** What is said when a note of a vault can't be taken into the cloud as it is. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const vaultTexts = {
  'vaultText.embedUnsafe': [
    'A file inside this note is of a kind that can’t be taken over.',
    'Un archivo incluido en esta nota es de un tipo que no se puede incorporar.',
  ],
  'vaultText.embedIncomplete': [
    'A file inside this note is incomplete or too large.',
    'Un archivo incluido en esta nota está incompleto o es demasiado grande.',
  ],
  'vaultText.embedNotSaved': [
    'A file inside this note could not be stored. Try again.',
    'No se pudo guardar un archivo incluido en esta nota. Inténtalo de nuevo.',
  ],
  'vaultText.imageNotSaved': [
    'The image could not be stored. Try again.',
    'No se pudo guardar la imagen. Inténtalo de nuevo.',
  ],
  'vaultText.imagePending': [
    'The image isn’t stored yet. Wait a moment and try again.',
    'La imagen aún no está guardada. Espera un momento e inténtalo de nuevo.',
  ],
  'vaultText.assetPending': [
    'A file of this note isn’t stored yet. Wait a moment and try again.',
    'Un archivo de esta nota aún no está guardado. Espera un momento e inténtalo de nuevo.',
  ],
} as const satisfies TextTable;
