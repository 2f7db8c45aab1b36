/** The words of a transcript. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const transcriptTexts = {
  'editor.meeting.speaker': ['Speaker', 'Hablante'],
} as const satisfies TextTable;
