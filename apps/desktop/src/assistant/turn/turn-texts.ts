/** What a turn of the assistant tells the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const turnTexts = {
  'assistant.status.imagesRejected': [
    'A picture could not be sent. The assistant goes on without the pictures.',
    'No se pudo enviar una imagen. El asistente sigue sin las imágenes.',
  ],
  'assistant.status.visionFallback': [
    'This model can’t see pictures, so it reads the text in them.',
    'Este modelo no puede ver imágenes, así que lee el texto que contienen.',
  ],
  'assistant.pace.stopped': [
    'The assistant stopped because it wasn’t getting any further. Tell it what to do next, or ask in other words.',
    'El asistente se detuvo porque no avanzaba. Dile cómo seguir o pídeselo con otras palabras.',
  ],
  'assistant.turn.noAnswer': [
    '(the assistant came to no end after several rounds of searching)',
    '(el agente no cerró tras varias rondas de búsqueda)',
  ],
  'assistant.turn.callLeftOut': [
    '(A step that the assistant only wrote down here was left out. It wasn’t taken.)',
    '(Aquí se omitió un paso que el asistente solo escribió. No se realizó.)',
  ],
  'assistantText.selectModel': [
    'Choose a model for the assistant in the settings first.',
    'Elige primero un modelo para el asistente en los ajustes.',
  ],
} as const satisfies TextTable;
