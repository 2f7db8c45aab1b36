/** What signing in and a restore of a backup tell the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text first and the Spanish second, so the order within a pair
 * matters. A name in braces is a placeholder that the caller fills:
 * `translateNow('auth.signedInAs', { email })` supplies `{email}`, and renaming it means changing
 * both languages and the call. `as const` keeps the exact keys and texts in the type, while
 * `satisfies` checks them against the table's shape without widening them.
 */
export const accountTexts = {
  'auth.signedInAs': ['You are signed in as {email}.', 'Has iniciado sesión como {email}.'],
  'auth.linkIgnored.withEmail': [
    'A sign-in link was opened, but you are already signed in as {email}. We kept your account. To enter with another account, sign out first and sign in from Quenvarlis.',
    'Se ha abierto un enlace de inicio de sesión, pero ya has iniciado sesión como {email}. Hemos mantenido tu cuenta. Para entrar con otra, cierra antes la sesión e inicia sesión desde Quenvarlis.',
  ],
  'auth.linkIgnored.generic': [
    'A sign-in link was opened, but you are already signed in. We kept your account. To enter with another account, sign out first and sign in from Quenvarlis.',
    'Se ha abierto un enlace de inicio de sesión, pero ya has iniciado sesión. Hemos mantenido tu cuenta. Para entrar con otra, cierra antes la sesión e inicia sesión desde Quenvarlis.',
  ],
  'notes.editDuringBackupRestore': [
    'A backup restore is in progress. If you change this note, the restore will stop so your changes are kept. Wait until it finishes to keep editing.',
    'Se está restaurando una copia de seguridad. Si cambias esta nota, la restauración se detendrá para conservar tus cambios. Espera a que termine para seguir editando.',
  ],
} as const satisfies TextTable;
