/** What people read about a meeting that starts, ends, or comes back after a crash. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair: the English text, then the Spanish. `as const` keeps the keys and texts
 * as literals, while `satisfies` checks the shape without widening them. The names in braces,
 * {app}, {title} and {time}, are slots that stand in both languages of an entry, so rename or drop
 * one in both. Mind what an entry promises before using it: "insertFailed" says that the text is
 * kept, "backupFailed" that it couldn't be, and "keptNoText" that there is only sound. Where the
 * English ends without a full stop, so does the Spanish.
 */
export const meetingTexts = {
  'editor.meeting.recording': ['Meeting', 'Reunión'],
  'editor.meeting.recoveredSuffix': ['recovered', 'recuperada'],
  'editor.meeting.alreadyActive': [
    'Another meeting is still being recorded. End it first.',
    'Todavía se está grabando otra reunión. Termínala primero.',
  ],
  'editor.meeting.needsSave': [
    'The meeting wasn’t started, because its note couldn’t be saved.',
    'La reunión no se ha iniciado porque no se pudo guardar su nota.',
  ],
  'editor.meeting.insertFailed': [
    'The meeting couldn’t be put into its note. Its text is kept. Try to end it again.',
    'No se pudo pasar la reunión a su nota. El texto está guardado. Intenta terminarla otra vez.',
  ],
  'editor.meeting.backupFailed': [
    'The text of the meeting couldn’t be kept.',
    'No se pudo guardar el texto de la reunión.',
  ],
  'editor.meeting.cancelledMissing': ['This meeting isn’t kept any more.', 'Esta reunión ya no está guardada.'],
  'editor.meeting.cancelledInsertFailed': [
    'The meeting couldn’t be put into its note. It is still kept.',
    'No se pudo pasar la reunión a su nota. Sigue guardada.',
  ],
  'editor.meeting.inserted': ['The meeting is in its note', 'La reunión está en su nota'],
  'editor.meeting.recovered': [
    'The text of a meeting is in a new note',
    'El texto de una reunión está en una nota nueva',
  ],

  'captureStart.meeting.starting': ['The meeting is starting…', 'La reunión se está iniciando…'],
  'captureStart.previousRecording.waiting': [
    'The meeting starts as soon as the last recording is saved.',
    'La reunión se iniciará en cuanto se guarde la última grabación.',
  ],
  'captureStart.noteSave.detail': [
    'The note couldn’t be saved in time. Check your connection and try again.',
    'La nota no se pudo guardar a tiempo. Comprueba la conexión e inténtalo otra vez.',
  ],

  'meetingLink.openFailed': [
    '{app} couldn’t be opened. Join by yourself.',
    'No se pudo abrir {app}. Entra por tu cuenta.',
  ],

  'liveJournal.writeFailed': [
    'The text of the meeting can’t be saved on the disk. It is kept in this window.',
    'El texto de la reunión no se puede guardar en el disco. Se conserva en esta ventana.',
  ],
  'liveNotice.captureStartFailed': ['The recording didn’t start.', 'La grabación no se ha iniciado.'],
  'liveNotice.localBackupReadFailed': [
    'The meetings kept on this device can’t be read.',
    'No se pueden leer las reuniones guardadas en este dispositivo.',
  ],
  'liveNotice.localCopyUnverified': [
    'The copy of the meeting on this device is incomplete.',
    'La copia de la reunión en este dispositivo está incompleta.',
  ],

  'meetingRescue.waitingPrevious': [
    'The meeting starts as soon as the last one is in its note.',
    'La reunión se iniciará en cuanto la última esté en su nota.',
  ],
  'meetingRescue.startAgain': [
    'The note was closed meanwhile. Start the meeting again.',
    'La nota se ha cerrado entretanto. Vuelve a iniciar la reunión.',
  ],
  'meetingRescue.openToRetry': [
    'The meeting isn’t over: its text couldn’t be saved. Open its note and end it there.',
    'La reunión no ha terminado: no se pudo guardar el texto. Abre su nota y termínala allí.',
  ],
  'meetingRescue.waitingNoteClosed': [
    'The text of a meeting goes into “{title}” once you close it.',
    'El texto de una reunión pasará a “{title}” cuando cierres la nota.',
  ],
  'meetingRescue.saveFailed': [
    'The text of a meeting couldn’t be put into its note yet.',
    'El texto de una reunión todavía no se pudo pasar a su nota.',
  ],
  'meetingRescue.backInNote': [
    'The text of a meeting is in its note now',
    'El texto de una reunión ya está en su nota',
  ],
  'meetingRescue.backFromTrash': [
    'The text of a meeting is in its note, which was taken out of the archive',
    'El texto de una reunión está en su nota, que se ha sacado del archivo',
  ],
  'meetingRescue.newNote': [
    'The note of a meeting is gone. Its text is in a new one',
    'La nota de una reunión ya no existe. El texto está en una nueva',
  ],
  'meetingRescue.recordingStopped': [
    'The recording of a meeting broke off at {time}. All that was said until then is saved.',
    'La grabación de una reunión se interrumpió a las {time}. Lo dicho hasta entonces está guardado.',
  ],
  'meetingRescue.gaveUp': [
    'The text of a meeting can’t be put into its note. It is kept among your recordings.',
    'El texto de una reunión no se puede pasar a su nota. Está guardado con tus grabaciones.',
  ],
  'meetingRescue.keptNoText': [
    'No text was made of the meeting. Its sound is kept among your recordings.',
    'No hay texto de la reunión. El sonido está guardado con tus grabaciones.',
  ],
  'meetingRescue.openRecordings': ['Open recordings', 'Abrir grabaciones'],
  'meetingRescue.continueRecording': ['Go on recording', 'Seguir grabando'],
  'meetingRescue.openNote': ['Open', 'Abrir'],
  'meetingRescue.continueNoteUnavailable': [
    'The meeting wasn’t started, because its note didn’t open.',
    'La reunión no se ha iniciado porque su nota no se abrió.',
  ],
} as const satisfies TextTable;
