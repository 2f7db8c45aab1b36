/** The words of a transcript. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const transcriptTexts = {
  'borrarAudio.action': ['Delete recording', 'Borrar la grabación'],
  'borrarAudio.gone': ['This recording no longer exists.', 'Esta grabación ya no existe.'],
  'borrarAudio.keptHint': [
    'The recording is kept with its transcript. You can delete it there at any time.',
    'La grabación se guarda con su transcripción. Puedes borrarla allí cuando quieras.',
  ],
  'editor.meeting.speaker': ['Speaker', 'Hablante'],
} as const satisfies TextTable;
