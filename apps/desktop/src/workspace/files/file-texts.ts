/** The words of files. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const fileTexts = {} as const satisfies TextTable;
