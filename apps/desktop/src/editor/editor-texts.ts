/** What the note editor says to people. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key has its text in English first and in Spanish second; the order alone tells them apart.
 * A name in braces, such as {text}, {shortcut}, {most} or {summary}, is a place to fill in and has
 * to be spelled alike in both languages, though it may stand elsewhere in the sentence. `as const`
 * keeps the keys and texts as literal types while `satisfies` checks the shape of the table, so
 * renaming a key also changes the type of this constant. `editor.tg.copiedMarkdown` is a phrase
 * without a capital or a full stop, unlike the whole sentences around it.
 */
export const editorTexts = {
  'editor.note': ['Note', 'Nota'],
  'editor.crashJournal.storageLocked': [
    'This note can’t be changed now: its edits could not be stored. Free some space, then open it again.',
    'Esta nota no se puede cambiar ahora: sus cambios no se pudieron guardar. Libera espacio y ábrela de nuevo.',
  ],
  'editor.locked.frontMatter': [
    'This note can only be read: the line “---” at its start begins its properties, and no other “---” ends them.',
    'Esta nota solo se puede leer: la línea «---» del principio abre sus propiedades y ninguna otra «---» las cierra.',
  ],
  'editor.locked.body': [
    'This note can only be read: its text is nested too deeply, or holds too many marks, to be edited here.',
    'Esta nota solo se puede leer: su texto está demasiado anidado o tiene demasiadas marcas para editarlo aquí.',
  ],
  'editor.officeBoundaryRejected': [
    'That would change the paragraphs of the document that this note was made from. The note is as it was.',
    'Eso cambiaría los párrafos del documento del que salió esta nota. La nota está como antes.',
  ],

  'editor.textOnly.leftOut': [
    'The file of this note holds text only: pictures and files were left out.',
    'El archivo de esta nota solo admite texto: se han omitido las imágenes y los archivos.',
  ],

  // Typing before a note is open
  'editor.lockedTyping.field': ['Text for the note that is opening', 'Texto para la nota que se está abriendo'],
  'editor.lockedTyping.lost': [
    'The place where you were typing is gone. This is your text: {text}',
    'El lugar donde escribías ya no existe. Este es tu texto: {text}',
  ],

  // Blocks
  'editor.toggle.expand': ['Expand', 'Desplegar'],
  'editor.toggle.collapse': ['Collapse', 'Plegar'],
  'editor.toggle.placeholder': ['Toggle', 'Desplegable'],
  'editor.callout.placeholder': ['Write something worth noticing', 'Escribe algo que merezca atención'],
  'editor.tb.callout': ['Callout', 'Destacado'],
  // What one without a title is called, by the type in its first line. Rarer types are called as they are written
  'callout.tip': ['Tip', 'Consejo'],
  'callout.info': ['Info', 'Información'],
  'callout.note': ['Note', 'Nota'],
  'callout.warning': ['Warning', 'Advertencia'],
  'callout.caution': ['Caution', 'Precaución'],
  'callout.danger': ['Danger', 'Peligro'],
  'callout.question': ['Question', 'Pregunta'],
  'callout.success': ['Success', 'Logrado'],
  'callout.todo': ['Todo', 'Por hacer'],
  'callout.important': ['Important', 'Importante'],
  'callout.example': ['Example', 'Ejemplo'],
  'callout.quote': ['Quote', 'Cita'],
  'callout.summary': ['Summary', 'Resumen'],
  'editor.task.checkbox': ['Task: {text}', 'Tarea: {text}'],
  'editor.task.checkboxEmpty': ['Empty task', 'Tarea vacía'],
  'editor.task.toggleHint': ['Mark as done ({shortcut})', 'Marcar como hecha ({shortcut})'],
  'editor.turn.speaker': ['Speaker', 'Hablante'],
  'editor.codeLanguage': ['Language of the code', 'Lenguaje del código'],
  'editor.codeCopy': ['Copy the code', 'Copiar el código'],

  // Clipboard
  'notes.copyError': ['Nothing was copied. Try again.', 'No se ha copiado nada. Inténtalo de nuevo.'],
  'notes.cutError': [
    'Nothing was cut: the clipboard didn’t take it. Try again.',
    'No se ha cortado nada: el portapapeles no lo aceptó. Inténtalo de nuevo.',
  ],
  'paste.tooLarge': [
    'This is too much to paste: {most} characters fit at once. Paste it in parts, or attach it as a file.',
    'Es demasiado para pegarlo: caben {most} caracteres de una vez. Pégalo por partes o adjúntalo como archivo.',
  ],
  'largePaste.notInserted': [
    'The text could not be pasted. The note is as it was before.',
    'No se pudo pegar el texto. La nota está como antes.',
  ],
  'largePaste.closed': [
    'The note closed before all of the text was pasted. Open it and look how far it got.',
    'La nota se cerró antes de pegar todo el texto. Ábrela y mira hasta dónde llegó.',
  ],

  // Telegram
  'editor.tg.copiedMarkdown': ['the note as Markdown for Telegram', 'la nota como Markdown para Telegram'],
  'editor.tg.copiedEntities': [
    'Copied as a Telegram message: {summary}',
    'Copiado como mensaje de Telegram: {summary}',
  ],
  'editor.tg.empty': ['There is no text in this note to send.', 'En esta nota no hay texto que enviar.'],
  'editor.tg.exportFailed': [
    'The note could not be prepared for Telegram.',
    'No se pudo preparar la nota para Telegram.',
  ],
  'editor.tg.pasted': ['Pasted from Telegram', 'Pegado desde Telegram'],

  'editor.controls.keys': [
    '{shortcut} leads to the buttons of a block, the arrows to the next one, Escape back to the text. Escape and then Tab lead out of the note.',
    '{shortcut} lleva a los botones de un bloque, las flechas al siguiente y Escape de vuelta al texto. Escape y después Tab llevan fuera de la nota.',
  ],

  // Moving blocks
  'editor.block.handle': ['Block options', 'Opciones del bloque'],
  'editor.node.moveUp': ['Move up', 'Subir'],
  'editor.node.moveDown': ['Move down', 'Bajar'],
  'editor.block.expandFirst': [
    'Expand the heading before moving this block.',
    'Despliega el encabezado antes de mover este bloque.',
  ],
  'entity.action.open': ['Open', 'Abrir'],
  'entity.action.duplicate': ['Duplicate', 'Duplicar'],
  'entity.action.trash': ['Delete', 'Eliminar'],
} as const satisfies TextTable;
