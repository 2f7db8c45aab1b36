/** What is asked before a recording is transcribed. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text first and the Spanish one second; the order carries the
 * meaning. Names in braces are filled in by the caller, so both languages need the same ones,
 * spelled as they are passed: count 2 and total 5 give "Chosen by length for 2 of 5 files."
 * Renaming one means changing the component too. "repeats.manyTitle" also appears for a single
 * repeat among several files, so its wording has to suit the number 1. "as const" keeps the keys
 * and texts as literal types, while "satisfies" checks the shape of the table without widening
 * them.
 */
export const optionTexts = {
  'editor.transcribe.optionsTitle': ['Before transcribing', 'Antes de transcribir'],
  'editor.transcribe.confirm': ['Transcribe', 'Transcribir'],
  'editor.transcribe.optSubFile': ['Audio or video file', 'Archivo de audio o vídeo'],
  'editor.transcribe.langLabel': ['Spoken language', 'Idioma hablado'],
  'editor.transcribeInsert.autoDetect': ['Detect automatically', 'Detectar automáticamente'],
  'settings.selectSearch': ['Search', 'Buscar'],
  'settings.selectEmpty': ['Nothing found', 'Sin resultados'],

  'editor.transcribeInsert.speakerCount': ['How many speak?', '¿Cuántos hablan?'],
  'editor.transcribeInsert.speakerCountHint': ['Leave it empty if you don’t know.', 'Déjalo vacío si no lo sabes.'],
  'editor.transcribeInsert.speakerCountInvalid': [
    'A whole number from 1 to {max}, or nothing.',
    'Un número entero del 1 al {max}, o nada.',
  ],
  'speakers.title': ['Tell speakers apart', 'Distinguir a los hablantes'],
  'speakers.what': ['The text says who speaks when.', 'El texto dice quién habla en cada momento.'],
  'speakers.byLength': [
    'Chosen by length for {count} of {total} files.',
    'Elegido por duración en {count} de {total} archivos.',
  ],
  'speakers.sameText': ['The words stay the same.', 'Las palabras son las mismas.'],
  'speakers.inCloud': [
    'The cloud does this, so the recording is sent there.',
    'Esto lo hace la nube, así que se le envía la grabación.',
  ],
  'speakers.needCloud': [
    'Only the cloud can tell speakers apart, and you chose not to send it recordings.',
    'Solo la nube puede distinguir a los hablantes, y elegiste no enviarle grabaciones.',
  ],
  'speakers.heardTitle': ['Only one voice was heard', 'Solo se oyó una voz'],
  'speakers.heardBody': [
    'Last time one person alone spoke in this recording. There is nobody to tell apart.',
    'La última vez solo hablaba una persona en esta grabación. No hay a quién distinguir.',
  ],
  'speakers.voiceMessageTitle': ['This looks like a voice message', 'Parece un mensaje de voz'],
  'speakers.voiceMessageBody': [
    'One person alone speaks in most of them.',
    'En la mayoría de ellos solo habla una persona.',
  ],
  'speakers.turnOff': ['Don’t tell speakers apart', 'No distinguir a los hablantes'],

  'repeats.oneTitle': ['You have transcribed this file before', 'Ya transcribiste este archivo'],
  'repeats.manyTitle': ['Transcribed before: {count}', 'Ya transcritos: {count}'],
  'repeats.oneBody': ['Its text is still there.', 'Su texto sigue ahí.'],
  'repeats.manyBody': ['Their texts are still there.', 'Sus textos siguen ahí.'],
  'repeats.where': ['{when}, in “{title}”', '{when}, en «{title}»'],
  'repeats.whereTimes': [
    '{when}, in “{title}” ({times} times so far)',
    '{when}, en «{title}» ({times} veces hasta ahora)',
  ],
  'repeats.open': ['Open', 'Abrir'],
  'repeats.openLabel': ['Open “{title}”', 'Abrir «{title}»'],
  'repeats.skip': ['Skip', 'Omitir'],
  'repeats.keepOne': ['Transcribe again', 'Transcribir de nuevo'],
  'repeats.keep': ['Transcribe them again', 'Transcribirlos de nuevo'],
  'toolbar.moreChips': ['{n} more', '{n} más'],
} as const satisfies TextTable;
