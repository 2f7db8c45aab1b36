/** Names of the keyboard commands. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Pairs each text key with its English and Spanish wording, in that order; `satisfies` checks the
 * shape and `as const` keeps the exact keys.
 */
export const shortcutTexts = {
  'hotkey.dictate': ['Dictate', 'Dictar'],
  'hotkey.readClipboard': ['Read the clipboard aloud', 'Leer el portapapeles en voz alta'],
  'hotkey.sttPaste': ['Paste the last dictation', 'Pegar el último dictado'],
  'hotkey.translate': ['Translate', 'Traducir'],
  'hotkey.overlayToggle': ['Show or hide the voice widget', 'Mostrar u ocultar el widget de voz'],
} as const satisfies TextTable;
