/** The words around transcribing a link. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const linkTexts = {} as const satisfies TextTable;
