/** What the person reads of microphones and of the computer’s sound while they record. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const inputTexts = {} as const satisfies TextTable;
