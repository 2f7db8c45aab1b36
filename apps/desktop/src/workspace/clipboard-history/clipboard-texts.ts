/** What is said about copied texts. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const clipboardTexts = {
  'errors.clipboard': [
    'This could not be copied. Select it and copy it yourself.',
    'No se pudo copiar. Selecciónalo y cópialo tú.',
  ],
} as const satisfies TextTable;
