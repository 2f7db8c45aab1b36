/** What is asked before a recording is transcribed. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const optionTexts = {} as const satisfies TextTable;
