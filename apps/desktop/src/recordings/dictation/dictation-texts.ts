/** The words around dictation: from the microphone to the text, and what becomes of a recording that brought none. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair, English first and Spanish second, so swapping the two would show people
 * the wrong language. `as const satisfies TextTable` checks the shape yet keeps the literal keys
 * in the type. Code elsewhere asks for these texts by key: the cancelled-dictation history uses
 * 'dictation.cancelNotInHistory', and making text of saved sound uses many of the
 * 'transcriptionNotice' ones. A placeholder must be spelled alike in both languages and match the
 * field that the caller passes: `{status}` receives the HTTP status, so a 404 reads "could not be
 * loaded (404)". Several texts promise that a recording is kept, so use them just where that
 * holds.
 */
export const dictationTexts = {
  'dictation.title': ['Dictation', 'Dictado'],

  // Who may record
  'captureNotice.unlockToResume': [
    'Unlock this computer to go on dictating.',
    'Desbloquea este equipo para seguir dictando.',
  ],
  'captureNotice.takenSaved': [
    'Another device records now. What you say here is still recorded, and becomes text when you stop.',
    'Ahora graba otro dispositivo. Lo que dices aquí se sigue grabando y será texto cuando termines.',
  ],
  'captureNotice.heldElsewhereSaved': [
    'Another device records now. Your recording is saved here: try again once that one has finished.',
    'Ahora graba otro dispositivo. Tu grabación está guardada aquí: inténtalo de nuevo cuando termine.',
  ],
  'captureNotice.pauseFailedSave': [
    'The dictation could not be paused, so it was stopped. What you said becomes text.',
    'El dictado no se pudo pausar, así que se detuvo. Lo que dijiste pasará a texto.',
  ],
  'captureNotice.unattendedStopped': [
    'Nobody answered for a while, so the dictation was stopped. What was said becomes text.',
    'Nadie respondió durante un rato, así que el dictado se detuvo. Lo que se dijo pasará a texto.',
  ],

  // While somebody speaks
  'dictationShield.micLost': [
    'The microphone stopped. What you said until then becomes text.',
    'El micrófono se ha parado. Lo que dijiste hasta entonces pasará a texto.',
  ],
  'realtimeRecordingOnly.dictation': [
    'Your words can’t be shown while you speak. They are recorded, and become text when you stop.',
    'Tus palabras no se pueden mostrar mientras hablas. Se graban y serán texto cuando termines.',
  ],

  // Nothing to write down
  'dictation.voice.noVoiceTitle': ['Nobody was heard', 'No se oyó a nadie'],
  'dictation.voice.silent': ['The microphone gave only silence.', 'El micrófono solo dio silencio.'],
  'dictation.voice.sound': ['There was sound, but no voice in it.', 'Había sonido, pero ninguna voz.'],
  'dictation.voice.emptyTitle': ['No words were understood', 'No se entendió ninguna palabra'],
  'dictation.voice.transcribeAnyway': ['Transcribe anyway', 'Transcribir de todos modos'],
  'dictation.voice.retryFailed': [
    'The saved recording could not be made into text. It is still there.',
    'La grabación guardada no se pudo pasar a texto. Sigue ahí.',
  ],

  // Text that doesn't come
  'dictation.recordingKept': ['What you said is kept.', 'Lo que dijiste está guardado.'],
  'dictationShield.stillProcessing': [
    'Your dictation is still being written down. Try again in a moment.',
    'Tu dictado aún se está escribiendo. Inténtalo de nuevo en un momento.',
  ],
  'localSttFlow.cleanupFailed': [
    'The text stays as it was spoken: it could not be tidied up.',
    'El texto queda como se dijo: no se pudo corregir.',
  ],
  'transcriptionNotice.stopCommandFailed': [
    'The end of the recording could not be cut off, so it was not sent.',
    'No se pudo cortar el final de la grabación, así que no se envió.',
  ],
  'transcriptionNotice.stopCommandTooLong': [
    'The recording is too long to cut off its end.',
    'La grabación es demasiado larga para cortar su final.',
  ],

  'dictation.cancelNotInHistory': [
    'The cancelled dictation could not be added to your history.',
    'No se pudo añadir el dictado cancelado a tu historial.',
  ],

  // Recordings that were saved
  'transcriptionNotice.signInRecovery': [
    'Sign in to make text of this recording.',
    'Inicia sesión para pasar esta grabación a texto.',
  ],
  'transcriptionNotice.recordingGoneFromDisk': [
    'This recording is no longer on this computer.',
    'Esta grabación ya no está en este equipo.',
  ],
  'transcriptionNotice.recordingEmpty': ['This recording holds no sound.', 'Esta grabación no tiene sonido.'],
  'transcriptionNotice.savedAudioNoText': [
    'No words were understood in this recording. It is still there.',
    'No se entendió ninguna palabra en esta grabación. Sigue ahí.',
  ],
  'transcriptionNotice.noAudioToTranscribe': [
    'There is no recording to make text of.',
    'No hay ninguna grabación que pasar a texto.',
  ],
  'transcriptionNotice.audioLoadFailed': [
    'The recording could not be loaded ({status}).',
    'No se pudo cargar la grabación ({status}).',
  ],
  'transcriptionNotice.emptyAudio': ['The recording holds no sound.', 'La grabación no tiene sonido.'],
  'transcriptionNotice.noTextAudioKept': [
    'No words were understood. The recording is kept.',
    'No se entendió ninguna palabra. La grabación se conserva.',
  ],
} as const satisfies TextTable;
