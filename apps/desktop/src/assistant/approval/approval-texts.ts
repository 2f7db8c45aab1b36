/** The words on the cards with which a person agrees to a change, and what they read when one couldn't be made. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const approvalTexts = {
  'assistant.receipt.keepOperation': [
    'It isn’t certain yet whether this was done. Repeat only this same step: then it is never done twice.',
    'Aún no se sabe con certeza si esto se hizo. Repite solo este mismo paso: así nunca se hace dos veces.',
  ],
  'assistant.registry.otherNote': ['This changes a note that isn’t open.', 'Esto cambia una nota que no está abierta.'],
  'assistant.capture.notApplied': [
    'Something is still being written into this note, so its text was left as it is. Accept the change again when that has ended.',
    'Todavía se está escribiendo algo en esta nota, así que su texto quedó como estaba. Acepta el cambio de nuevo cuando termine.',
  ],
} as const satisfies TextTable;
