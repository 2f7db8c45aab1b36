/** The words of finding. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const findTexts = {} as const satisfies TextTable;
