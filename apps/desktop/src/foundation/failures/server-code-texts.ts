/** What people read for all that the backend and the assistant name in codes. */
import type { TextTable } from '@/foundation/i18n/text-table';
import { serverErrorTexts } from './server-error-texts';

/**
 * Each entry holds the English text first and the Spanish one second. The spread brings in the
 * texts whose codes are derived from their keys; the entries below are reached through the
 * explicit pairs in `server-codes.ts`, so a new one needs a pair there too. The two widget keys
 * stand here despite their prefix because their codes order the words differently:
 * widgetOrderStale would yield WIDGET_ORDER_STALE, but the code is STALE_WIDGET_ORDER. No code
 * leads to 'crm.local.untitledCard'; it names a refused row that has no name. An entry that
 * repeats a spread key would replace that text.
 */
export const serverCodeTexts = {
  ...serverErrorTexts,
  // Codes that are no key in capitals; `server-codes.ts` names them.
  'assistant.instructions.error.tooLong': ['This instruction is too long.', 'Esta instrucción es demasiado larga.'],
  'assistant.instructions.error.limit': [
    'There are too many instructions. Remove one first.',
    'Hay demasiadas instrucciones. Elimina antes alguna.',
  ],
  'assistant.instructions.error.totalLimit': [
    'All instructions together are too long. Shorten one of them.',
    'Las instrucciones son demasiado largas en conjunto. Acorta alguna.',
  ],
  'assistant.instructions.error.keyInvalid': [
    'This instruction can’t be saved under this name.',
    'Esta instrucción no se puede guardar con este nombre.',
  ],
  'assistant.receipt.unknownOutcome': [
    'It is not certain whether this was done. Check before you repeat it.',
    'No se sabe con certeza si esto se hizo. Compruébalo antes de repetirlo.',
  ],
  'assistant.receipt.copyNotVerified': [
    'The copy could not be checked, so the originals were left as they are.',
    'No se pudo comprobar la copia, así que los originales se quedaron como estaban.',
  ],
  'assistant.receipt.copyFromEarlierAttempt': [
    'An earlier attempt already made this copy. Look at it before you go on.',
    'Un intento anterior ya hizo esta copia. Revísala antes de seguir.',
  ],
  'assistant.receipt.createRejected': ['The new note was not accepted.', 'No se aceptó la nota nueva.'],
  'assistant.receipt.originalsNotVerified': [
    'The originals could not be checked, so nothing was changed.',
    'No se pudieron comprobar los originales, así que no se cambió nada.',
  ],
  'assistant.receipt.sourceNotLoaded': [
    'One of the notes is not loaded yet. Open it and try again.',
    'Una de las notas aún no está cargada. Ábrela e inténtalo de nuevo.',
  ],
  'assistant.receipt.tooFewSources': [
    'At least two notes are needed to combine them.',
    'Hacen falta al menos dos notas para combinarlas.',
  ],
  'assistant.receipt.duplicateSource': ['The same note was chosen twice.', 'Se eligió la misma nota dos veces.'],
  'assistant.receipt.titleRequired': ['The new note needs a title.', 'La nota nueva necesita un título.'],
  'assistant.receipt.tooLarge': [
    'Together this is too large for one note.',
    'En conjunto es demasiado grande para una sola nota.',
  ],
  'assistant.registry.combineAllEmpty': [
    'The chosen notes are empty, so there is nothing to combine.',
    'Las notas elegidas están vacías, así que no hay nada que combinar.',
  ],
  'assistant.registry.combineVault': [
    'Notes in folders of this computer can’t be combined.',
    'Las notas de carpetas de este equipo no se pueden combinar.',
  ],
  'assistant.proposal.staleBody': [
    'The note has changed since this was proposed. Ask for a new proposal.',
    'La nota ha cambiado desde que se propuso esto. Pide otra propuesta.',
  ],
  'meeting.autoSummary.unreadable': [
    'The summary that came back could not be read. Try again.',
    'No se pudo leer el resumen recibido. Inténtalo de nuevo.',
  ],
  'crm.validation.requiredMissing': ['Fill in the required fields.', 'Completa los campos obligatorios.'],
  'crm.validation.notInCatalog': [
    'This value is not one of the field’s options.',
    'Este valor no es una de las opciones del campo.',
  ],
  'crm.local.stageMissing': ['This stage no longer exists.', 'Esta etapa ya no existe.'],
  'crm.local.targetFlowMissing': ['The other flow no longer exists.', 'El otro flujo ya no existe.'],
  'crm.local.chooseFlow': ['Choose a flow.', 'Elige un flujo.'],
  'crm.local.importChooseFlow': [
    'Choose a flow for the imported cards.',
    'Elige un flujo para las tarjetas importadas.',
  ],
  'crm.local.untitledCard': ['Untitled card', 'Tarjeta sin título'],
  'crm.automation.error.urgentField': [
    'This automation needs the field for urgent cards.',
    'Esta automatización necesita el campo de tarjetas urgentes.',
  ],
  'crm.automation.error.criticalField': [
    'This automation needs the field for critical cards.',
    'Esta automatización necesita el campo de tarjetas críticas.',
  ],
  'lock.flowFolder': [
    'This folder belongs to a flow and can’t be changed here.',
    'Esta carpeta pertenece a un flujo y no se puede cambiar aquí.',
  ],
  'lock.flowProject': [
    'This project belongs to a flow and can’t be changed here.',
    'Este proyecto pertenece a un flujo y no se puede cambiar aquí.',
  ],
  'lock.flowCardTasksOnly': [
    'Only tasks of its cards can be in the project of a flow.',
    'En el proyecto de un flujo solo puede haber tareas de sus tarjetas.',
  ],
  'lock.flowOwnsArchive': [
    'The flow itself decides when this is archived.',
    'El propio flujo decide cuándo se archiva esto.',
  ],
  'feedback.modal.imageTypes': ['Images of this type can’t be sent.', 'No se pueden enviar imágenes de este tipo.'],
  'feedback.modal.imageLimit': [
    'These are too many images for one message.',
    'Son demasiadas imágenes para un solo mensaje.',
  ],
  'serverError.widgetOrderInvalid': [
    'This order of the widgets could not be saved.',
    'No se pudo guardar este orden de los widgets.',
  ],
  'serverError.widgetOrderStale': [
    'The widgets were changed elsewhere. Arrange them again.',
    'Los widgets se cambiaron en otro lugar. Ordénalos de nuevo.',
  ],
} as const satisfies TextTable;
