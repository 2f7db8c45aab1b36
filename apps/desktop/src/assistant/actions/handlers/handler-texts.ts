/** What people read when the assistant combines notes, puts pictures into them, or makes files. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair: the English text first, the Spanish one second. Nothing in a pair names
 * its language, so a swapped pair would show people the wrong one. Words in braces, such as {max},
 * {cell}, {reason} and {name}, stand for values known only at run time, so both texts of a pair
 * must carry the same ones. The last part of a noteImage key is also the code of an image error:
 * an anchor inside code fails with anchorInCode, whose text is under
 * assistant.noteImage.anchorInCode. Renaming such a key means renaming the code, too. The
 * satisfies clause checks the table's shape and still keeps the exact keys as types.
 */
export const handlerTexts = {
  'assistant.registry.unknownNote': ['A note that can’t be found', 'Una nota que no se encuentra'],
  'assistant.registry.combineEmptySource': ['empty', 'vacía'],
  'assistant.registry.combineUnloaded': [
    'One of the notes isn’t loaded, and its text would be missing.',
    'Una de las notas no está cargada y faltaría su texto.',
  ],
  'assistant.registry.combineAudio': [
    'The notes have different recordings, so the new note has none.',
    'Las notas tienen grabaciones distintas, así que la nota nueva no tendrá ninguna.',
  ],

  'assistant.noteImage.turnLimit': [
    'No more than five images can be put into notes at a time.',
    'No se pueden poner más de cinco imágenes en notas a la vez.',
  ],
  'assistant.noteImage.missingAlt': ['The image needs a description.', 'La imagen necesita una descripción.'],
  'assistant.noteImage.urlRejected': [
    'Images can only come from public https addresses.',
    'Las imágenes solo pueden venir de direcciones https públicas.',
  ],
  'assistant.noteImage.remoteUnavailable': [
    'Only the desktop app can fetch images from the web.',
    'Solo la app de escritorio puede traer imágenes de la web.',
  ],
  'assistant.noteImage.notImage': ['This file is no image.', 'Este archivo no es una imagen.'],
  'assistant.noteImage.tooLarge': ['The image is too large.', 'La imagen es demasiado grande.'],
  'assistant.noteImage.downloadFailed': ['The image could not be fetched.', 'No se pudo traer la imagen.'],
  'assistant.noteImage.noScope': [
    'There is no chat here from which an attachment could be taken.',
    'Aquí no hay ningún chat del que tomar un adjunto.',
  ],
  'assistant.noteImage.foreignAttachment': [
    'This attachment belongs to another chat.',
    'Este adjunto pertenece a otro chat.',
  ],
  'assistant.noteImage.duplicate': [
    'This image is already in the note, or was already proposed for it.',
    'Esta imagen ya está en la nota o ya se propuso para ella.',
  ],
  'assistant.noteImage.uploadFailed': ['The image could not be stored.', 'No se pudo guardar la imagen.'],
  'assistant.noteImage.anchorInCode': [
    'An image can’t stand inside code. Choose another place.',
    'Una imagen no puede ir dentro de código. Elige otro lugar.',
  ],
  'assistant.noteImage.anchorInContainer': [
    'This part of the note never ends, so no image can go behind it. Choose another place.',
    'Esta parte de la nota no termina nunca, así que no se puede poner una imagen detrás. Elige otro lugar.',
  ],
  'assistant.noteImage.blockOutOfRange': [
    'The note has fewer blocks than that.',
    'La nota tiene menos bloques que esos.',
  ],
  'assistant.noteImage.anchorChanged': [
    'The text at that place has changed since this was proposed, so the note was left as it is.',
    'El texto de ese lugar ha cambiado desde que se propuso esto, así que la nota quedó como estaba.',
  ],
  'assistant.noteImage.anchorNotFound': [
    'The note doesn’t have the passage behind which the image should go.',
    'La nota no tiene el pasaje detrás del cual debería ir la imagen.',
  ],
  'assistant.noteImage.anchorAmbiguous': [
    'The passage behind which the image should go appears more than once.',
    'El pasaje detrás del cual debería ir la imagen aparece más de una vez.',
  ],
  'assistant.noteImage.imagesChanged': [
    'This would have changed other images of the note, so it was left as it is.',
    'Esto habría cambiado otras imágenes de la nota, así que quedó como estaba.',
  ],
  'assistant.noteImage.attachmentReview': [
    'The image comes from this chat and is stored with the note.',
    'La imagen viene de este chat y se guarda con la nota.',
  ],
  'assistant.noteImage.editingSubject': [
    'The text of this note is being edited in this turn, too.',
    'El texto de esta nota también se está editando en este turno.',
  ],
  'assistant.noteImage.convertsOnAccept': [
    'The note is still stored in an old format, and is stored anew with this.',
    'La nota aún está guardada en un formato antiguo y con esto se guarda de nuevo.',
  ],
  'assistant.noteImage.convertedNotice': [
    'The note was stored in an old format. It is in the current one now; an earlier version keeps it as it was.',
    'La nota estaba guardada en un formato antiguo. Ahora está en el actual; una versión anterior la conserva como era.',
  ],

  'assistant.fileCreate.err.format': [
    'Only Word documents, PDF files and spreadsheets can be made.',
    'Solo se pueden crear documentos de Word, archivos PDF y hojas de cálculo.',
  ],
  'assistant.fileCreate.err.name': ['The file needs a name.', 'El archivo necesita un nombre.'],
  'assistant.fileCreate.err.content': ['The file would be empty.', 'El archivo quedaría vacío.'],
  'assistant.fileCreate.err.desktopOnly': [
    'Only the desktop app can make files.',
    'Solo la app de escritorio puede crear archivos.',
  ],
  'assistant.fileCreate.err.noSheets': [
    'The spreadsheet needs at least one sheet.',
    'La hoja de cálculo necesita al menos una hoja.',
  ],
  'assistant.fileCreate.err.tooManySheets': [
    'A spreadsheet can have {max} sheets at most.',
    'Una hoja de cálculo puede tener {max} hojas como máximo.',
  ],
  'assistant.fileCreate.err.tooManyRows': [
    'A sheet can have {max} rows at most.',
    'Una hoja puede tener {max} filas como máximo.',
  ],
  'assistant.fileCreate.err.tooManyColumns': [
    'A sheet can have {max} columns at most.',
    'Una hoja puede tener {max} columnas como máximo.',
  ],
  'assistant.fileCreate.err.tooManyCells': [
    'A spreadsheet can have {max} cells at most.',
    'Una hoja de cálculo puede tener {max} celdas como máximo.',
  ],
  'assistant.fileCreate.err.sheetInvalid': [
    'One of the sheets has no name or no rows that can be used.',
    'Una de las hojas no tiene nombre o filas utilizables.',
  ],
  'assistant.fileCreate.err.cellInvalid': [
    'A cell holds something that no sheet can have.',
    'Una celda contiene algo que ninguna hoja admite.',
  ],
  'assistant.fileCreate.err.cellTooLong': [
    'A cell can hold {max} characters at most.',
    'Una celda puede contener {max} caracteres como máximo.',
  ],
  'assistant.fileCreate.err.formulaNotAllowed': [
    'The formula in cell {cell} isn’t allowed.',
    'La fórmula de la celda {cell} no está permitida.',
  ],
  'assistant.fileCreate.err.workbook': [
    'The spreadsheet could not be made: {reason}',
    'No se pudo crear la hoja de cálculo: {reason}',
  ],
  'assistant.fileCreate.err.damaged': [
    'The file came out damaged, so it wasn’t kept.',
    'El archivo salió dañado, así que no se guardó.',
  ],
  'assistant.fileCreate.err.notVerified': [
    '“{name}” could not be stored whole.',
    'No se pudo guardar «{name}» por completo.',
  ],
} as const satisfies TextTable;
