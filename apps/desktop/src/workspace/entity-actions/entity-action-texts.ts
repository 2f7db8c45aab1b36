/** What people read about actions on their things, and about taking them back. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const entityActionTexts = {
  'entityAction.accountChanged': [
    'Nothing was done, because another account is signed in now.',
    'No se hizo nada porque ahora hay otra cuenta abierta.',
  ],
  'folders.copyName': ['{name} (copy)', '{name} (copia)'],
  'folders.copyLeftOver': [
    'The folder couldn’t be copied, and a part of the copy couldn’t be removed.',
    'No se pudo copiar la carpeta, y una parte de la copia no se pudo eliminar.',
  ],
  'crm.undo.cardDeleted': ['Card deleted', 'Tarjeta eliminada'],
  'crm.undo.flowDeleted': ['Flow deleted', 'Flujo eliminado'],
  'crm.flowNotCreated': [
    'The flow wasn’t created, because another change was still being saved. Try again.',
    'No se creó el flujo porque aún se estaba guardando otro cambio. Inténtalo de nuevo.',
  ],
} as const satisfies TextTable;
