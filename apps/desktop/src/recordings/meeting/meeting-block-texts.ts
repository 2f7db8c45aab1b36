/** What the block of a running meeting says in its note. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Maps each text key to a pair, English first and Spanish second, so the order inside a pair
 * decides which language is which. Words in braces are places for values: `{minutes}` and `{lang}`
 * stand under the same name in both halves of their pairs, and a change to one half has to be made
 * in the other. `as const` keeps the keys and texts as literal types, and `satisfies` checks the
 * shape against `TextTable` without widening them, so a mistyped key can still be told from a real
 * one where the type of this table is used. The keys don't share one prefix, so a search for
 * `editor.meeting.` alone misses some of them, such as `meetingMute.failed`.
 */
export const meetingBlockTexts = {
  // How it goes
  'editor.meeting.starting': ['Starting', 'Iniciando'],
  'editor.meeting.recordingNow': ['Recording', 'Grabando'],
  'editor.meeting.ended': ['Recording ended', 'Grabación terminada'],
  'activity.status.paused': ['Paused', 'En pausa'],
  'liveOffline.header': ['Recording offline', 'Grabando sin conexión'],
  'editor.processing.liveMeeting': ['Live meeting', 'Reunión en vivo'],

  // Who is heard
  'editor.meeting.sourceSystemMic': ['You and the others', 'Tú y los demás'],
  'editor.meeting.sourceSystemOnly': ['Only the others', 'Solo los demás'],
  'editor.meeting.sourceMicFallback': ['Only you', 'Solo tú'],
  'editor.meeting.sourceSystemMicPreparing': ['Looking for the sound…', 'Buscando el sonido…'],
  'editor.meeting.sourceNone': ['Nobody is heard', 'No se oye a nadie'],
  'editor.meeting.sourceMicOnly': ['Everybody in the room', 'Todos en la sala'],
  'editor.meeting.micMeter': ['You', 'Tú'],
  'editor.meeting.systemMeter': ['The others', 'Los demás'],

  // What can be done
  'editor.meeting.stopInsert': ['End meeting', 'Terminar'],
  'editor.meeting.background': ['Background', 'Segundo plano'],
  'editor.meeting.maximize': ['Enlarge', 'Ampliar'],
  'editor.meeting.restorePanel': ['Make smaller', 'Reducir'],
  'editor.meeting.show': ['Show meeting', 'Mostrar reunión'],
  'editor.meeting.cancel': ['Cancel meeting', 'Cancelar reunión'],
  'editor.meeting.cancelTitle': ['Cancel the meeting?', '¿Cancelar la reunión?'],
  'editor.meeting.cancelMessage': [
    'The recording ends, and its text doesn’t go into the note. You can still bring it back later.',
    'La grabación termina y su texto no pasa a la nota. Podrás recuperarlo más adelante.',
  ],
  'editor.meeting.keepRecording': ['Keep recording', 'Seguir grabando'],

  // Screenshots
  'editor.meeting.captureMeeting': ['Screenshot', 'Captura'],
  'editor.meeting.captureMeetingHint': [
    'Put a picture of the screen into the note',
    'Añadir a la nota una imagen de la pantalla',
  ],
  'editor.meeting.screenshotBusy': ['Taking it…', 'Capturando…'],
  'editor.meeting.screenshotCaption': ['Meeting', 'Reunión'],
  'editor.meeting.screenshotAdded': ['The screenshot is in the note', 'La captura está en la nota'],
  'editor.meeting.screenshotFailed': ['The screen could not be captured.', 'No se pudo capturar la pantalla.'],
  'editor.meeting.screenshotPermission': [
    'This computer doesn’t let the app see the screen. Allow it in the system’s settings.',
    'Este equipo no deja que la aplicación vea la pantalla. Permítelo en los ajustes del sistema.',
  ],
  'editor.meeting.screenshotCancelled': ['No screen was chosen.', 'No se eligió ninguna pantalla.'],
  'editor.meeting.screenshotPortal': [
    'This computer’s desktop offers no screenshots.',
    'El escritorio de este equipo no ofrece capturas.',
  ],
  'editor.meeting.screenshotInsertFailed': [
    'The screenshot could not be put into the note. It is kept.',
    'No se pudo pasar la captura a la nota. Está guardada.',
  ],
  'editor.meeting.screenshotRetry': ['Try again', 'Intentar de nuevo'],
  'editor.meeting.screenshotDismiss': ['Close', 'Cerrar'],

  // The microphone
  'editor.meeting.micSwitch': ['Change microphone', 'Cambiar de micrófono'],
  'editor.meeting.micSwitching': ['Changing…', 'Cambiando…'],
  'editor.meeting.micSwitchFailedShort': ['It can’t be used', 'No se puede usar'],
  'editor.meeting.micTest': ['Test', 'Probar'],
  'editor.meeting.micTesting': ['Say something…', 'Di algo…'],
  'editor.meeting.micTestOk': ['You are heard', 'Se te oye'],
  'editor.meeting.micTestSilent': ['Still no sound.', 'Sigue sin sonido.'],
  'editor.meeting.micSilent': ['Your microphone gives no sound', 'Tu micrófono no da sonido'],
  'editor.meeting.micLongSilent': [
    'Your microphone has given no sound for {minutes} minutes',
    'Tu micrófono lleva {minutes} minutos sin dar sonido',
  ],
  'editor.meeting.micLongSilentHint': ['What you say isn’t recorded.', 'Lo que dices no se graba.'],
  'meetingMute.mute': ['Mute', 'Silenciar'],
  'meetingMute.muteHint': ['Don’t record what I say', 'No grabar lo que digo'],
  'meetingMute.unmute': ['Unmute', 'Activar'],
  'meetingMute.unmuteHint': ['Record what I say again', 'Volver a grabar lo que digo'],
  'meetingMute.meter': ['You, muted', 'Tú, en silencio'],
  'meetingMute.failed': [
    'Your microphone wasn’t muted, because nothing else is recorded.',
    'No se silenció tu micrófono porque no se graba nada más.',
  ],

  // The others
  'meetingOthersUnheard.message': ['The others may not be recorded.', 'Puede que no se esté grabando a los demás.'],
  'meetingOthersUnheard.hint': [
    'See that the meeting plays on this computer.',
    'Comprueba que la reunión suene en este equipo.',
  ],
  'meetingOthersUnheard.dismiss': ['Close', 'Cerrar'],
  'meetingSystemLost.message': [
    'The others haven’t been recorded for {minutes} minutes.',
    'Hace {minutes} minutos que no se graba a los demás.',
  ],
  'meetingSystemLost.hint': ['The sound of this computer is gone.', 'Se ha perdido el sonido de este equipo.'],
  'meetingSystemLost.retried': ['Trying again hasn’t helped yet.', 'Intentarlo de nuevo aún no ha funcionado.'],

  // What was said
  'editor.meeting.liveTranscript': ['What is said', 'Lo que se dice'],
  'meeting.speakers.liveHint': ['speakers can be named afterwards', 'después podrás poner nombre a los hablantes'],
  'editor.meeting.listening': ['Now', 'Ahora'],
  'scroll.toBottom': ['Back to the end', 'Volver al final'],

  // Its translation
  'editor.meeting.translation': ['Translation', 'Traducción'],
  'editor.meeting.translationEnable': ['Translate the meeting', 'Traducir la reunión'],
  'editor.meeting.translationDisable': ['Stop translating the meeting', 'Dejar de traducir la reunión'],
  'editor.meeting.translationOn': ['What is said next is translated', 'Se traduce lo que se diga ahora'],
  'editor.meeting.translationFailed': ['It can’t be translated right now', 'Ahora no se puede traducir'],
  'editor.meeting.translationDelayed': ['The translation will follow', 'La traducción llegará después'],
  'editor.meeting.translationActual': [
    'What was said stays below each translation.',
    'Lo dicho queda bajo cada traducción.',
  ],
  'editor.meeting.translateTo': ['Into', 'Al'],
  'editor.meeting.searchLanguage': ['Search for a language', 'Buscar un idioma'],
  'editor.meeting.noLanguages': ['No language is called that', 'Ningún idioma se llama así'],
  'editor.meeting.translating': ['Translating…', 'Traduciendo…'],
  'editor.meeting.translationDelayedShort': ['Translation to follow', 'Traducción pendiente'],
  'meetingTranslation.explain': ['Read what is said in your language', 'Lee en tu idioma lo que se dice'],
  'meetingTranslation.spokenOption': ['spoken', 'se habla'],
  'meetingTranslation.sameLanguage': [
    'The meeting is held in {lang}. Choose another language to translate it.',
    'La reunión es en {lang}. Elige otro idioma para traducirla.',
  ],
  'meetingTranslation.autoSame': [
    'What is said in {lang} isn’t translated.',
    'Lo que se diga en {lang} no se traduce.',
  ],
} as const satisfies TextTable;
