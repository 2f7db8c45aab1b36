/** What the assistant’s actions tell the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const actionTexts = {} as const satisfies TextTable;
