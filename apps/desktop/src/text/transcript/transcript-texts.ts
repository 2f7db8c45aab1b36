/** The words of a transcript. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const transcriptTexts = {
  'borrarAudio.action': ['Delete recording', 'Borrar la grabación'],
  'borrarAudio.gone': ['This recording no longer exists.', 'Esta grabación ya no existe.'],
  'borrarAudio.keptHint': [
    'The recording is kept with its transcript. You can delete it there at any time.',
    'La grabación se guarda con su transcripción. Puedes borrarla allí cuando quieras.',
  ],
  'editor.meeting.speaker': ['Speaker', 'Hablante'],
  'lectura.source': ['What to hear', 'Qué escuchar'],
  'lectura.sourceRecording': ['The recording', 'La grabación'],
  'lectura.sourceVoice': ['The note, read aloud', 'La nota, leída en voz alta'],
  'liveNotice.speakersUncertain': [
    'The speakers can’t be told apart with certainty. The transcript stays as it was.',
    'No se puede distinguir con certeza a los hablantes. La transcripción queda como estaba.',
  ],
  'notes.audioDownload': ['Download recording', 'Descargar la grabación'],
  'notes.audioFaster': ['Faster', 'Más rápido'],
  'notes.audioLoadError': ['The recording can’t be loaded.', 'No se puede cargar la grabación.'],
  'notes.audioPendingUpload': ['The recording is still being uploaded.', 'La grabación aún se está subiendo.'],
  'notes.audioPendingUploadHint': [
    'It can be played as soon as all of it has arrived.',
    'Se podrá escuchar en cuanto haya llegado entera.',
  ],
  'notes.audioPosition': ['Position', 'Posición'],
  'notes.audioShort': ['Recording', 'Grabación'],
  'notes.audioSlower': ['Slower', 'Más lento'],
  'notes.audioSpeed': ['Speed', 'Velocidad'],
  'transcriptionNotice.positionUnavailable': [
    'This note has no place for the transcript. Open the note and check its first lines.',
    'Esta nota no tiene sitio para la transcripción. Abre la nota y revisa sus primeras líneas.',
  ],
} as const satisfies TextTable;
