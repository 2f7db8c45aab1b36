/** The words of folders and tags. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const folderTexts = {} as const satisfies TextTable;
