/** The words of work in the background. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds English first and Spanish second, and a placeholder such as {name} has to stand
 * in both. The const assertion keeps the keys literal, while satisfies checks the table's shape.
 * Some entries are more than display text: processErrorText compares errors with the words of
 * 'transcribe.failed' and 'editor.processing.failed', so after rewording, an error stored in the
 * old words is shown as it is. The words of 'processes.stalledNoSignal' also go to the backend
 * through processRowToArgs. The 'activity.origin…' keys are put together in originReasonKey, so a
 * search for the full key doesn't find that use.
 */
export const processTexts = {
  'processes.stageDictationHotkey': ['Starting with the shortcut', 'Empezando con el atajo'],
  'processes.stageDictationButton': ['Starting', 'Empezando'],
  'processes.stageLiveListening': ['Listening', 'Escuchando'],
  'processes.stageDictationRecording': ['Recording', 'Grabando'],
  'processes.stageDictationPaused': ['Recording paused', 'Grabación en pausa'],
  'processes.stageDictationEncoding': ['Preparing the audio', 'Preparando el audio'],
  'processes.stageDictationUploading': ['Sending the audio', 'Enviando el audio'],
  'processes.stageDictationTranscribing': ['Transcribing', 'Transcribiendo'],
  'processes.stageDictationPasting': ['Inserting the text', 'Insertando el texto'],
  'processes.stageDictationFailed': ['Dictation failed', 'El dictado ha fallado'],
  'processes.stageDictationCanceled': ['Dictation cancelled', 'Dictado cancelado'],
  'processes.stageImporting': ['Importing', 'Importando'],
  'processes.stageTranslating': ['Translating', 'Traduciendo'],

  'processes.interruptedOnClose': [
    'Interrupted, because the app was closed.',
    'Se interrumpió porque se cerró la aplicación.',
  ],
  'processes.dictationKept': [
    'The app was closed while you dictated. What you said is kept, and can still become text.',
    'La aplicación se cerró mientras dictabas. Lo que dijiste está guardado y aún se puede pasar a texto.',
  ],
  'processes.forceEndedByUser': ['You ended this.', 'Lo terminaste tú.'],
  'processes.stalledNoSignal': [
    'Nothing has been heard of this for too long.',
    'Hace demasiado tiempo que no hay noticias de esto.',
  ],
  'processes.dictationDidNotStart': [
    'The dictation didn’t start, so nothing was recorded.',
    'El dictado no llegó a empezar, así que no se grabó nada.',
  ],
  'processes.notKept': [
    'There is no room on this device to keep the list of what runs in the background. The work itself goes on.',
    'En este dispositivo no hay sitio para guardar la lista de lo que se hace en segundo plano. El trabajo continúa.',
  ],
  'editor.processing.failed': ['This could not be finished.', 'No se pudo terminar.'],

  'transcribe.stageWaiting': ['Waiting', 'En espera'],
  'transcribe.completed': ['Transcribed', 'Transcrito'],
  'transcribe.failed': ['The transcription failed', 'La transcripción ha fallado'],
  'transcribe.quality.speech_window_unrecovered': ['Transcribed with a gap', 'Transcrito con un hueco'],
  'transcribe.quality.repetitive_text_detected': ['Transcribed with repetitions', 'Transcrito con repeticiones'],
  'transcribe.quality.notice.speech_window_unrecovered': [
    'Part of “{name}” could not be transcribed. Listen to the recording where the text breaks off.',
    'Una parte de «{name}» no se pudo transcribir. Escucha la grabación donde se corta el texto.',
  ],
  'transcribe.quality.notice.repetitive_text_detected': [
    'The transcript of “{name}” repeats itself in places. Check it against the recording.',
    'La transcripción de «{name}» se repite en algunos puntos. Compárala con la grabación.',
  ],
  'transcribe.quality.inNote.speech_window_unrecovered': [
    'Part of the recording could not be transcribed.',
    'Una parte de la grabación no se pudo transcribir.',
  ],
  'transcribe.quality.inNote.repetitive_text_detected': [
    'This transcript may repeat itself in places.',
    'Esta transcripción puede repetirse en algunos puntos.',
  ],

  'tasks.projectInbox': ['Inbox', 'Bandeja de entrada'],
  'activity.originMissing': [
    'This didn’t begin anywhere that could be opened.',
    'Esto no empezó en ningún lugar que se pueda abrir.',
  ],
  'activity.originDeleted': [
    'The place where this began has been deleted.',
    'El lugar donde empezó esto se ha eliminado.',
  ],
  'activity.originArchived': [
    'The place where this began is in the archive.',
    'El lugar donde empezó esto está en el archivo.',
  ],
  'activity.originForbidden': [
    'You don’t have access to the place where this began.',
    'No tienes acceso al lugar donde empezó esto.',
  ],
  'activity.originUnavailable': [
    'The place where this began can’t be opened right now.',
    'El lugar donde empezó esto no se puede abrir en este momento.',
  ],
} as const satisfies TextTable;
