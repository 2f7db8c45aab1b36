/** What the pieces of the UI kit say by themselves. */
import type { TextTable } from '@/lib/i18n/text-table';

export const uiTexts = {
  'mediaConsent.cancel': ['Cancel', 'Cancelar'],
} as const satisfies TextTable;
