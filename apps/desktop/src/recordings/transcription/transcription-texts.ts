/** The words of recordings that become text. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key has its English text first and its Spanish one second; swapping them would still fit a
 * pair of strings. Names in braces are places for values and must be the same in both languages:
 * with 2, 5 and 10, `transcribe.retryEvent` reads “Attempt 2 of 5 follows in 10 s.” Other code
 * uses the keys as values: `editor.meeting.separateSaving` is also a stage of the speaker work, so
 * a key can't be renamed here alone. `as const satisfies` checks the table's shape and still keeps
 * the exact keys and texts in its type.
 */
export const transcriptionTexts = {
  'transcribe.stageExtracting': ['Taking the sound out of the film', 'Sacando el sonido del vídeo'],
  'transcribe.stageOpeningLink': ['Opening the link', 'Abriendo el enlace'],
  'transcribe.stageDownloading': ['Downloading', 'Descargando'],
  'transcribe.stageSending': ['Sending the recording', 'Enviando la grabación'],
  'transcribe.stageUploading': ['Sending the recording', 'Enviando la grabación'],
  'transcribe.stageQueued': ['Waiting for its turn', 'Esperando su turno'],
  'transcribe.stageProcessing': ['Transcribing', 'Transcribiendo'],
  'transcribe.stageFinalizing': ['Fetching the text', 'Recogiendo el texto'],
  'transcribe.stageSaving': ['Saving the text', 'Guardando el texto'],
  'transcribe.stageReconnecting': ['Reconnecting', 'Reconectando'],
  'transcribe.paused': ['Paused', 'En pausa'],
  'transcribe.waitingNetwork': ['Waiting for the connection', 'Esperando la conexión'],
  'processes.filter.canceled': ['Cancelled', 'Cancelado'],
  'transcribe.retryEvent': [
    'No connection. Attempt {n} of {total} follows in {seconds} s.',
    'Sin conexión. El intento {n} de {total} será dentro de {seconds} s.',
  ],
  'transcribe.pauseWaitUpload': [
    'The recording is being sent. You can pause as soon as all of it has arrived.',
    'La grabación se está enviando. Podrás ponerla en pausa en cuanto haya llegado entera.',
  ],
  'transcribe.interruptedRecoverable': [
    'The transcription was interrupted. You can resume it.',
    'La transcripción se interrumpió. Puedes reanudarla.',
  ],
  'trabajos.deliveryInterrupted': [
    'The text is ready, but the app was closed before it was in its place.',
    'El texto está listo, pero la aplicación se cerró antes de que estuviera en su sitio.',
  ],
  'transcribe.fileNotKept': [
    'The app was closed before it had a copy of this file. Choose it again.',
    'La aplicación se cerró antes de tener una copia de este archivo. Elígelo de nuevo.',
  ],

  'mediaBatch.noSpeech': ['Nobody speaks in this recording.', 'Nadie habla en esta grabación.'],
  'mediaBatch.noSpeechNotice': [
    'Nobody speaks in this recording, so there is no text.',
    'Nadie habla en esta grabación, así que no hay texto.',
  ],

  'transcriptionNotice.accountChangedReselect': [
    'Somebody else has signed in since you chose this file. Choose it again.',
    'Otra persona ha iniciado sesión desde que elegiste este archivo. Elígelo de nuevo.',
  ],
  'transcriptionNotice.prepareNeedsUpdatedApp': [
    'Files can be transcribed in the desktop app, in its latest version.',
    'Los archivos se pueden transcribir en la aplicación de escritorio, en su última versión.',
  ],
  'transcriptionNotice.localKeepUnavailable': [
    'This version of the app can’t keep files for transcription. Update it.',
    'Esta versión de la aplicación no puede guardar archivos para transcribirlos. Actualízala.',
  ],
  'transcriptionNotice.prepareUnavailableUpdate': [
    'This version of the app can’t prepare files for transcription. Update it.',
    'Esta versión de la aplicación no puede preparar archivos para transcribirlos. Actualízala.',
  ],
  'transcriptionNotice.localReadUnavailable': [
    'This version of the app can’t read the recording again. Update it.',
    'Esta versión de la aplicación no puede volver a leer la grabación. Actualízala.',
  ],
  'transcriptionNotice.checkpointReadFailed': [
    'The list of your transcriptions can’t be read. What runs now goes on, but may be lost when you close the app.',
    'No se puede leer la lista de tus transcripciones. Lo que está en marcha continúa, pero puede perderse al cerrar la aplicación.',
  ],
  'transcriptionNotice.checkpointWriteFailed': [
    'The list of your transcriptions can’t be saved. What runs now goes on, but may be lost when you close the app.',
    'No se puede guardar la lista de tus transcripciones. Lo que está en marcha continúa, pero puede perderse al cerrar la aplicación.',
  ],
  'transcriptionNotice.corruptKeepFailed': [
    'The list of your transcriptions is damaged, and no copy of it can be kept.',
    'La lista de tus transcripciones está dañada y no se puede guardar una copia.',
  ],
  'transcriptionNotice.readOnlyNote': [
    'The vault of this note can’t be written to now. Connect it and resume.',
    'Ahora no se puede escribir en el vault de esta nota. Conéctalo y reanuda.',
  ],
  'transcriptionNotice.noteInTrash': [
    'The note of this transcript is in the trash. Restore it and resume.',
    'La nota de esta transcripción está en la papelera. Restáurala y reanuda.',
  ],
  'transcriptionNotice.noteUnavailableActivity': [
    'The note of this transcript no longer exists.',
    'La nota de esta transcripción ya no existe.',
  ],
  'draftState.openSourceToSave': [
    'Open the task or the card for which this was recorded, and resume.',
    'Abre la tarea o la ficha para la que se grabó esto y reanuda.',
  ],

  // After a meeting: its missing words
  'meetingInterrupted.title': [
    'The recording stopped after {minutes} min.',
    'La grabación se detuvo a los {minutes} min.',
  ],
  'meetingInterrupted.detail': ['What was heard until then is here.', 'Aquí está lo que se oyó hasta entonces.'],
  'meetingInterrupted.retranscribe': ['Transcribe the recording again', 'Transcribir la grabación de nuevo'],
  'meetingInterrupted.dismiss': ['Close', 'Cerrar'],
  'liveOffline.stoppedAt': [
    'The recording stopped after {minutes} min, at {time}.',
    'La grabación se detuvo a los {minutes} min, a las {time}.',
  ],
  'liveOffline.reason.microphone': ['The microphone was lost.', 'Se perdió el micrófono.'],
  'liveOffline.reason.other': ['It ended by itself.', 'Terminó por sí sola.'],
  'liveOffline.audioSaved': [
    'The sound of these {minutes} min is saved.',
    'El sonido de esos {minutes} min está guardado.',
  ],
  'liveOffline.audioUnconfirmed': [
    'Perhaps not all of its sound is saved.',
    'Puede que no se haya guardado todo el sonido.',
  ],
  'liveOffline.missingText': ['Text of {minutes} min is missing.', 'Falta el texto de {minutes} min.'],
  'liveOffline.retryMissing': ['Try again', 'Intentar de nuevo'],
  'liveOffline.retrying': ['Transcribing…', 'Transcribiendo…'],
  'liveOffline.gapFailed': [
    'Some of the meeting’s missing text could not be transcribed.',
    'No se pudo transcribir parte del texto que falta de la reunión.',
  ],
  'liveOffline.cutUnavailable': [
    'Missing text can be transcribed in the desktop app, in its latest version.',
    'El texto que falta se puede transcribir en la aplicación de escritorio, en su última versión.',
  ],

  // After a meeting: who said what
  'editor.meeting.separate': ['Tell the speakers apart', 'Distinguir a los hablantes'],
  'editor.meeting.separateRetry': ['Tell the speakers apart again', 'Volver a distinguir a los hablantes'],
  'editor.meeting.separatePreparing': ['Preparing the recording…', 'Preparando la grabación…'],
  'editor.meeting.separateUploading': ['Sending the recording…', 'Enviando la grabación…'],
  'editor.meeting.separateProcessing': ['Telling the speakers apart…', 'Distinguiendo a los hablantes…'],
  'editor.meeting.separateSaving': ['Writing down who said what…', 'Anotando quién dijo qué…'],
  'editor.meeting.separateWaiting': [
    'The speakers of a meeting are told apart. You will see them once its transcript is open and can be changed.',
    'Ya se distingue a los hablantes de una reunión. Los verás cuando su transcripción esté abierta y se pueda cambiar.',
  ],
  'editor.meeting.separateInterrupted': [
    'The transcript has changed or is locked, or somebody signed out.',
    'La transcripción ha cambiado o está bloqueada, o alguien cerró la sesión.',
  ],
  'editor.meeting.separateKept': ['The text stays as it is.', 'El texto queda como está.'],
  'meeting.speakers.unplacedOne': ['It isn’t certain who speaks in one turn.', 'No es seguro quién habla en un turno.'],
  'meeting.speakers.unplacedMany': [
    'It isn’t certain who speaks in {count} turns.',
    'No es seguro quién habla en {count} turnos.',
  ],

  'localSttFlow.unavailable': [
    'The speech engine of this computer can’t take this recording.',
    'El motor de voz de este equipo no puede con esta grabación.',
  ],
  'localSttFlow.cloudDisabled': [
    'You chose not to send recordings to the cloud, and this computer can’t transcribe this one.',
    'Elegiste no enviar grabaciones a la nube, y este equipo no puede transcribir esta.',
  ],
  'localSttFlow.chooseLanguage': [
    'Choose the spoken language: this computer can’t detect it.',
    'Elige el idioma hablado: este equipo no puede detectarlo.',
  ],
  'localSttFlow.usualLanguage': [
    'This computer can’t detect the language, so it expects {language}.',
    'Este equipo no puede detectar el idioma, así que espera {language}.',
  ],
  'localSttFlow.local': ['Transcribed on this computer', 'Transcrito en este equipo'],
  'localSttFlow.cloud': ['Transcribed in the cloud', 'Transcrito en la nube'],
  'localSttFlow.cleanup': ['Text tidied up', 'Texto corregido'],
} as const satisfies TextTable;
