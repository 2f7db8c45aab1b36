/** What captures of the microphone tell the person: who else records, whether somebody is still there, what went wrong. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const captureTexts = {} as const satisfies TextTable;
