/** What a live recording tells the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const liveTexts = {} as const satisfies TextTable;
