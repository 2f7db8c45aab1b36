/** What a live recording tells the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const liveTexts = {
  'liveNotice.realtimeLost': [
    'The connection broke. The recording goes on, and its text will follow.',
    'Se ha cortado la conexión. La grabación sigue y su texto llegará después.',
  ],
  'liveNotice.sendFailed': [
    'What is said could not be sent. The recording goes on, and its text will follow.',
    'No se pudo enviar lo que se dice. La grabación sigue y su texto llegará después.',
  ],
  'editor.meeting.translationTurnFailed': [
    'A part of the conversation could not be translated. It stays as it was said.',
    'Una parte de la conversación no se pudo traducir. Queda como se dijo.',
  ],
} as const satisfies TextTable;
