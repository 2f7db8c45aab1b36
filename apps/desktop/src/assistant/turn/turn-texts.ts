/** What a turn of the assistant tells the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const turnTexts = {} as const satisfies TextTable;
