/** The words of the drawing screen. They come with the first drawing; what the note itself says of drawings stands with its pictures. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair, English first and Spanish second; swapped entries would still pass the
 * type check, as both are strings. `satisfies` checks the shape while `as const` keeps the exact
 * keys and words as types. The table reaches the dictionaries through `addDictionaryParts` in
 * use-drawing-texts, which is why components of this screen take `useT` from there. A placeholder
 * such as `{n}` or `{color}` has to be spelled the same in both languages. The colour names are in
 * lower case because they fit inside a sentence: `red` put into `Draw in {color}` reads "Draw in
 * red".
 */
export const drawingTexts = {
  'editor.drawing.title': ['Drawing', 'Dibujo'],
  'editor.drawing.back': ['Back to the note', 'Volver a la nota'],
  'editor.drawing.insert': ['Insert', 'Insertar'],
  'editor.drawing.saveChanges': ['Save', 'Guardar'],
  'editor.drawing.saving': ['Saving…', 'Guardando…'],

  // While it opens, or when it can't
  'editor.drawing.loading': ['Opening the drawing…', 'Abriendo el dibujo…'],
  'editor.drawing.loadingHint': ['The first time takes a moment.', 'La primera vez tarda un momento.'],
  'editor.drawing.errorPrepare': ['The drawing could not be opened', 'No se pudo abrir el dibujo'],

  // An empty sheet
  'editor.drawing.emptyTitle': ['Draw an idea', 'Dibuja una idea'],
  'editor.drawing.emptyHint': ['Use a finger, a pen or the mouse.', 'Usa un dedo, un lápiz o el ratón.'],
  'editor.drawing.emptyPan': ['Two fingers move the sheet and zoom.', 'Con dos dedos mueves la hoja y la amplías.'],

  // Notices
  'editor.drawing.readOnlyTitle': ['This note can only be read now', 'Ahora esta nota es de solo lectura'],
  'editor.drawing.readOnlyKept': [
    'Your drawing is kept. It can be inserted once the note can be edited again.',
    'Tu dibujo está guardado. Podrás insertarlo cuando la nota se pueda editar de nuevo.',
  ],
  'editor.drawing.errorDisk': ['There is no space left for the drawing', 'No queda espacio para el dibujo'],
  'editor.drawing.errorSave': ['The drawing was not saved', 'El dibujo no se guardó'],
  'editor.drawing.retry': ['Try again', 'Reintentar'],
  'editor.drawing.downloadRescue': ['Download as a picture', 'Descargar como imagen'],
  'editor.drawing.reduceAndInsert': ['Make it smaller and insert', 'Reducir e insertar'],
  'editor.drawing.useCursor': ['Use the cursor’s place', 'Usar el lugar del cursor'],
  'editor.drawing.recoverTitle': ['Your unfinished drawing is back', 'Has recuperado tu dibujo sin terminar'],
  'editor.drawing.recoverBody': [
    'Everything you drew is here. You can go on, or undo step by step.',
    'Está todo lo que dibujaste. Puedes continuar o deshacer paso a paso.',
  ],
  'editor.drawing.continue': ['Continue', 'Continuar'],

  // How it stands
  'editor.drawing.statusCheckNotice': ['Look at the notice above', 'Revisa el aviso de arriba'],
  'editor.drawing.statusSaving': ['Inserting into the note…', 'Insertando en la nota…'],
  'editor.drawing.statusPending': ['Keeping your strokes…', 'Guardando tus trazos…'],
  'editor.drawing.statusEmpty': ['Nothing drawn yet', 'Aún no hay nada dibujado'],
  'editor.drawing.statusOffline': ['Kept on this device, no connection', 'Guardado en este dispositivo, sin conexión'],
  'editor.drawing.statusKept': ['Kept on this device', 'Guardado en este dispositivo'],
  'editor.drawing.syncOnInsert': ['Syncs once inserted', 'Se sincroniza al insertarlo'],

  // Tools
  'editor.drawing.tools': ['Drawing tools', 'Herramientas de dibujo'],
  'editor.drawing.tool.select': ['Select', 'Seleccionar'],
  'editor.drawing.tool.draw': ['Draw', 'Dibujar'],
  'editor.drawing.tool.arrow': ['Arrow', 'Flecha'],
  'editor.drawing.tool.shape': ['Shapes', 'Formas'],
  'editor.drawing.tool.rectangle': ['Rectangle', 'Rectángulo'],
  'editor.drawing.tool.ellipse': ['Ellipse', 'Elipse'],
  'editor.drawing.tool.text': ['Text', 'Texto'],
  'editor.drawing.tool.eraser': ['Eraser', 'Borrador'],
  'editor.drawing.tool.color': ['Colour', 'Color'],
  'editor.drawing.tool.undo': ['Undo', 'Deshacer'],
  'editor.drawing.tool.redo': ['Redo', 'Rehacer'],
  'editor.drawing.tool.penOnly': ['Draw with the pen only', 'Dibujar solo con el lápiz'],
  'editor.drawing.tool.penOnlyHint': [
    'Draw with the pen only: fingers and a resting hand leave no marks, and two fingers still move the sheet.',
    'Dibujar solo con el lápiz: ni los dedos ni la mano apoyada dejan marcas, y con dos dedos sigues moviendo la hoja.',
  ],
  'editor.drawing.tool.pan': ['Move the sheet', 'Mover la hoja'],
  'editor.drawing.tool.showAll': ['Bring the drawing back into view', 'Volver a mostrar el dibujo'],
  'editor.drawing.thickness': ['Line width: {n} px', 'Grosor de línea: {n} px'],
  'editor.drawing.color.pick': ['Draw in {color}', 'Dibujar en {color}'],
  'editor.drawing.color.ink': ['black', 'negro'],
  'editor.drawing.color.indigo': ['indigo', 'índigo'],
  'editor.drawing.color.green': ['green', 'verde'],
  'editor.drawing.color.red': ['red', 'rojo'],
} as const satisfies TextTable;
