/** The words around transcribing a link. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const linkTexts = {
  'transcribe.notifyStarted': ['Transcribing the recording at {source}', 'Transcribiendo la grabación de {source}'],
  'transcribe.notifyCompleted': [
    'The recording at {source} is transcribed.',
    'La grabación de {source} está transcrita.',
  ],
  'transcribe.notifyCancelled': [
    'The recording at {source} won’t be transcribed.',
    'La grabación de {source} no se transcribirá.',
  ],
  'transcribe.notifyFailed': [
    'The recording at {source} couldn’t be transcribed.',
    'No se pudo transcribir la grabación de {source}.',
  ],
  'transcribe.stalledLink': [
    'The transcription of this link has come to a halt. You can resume it from where it was.',
    'La transcripción de este enlace se ha detenido. Puedes reanudarla desde donde estaba.',
  ],

  'meetingLink.blocked': [
    'This link leads to a {app} call. Transcribe the recording of the call instead, or join it and record it.',
    'Este enlace lleva a una llamada de {app}. Transcribe la grabación de la llamada, o únete y grábala.',
  ],
  'transcriptionNotice.linkInvalid': ['This is no link to a web page.', 'Esto no es un enlace a una página web.'],
  'transcriptionNotice.linkTooLong': ['This link is too long.', 'Este enlace es demasiado largo.'],
  'transcriptionNotice.linkScheme': [
    'Only links that begin with https:// or http:// can be transcribed.',
    'Solo se pueden transcribir enlaces que empiezan por https:// o http://.',
  ],
  'transcriptionNotice.linkCredentials': [
    'This link carries a name or a password. Take it out of the link.',
    'Este enlace lleva un nombre o una contraseña. Quítalo del enlace.',
  ],

  'transcriptionNotice.extractDesktopOnly': [
    'Links can be transcribed in the desktop app.',
    'Los enlaces se pueden transcribir en la aplicación de escritorio.',
  ],
  'transcriptionNotice.extractCanceled': [
    'Without one of your browsers’ sign-ins this link can’t be opened.',
    'Sin la sesión de uno de tus navegadores no se puede abrir este enlace.',
  ],
  'transcriptionNotice.updateAppToPrepare': [
    'This version of the app can’t transcribe links. Update it.',
    'Esta versión de la aplicación no puede transcribir enlaces. Actualízala.',
  ],
} as const satisfies TextTable;
