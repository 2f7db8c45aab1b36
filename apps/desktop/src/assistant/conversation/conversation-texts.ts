/** What a conversation with the assistant says by itself. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const conversationTexts = {
  'assistant.storageFull': [
    'This device has no room left for conversations. Free some, so that they stay here, too.',
    'En este dispositivo ya no queda espacio para las conversaciones. Libera un poco para que también sigan aquí.',
  ],
  'assistant.turnCut': [
    'The window closed before the assistant had answered.',
    'La ventana se cerró antes de que el asistente respondiera.',
  ],
  'assistant.turnUnderway': [
    'There is no answer yet. This is what was done so far.',
    'Aún no hay respuesta. Esto es lo que se ha hecho hasta ahora.',
  ],
  'teacher.note.title': ['Teacher review', 'Revisión del profesor'],
  'teacher.debate.intro': ['My dictated text was corrected.', 'Se corrigió el texto que dicté.'],
  'teacher.debate.original': ['What I said: {text}', 'Lo que dije: {text}'],
  'teacher.debate.accepted': ['The accepted version: {text}', 'La versión aceptada: {text}'],
  'teacher.debate.brief': ['The reason in short: {text}', 'El motivo, en breve: {text}'],
  'teacher.debate.outro': [
    'Explain the correction, so that I can ask about it.',
    'Explícame la corrección, para que pueda preguntar sobre ella.',
  ],
  'teacher.debate.you': ['You', 'Tú'],
  'assistant.attachments.notSyncedChat': [
    'A chat keeps at most {max} files in the cloud. The others stay on this device.',
    'Un chat guarda como máximo {max} archivos en la nube. Los demás se quedan en este dispositivo.',
  ],
  'assistant.attachments.notSyncedMessage': [
    'A message keeps at most {max} files in the cloud. The others stay on this device.',
    'Un mensaje guarda como máximo {max} archivos en la nube. Los demás se quedan en este dispositivo.',
  ],
} as const satisfies TextTable;
