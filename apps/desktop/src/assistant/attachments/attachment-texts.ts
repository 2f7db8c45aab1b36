/** Why a file can't be read, in words that the assistant passes on. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Sentences for a file that can't be found, read or opened, each as a pair of English first and
 * Spanish second. Code elsewhere picks one by its key: a file missing from the store takes one of
 * the two `assistantText` entries, and the code and the id are added behind it. The endings
 * numbers, keynote, excelBinary, outlook and archive are also the reasons that format-routes.ts
 * gives for unreadable files, so a new reason there needs a sentence here. `as const satisfies
 * TextTable` checks the shape and still keeps each key as a literal type, so a misspelt key can be
 * caught by the compiler.
 */
export const attachmentTexts = {
  'assistantText.attachmentRemoved': ['This file was removed from the chat.', 'Este archivo se quitó del chat.'],
  'assistantText.attachmentLocalOnly': [
    'This file isn’t on this device. Attach it here again.',
    'Este archivo no está en este dispositivo. Adjúntalo aquí otra vez.',
  ],

  'assistant.attachmentRead.encrypted': [
    'The file has a password. Save a copy without one and attach that.',
    'El archivo tiene contraseña. Guarda una copia sin ella y adjúntala.',
  ],
  'assistant.attachmentRead.corrupt': [
    'The file is damaged, or isn’t what its name says.',
    'El archivo está dañado o no es lo que dice su nombre.',
  ],
  'assistant.attachmentRead.empty': ['There is no text in the file.', 'El archivo no tiene texto.'],
  'assistant.attachmentRead.tooLarge': [
    'The file is too large to be read.',
    'El archivo es demasiado grande para leerlo.',
  ],
  'assistant.attachmentRead.engineUnavailable': [
    'What reads these files isn’t available here. The desktop app can do it.',
    'Aquí no está disponible lo que lee estos archivos. La app de escritorio puede hacerlo.',
  ],
  'assistant.attachmentRead.scanned': [
    'The document consists of scanned pages without text.',
    'El documento son páginas escaneadas sin texto.',
  ],
  'assistant.attachmentRead.numbers': [
    'Numbers files can’t be read. Export it as Excel or CSV.',
    'Los archivos de Numbers no se pueden leer. Expórtalo como Excel o CSV.',
  ],
  'assistant.attachmentRead.keynote': [
    'Keynote files can’t be read. Export it as PowerPoint or PDF.',
    'Los archivos de Keynote no se pueden leer. Expórtalo como PowerPoint o PDF.',
  ],
  'assistant.attachmentRead.excelBinary': [
    'Binary Excel files can’t be read. Save it as .xlsx.',
    'Los archivos binarios de Excel no se pueden leer. Guárdalo como .xlsx.',
  ],
  'assistant.attachmentRead.outlook': [
    'Outlook messages can’t be read. Save it as .eml.',
    'Los mensajes de Outlook no se pueden leer. Guárdalo como .eml.',
  ],
  'assistant.attachmentRead.archive': [
    'This kind of archive can’t be read. Unpack it and attach the files.',
    'Este tipo de archivo comprimido no se puede leer. Descomprímelo y adjunta los archivos.',
  ],
  'assistant.attachmentRead.binary': [
    'There is no text in this kind of file.',
    'Este tipo de archivo no contiene texto.',
  ],

  'assistant.localFiles.invalidPath': ['This is no whole path.', 'Esta no es una ruta completa.'],
  'assistant.localFiles.networkPath': [
    'Files of other computers can’t be read.',
    'No se pueden leer archivos de otros equipos.',
  ],
  'assistant.localFiles.denied': ['You didn’t allow it.', 'No lo permitiste.'],
  'assistant.localFiles.private': [
    'Keys, passwords and private data stay closed.',
    'Las claves, contraseñas y datos privados quedan cerrados.',
  ],
  'assistant.localFiles.tooBroad': [
    'This would open too much of the computer. Choose a folder inside it.',
    'Esto abriría demasiado del equipo. Elige una carpeta de dentro.',
  ],
  'assistant.localFiles.notFound': ['There is nothing at this path.', 'No hay nada en esta ruta.'],
  'assistant.localFiles.notAFile': ['This is a folder.', 'Esto es una carpeta.'],
  'assistant.localFiles.notAFolder': ['This is a file.', 'Esto es un archivo.'],
  'assistant.localFiles.outside': [
    'The path leads out of the allowed folders.',
    'La ruta sale de las carpetas permitidas.',
  ],
  'assistant.localFiles.unreadable': ['The file can’t be read.', 'El archivo no se puede leer.'],
  'assistant.localFiles.tooLarge': ['The file is too large to be read.', 'El archivo es demasiado grande para leerlo.'],
  'assistant.localFiles.media': [
    'Pictures, sound and videos aren’t read from the computer. Attach the file to the chat.',
    'Las imágenes, el audio y los videos no se leen desde el equipo. Adjunta el archivo al chat.',
  ],
  'assistant.localFiles.unavailable': [
    'Only the desktop app can read files of this computer.',
    'Solo la app de escritorio puede leer archivos de este equipo.',
  ],
  'assistant.localFiles.outboundUnasked': [
    'Only the desktop app can ask you whether this may be sent or opened.',
    'Solo la app de escritorio puede preguntarte si esto se puede enviar o abrir.',
  ],
  'assistant.localFiles.outboundDenied': [
    'You didn’t allow this to be sent or opened.',
    'No permitiste enviarlo ni abrirlo.',
  ],
} as const satisfies TextTable;
