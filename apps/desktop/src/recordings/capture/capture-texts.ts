/** What captures of the microphone tell the person: who else records, whether somebody is still there, what went wrong. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key has its English text first and its Spanish one second. `as const` keeps the keys and
 * texts as literal types, while `satisfies` checks the table's shape without widening them. A
 * placeholder such as `{duration}` has to be spelled alike in both languages. The lease code picks
 * some of these by outcome: `takeoverUnavailable` where the host can't show a question,
 * `takeoverCanceled` when the person declines, `takeoverUnanswered` when the question times out,
 * and `finishActive` when an answer brings no lease and the capture isn't already active here.
 * These become error messages shown to the person, so each has to make sense on its own.
 */
export const captureTexts = {
  // Another device of the account records
  'captureNotice.takeoverTitle': ['Another device is recording', 'Otro dispositivo está grabando'],
  'captureNotice.takeoverMessage': [
    'If you record here, the other device pauses its recording.',
    'Si grabas aquí, el otro dispositivo pausará su grabación.',
  ],
  'captureNotice.takeoverConfirm': ['Record here', 'Grabar aquí'],
  'captureNotice.takeoverUnavailable': [
    'Another device is recording. Stop it there, then start here.',
    'Otro dispositivo está grabando. Detenlo allí y empieza aquí.',
  ],
  'captureNotice.takeoverUnanswered': [
    'Another device is recording, and nobody said that it should go on here.',
    'Otro dispositivo está grabando y nadie confirmó que siguiera aquí.',
  ],
  'captureNotice.takeoverCanceled': ['The other device goes on recording.', 'El otro dispositivo sigue grabando.'],
  'captureNotice.alreadyActiveHere': [
    'A recording is already running on this computer.',
    'Ya hay una grabación en marcha en este equipo.',
  ],
  'captureNotice.finishActive': [
    'Finish the recording that is running, then start this one.',
    'Termina la grabación en marcha y empieza esta.',
  ],
  'captureNotice.pausedOtherDevice': [
    'Another device records now. Here the sound is still recorded, but nothing is written down.',
    'Ahora graba otro dispositivo. Aquí se sigue grabando el sonido, pero no se escribe nada.',
  ],
  'captureNotice.releaseFailed': [
    'Your other devices may not record for a minute: this one could not tell them that it has finished.',
    'Puede que tus otros dispositivos no graben durante un minuto: este no pudo avisar de que ha terminado.',
  ],

  // Whether somebody is still there
  'captureNotice.presenceTitle': ['Are you still there?', '¿Sigues ahí?'],
  'captureNotice.presenceMeeting': [
    'This meeting has been recorded for {duration}.',
    'Esta reunión lleva {duration} grabándose.',
  ],
  'captureNotice.presenceDictation': ['You have been dictating for {duration}.', 'Llevas {duration} dictando.'],
  'captureNotice.presenceConfirm': ['Go on', 'Seguir'],
  'captureNotice.resumeTitle': ['Write down what is said again', 'Volver a escribir lo que se dice'],
  'captureNotice.resumeMessage': [
    'Nobody answered, so what is said is no longer written down.',
    'Nadie respondió, así que ya no se escribe lo que se dice.',
  ],
  'captureNotice.stopAndSave': ['Stop and save', 'Detener y guardar'],
  'captureNotice.presenceFailed': [
    'What is said isn’t written down right now. The recording itself goes on.',
    'Ahora no se escribe lo que se dice. La grabación en sí continúa.',
  ],
  'captureNotice.powerCheckFailed': [
    'We can’t tell whether this computer sleeps. Stop the recording before you leave.',
    'No podemos saber si este equipo está en reposo. Detén la grabación antes de irte.',
  ],

  // The line to the server
  'captureNotice.closeUnconfirmed': [
    'The last words before the pause may be missing. They follow from the recording.',
    'Puede que falten las últimas palabras antes de la pausa. Llegarán con la grabación.',
  ],
  'captureNotice.resumeStreamFailed': [
    'What is said could not be written down again. The recording goes on.',
    'No se pudo volver a escribir lo que se dice. La grabación sigue.',
  ],
  'captureNotice.closeStreamFailed': [
    'The last words before the pause may be missing.',
    'Puede que falten las últimas palabras antes de la pausa.',
  ],
  'captureNotice.closeConnectionFailed': ['The connection could not be closed.', 'No se pudo cerrar la conexión.'],

  // Voice
  'captureNotice.vadFailedStream': [
    'Speech can’t be told from silence right now. The recording goes on through silences, too.',
    'Ahora no se distingue la voz del silencio. La grabación sigue también durante los silencios.',
  ],
  'captureNotice.vadFailedDictation': [
    'Speech can’t be told from silence right now. Stop the dictation yourself when you are done.',
    'Ahora no se distingue la voz del silencio. Detén tú el dictado cuando termines.',
  ],
} as const satisfies TextTable;
