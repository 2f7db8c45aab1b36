/** Texts of the desktop host's own windows and dialogs; they are sent to the host, which fills in their placeholders. */
import type { TextTable } from './text-table';

/**
 * Each key holds a pair, English first and Spanish second, so the order within a pair carries
 * meaning: swapped texts would still have the same shape. The keys double as the list of what the
 * host receives, since MAIN_UI_STRING_KEYS is taken from this object and syncMainUiStrings sends
 * one string for each of them; an entry added here travels along without being registered
 * elsewhere. Names in braces, such as {name} or {reason}, must be spelled alike in both texts,
 * because they go out unfilled. "as const satisfies" checks the table against TextTable and still
 * keeps the exact keys and texts in its type.
 */
export const hostTexts = {
  // Failures come back with these texts as their message, and are known by them: so they hold no placeholders.
  'main.media.emptyFile': [
    'The file is empty or its size is not valid.',
    'El archivo está vacío o su tamaño no es válido.',
  ],
  'main.media.durationUnknown': [
    "Couldn't check this file's duration.",
    'No se pudo comprobar la duración de este archivo.',
  ],
  'main.media.invalidDuration': [
    'The length of this recording is not valid.',
    'La duración de esta grabación no es válida.',
  ],
  'main.media.tooLong': [
    'This file is too large to process: its audio is longer than 10 hours. Cut it into parts under 10 hours and drop them in order into the same note.',
    'Este archivo es demasiado grande para procesarlo: su audio dura más de 10 horas. Córtalo en partes de menos de 10 horas y suéltalas en orden en la misma nota.',
  ],
  'main.media.noAudio': ['This file has no sound.', 'Este archivo no tiene sonido.'],
  'main.media.copyTooLarge': [
    "This file is over 5 GB and can't be copied. Save it on your computer and drop it from there.",
    'Este archivo supera los 5 GB y no se puede copiar. Guárdalo en tu ordenador y suéltalo desde ahí.',
  ],
  'main.media.stalled': [
    'Preparing the file came to a halt. Try again.',
    'La preparación del archivo se ha detenido. Inténtalo de nuevo.',
  ],
  'main.media.prepareFailed': ['The file could not be prepared.', 'No se pudo preparar el archivo.'],
  'main.media.unreadable': ['The file could not be read.', 'No se pudo leer el archivo.'],
  'main.media.originalChanged': [
    'The file was changed while it was being prepared. Choose it again.',
    'El archivo cambió mientras se preparaba. Elígelo de nuevo.',
  ],
  'main.media.noSpace': [
    'There is not enough free space to prepare the file.',
    'No hay espacio libre suficiente para preparar el archivo.',
  ],
  'main.media.noProcessor': [
    'This computer lacks the part of the app that prepares media files.',
    'A este ordenador le falta la parte de la aplicación que prepara archivos multimedia.',
  ],

  'main.vault.openFailed': ['The folder “{name}” could not be opened.', 'No se pudo abrir la carpeta «{name}».'],
  'main.vault.chooseTitle': ['Choose a folder for your notes', 'Elige una carpeta para tus notas'],
  'main.vaultReconnect.title': ['Connect “{name}” again?', '¿Volver a conectar «{name}»?'],
  'main.vaultReconnect.message': [
    'This folder has moved or was replaced. Connect it only if the notes in it are yours.',
    'Esta carpeta se ha movido o se ha sustituido. Conéctala solo si sus notas son tuyas.',
  ],
  'main.vaultReconnect.confirm': ['Connect', 'Conectar'],
  'main.sources.unavailable': [
    'The folder “{name}” is not available. Connect its drive and try again.',
    'La carpeta «{name}» no está disponible. Conecta su unidad e inténtalo de nuevo.',
  ],
  'main.keys.unavailable': [
    'This computer can’t keep passwords safely, so you will be asked each time.',
    'Este ordenador no puede guardar contraseñas de forma segura, así que se te pedirán cada vez.',
  ],

  'main.export.title': ['Save the note as', 'Guardar la nota como'],
  'main.export.failed': ['The note could not be saved: {reason}', 'No se pudo guardar la nota: {reason}'],
  'main.graphExport.title': ['Save the graph as an image', 'Guardar el grafo como imagen'],
  'main.graphExport.failed': ['The image could not be saved: {reason}', 'No se pudo guardar la imagen: {reason}'],
  'main.archive.title': ['Choose where the archive is saved', 'Elige dónde guardar el archivo comprimido'],
  'main.archive.unreadable': ['This archive can’t be read.', 'No se puede leer este archivo comprimido.'],
  'main.backup.running': [
    'A backup is being made. The app closes when it is done.',
    'Se está haciendo una copia de seguridad. La aplicación se cerrará cuando termine.',
  ],
  'main.backup.failed': ['The backup could not be made: {reason}', 'No se pudo hacer la copia de seguridad: {reason}'],
  'main.snapshot.restoreTitle': ['Go back to this recovery copy?', '¿Volver a esta copia de recuperación?'],
  'main.snapshot.restoreMessage': [
    'The local setup returns to how it was on {date}. Your notes stay as they are.',
    'La configuración local vuelve a como estaba el {date}. Tus notas no cambian.',
  ],

  'main.recording.saved': ['The recording was kept as “{name}”.', 'La grabación se ha guardado como «{name}».'],
  'main.recording.keepTitle': ['Keep the unfinished recording?', '¿Conservar la grabación sin terminar?'],
  'main.capture.screenTitle': ['Choose what to record', 'Elige qué grabar'],
  'main.capture.denied': [
    'The system doesn’t allow recording. Change this in its privacy settings.',
    'El sistema no permite grabar. Cámbialo en sus ajustes de privacidad.',
  ],
  'main.mac.microphone': [
    'Allow the microphone in System Settings, under Privacy & Security.',
    'Permite el micrófono en Ajustes del Sistema, en Privacidad y seguridad.',
  ],
  'main.hotkey.taken': [
    'Another app already uses {shortcut}. Choose other keys in the settings.',
    'Otra aplicación ya usa {shortcut}. Elige otras teclas en los ajustes.',
  ],
  'main.reader.failed': ['The text could not be read aloud.', 'No se pudo leer el texto en voz alta.'],
  'main.assistantRuntime.missing': [
    '{name} is not installed on this computer.',
    '{name} no está instalado en este ordenador.',
  ],
  'main.link.openTitle': ['Open this link outside the app?', '¿Abrir este enlace fuera de la aplicación?'],
  'main.link.open': ['Open', 'Abrir'],

  'main.install.moveTitle': ['Move the app to Applications?', '¿Mover la aplicación a Aplicaciones?'],
  'main.install.moveMessage': ['It can only update itself from there.', 'Solo desde allí puede actualizarse.'],
  'main.update.readyTitle': ['Version {version} is ready', 'La versión {version} está lista'],
  'main.update.restart': ['Restart now', 'Reiniciar ahora'],
  'main.update.later': ['Later', 'Más tarde'],
  'main.quit.title': ['Quit Quenvarlis?', '¿Salir de Quenvarlis?'],
  'main.quit.recording': [
    'A recording is still running. Quitting ends it.',
    'Hay una grabación en marcha. Si sales, terminará.',
  ],
  'main.quit.confirm': ['Quit', 'Salir'],
  'main.quit.cancel': ['Cancel', 'Cancelar'],
  'main.crash.title': ['The app had to stop', 'La aplicación ha tenido que cerrarse'],
  'main.crash.message': ['Start it again to go on.', 'Vuelve a abrirla para continuar.'],
} as const satisfies TextTable;
