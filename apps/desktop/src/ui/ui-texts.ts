/** What the pieces of the UI kit say by themselves. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text, then the Spanish one. `{name}` is filled in by the caller: a
 * profile labelled "Work" gives "Use Work", so both languages must keep that placeholder. The
 * dialog in media-consent.tsx asks for its texts by these keys, so a renamed key has to change
 * there, too.
 */
export const uiTexts = {
  'common.cancel': ['Cancel', 'Cancelar'],
  'common.close': ['Close', 'Cerrar'],
  'common.pause': ['Pause', 'Pausar'],
  'common.play': ['Play', 'Reproducir'],
  'mediaConsent.ariaLabel': ['Permission to open this link', 'Permiso para abrir este enlace'],
  'mediaConsent.title': ['Sign-in needed', 'Hay que iniciar sesión'],
  'mediaConsent.body': [
    'This site shows the recording only to people who are signed in. You can let the app fetch it with the sign-in of one of your browsers, for this link alone.',
    'Este sitio solo muestra la grabación a quien ha iniciado sesión. Puedes permitir que la aplicación la obtenga con la sesión de uno de tus navegadores, solo para este enlace.',
  ],
  'mediaConsent.allowProfile': ['Use {name}', 'Usar {name}'],
  'mediaConsent.cancel': ['Cancel', 'Cancelar'],
  'mediaConsent.unreadableTitle': ['These can’t be used:', 'Estos no se pueden usar:'],
} as const satisfies TextTable;
