/** What is said about notes whose text can't be taken as it is. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const noteTexts = {
  'nativeSize.tooLarge': [
    'This note is too large to be stored: {kb} KB besides its text.',
    'Esta nota es demasiado grande para guardarla: {kb} KB además de su texto.',
  ],
} as const satisfies TextTable;
