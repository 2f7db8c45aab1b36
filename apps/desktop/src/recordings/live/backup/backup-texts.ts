/** What becomes of the sound of a live recording on this computer's disk. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Maps each message key to its words in English and then Spanish. The recovery writer puts these
 * texts into its errors when the host confirms fewer bytes than it was sent, or when a quit can't
 * hand over the rest; the backup uses others when no new file can be begun or files are still
 * pending at a quit. `as const satisfies TextTable` checks the shape and still keeps every key and
 * text as a literal type. The tests match pieces of the English, such as “isn’t saved yet” and
 * “Leave the app open”, so rewording those breaks them.
 */
export const backupTexts = {
  'liveDisk.full': [
    'The disk is full, so the sound isn’t saved right now. Make room: what is recorded meanwhile is saved then.',
    'El disco está lleno y el sonido no se guarda ahora. Libera espacio: lo que se grabe mientras tanto se guardará entonces.',
  ],
  'liveDisk.memoryFull': [
    'The sound could not be saved for hours, and this window can hold no more of it. From here on only the text is kept.',
    'El sonido no se ha podido guardar durante horas y esta ventana ya no puede retener más. Desde ahora solo se conserva el texto.',
  ],
  'liveDisk.recovered': ['The sound is being saved again.', 'El sonido se vuelve a guardar.'],
  'liveNotice.saveAllAudioFailed': [
    'The sound can’t be saved on this computer right now. The recording goes on, and is saved as soon as that works again.',
    'El sonido no se puede guardar ahora en este equipo. La grabación sigue y se guardará en cuanto vuelva a ser posible.',
  ],
  'liveNotice.localWriteUnconfirmed': [
    'This computer didn’t confirm that the sound is saved.',
    'El equipo no confirmó que el sonido esté guardado.',
  ],
  'liveNotice.localCloseUnconfirmed': [
    'This computer didn’t confirm that the recording is whole.',
    'El equipo no confirmó que la grabación esté entera.',
  ],
  'liveNotice.saveWholeMeeting': [
    'The last part of the recording isn’t saved yet. Leave the app open and try again.',
    'La última parte de la grabación aún no está guardada. Deja la aplicación abierta e inténtalo de nuevo.',
  ],
  'liveNotice.savePendingMeetingAudio': [
    'Sound of a recording isn’t saved yet. Leave the app open until it is.',
    'Hay sonido de una grabación sin guardar. Deja la aplicación abierta hasta que se guarde.',
  ],
} as const satisfies TextTable;
