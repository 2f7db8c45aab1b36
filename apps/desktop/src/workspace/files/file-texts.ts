/** The words of files. */
import type { TextTable } from '@/foundation/i18n/text-table';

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
} as const satisfies TextTable;
