/** The words on the cards with which a person agrees to a change. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const approvalTexts = {} as const satisfies TextTable;
