/** The words of work in the background. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const processTexts = {} as const satisfies TextTable;
