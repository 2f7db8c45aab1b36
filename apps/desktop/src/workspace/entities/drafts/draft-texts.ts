/** What people read when an edit can't be saved at once, or was kept in another place. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key holds a pair, the English text first and the Spanish one second, so swapping the two
 * would show people the wrong language. Names in braces are the same in both texts of a pair and
 * have to stay so: with the title “Plans”, `entityEdits.goneCopy` reads “Plans (your unsaved
 * edits)”. Code refers to the entries by key, as the import of older edits does when it hands
 * `draftState.legacyFailed` to its database reads, so a key can't be renamed here alone. `as
 * const` keeps keys and texts as literal types, and `satisfies` checks the table's shape without
 * widening them.
 */
export const draftTexts = {
  'draftState.noLocks': [
    'This browser can’t keep edits safe between windows. Update it to save your changes.',
    'Este navegador no puede proteger los cambios entre ventanas. Actualízalo para guardar tus cambios.',
  ],
  'draftState.closeOtherWindows': [
    'Close the other windows of the app, then try again.',
    'Cierra las demás ventanas de la aplicación e inténtalo de nuevo.',
  ],
  'draftState.openFailed': [
    'The edits kept on this device can’t be opened.',
    'No se pueden abrir los cambios guardados en este dispositivo.',
  ],
  'draftState.readFailed': [
    'An edit kept on this device can’t be read.',
    'No se puede leer un cambio guardado en este dispositivo.',
  ],
  'draftState.readManyFailed': [
    'The edits kept on this device can’t be listed.',
    'No se pueden consultar los cambios guardados en este dispositivo.',
  ],
  'draftState.noRoom': [
    'There is no room left on this device. Without a connection, what you write is only in this window: leave it open, and free some space.',
    'No queda espacio en este dispositivo. Sin conexión, lo que escribes solo está en esta ventana: déjala abierta y libera espacio.',
  ],
  'draftState.keepFailed': [
    'Your edit couldn’t be kept on this device. Leave the window open and try again.',
    'No se pudo guardar tu cambio en este dispositivo. Deja la ventana abierta e inténtalo de nuevo.',
  ],
  'draftState.legacyFailed': [
    'Edits of an earlier version can’t be read.',
    'No se pueden leer los cambios de una versión anterior.',
  ],
  'draftState.otherSession': [
    'Somebody else signed in. Your edit stays on this device until you sign in again.',
    'Ha iniciado sesión otra persona. Tu cambio sigue en este dispositivo hasta que vuelvas a entrar.',
  ],
  'draftState.openEntity': [
    'An edit is waiting on this device. Open what it belongs to, and it will be saved.',
    'Hay un cambio pendiente en este dispositivo. Abre el elemento al que pertenece y se guardará.',
  ],
  'draftState.receiptUnchecked': [
    'It isn’t certain yet that your edit was saved. It stays on this device and is sent again.',
    'Aún no es seguro que tu cambio se haya guardado. Sigue en este dispositivo y se enviará de nuevo.',
  ],
  'draftState.revisionChanged': [
    'This was changed elsewhere meanwhile. Your edit is being added to it.',
    'Esto se cambió en otro lugar mientras tanto. Tu cambio se está añadiendo.',
  ],
  'draftState.conflict': [
    'This was also changed elsewhere. Write it once more to keep yours.',
    'Esto también se cambió en otro lugar. Escríbelo de nuevo para conservar lo tuyo.',
  ],
  'draftState.conflictValues': ['Saved: {saved}, yours: {mine}', 'Guardado: {saved}, tuyo: {mine}'],
  'draftState.notSaved': ['“{title}” isn’t saved: {reason}', '«{title}» no se ha guardado: {reason}'],
  'draftState.retry': ['Save again', 'Guardar de nuevo'],
  'entityEdits.goneUntitled': ['Untitled', 'Sin título'],
  'entityEdits.goneCopy': ['{title} (your unsaved edits)', '{title} (tus cambios sin guardar)'],
  'entityEdits.goneKept': [
    '“{title}” was deleted or moved elsewhere. What you had written is kept in a new note.',
    '«{title}» se eliminó o se movió en otro lugar. Lo que habías escrito está en una nota nueva.',
  ],
  'entityEdits.goneDropped': [
    '“{title}” was deleted or moved elsewhere. Your last changes to it are gone too.',
    '«{title}» se eliminó o se movió en otro lugar, y con ello tus últimos cambios.',
  ],
  'entityEdits.conflictKept': [
    '“{title}” was also changed elsewhere. What you had written is kept in a new note.',
    '«{title}» también se cambió en otro lugar. Lo que habías escrito está en una nota nueva.',
  ],
  'entityEdits.openCopy': ['Open the note', 'Abrir la nota'],
  'editor.lockedTyping.copyTitle': ['Text without its place', 'Texto sin su lugar'],
  'editor.lockedTyping.kept': [
    'The place where you were typing is gone. Your text is in a new note.',
    'El lugar donde escribías ya no existe. Tu texto está en una nota nueva.',
  ],
  'editor.keptNote.open': ['Open the note', 'Abrir la nota'],
  'notes.saveConflictReview': ['Compare versions', 'Comparar versiones'],
} as const satisfies TextTable;
