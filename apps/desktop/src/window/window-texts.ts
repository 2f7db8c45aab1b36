/** What the screens of a note and of a conversation say by themselves, whoever draws them. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const windowTexts = {
  'noteScreen.notSaved': ['The note could not be saved.', 'No se pudo guardar la nota.'],
  'noteScreen.closed': ['The note has been closed.', 'La nota se cerró.'],
  'noteScreen.noTranscript': ['The note takes no transcript.', 'La nota no admite transcripciones.'],
  'conversation.changedSince': [
    'It was changed since, so it stays as it is.',
    'Cambió desde entonces, así que se queda como está.',
  ],
  'conversation.folderFilled': ['There are notes in it, so it stays.', 'Contiene notas, así que se queda.'],
  'conversation.notAttached': ['“{name}” isn’t attached.', '«{name}» no se adjuntó.'],
  'conversation.tooLarge': [
    '“{name}” isn’t attached: it is larger than {megabytes} MB.',
    '«{name}» no se adjuntó: ocupa más de {megabytes} MB.',
  ],
  'conversation.noRoom': ['There was no room for the rest.', 'No quedó espacio para el resto.'],
  'conversation.quotesFull': [
    'One request has no room for all that is quoted.',
    'No cabe todo lo citado en una sola petición.',
  ],
  'conversation.cancelled': ['Cancelled.', 'Cancelado.'],
  'conversation.unfinished': ['It is unfinished.', 'Está sin terminar.'],
} satisfies TextTable;
