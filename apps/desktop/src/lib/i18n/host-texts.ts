/** Texts of the desktop host's own windows and dialogs; they are sent to the host, which fills in their placeholders. */
import type { TextTable } from '@/lib/i18n/text-table';

export const hostTexts = {} as const satisfies TextTable;
