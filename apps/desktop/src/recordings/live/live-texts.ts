/** What a live recording tells the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair, English first and Spanish second, and only the position tells the
 * languages apart, so a swapped pair still compiles. `satisfies` checks the table against
 * `TextTable` without widening it, and `as const` keeps every key and wording as a literal type.
 * Code elsewhere names a text by its key: `waitForPreviousClose` in the store hands over
 * 'captureStart.previousClosing.detail' for a close that takes longer than 30 seconds, so a key
 * must be renamed together with its uses. A placeholder such as `{minutes}` in
 * 'meetingPaused.slept' has to be spelled the same in both languages, or one of them loses the
 * number.
 */
export const liveTexts = {
  'live.title': ['Live meeting', 'Reunión en vivo'],

  // The start
  'liveNotice.sourceNoTrack': [
    'The microphone or the computer gives no sound. Choose another one, then start again.',
    'El micrófono o el equipo no dan sonido. Elige otro y empieza de nuevo.',
  ],
  'live.recovery.noAudio': [
    'No sound arrives, so nothing would be recorded. Choose another microphone.',
    'No llega ningún sonido, así que no se grabaría nada. Elige otro micrófono.',
  ],
  'live.recovery.startFailed': [
    'The sound can’t be kept on this computer, so the recording didn’t start.',
    'El sonido no se puede guardar en este equipo, así que la grabación no empezó.',
  ],
  'captureStart.previousClosing.detail': [
    'The recording before is still being saved. Try again in a moment.',
    'Todavía se está guardando la grabación anterior. Inténtalo de nuevo en un momento.',
  ],
  'liveGuard.quietWarning': [
    'Nobody has been heard yet. Check the microphone.',
    'Todavía no se ha oído a nadie. Revisa el micrófono.',
  ],

  // What is recorded
  'liveMic.lost': [
    'The microphone is gone. The recording looks for another one.',
    'Se perdió el micrófono. La grabación busca otro.',
  ],
  'audio.meeting.micLost': [
    'You aren’t being recorded: the microphone is gone. The others still are.',
    'No se te está grabando: se perdió el micrófono. A los demás sí.',
  ],
  'audio.meeting.systemLost': [
    'The others aren’t being recorded: the sound of this computer is gone. You still are.',
    'No se está grabando a los demás: se perdió el sonido de este equipo. A ti sí.',
  ],
  'audio.meeting.sourcesLost': [
    'Nothing is being recorded: there is no sound left.',
    'No se está grabando nada: ya no hay sonido.',
  ],
  'meetingMute.systemLost': [
    'The others aren’t being recorded, and your microphone is muted.',
    'No se está grabando a los demás y tu micrófono está silenciado.',
  ],
  'meetingMute.nothingRecorded': [
    'Nothing is being recorded. Unmute your microphone to go on.',
    'No se está grabando nada. Activa tu micrófono para seguir.',
  ],

  // The text
  'liveOffline.reconnecting': [
    'The connection broke. The recording goes on, and its text will follow.',
    'Se ha cortado la conexión. La grabación sigue y su texto llegará después.',
  ],
  'liveOffline.deferred': [
    'What is said can’t be written down now. The recording goes on, and its text follows at the end.',
    'Ahora no se puede escribir lo que se dice. La grabación sigue y su texto llegará al final.',
  ],
  'liveOffline.recovering': ['Writing down what is missing…', 'Escribiendo lo que falta…'],
  'liveNotice.realtimeLost': [
    'The connection broke. The recording goes on, and its text will follow.',
    'Se ha cortado la conexión. La grabación sigue y su texto llegará después.',
  ],
  'liveNotice.sendFailed': [
    'What is said could not be sent. The recording goes on, and its text will follow.',
    'No se pudo enviar lo que se dice. La grabación sigue y su texto llegará después.',
  ],
  'liveNotice.textFailed': [
    'What is said couldn’t be written down at once.',
    'Lo que se dice no se pudo escribir en el momento.',
  ],
  'meetingTextPaused.title': ['Nothing is being written down', 'No se está escribiendo nada'],
  'meetingTextPaused.silence': [
    'Nobody speaks, so nothing is written down. The recording goes on.',
    'Nadie habla, así que no se escribe nada. La grabación sigue.',
  ],
  'meetingTextPaused.sound': [
    'Something is heard, but no speech, so nothing is written down. The recording goes on.',
    'Se oye algo, pero no voces, así que no se escribe nada. La grabación sigue.',
  ],
  'meetingTextPaused.resume': ['Write it down', 'Escribirlo'],
  'editor.meeting.translationTurnFailed': [
    'A part of the conversation could not be translated. It stays as it was said.',
    'Una parte de la conversación no se pudo traducir. Queda como se dijo.',
  ],
  'editor.meeting.translationDrainTimeout': [
    'The last words could not be translated in time. They stay as they were said.',
    'Las últimas palabras no se pudieron traducir a tiempo. Quedan como se dijeron.',
  ],

  // Pauses
  'live.pauseUnconfirmed': [
    'The last words before the pause may be missing. They follow at the end.',
    'Puede que falten las últimas palabras antes de la pausa. Llegarán al final.',
  ],
  'liveResume.failed': ['The recording couldn’t go on', 'La grabación no pudo seguir'],
  'meetingPaused.slept': [
    'The recording is paused: this computer slept for {minutes} minutes.',
    'La grabación está en pausa: este equipo estuvo {minutes} minutos en suspensión.',
  ],
  'meetingPaused.otherDevice': [
    'The recording is paused, because another device records.',
    'La grabación está en pausa porque graba otro dispositivo.',
  ],
  'meetingPaused.quitCanceled': [
    'The recording was paused for closing the app, and is still paused.',
    'La grabación se pausó para cerrar la aplicación y sigue en pausa.',
  ],
  'meetingPaused.detail': ['Go on when you are ready.', 'Sigue cuando quieras.'],

  // The end
  'liveNotice.savedLocallyUnconfirmed': [
    'The last words may be missing in the text. Their sound is kept on this computer.',
    'Puede que falten las últimas palabras en el texto. Su sonido queda en este equipo.',
  ],
  'liveNotice.sessionEndedUnconfirmed': [
    'The recording has ended, and not all of it may be saved.',
    'La grabación ha terminado y puede que no se haya guardado entera.',
  ],

  // The note
  'live.autoSave.periodic': [
    'The text of the recording couldn’t be saved for now',
    'El texto de la grabación no se pudo guardar por ahora',
  ],
  'live.autoSave.final': [
    'The text of the recording couldn’t be saved in a note',
    'El texto de la grabación no se pudo guardar en una nota',
  ],
  'liveNotice.localUntilSignIn': [
    'The text stays on this computer until its account signs in again.',
    'El texto queda en este equipo hasta que su cuenta vuelva a iniciar sesión.',
  ],
} as const satisfies TextTable;
