/** What people read when something fails: what happened, and what they can do about it. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Holds the sentences shown for failures, each under a key whose prefix tells the area: general
 * errors, single calls, transcription, sign-in, recovery copies and the assistant. Each entry is a
 * pair, English first and Spanish second, so a change to one sentence needs the same change in the
 * other. `as const` with `satisfies` checks the table against `TextTable` and still keeps the
 * exact keys in its type, so a renamed key shows up wherever that type is used. Similar entries
 * differ in the advice they give: `jobNotFound` says to start again, while `resultExpired` and
 * `jobGone` promise that trying again uses the saved audio.
 */
export const failureTexts = {
  'errors.cancelled': ['Cancelled.', 'Cancelado.'],
  'errors.network': [
    'No connection. Check your network and try again.',
    'Sin conexión. Revisa tu red e inténtalo de nuevo.',
  ],
  'errors.unauthorized': ['Your session has ended. Sign in again.', 'Tu sesión ha terminado. Inicia sesión de nuevo.'],
  'errors.forbidden': ['You don’t have access to this.', 'No tienes acceso a esto.'],
  'errors.rateLimit': [
    'That was too much at once. Wait a moment and try again.',
    'Han sido demasiadas cosas a la vez. Espera un momento e inténtalo de nuevo.',
  ],
  'errors.server': [
    'The service has a problem right now. Try again in a while.',
    'El servicio tiene un problema en este momento. Inténtalo de nuevo en un rato.',
  ],
  'errors.timeout': ['This took too long. Try again.', 'Esto ha tardado demasiado. Inténtalo de nuevo.'],
  'errors.invalidFile': [
    'This file can’t be read. It may be damaged, empty or of another type.',
    'No se puede leer este archivo. Puede estar dañado, vacío o ser de otro tipo.',
  ],
  'errors.contextTooLong': [
    'This conversation has become too long. Start a new one, or ask with less text.',
    'Esta conversación se ha alargado demasiado. Empieza otra o pregunta con menos texto.',
  ],
  'errors.gone': [
    'This is no longer here. It may have been deleted or moved.',
    'Esto ya no está aquí. Puede que se haya eliminado o movido.',
  ],
  'errors.folderMove': ['The folder can’t be moved there.', 'La carpeta no se puede mover ahí.'],
  'errors.genericRetry': ['Something went wrong. Try again.', 'Algo ha fallado. Inténtalo de nuevo.'],
  'errors.assistantNoProgress': [
    'The assistant got stuck and was stopped. Try again, perhaps in smaller steps.',
    'El asistente se quedó atascado y se detuvo. Inténtalo de nuevo, quizá en pasos más pequeños.',
  ],
  'errors.assistantCall': [
    'The model wrote its last step in a way that can’t be read, so that step was not taken. Ask again, or choose another model.',
    'El modelo escribió su último paso de una forma que no se puede leer, así que ese paso no se dio. Pídelo otra vez o elige otro modelo.',
  ],
  'errors.assistantMistake': [
    'The assistant tried something that isn’t possible, and goes on another way.',
    'El asistente intentó algo que no es posible y sigue de otra manera.',
  ],
  'errors.assistantReadOnly': [
    'The assistant tried to change something where it may only read. Nothing was changed.',
    'El asistente intentó cambiar algo donde solo puede leer. No se cambió nada.',
  ],
  'errors.assistantRequestRejected': [
    'The assistant could not accept this request. Put it in other words.',
    'El asistente no pudo aceptar esta petición. Exprésala de otra manera.',
  ],
  'errors.assistantUnavailable': [
    'The assistant is not available right now. Try again in a while.',
    'El asistente no está disponible en este momento. Inténtalo de nuevo en un rato.',
  ],
  'errors.assistantTrustedDir': [
    'The assistant may not work in this folder. Allow it there, or choose another folder.',
    'El asistente no puede trabajar en esta carpeta. Dale permiso o elige otra.',
  ],
  'errors.assistantTimeout': [
    'The assistant took too long to answer. Try again.',
    'El asistente ha tardado demasiado en responder. Inténtalo de nuevo.',
  ],
  'errors.assistantStop': [
    'The assistant could not be stopped. It may still be working.',
    'No se pudo detener al asistente. Puede que siga trabajando.',
  ],
  // The cloud refuses in these words, too, not the assistant alone.
  'errors.assistantAuth': ['Sign in again to go on.', 'Vuelve a iniciar sesión para continuar.'],

  'errors.call.dictation': ['The dictation could not be written down.', 'No se pudo escribir el dictado.'],
  'errors.call.live': [
    'A part of the recording could not be written down.',
    'No se pudo escribir una parte de la grabación.',
  ],
  'errors.call.translation': ['The text could not be translated.', 'No se pudo traducir el texto.'],
  'errors.call.readAloud': ['The text could not be read aloud.', 'No se pudo leer el texto en voz alta.'],
  'errors.call.edit': ['The text could not be edited.', 'No se pudo editar el texto.'],
  'errors.call.screen': ['The text on the screen could not be read.', 'No se pudo leer el texto de la pantalla.'],
  'errors.call.page': ['The page could not be imported.', 'No se pudo importar la página.'],

  'errors.transcription.generic': [
    'The recording could not be transcribed. Try again.',
    'No se pudo transcribir la grabación. Inténtalo de nuevo.',
  ],
  'errors.transcription.jobNotFound': [
    'This transcription no longer exists. Start it again.',
    'Esta transcripción ya no existe. Iníciala de nuevo.',
  ],
  'errors.transcription.storage': [
    'There is no storage space left. Free some space and try again.',
    'No queda espacio de almacenamiento. Libera espacio e inténtalo de nuevo.',
  ],
  'errors.transcription.diarizationConfig': [
    'Speakers can’t be told apart at the moment. Try again with that option off.',
    'Ahora mismo no se pueden distinguir los hablantes. Inténtalo sin esa opción.',
  ],
  'errors.transcription.connectionLost': [
    'The connection was lost during the transcription. Try again.',
    'Se perdió la conexión durante la transcripción. Inténtalo de nuevo.',
  ],
  'errors.transcription.resultExpired': [
    'The finished text is no longer on the server. Try again to transcribe the saved audio.',
    'El texto terminado ya no está en el servidor. Inténtalo de nuevo para transcribir el audio guardado.',
  ],
  'errors.transcription.jobGone': [
    'This transcription is no longer on the server. Try again to transcribe the saved audio.',
    'Esta transcripción ya no está en el servidor. Inténtalo de nuevo para transcribir el audio guardado.',
  ],

  'auth.errCredentials': [
    'The email address or the password is not right.',
    'La dirección de correo o la contraseña no son correctas.',
  ],
  'auth.errCodeExpired': ['The code is wrong or has expired.', 'El código no es correcto o ha caducado.'],
  'auth.errCodeExpiredOnly': ['The code has expired. Ask for a new one.', 'El código ha caducado. Pide uno nuevo.'],
  'auth.errCodeUsed': ['The code was already used. Ask for a new one.', 'El código ya se ha usado. Pide uno nuevo.'],
  'auth.errCodeReplaced': [
    'There is a newer code. Use the one from the last message.',
    'Hay un código más reciente. Usa el del último mensaje.',
  ],
  'auth.errLinkNotRequested': [
    'This sign-in was not started here. Start it again in the app.',
    'Este inicio de sesión no empezó aquí. Vuelve a empezarlo en la aplicación.',
  ],
  'auth.errCodeInvalid': [
    'The code could not be read. Enter it again.',
    'No se pudo leer el código. Escríbelo otra vez.',
  ],
  'auth.errExchange': ['Signing in did not work. Start again.', 'No se pudo iniciar sesión. Vuelve a empezar.'],
  'auth.errVerificationLink': [
    'This confirmation link doesn’t work. Ask for a new one.',
    'Este enlace de confirmación no funciona. Pide uno nuevo.',
  ],
  'auth.errBackendConfig': [
    'Signing in is not possible right now. The service is not set up completely.',
    'Ahora mismo no se puede iniciar sesión. Falta configurar el servicio.',
  ],
  'auth.errVerificationConfig': [
    'E-mail addresses can’t be confirmed right now. The service is not set up completely.',
    'Ahora mismo no se pueden confirmar direcciones de correo. Falta configurar el servicio.',
  ],
  'auth.errVerificationDeploy': [
    'Confirming e-mail addresses is switched off on this service.',
    'La confirmación de direcciones de correo está desactivada en este servicio.',
  ],

  'settings.snapshots.error.busy': [
    'A repair is still running. Let it finish first.',
    'Todavía hay una reparación en marcha. Deja que termine.',
  ],
  'settings.snapshots.error.emptyState': [
    'There is no local setup here that could be protected.',
    'Aquí no hay ninguna configuración local que proteger.',
  ],
  'settings.snapshots.error.captureWalk': [
    'The local setup could not be copied, because one of its folders is unsafe or too large.',
    'No se pudo copiar la configuración local porque una de sus carpetas no es segura o es demasiado grande.',
  ],
  'settings.snapshots.error.repairFailed': ['The repair did not succeed.', 'La reparación no se pudo completar.'],
  'settings.snapshots.error.destinationInsideUserData': [
    'Choose a folder outside the app’s own data.',
    'Elige una carpeta fuera de los datos de la aplicación.',
  ],
  'settings.snapshots.issue.generic': [
    'There is a problem with a recovery copy.',
    'Hay un problema con una copia de recuperación.',
  ],
  'settings.snapshots.issue.rollbackIncomplete': [
    'The last repair could not be undone completely. You can try the repair again.',
    'La última reparación no se pudo deshacer del todo. Puedes intentar reparar otra vez.',
  ],
  'settings.snapshots.issue.verificationFailed': [
    'This recovery copy could not be checked, so it is not used.',
    'No se pudo comprobar esta copia de recuperación, así que no se usa.',
  ],
  'settings.snapshots.issue.keyring': [
    'The earlier recovery key can’t be read. Import the portable key to use those copies.',
    'No se puede leer la clave de recuperación anterior. Importa la clave portátil para usar esas copias.',
  ],
  'settings.snapshots.issue.corruptWorkspace': ['The local setup is damaged.', 'La configuración local está dañada.'],
  'settings.snapshots.issue.pendingRenderer': [
    'A repair is ready and will be finished when the local setup is applied.',
    'Hay una reparación lista que terminará al aplicar la configuración local.',
  ],
  'settings.snapshots.issue.rolledBack': [
    'A repair was interrupted, and what it had changed was undone.',
    'Se interrumpió una reparación y se deshizo lo que había cambiado.',
  ],
  'settings.snapshots.issue.schema': [
    'This recovery copy has a newer form. Update the app to use it.',
    'Esta copia de recuperación tiene un formato más nuevo. Actualiza la aplicación para usarla.',
  ],
  'settings.snapshots.issue.version': [
    'This recovery copy comes from a newer version. Update the app to use it.',
    'Esta copia de recuperación viene de una versión más nueva. Actualiza la aplicación para usarla.',
  ],
  'settings.snapshots.issue.signature': [
    'This recovery copy was changed after it was made, so it is not used.',
    'Esta copia de recuperación se modificó después de crearse, así que no se usa.',
  ],
  'settings.snapshots.issue.recoveryKey': [
    'The recovery key is needed to open this copy.',
    'Hace falta la clave de recuperación para abrir esta copia.',
  ],

  'assistant.cost.waitTimeout': [
    'The assistant is still working on the last task. Try again when it is done.',
    'El asistente sigue con la última tarea. Inténtalo de nuevo cuando termine.',
  ],
} as const satisfies TextTable;
