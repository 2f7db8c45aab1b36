/** What is said of vaults, and of notes that can't be taken into the cloud as they are. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key leads to a pair of wordings, English first and Spanish second. Words in braces are
 * filled in by the caller: the writing of a note passes path for vault.conflictBackedUp, so a
 * placeholder keeps its name in both wordings and can't be renamed without its caller. The key
 * ending in #one is the wording for a single hidden note and therefore has no {total}. The const
 * assertion keeps keys and texts as literal types, while satisfies checks them against TextTable
 * without widening them. The vault tests look for parts of some English wordings, such as “2 GB”
 * and “isn’t stored yet”, so rewording those breaks tests.
 */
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
  'vaultText.accountChanged': [
    'The account changed, so the move was stopped.',
    'La cuenta cambió, así que se detuvo el movimiento.',
  ],
  'vaultText.copyNotAllowed': [
    'This document doesn’t allow copies of its text.',
    'Este documento no permite copiar su texto.',
  ],
  'vaultText.verifyFailed': [
    'The note did not arrive whole, so nothing was moved. Try again.',
    'La nota no llegó completa, así que no se movió nada. Inténtalo de nuevo.',
  ],
  'vaultText.originalChangedAfterUndo': [
    'The file was changed after the move was undone, so it stays where it is.',
    'El archivo cambió después de deshacer el movimiento, así que se queda donde está.',
  ],
  'vaultText.undoCopyFailed': [
    'The move could not be undone: the file in the vault could not be removed. Nothing was lost.',
    'No se pudo deshacer el movimiento: no se pudo quitar el archivo del vault. No se perdió nada.',
  ],
  'vaultText.undoBothFailed': [
    'The move was undone only in part: the note is now in both places.',
    'El movimiento se deshizo solo en parte: la nota está ahora en los dos sitios.',
  ],
  'editor.attach.vaultTooBig': [
    'Files of more than 2 GB can’t be attached.',
    'No se pueden adjuntar archivos de más de 2 GB.',
  ],
  'vault.cloudSyncWarning': [
    'Another program keeps this folder in step with a cloud. Edits made in two places at once can leave copies behind.',
    'Otro programa sincroniza esta carpeta con una nube. Si se edita en dos sitios a la vez, pueden quedar copias.',
  ],
  'vault.listLimit': [
    'Only the first {limit} documents of this vault are listed ({documents} in {folders} folders). It can be read, but not changed.',
    'Solo se muestran los primeros {limit} documentos de este vault ({documents} en {folders} carpetas). Se puede leer, pero no cambiar.',
  ],
  'vaultHidden.found#one': [
    'The vault “{folder}” has a hidden note, which is not shown here.',
    'El vault «{folder}» tiene una nota oculta, que no se muestra aquí.',
  ],
  'vaultHidden.found': [
    'The vault “{folder}” has {total} hidden notes, which are not shown here.',
    'El vault «{folder}» tiene {total} notas ocultas, que no se muestran aquí.',
  ],
  'vault.renameFailedContentSaved': [
    'The text is saved, but the file could not be renamed. It is still called “{name}”.',
    'El texto está guardado, pero no se pudo cambiar el nombre del archivo. Sigue llamándose «{name}».',
  ],
  'vault.fileGone': [
    'The file of “{name}” isn’t there any more: it was deleted, moved or renamed.',
    'El archivo de «{name}» ya no está: se eliminó, se movió o se le cambió el nombre.',
  ],
  'vault.readOnly': [
    'Nothing can be changed in this vault now: its folder can’t be reached, or it has too many files.',
    'Ahora no se puede cambiar nada en este vault: no se puede acceder a su carpeta o tiene demasiados archivos.',
  ],
  'vault.fileReadOnly': [
    'This file can be read, but not changed: it is write-protected, or its text is in an old encoding.',
    'Este archivo se puede leer, pero no cambiar: está protegido contra escritura o su texto usa una codificación antigua.',
  ],
  'vault.conflictBackedUp': [
    'Another program had changed this note. Its version is kept as “{path}”.',
    'Otro programa había cambiado esta nota. Su versión se conserva como «{path}».',
  ],
  'vault.sourceOriginalBackedUp': [
    'The original file is kept as “{path}”.',
    'El archivo original se conserva como «{path}».',
  ],
  'vault.titleShortened': [
    'The title is too long for a file name, so the file is called “{name}”.',
    'El título es demasiado largo para un nombre de archivo; el archivo se llama «{name}».',
  ],
  'vault.externalEditConflict': [
    'Another program changed this note while you were editing it. Your text stays, and both versions are kept when you save.',
    'Otro programa cambió esta nota mientras la editabas. Tu texto se queda, y al guardar se conservan las dos versiones.',
  ],
} as const satisfies TextTable;
