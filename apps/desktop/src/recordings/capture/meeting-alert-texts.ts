/** What notifications of the system say about a running meeting. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Keys must match what `raiseMeetingAlert` builds from a kind: `diskFull` is looked up as
 * `meetingAlert.diskFull.title` and `meetingAlert.diskFull.body`. A kind added to `MeetingAlert`
 * therefore needs both entries here, and a renamed one has to change in both places. Each pair
 * holds the English text first and the Spanish one second, so the order carries the language and
 * must not be swapped. `as const` keeps the keys and texts as literal types, while `satisfies`
 * checks the shape against `TextTable` without widening them. Kinds that differ only in whether
 * sound is still recorded, such as `hiddenToTray` and `hiddenToTrayPaused`, have texts of their
 * own, because one wording would be untrue for the other state.
 */
export const meetingAlertTexts = {
  'meetingAlert.inputLost.title': ['The meeting lost its microphone', 'La reunión perdió el micrófono'],
  'meetingAlert.inputLost.body': [
    'You aren’t being recorded. Connect the microphone again, or choose another one.',
    'No se te está grabando. Vuelve a conectar el micrófono o elige otro.',
  ],
  'meetingAlert.inputPaused.title': ['The recording is paused', 'La grabación está en pausa'],
  'meetingAlert.inputPaused.body': [
    'There is no sound to record. It goes on as soon as a microphone is there.',
    'No hay sonido que grabar. Seguirá en cuanto haya un micrófono.',
  ],
  'meetingAlert.systemLost.title': ['The others aren’t being recorded', 'No se está grabando a los demás'],
  'meetingAlert.systemLost.body': [
    'The sound of this computer is gone. The recording goes on with your microphone.',
    'Se perdió el sonido de este equipo. La grabación sigue con tu micrófono.',
  ],
  'meetingAlert.systemLostMuted.title': ['Nothing is being recorded', 'No se está grabando nada'],
  'meetingAlert.systemLostMuted.body': [
    'The sound of this computer is gone and your microphone is muted. Unmute it to go on recording.',
    'Se perdió el sonido de este equipo y tu micrófono está silenciado. Actívalo para seguir grabando.',
  ],
  'meetingAlert.suspended.title': ['The recording is paused', 'La grabación está en pausa'],
  'meetingAlert.suspended.body': [
    'This computer is going to sleep. The recording goes on when it wakes.',
    'El equipo va a entrar en suspensión. La grabación seguirá cuando despierte.',
  ],
  'meetingAlert.slept.title': ['The meeting is still paused', 'La reunión sigue en pausa'],
  'meetingAlert.slept.body': [
    'This computer slept for a while. Open the meeting to go on recording.',
    'El equipo estuvo un rato en suspensión. Abre la reunión para seguir grabando.',
  ],
  'meetingAlert.otherDevice.title': ['Another device is recording now', 'Ahora graba otro dispositivo'],
  'meetingAlert.otherDevice.body': [
    'Nothing is being written down on this one. Open the meeting to take it back.',
    'En este no se está escribiendo nada. Abre la reunión para recuperarla.',
  ],
  'meetingAlert.diskFull.title': ['The sound can’t be saved', 'El sonido no se puede guardar'],
  'meetingAlert.diskFull.body': [
    'Make room on the disk of this computer. The text of the meeting goes on.',
    'Libera espacio en el disco de este equipo. El texto de la reunión sigue.',
  ],
  'meetingAlert.resumeFailed.title': ['The recording couldn’t go on', 'La grabación no pudo seguir'],
  'meetingAlert.resumeFailed.body': [
    'The meeting is still paused. Open it to try again.',
    'La reunión sigue en pausa. Ábrela para intentarlo de nuevo.',
  ],
  'meetingAlert.hiddenToTray.title': ['The meeting is still being recorded', 'La reunión se sigue grabando'],
  'meetingAlert.hiddenToTray.body': [
    'The window is hidden, and the recording goes on.',
    'La ventana está oculta y la grabación sigue.',
  ],
  'meetingAlert.hiddenToTrayPaused.title': ['The meeting is paused', 'La reunión está en pausa'],
  'meetingAlert.hiddenToTrayPaused.body': [
    'The window is hidden, and nothing is being recorded.',
    'La ventana está oculta y no se está grabando nada.',
  ],
  'meetingAlert.quitPaused.title': ['The meeting is still paused', 'La reunión sigue en pausa'],
  'meetingAlert.quitPaused.body': [
    'The app stays open. Open the meeting to go on recording.',
    'La aplicación sigue abierta. Abre la reunión para seguir grabando.',
  ],
  'meetingAlert.stopped.title': ['The meeting has stopped', 'La reunión se detuvo'],
  'meetingAlert.stopped.body': [
    'It is no longer being recorded. Open it to see what was kept.',
    'Ya no se está grabando. Ábrela para ver lo que se conservó.',
  ],
} as const satisfies TextTable;
