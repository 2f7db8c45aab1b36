/** What tasks say to people. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const taskTexts = {
  'tasks.logTime': ['Remind me to log time when completing', 'Recordar registrar tiempo al completar'],
} as const satisfies TextTable;
