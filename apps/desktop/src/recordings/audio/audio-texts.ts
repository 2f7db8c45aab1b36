/** What people read about microphones: their names, why a recording didn't begin, and what becomes of one that can't be saved. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text, then the Spanish one, and both carry the same placeholders.
 * Keys ending in "Named" are put together in `named` of audio-input-options.ts, so a search for
 * the whole key doesn't find that use: "audio.input.usbMic" becomes "audio.input.usbMicNamed" when
 * a name is known, and "Studio Mic" reads "Studio Mic (USB)". Rename such a pair together, and
 * `NamedKey` with it. The `{id}` of an unnamed microphone is filled with the first eight
 * characters of its device id. `satisfies` checks the table's shape while `as const` keeps the
 * exact keys and texts in its type.
 */
export const audioTexts = {
  // Names of microphones. The system's own names are shown as they are.
  'audio.input.remoteMic': ['Microphone of another computer', 'Micrófono de otro equipo'],
  'audio.input.remoteMicNamed': ['Microphone of {name}', 'Micrófono de {name}'],
  'audio.input.bluetoothMic': ['Bluetooth microphone', 'Micrófono Bluetooth'],
  'audio.input.usbMic': ['USB microphone', 'Micrófono USB'],
  'audio.input.usbMicNamed': ['{name} (USB)', '{name} (USB)'],
  'audio.input.computerMic': ['Microphone of this computer', 'Micrófono de este equipo'],
  'settings.systemDefault': ['Default of this computer', 'Predeterminado del equipo'],
  'settings.systemDefaultNamed': ['Default of this computer: {name}', 'Predeterminado del equipo: {name}'],
  'settings.audioCommunications': ['For calls', 'Para llamadas'],
  'settings.audioCommunicationsNamed': ['For calls: {name}', 'Para llamadas: {name}'],
  'settings.audioInputUnnamed': ['Microphone {id}', 'Micrófono {id}'],

  // The microphone that the person chose
  'audio.chosenInput.choose': ['Choose a microphone', 'Elegir un micrófono'],
  'audio.chosenInput.missing': [
    'The microphone you chose isn’t connected. The default one is used instead.',
    'El micrófono que elegiste no está conectado. Se usa el predeterminado.',
  ],
  'audio.chosenInput.failed': [
    'The microphone you chose can’t be used right now. The default one is used instead.',
    'El micrófono que elegiste no se puede usar ahora. Se usa el predeterminado.',
  ],

  // Why a recording didn't begin
  'captureStart.dictation.notStarted': ['Dictation didn’t start', 'El dictado no empezó'],
  'captureStart.meeting.notStarted': ['The meeting isn’t being recorded', 'La reunión no se está grabando'],
  'captureStart.recording.notStarted': ['The recording didn’t start', 'La grabación no empezó'],
  'captureStart.unknown.detail': [
    'Something went wrong on the way. Try again.',
    'Algo salió mal por el camino. Inténtalo de nuevo.',
  ],
  'captureStart.permission.title': ['The microphone isn’t allowed', 'El micrófono no está permitido'],
  'captureStart.permission.detail': [
    'Allow the microphone for this app in the settings of your system, then try again.',
    'Permite el micrófono para esta aplicación en los ajustes del sistema e inténtalo de nuevo.',
  ],
  'captureStart.missing.title': ['No microphone was found', 'No se encontró ningún micrófono'],
  'captureStart.missing.detail': [
    'Connect one, or choose another in the settings.',
    'Conecta uno o elige otro en los ajustes.',
  ],
  'captureStart.busy.title': ['The microphone is in use', 'El micrófono está en uso'],
  'captureStart.busy.detail': [
    'Close the other app that uses it, or choose another microphone.',
    'Cierra la otra aplicación que lo usa o elige otro micrófono.',
  ],
  'captureStart.timeout.title': ['The microphone doesn’t answer', 'El micrófono no responde'],
  'captureStart.timeout.detail': [
    'Unplug it and plug it in again, or choose another one.',
    'Desconéctalo y vuelve a conectarlo, o elige otro.',
  ],
  'captureStart.noAudio.title': ['The microphone gives no sound', 'El micrófono no da sonido'],
  'captureStart.noAudio.detail': [
    'See whether it is switched on, or choose another one.',
    'Comprueba que esté encendido o elige otro.',
  ],
  'captureStart.slow.title': ['The microphone takes very long', 'El micrófono tarda demasiado'],
  'captureStart.slow.detail': ['Wait a moment, then try again.', 'Espera un momento e inténtalo de nuevo.'],

  // What becomes of a recording that can't be saved
  'captureNotice.prepareBackupFirst': [
    'This recording has no place on this computer.',
    'Esta grabación no tiene sitio en este equipo.',
  ],
  'captureNotice.saveAudioRetry': [
    'The recording couldn’t be saved whole. It is still here: try again.',
    'La grabación no se pudo guardar entera. Sigue aquí: inténtalo de nuevo.',
  ],
  'captureNotice.saveAudioBlocked': [
    'The recording couldn’t be saved on this computer. Leave the app open: until it is saved, the recording is only here.',
    'La grabación no se pudo guardar en este equipo. Deja la aplicación abierta: mientras no se guarde, la grabación solo está aquí.',
  ],
  'captureNotice.saveTextRetry': [
    'The text couldn’t be saved whole. It is still here: try again.',
    'El texto no se pudo guardar entero. Sigue aquí: inténtalo de nuevo.',
  ],
  'captureNotice.saveTextBlocked': [
    'The dictated text couldn’t be saved on this computer. Leave the app open: until it is saved, the text is only here.',
    'El texto dictado no se pudo guardar en este equipo. Deja la aplicación abierta: mientras no se guarde, el texto solo está aquí.',
  ],
  'captureNotice.onlyInMemory': [
    'Recordings can’t be saved on this computer from a browser. Each is kept in this window until it has become text.',
    'Desde un navegador no se pueden guardar grabaciones en este equipo. Cada una se queda en esta ventana hasta convertirse en texto.',
  ],
  'captureNotice.pendingFileName': ['Dictated text', 'Texto dictado'],
  'captureNotice.dictationBackupUnconfirmed': [
    'This computer didn’t confirm the file of the dictation',
    'El equipo no confirmó el archivo del dictado',
  ],
  'dictationShield.chunkNotSaved': [
    'What you say can’t be saved on this computer right now. The recording goes on, and is saved as soon as that works again.',
    'Lo que dices no se puede guardar ahora en este equipo. La grabación sigue y se guardará en cuanto vuelva a ser posible.',
  ],

  // The sound of the computer, which is the other side of a call
  'audio.system.permission': [
    'The computer’s sound isn’t allowed to be recorded.',
    'No está permitido grabar el sonido del equipo.',
  ],
  'audio.system.failed': ['The computer’s sound couldn’t be opened.', 'No se pudo abrir el sonido del equipo.'],
  'audio.system.missing': [
    'What was shared has no sound, so the others aren’t heard.',
    'Lo que se compartió no tiene sonido, así que no se oye a los demás.',
  ],
  'audio.system.ended': [
    'The computer’s sound stopped right after it began.',
    'El sonido del equipo se cortó nada más empezar.',
  ],
  'audio.system.retrying': ['Trying once more…', 'Se intenta otra vez…'],
  'audio.system.micContinues': [
    'The recording goes on with your microphone alone.',
    'La grabación sigue solo con tu micrófono.',
  ],
  'audioNotice.linuxSystemUnavailable': [
    'This computer gives no access to its sound ({detail}).',
    'Este equipo no da acceso a su sonido ({detail}).',
  ],
  'audioNotice.linuxSourceUnidentified': [
    'The computer’s sound can’t be told from another input of the same name.',
    'El sonido del equipo no se distingue de otra entrada con el mismo nombre.',
  ],
  'audioNotice.linuxOpenFailed': [
    'The computer’s sound couldn’t be opened ({detail}).',
    'No se pudo abrir el sonido del equipo ({detail}).',
  ],
  'audioNotice.systemCheckFailed': [
    'It isn’t certain that the computer’s sound is recorded.',
    'No es seguro que se esté grabando el sonido del equipo.',
  ],
  'audioNotice.splitPlayback': [
    'This computer plays through several outputs at once. Only one of them is recorded.',
    'Este equipo suena por varias salidas a la vez. Solo se graba una de ellas.',
  ],
  'audioNotice.bluetoothPrepareFailed': [
    'The headset couldn’t be made ready for a call.',
    'No se pudieron preparar los auriculares para una llamada.',
  ],
  'audioNotice.headsetHandsFree': [
    'Your headset sounds like a telephone while its microphone is in use.',
    'Tus auriculares suenan como un teléfono mientras se usa su micrófono.',
  ],

  // Both sides of a call together
  'audio.meeting.micMissing': ['The microphone gives no sound.', 'El micrófono no da sonido.'],
  'audio.meeting.mixUnavailable': [
    'This app can’t record both sides of a call here ({detail}).',
    'Aquí no se pueden grabar los dos lados de una llamada ({detail}).',
  ],
  'audio.meeting.mixSuspended': [
    'The recording of the call is on hold. Click into the app and try again.',
    'La grabación de la llamada está en espera. Haz clic en la aplicación e inténtalo de nuevo.',
  ],
  'audio.meeting.mixInactive': [
    'The recording of the call gives no sound.',
    'La grabación de la llamada no da sonido.',
  ],
  'liveMic.default': ['the default microphone', 'el micrófono predeterminado'],
  'liveMic.switched': ['The microphone is now {name}.', 'El micrófono ahora es {name}.'],

  // Notices of a meeting that is recorded
  'meetingNotice.micTitle': ['Microphone of the meeting', 'Micrófono de la reunión'],
  'meetingNotice.micNow': ['You are now heard through {name}.', 'Ahora se te oye por {name}.'],
  'meetingNotice.micGone': [
    'No microphone can be used, so you aren’t recorded. Connect another one.',
    'No se puede usar ningún micrófono, así que no se te graba. Conecta otro.',
  ],
  'meetingNotice.micBack': ['Back to {name}', 'Volver a {name}'],
  'meetingNotice.micBackDefault': ['Back to the microphone from before', 'Volver al micrófono de antes'],
  'meetingNotice.micBackHint': ['Open the meeting to switch back.', 'Abre la reunión para volver al anterior.'],
  'meetingNotice.computerAudioTitle': ['The others aren’t recorded', 'No se graba a los demás'],
  'meetingNotice.computerAudioLost': ['The computer’s sound is gone.', 'Se ha perdido el sonido del equipo.'],
  'meetingNotice.computerAudioRetryFailed': ['That didn’t help.', 'No ha funcionado.'],
  'meetingSystemLost.retrying': ['Trying again…', 'Intentándolo de nuevo…'],
  'meetingSystemLost.retry': ['Try again', 'Intentar de nuevo'],
  'meetingPaused.resume': ['Go on recording', 'Seguir grabando'],
  'meetingNoVoice.end': ['End the meeting', 'Terminar la reunión'],
  'meetingNoVoice.keep': ['Keep recording', 'Seguir grabando'],
  'audio.meeting.systemSilent': ['Meeting audio is not coming through', 'No llega el sonido de la reunión'],
  'audio.meeting.systemSilentHint': [
    'Recording continues with your microphone. Check the system audio permission and that the meeting plays on this computer.',
    'La grabación sigue con tu micrófono. Comprueba el permiso del audio del sistema y que la reunión suene en este equipo.',
  ],
} as const satisfies TextTable;
