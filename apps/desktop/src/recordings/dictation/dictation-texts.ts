/** The words around dictation. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const dictationTexts = {} as const satisfies TextTable;
