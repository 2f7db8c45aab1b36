/** The words of folders, favourites and tags. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const folderTexts = {
  'archived.folderNotDeleted': [
    'The folder couldn’t be deleted. Try again.',
    'No se pudo eliminar la carpeta. Inténtalo de nuevo.',
  ],
  'favorites.syncFailed': ['Your favorites couldn’t be synced.', 'No se pudieron sincronizar tus favoritos.'],
  'favorites.syncOffline': [
    'You’re offline. Your favorites will be saved when you’re connected again.',
    'No tienes conexión. Tus favoritos se guardarán cuando vuelvas a conectarte.',
  ],
  'favorites.mergeRejected': [
    'The favorites of this device couldn’t be added to those of your account. They stay on this device.',
    'Los favoritos de este dispositivo no se pudieron añadir a los de tu cuenta. Se quedan en este dispositivo.',
  ],
} as const satisfies TextTable;
