/** The words of files. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds the English text first and the Spanish one second. Names in braces are filled in
 * by the caller, so both languages must carry the same ones. The closing "as const satisfies"
 * checks the shape of the table and still keeps every key and text as a literal type. Keys are
 * used as plain strings elsewhere: the import errors and the insertion plan name theirs, so a key
 * has to be renamed in both places. The plan puts "txtImport.compactInserted" behind
 * "txtImport.wouldSplit" or "txtImport.cannotSplit" with a blank between, so each of these must
 * stand as a full sentence.
 */
export const fileTexts = {
  'notes.fileDrop.refused': [
    'These files can’t go into a note here: {files}',
    'Estos archivos no se pueden poner en una nota aquí: {files}',
  ],
  'editor.attach.uploaded': ['attachment', 'adjunto'],
  'editor.attach.vault': ['Vault', 'Vault'],
  'editor.attach.download': ['Download', 'Descargar'],
  'editor.attach.unsafeUrl': [
    '“{name}” can’t be opened: its address is not safe.',
    '«{name}» no se puede abrir: su dirección no es segura.',
  ],
  'editor.attach.noUrl': [
    '“{name}” can’t be downloaded: the note doesn’t say where it is.',
    '«{name}» no se puede descargar: la nota no dice dónde está.',
  ],
  'editor.attach.downloadFailed': [
    '“{name}” could not be downloaded. Try again.',
    'No se pudo descargar «{name}». Inténtalo de nuevo.',
  ],
  'editor.attach.notOnPhone': [
    'This file is not available on this phone.',
    'Este archivo no está disponible en este teléfono.',
  ],
  'txtImport.onlyTxt': [
    'Only plain text files can be taken in here.',
    'Aquí solo se pueden incorporar archivos de texto.',
  ],
  'txtImport.empty': ['This text file is empty.', 'Este archivo de texto está vacío.'],
  'txtImport.overLimit': [
    'Text files of more than {mb} MB can’t be taken into a note.',
    'No se pueden incorporar archivos de texto de más de {mb} MB.',
  ],
  'txtImport.unreadable': ['The file could not be read. Try again.', 'No se pudo leer el archivo. Inténtalo de nuevo.'],
  'txtImport.notDurable': [
    'The file could not be kept, in the cloud or on this device, so it was not taken in.',
    'No se pudo guardar el archivo, ni en la nube ni en este dispositivo, así que no se incorporó.',
  ],
  'txtImport.referenceTooLarge': [
    'The name of this file is too long for a note.',
    'El nombre de este archivo es demasiado largo para una nota.',
  ],
  'txtImport.bodyTooLarge': ['This text is too large for a note.', 'Este texto es demasiado grande para una nota.'],
  'txtImport.wouldSplit': [
    'This text is too large for one note; it would fill {count}.',
    'Este texto es demasiado grande para una nota; llenaría {count}.',
  ],
  'txtImport.cannotSplit': ['This text is too large for a note.', 'Este texto es demasiado grande para una nota.'],
  'txtImport.compactInserted': [
    'The file is attached to the note instead.',
    'En su lugar, el archivo queda adjunto a la nota.',
  ],
} as const satisfies TextTable;
