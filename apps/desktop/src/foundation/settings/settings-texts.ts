/** Texts about settings. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text first, then the Spanish one; `satisfies` checks the shape and
 * keeps the literal keys.
 */
export const settingsTexts = {
  'settings.keysNotStored': [
    'Your provider keys could not be stored safely. They work until you close this window.',
    'Tus claves de proveedor no se pudieron guardar de forma segura. Funcionan hasta que cierres esta ventana.',
  ],
} as const satisfies TextTable;
