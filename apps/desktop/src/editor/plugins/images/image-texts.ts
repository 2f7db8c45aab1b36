/** The words of pictures and drawings. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Holds the wording for storing, resizing, cropping and viewing pictures and for drawings, as a
 * table from key to a pair: English first, Spanish second. Names in braces such as {size} are
 * filled in by whoever shows the text, so both halves of a pair must keep the same names. Units
 * stand in the sentence: tooLarge takes {max} in MB, tooLargeOffline takes it in KB. The 32 MB of
 * readTooLarge is plain text in both languages and follows no constant. The closing "as const
 * satisfies TextTable" checks the shape yet keeps the exact keys, so a renamed key shows up
 * wherever keys are typed.
 */
export const imageTexts = {
  // Pictures that come in
  'editor.image.tooLarge': [
    'Image too large to embed ({size} KB, max {max} MB)',
    'Imagen demasiado grande para incluirla ({size} KB, máximo {max} MB)',
  ],
  'editor.image.tooLargeOffline': [
    'Image too large to embed offline ({size} KB, max {max} KB without upload)',
    'Imagen demasiado grande para incluirla sin conexión ({size} KB, máximo {max} KB sin subirla)',
  ],
  'editor.image.arriving': ['Storing the picture…', 'Guardando la imagen…'],
  'txtc.image.editorGone': [
    'The note was closed before the picture was stored, so it is not in the note.',
    'La nota se cerró antes de que se guardara la imagen, así que no está en la nota.',
  ],
  'txtc.image.saveFailed': [
    'The picture could not be saved in the note. Try again.',
    'No se pudo guardar la imagen en la nota. Inténtalo de nuevo.',
  ],
  // On a picture in the note
  'editor.image.resizeLeft': [
    'Resize image from left edge. Hold Control while dragging to crop.',
    'Cambia el tamaño de la imagen desde el borde izquierdo. Mantén pulsada Control al arrastrar para recortar.',
  ],
  'editor.image.resizeRight': [
    'Resize image from right edge. Hold Control while dragging to crop.',
    'Cambia el tamaño de la imagen desde el borde derecho. Mantén pulsada Control al arrastrar para recortar.',
  ],
  'editor.image.resizeTop': [
    'Resize image from top edge. Hold Control while dragging to crop.',
    'Cambia el tamaño de la imagen desde el borde superior. Mantén pulsada Control al arrastrar para recortar.',
  ],
  'editor.image.resizeBottom': [
    'Resize image from bottom edge. Hold Control while dragging to crop.',
    'Cambia el tamaño de la imagen desde el borde inferior. Mantén pulsada Control al arrastrar para recortar.',
  ],
  'editor.image.cropBadge': ['Control · Crop', 'Control · Recortar'],
  'editor.image.automaticSize': ['Automatic size', 'Tamaño automático'],
  'editor.node.drag': ['Drag to move', 'Arrastra para mover'],
  'imageEdit.edit': ['Edit', 'Editar'],
  'imageEdit.done': ['Done', 'Listo'],
  'imageEdit.actions': ['Image editing actions', 'Acciones de edición de la imagen'],
  'editor.drawing.editTitle': ['Edit drawing', 'Editar dibujo'],
  'editor.drawing.viewTitle': ['View drawing', 'Ver dibujo'],
  'editor.drawing.annotate': ['Annotate image', 'Anotar imagen'],

  // A picture that isn't there
  'editor.image.none': ['This note has no images.', 'Esta nota no tiene imágenes.'],
  'editor.image.loadFailed': [
    'The image could not be loaded. Check your connection and try again.',
    'No se pudo cargar la imagen. Revisa tu conexión y vuelve a intentarlo.',
  ],
  'editor.image.retry': ['Could not load the image. Retry', 'No se pudo cargar la imagen. Reintentar'],
  'editor.image.outside': ['This image is outside your account.', 'Esta imagen está fuera de tu cuenta.'],

  // Shown large
  'imageViewer.open': ['View image', 'Ver imagen'],
  'imageViewer.title': ['Images', 'Imágenes'],
  'imageViewer.previous': ['Previous image', 'Imagen anterior'],
  'imageViewer.next': ['Next image', 'Imagen siguiente'],
  'imageViewer.zoomIn': ['Zoom in', 'Acercar'],
  'imageViewer.zoomOut': ['Zoom out', 'Alejar'],
  'imageViewer.close': ['Close', 'Cerrar'],
  'imageViewer.place': ['{index} of {total}', '{index} de {total}'],
  'imageViewer.failed': ['This image could not be loaded.', 'No se pudo cargar esta imagen.'],

  // Adjust framing
  'imageCrop.adjustCurrent': ['Adjust framing', 'Ajustar encuadre'],
  'imageCrop.title': ['Adjust framing', 'Ajustar encuadre'],
  'imageCrop.instructions': [
    'Drag the image to move it. Zoom with the slider, the wheel or two fingers.',
    'Arrastra la imagen para moverla. Amplía con el control, la rueda o dos dedos.',
  ],
  'imageCrop.zoom': ['Zoom', 'Zoom'],
  'imageCrop.reset': ['Reset', 'Restablecer'],
  'editor.cancel': ['Cancel', 'Cancelar'],
  'imageCrop.confirm': ['Apply', 'Aplicar'],

  // Drawings
  'editor.drawing.fileName': ['drawing.png', 'dibujo.png'],
  'editor.drawing.alt': ['Drawing', 'Dibujo'],
  'editor.drawing.pending': ['Inserting the drawing…', 'Insertando el dibujo…'],
  'editor.drawing.err.sceneIncompatible': [
    'This drawing can’t be edited here. It holds something that this app doesn’t know.',
    'Este dibujo no se puede editar aquí. Contiene algo que esta aplicación no conoce.',
  ],
  'editor.drawing.err.resourceIncompatible': [
    'This drawing can’t be edited here. It holds pictures or shapes that aren’t supported.',
    'Este dibujo no se puede editar aquí. Contiene imágenes o formas que no se admiten.',
  ],
  'editor.drawing.err.externalResource': [
    'This drawing can’t be edited here. It refers to something outside the note.',
    'Este dibujo no se puede editar aquí. Remite a algo de fuera de la nota.',
  ],
  'editor.drawing.err.fontIncompatible': [
    'This drawing can’t be edited here. Its text uses a font that isn’t supported.',
    'Este dibujo no se puede editar aquí. Su texto usa una fuente que no se admite.',
  ],
  'editor.drawing.err.invalidCoordinates': [
    'This drawing is damaged: a part of it has no valid place.',
    'Este dibujo está dañado: una de sus partes no tiene una posición válida.',
  ],
  'editor.drawing.err.readTooLarge': [
    'This picture is too large to draw on. It may have up to 32 MB.',
    'Esta imagen es demasiado grande para dibujar en ella. Puede ocupar hasta 32 MB.',
  ],
  'editor.drawing.err.tooLarge': [
    'The drawing is too large to save. Save it smaller, or bring its parts closer together.',
    'El dibujo es demasiado grande para guardarlo. Guárdalo reducido o junta más sus partes.',
  ],
  'editor.drawing.err.verifyScene': [
    'The drawing was not saved, because the picture of it would not open again unchanged. Try again.',
    'El dibujo no se guardó, porque su imagen no volvería a abrirse igual. Inténtalo de nuevo.',
  ],
  'editor.drawing.err.imageUnreadable': ['This picture can’t be read.', 'No se puede leer esta imagen.'],
  'editor.drawing.err.missingFile': [
    'The picture of this drawing was not found.',
    'No se encontró la imagen de este dibujo.',
  ],
  'editor.drawing.err.noteChanged': [
    'The note of this drawing was closed or can’t be edited now. Open it again to insert the drawing.',
    'La nota de este dibujo se cerró o ahora no se puede editar. Vuelve a abrirla para insertar el dibujo.',
  ],
  'editor.drawing.err.chooseAnchor': [
    'The place of this drawing is gone. Choose where in the note it goes.',
    'El lugar de este dibujo ya no existe. Elige en qué parte de la nota va.',
  ],
  'editor.drawing.err.verifyFile': [
    'The drawing was stored, but could not be read back. Try again.',
    'El dibujo se guardó, pero no se pudo volver a leer. Inténtalo de nuevo.',
  ],
  'editor.drawing.err.confirmNote': [
    'The note with this drawing could not be saved yet. Try again.',
    'Todavía no se pudo guardar la nota con este dibujo. Inténtalo de nuevo.',
  ],
  'editor.drawing.err.readOnly': [
    'This note can only be read, so the drawing was not inserted.',
    'Esta nota es de solo lectura, así que no se insertó el dibujo.',
  ],
  'editor.drawing.err.originalChanged': [
    'The picture that you drew on is no longer there. Choose where in the note the drawing goes.',
    'La imagen sobre la que dibujaste ya no está ahí. Elige en qué parte de la nota va el dibujo.',
  ],
  'editor.drawing.err.insertRejected': [
    'The drawing could not be inserted into the note. Try again.',
    'No se pudo insertar el dibujo en la nota. Inténtalo de nuevo.',
  ],
  'editor.drawing.err.storageNotReady': [
    'The note can’t store pictures yet. Wait a moment and try again.',
    'La nota todavía no puede guardar imágenes. Espera un momento e inténtalo de nuevo.',
  ],
  'editor.drawing.err.storeUnavailable': [
    'The storage for unfinished drawings can’t be opened. Try again.',
    'No se puede abrir el almacén de dibujos sin terminar. Inténtalo de nuevo.',
  ],
  'editor.drawing.err.stateMissing': [
    'What was kept of this drawing was not found.',
    'No se encontró lo que se guardó de este dibujo.',
  ],
  'editor.drawing.err.sessionChanged': [
    'You have changed accounts since this drawing was opened. Open it again.',
    'Has cambiado de cuenta desde que se abrió este dibujo. Vuelve a abrirlo.',
  ],
} as const satisfies TextTable;
