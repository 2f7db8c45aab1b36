/** The words of a transcript. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair with the English words first and the Spanish second, so swapping the two
 * would show the wrong language without a type error. `as const` keeps the exact keys and words in
 * the type and makes the pairs readonly, while `satisfies` checks the table's shape without
 * widening it. Prefixes don't follow the groups: `notes.` and `borrarAudio.` keys stand among the
 * others, so search by the whole key. Some words make promises that the behaviour has to match:
 * unlinking only ends playback from here, deleting is for good, and both leave the text in the
 * note.
 */
export const transcriptTexts = {
  // A section
  'editor.transcript.header': ['Transcript', 'Transcripción'],
  'editor.transcript.sourceFallback': ['Link', 'Enlace'],
  'editor.transcript.recLabel': ['Recording', 'Grabación'],
  'editor.transcript.fileFallback': ['Audio file', 'Archivo de audio'],
  'editor.transcript.editSource': ['Edit the link to the source', 'Editar el enlace a la fuente'],
  'editor.transcript.sourceUnavailable': [
    'The source can’t be opened any more. Edit the link',
    'La fuente ya no se puede abrir. Editar el enlace',
  ],
  'editor.transcript.sourceSensitive': [
    'The link to the source may hold private data',
    'El enlace a la fuente puede contener datos privados',
  ],
  'editor.transcript.showOriginals': ['Show originals', 'Mostrar originales'],
  'editor.transcript.hideOriginals': ['Hide originals', 'Ocultar originales'],
  'entity.action.more': ['More options', 'Más opciones'],
  'editor.transcript.deleteBlock': ['Delete transcript', 'Eliminar transcripción'],

  // Its turns
  'editor.meeting.speaker': ['Speaker', 'Hablante'],
  'editor.meeting.renameSpeaker': ['Rename speaker', 'Cambiar el nombre del hablante'],
  'editor.meeting.speakerUncertain': ['Speaker uncertain', 'Hablante sin confirmar'],
  'editor.meeting.sourceMic': ['Heard by the microphone', 'Recogido por el micrófono'],
  'editor.meeting.sourceSystem': ['Heard from the device', 'Recogido del dispositivo'],
  'editor.transcript.translation': ['Translation', 'Traducción'],
  'editor.transcript.original': ['Original', 'Original'],
  'editor.transcript.bilingualTurn': ['Translation and original', 'Traducción y original'],

  // Its recording
  'editor.transcript.play': ['Play recording', 'Reproducir la grabación'],
  'editor.transcript.playFrom': ['Play from', 'Reproducir desde'],
  'editor.transcript.hidePlayer': ['Hide player', 'Ocultar el reproductor'],
  'transcribe.stagePreparing': ['Preparing the recording…', 'Preparando la grabación…'],
  'editor.transcript.noAudio': [
    'There is no recording of this transcript here.',
    'Aquí no hay ninguna grabación de esta transcripción.',
  ],
  'editor.transcript.takesNotHere': [
    'The recording is on the device that recorded the meeting.',
    'La grabación está en el dispositivo que grabó la reunión.',
  ],
  'editor.transcript.takesDesktopOnly': [
    'This recording can be played in the desktop app.',
    'Esta grabación se puede reproducir en la aplicación de escritorio.',
  ],
  'editor.transcript.localAudioFailed': [
    'The recording could not be played. Try again.',
    'No se pudo reproducir la grabación. Inténtalo de nuevo.',
  ],

  // What takes the text from its recording
  'editor.transcript.unlinked': [
    'So much has changed that the text no longer belongs to its recording.',
    'Ha cambiado tanto que el texto ya no corresponde a su grabación.',
  ],
  'editor.transcript.undoUnlink': ['Undo changes', 'Deshacer los cambios'],
  'editor.transcript.unlinkedToast': [
    'This transcript no longer belongs to its recording, because so much of it was changed. You can undo the changes above its text.',
    'Esta transcripción ya no corresponde a su grabación, porque ha cambiado mucho. Puedes deshacer los cambios encima del texto.',
  ],
  'notes.unlinkAudioTitle': ['Unlink recording', 'Desvincular la grabación'],
  'notes.unlinkAudioWarning': [
    'The text stays in the note. You can no longer play the recording from here.',
    'El texto se queda en la nota. Ya no podrás reproducir la grabación desde aquí.',
  ],
  'notes.unlinkAudio': ['Unlink', 'Desvincular'],
  'borrarAudio.action': ['Delete recording', 'Borrar la grabación'],
  'borrarAudio.gone': ['This recording no longer exists.', 'Esta grabación ya no existe.'],
  'borrarAudio.keptHint': [
    'The recording is kept with its transcript. You can delete it there at any time.',
    'La grabación se guarda con su transcripción. Puedes borrarla allí cuando quieras.',
  ],
  'borrarAudio.confirmTitle': ['Delete the recording?', '¿Borrar la grabación?'],
  'borrarAudio.confirmMessage': [
    'The recording is deleted for good. The text stays in the note.',
    'La grabación se borra para siempre. El texto se queda en la nota.',
  ],
  'borrarAudio.confirm': ['Delete', 'Borrar'],
  'borrarAudio.none': ['There is no recording to delete.', 'No hay ninguna grabación que borrar.'],
  'borrarAudio.running': ['The recording is already being deleted.', 'La grabación ya se está borrando.'],
  'borrarAudio.failed': [
    'The recording could not be deleted. Try again.',
    'No se pudo borrar la grabación. Inténtalo de nuevo.',
  ],
  'borrarAudio.done': ['The recording was deleted.', 'La grabación se ha borrado.'],
  'avisos.closeNotice': ['Close this notice', 'Cerrar este aviso'],

  // The player
  'lectura.source': ['What to hear', 'Qué escuchar'],
  'lectura.sourceRecording': ['The recording', 'La grabación'],
  'lectura.sourceVoice': ['The note, read aloud', 'La nota, leída en voz alta'],
  'liveNotice.speakersUncertain': [
    'The speakers can’t be told apart with certainty.',
    'No se puede distinguir con certeza a los hablantes.',
  ],
  'notes.audioDownload': ['Download recording', 'Descargar la grabación'],
  'notes.audioFaster': ['Faster', 'Más rápido'],
  'notes.audioLoadError': ['The recording can’t be loaded.', 'No se puede cargar la grabación.'],
  'notes.audioPendingUpload': ['The recording is still being uploaded.', 'La grabación aún se está subiendo.'],
  'notes.audioPendingUploadHint': [
    'It can be played as soon as all of it has arrived.',
    'Se podrá escuchar en cuanto haya llegado entera.',
  ],
  'notes.audioPosition': ['Position', 'Posición'],
  'notes.audioShort': ['Recording', 'Grabación'],
  'notes.audioSlower': ['Slower', 'Más lento'],
  'notes.audioSpeed': ['Speed', 'Velocidad'],
  'transcriptionNotice.positionChanged': [
    'The note has changed where this transcript belongs, so it could not be put there.',
    'La nota ha cambiado en el lugar de esta transcripción, así que no se pudo poner allí.',
  ],
  'transcriptionNotice.positionUnavailable': [
    'This note has no place for the transcript. Open the note and check its first lines.',
    'Esta nota no tiene sitio para la transcripción. Abre la nota y revisa sus primeras líneas.',
  ],
} as const satisfies TextTable;
