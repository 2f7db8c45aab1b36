/** The words on the cards with which a person agrees to a change, and what they read when one couldn't be made. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const approvalTexts = {
  'assistant.receipt.keepOperation': [
    'It isn’t certain yet whether this was done. Repeat only this same step: then it is never done twice.',
    'Aún no se sabe con certeza si esto se hizo. Repite solo este mismo paso: así nunca se hace dos veces.',
  ],
  'assistant.registry.otherNote': ['This changes a note that isn’t open.', 'Esto cambia una nota que no está abierta.'],
  'assistant.registry.readOut': [
    'This stood in the words of the answer. It may come from a text that the assistant read.',
    'Esto estaba en las palabras de la respuesta. Puede venir de un texto que el asistente leyó.',
  ],
  'assistant.registry.opensAddress': [
    'This opens {address}. Whoever is there can read what stands in the address.',
    'Esto abre {address}. Quien esté ahí puede leer lo que dice la dirección.',
  ],
  'assistant.registry.linksAddress': [
    'This writes down {address}. Whoever is there can read what stands in the address as soon as somebody follows it.',
    'Esto escribe {address}. Quien esté ahí puede leer lo que dice la dirección en cuanto alguien la siga.',
  ],
  'assistant.capture.notApplied': [
    'Something is still being written into this note, so its text was left as it is. Ask for the change again when that has ended.',
    'Todavía se está escribiendo algo en esta nota, así que su texto quedó como estaba. Pide el cambio de nuevo cuando termine.',
  ],
  'assistant.noteTranscription.refused': [
    'This can’t be done in the note right now.',
    'Esto no se puede hacer ahora en la nota.',
  ],
  'assistant.flow.noSuchStage': ['The flow has no stage “{stage}”.', 'El flujo no tiene la etapa «{stage}».'],
  'assistant.task.notLinked': [
    'The task is there, but it could not be linked to the note.',
    'La tarea está creada, pero no se pudo enlazar con la nota.',
  ],
  'crm.local.flowEntityMissing': ['This card no longer exists.', 'Esta tarjeta ya no existe.'],
  'crm.local.ventasFlowRequired': ['This needs a flow for sales.', 'Para esto hace falta un flujo de ventas.'],

  // What changes, as cards name it
  'assistant.registry.fields.empty': ['empty', 'vacío'],
  'assistant.registry.fields.me': ['me', 'yo'],
  'propertyValue.yes': ['Yes', 'Sí'],
  'propertyValue.no': ['No', 'No'],
  'settings.theme': ['Theme', 'Tema'],
  'settings.light': ['Light', 'Claro'],
  'settings.dark': ['Dark', 'Oscuro'],
  'settings.system': ['As the system', 'Como el sistema'],
  'settings.appearance.skins': ['Skin', 'Estilo'],
  'settings.appearance.transparency': ['Transparency', 'Transparencia'],
  'settings.uiLanguage': ['Language of the app', 'Idioma de la app'],
  'motion.level.label': ['Motion', 'Movimiento'],
  'motion.level.full': ['Full', 'Completo'],
  'motion.level.reduce': ['Reduced', 'Reducido'],
  'motion.level.off': ['Off', 'Desactivado'],
  'motion.level.system': ['As the system', 'Como el sistema'],
  'settings.widgetVariants': ['Widget', 'Widget'],
  'settings.widgetVariant.default': ['Compact', 'Compacto'],
  'settings.widgetVariant.pulso': ['Pulso', 'Pulso'],
  'settings.widgetVariant.gato': ['Gato', 'Gato'],
  'settings.widgetVariants.size': ['Size of the widget', 'Tamaño del widget'],
} as const satisfies TextTable;
