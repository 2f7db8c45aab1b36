/** The words of pictures. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const imageTexts = {} as const satisfies TextTable;
