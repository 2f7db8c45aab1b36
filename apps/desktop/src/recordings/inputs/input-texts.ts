/** What the person reads of microphones and of the computer’s sound while they record. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Holds the English and then the Spanish wording for the warnings about recorded sound, looked up
 * by key. Names in braces are filled by the caller under the same name, as warnOfLongSilence does
 * with name and minutes, so both languages need the same ones. The warnings join some entries:
 * meetingLinkWatch.maybe is followed by a space and a hint, which is why both are full sentences.
 * Titles such as meetingLinkWatch.noSound carry no full stop, because warnOfSilentSystem adds one
 * when it puts title and body into one message. The closing satisfies checks the shape yet keeps
 * the keys literal, and the health tests compare several English texts word for word.
 */
export const inputTexts = {
  // The microphone's name
  'editor.meeting.micUnnamed': ['The microphone', 'El micrófono'],
  'editor.meeting.micDefaultNamed': ['{name} (default)', '{name} (predeterminado)'],

  // Another microphone
  'editor.meeting.micSwitchFallback': [
    'That microphone can’t be used right now. The recording goes on with {name}.',
    'Ese micrófono no se puede usar ahora. La grabación sigue con {name}.',
  ],
  'editor.meeting.micSwitchFailedPaused': [
    'That microphone can’t be used right now. Choose another one, then go on recording.',
    'Ese micrófono no se puede usar ahora. Elige otro y sigue grabando.',
  ],
  'audio.input.switched': [
    'Your microphone gave no sound. You are now heard through {name}.',
    'Tu micrófono no daba sonido. Ahora se te oye por {name}.',
  ],
  'audio.input.another': ['another microphone', 'otro micrófono'],

  // A microphone that gives nothing
  'audio.meeting.micSilentNamed': ['No sound comes from {name}', 'No llega sonido de {name}'],
  'audio.meeting.micSilentHint': [
    'You may not be recorded. See whether it is switched on, or choose another one in the meeting.',
    'Puede que no se te esté grabando. Comprueba que esté encendido o elige otro en la reunión.',
  ],
  'audio.meeting.micLongSilent': [
    'No sound has come from {name} for {minutes} minutes',
    'Hace {minutes} minutos que no llega sonido de {name}',
  ],
  'audio.meeting.micLongSilentHint': [
    'What is said there isn’t recorded. Choose another microphone in the meeting.',
    'Lo que se dice ahí no se graba. Elige otro micrófono en la reunión.',
  ],
  'audio.meeting.micLongSilentTitle': ['Your microphone is silent', 'Tu micrófono está en silencio'],
  'audio.meeting.micLongSilentBody': [
    'No sound has come from {name} for {minutes} minutes. Open the meeting to choose another one.',
    'Hace {minutes} minutos que no llega sonido de {name}. Abre la reunión para elegir otro.',
  ],

  // The computer's sound, and with it the others
  'meetingLinkWatch.noSound': ['The others can’t be heard yet', 'Todavía no se oye a los demás'],
  'meetingLinkWatch.maybe': [
    'Maybe the meeting in {app} hasn’t begun, or you haven’t joined it.',
    'Puede que la reunión de {app} no haya empezado o que no te hayas unido.',
  ],
  'meetingLinkWatch.noSoundHint': [
    'Otherwise, see that it plays on this computer.',
    'Si no es así, comprueba que suene en este equipo.',
  ],
  'meetingLinkWatch.neverHeard': [
    'Nothing has been heard for {minutes} minutes',
    'Hace {minutes} minutos que no se oye nada',
  ],
  'meetingLinkWatch.neverHeardHint': [
    'If it isn’t taking place, end the recording.',
    'Si no se celebra, termina la grabación.',
  ],
  'meetingOthersUnheard.title': ['The others may not be recorded', 'Puede que no se esté grabando a los demás'],
  'meetingOthersUnheard.noticeBody': [
    'Only you have been heard for a while. See that the meeting plays on this computer.',
    'Desde hace un rato solo se te oye a ti. Comprueba que la reunión suene en este equipo.',
  ],
  'meetingSystemLost.noticeBody': [
    'The sound of this computer is gone. Open the meeting to try again.',
    'Se perdió el sonido de este equipo. Abre la reunión para intentarlo de nuevo.',
  ],
  'meetingSystemLost.retryFailed': [
    'The sound of this computer couldn’t be recorded again.',
    'No se pudo volver a grabar el sonido de este equipo.',
  ],

  // Nobody speaks
  'meetingNoVoice.message': ['Nobody has spoken for {minutes} minutes', 'Hace {minutes} minutos que nadie habla'],
  'meetingNoVoice.detail': [
    'The meeting is still being recorded. Is it over?',
    'La reunión se sigue grabando. ¿Ha terminado?',
  ],
  'meetingAlert.noVoice.title': ['Is the meeting over?', '¿Ha terminado la reunión?'],
  'meetingAlert.noVoice.body': [
    'Nobody has spoken for {minutes} minutes, and it is still being recorded.',
    'Hace {minutes} minutos que nadie habla y se sigue grabando.',
  ],

  // Dictation
  'dictation.micQuiet.named': ['{name} hardly hears you', '{name} apenas te oye'],
  'dictation.micSilent.hint': [
    'Speak closer to it, or choose another microphone.',
    'Habla más cerca o elige otro micrófono.',
  ],
  'dictation.voiceElsewhere.notice': ['Your voice is heard by {name}', 'Tu voz se oye por {name}'],
  'dictation.voiceElsewhere.hint': [
    'You are dictating into another microphone. Change to this one to be understood.',
    'Estás dictando por otro micrófono. Cambia a este para que se te entienda.',
  ],
} as const satisfies TextTable;
