/** Keeps typed text safe until it stands in a note: on this device while it is typed, then in a note of its own if its place is gone. */
import { randomHexId } from '@/domain/random-id';
import { accountScopedKey, getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';

const CONTEXT = 'editor.lockedTyping';

export interface KeptTyping {
  /** Stores all that was typed so far. */
  readonly store: (text: string) => void;
  /** Ends the record. What has no place in its note goes into a new one, and a notice leads there. */
  readonly settle: (unplaced: string) => Promise<void>;
}

/** Makes a note of a text and tells the person where it is. Null when the text belongs to another account by now. */
export type TypingHome = (text: string, requestId: string, stillOwner: () => boolean) => Promise<string | null>;

let makeNote: TypingHome | null = null;

/** For pages that have the person's notes. Without them the notice itself holds the text. */
export function registerTypingHome(home: TypingHome): void {
  makeNote = home;
}

/** Stores what somebody types into a locked note, for the account of that moment. */
export function keepTyping(): KeptTyping {
  const id = randomHexId();
  const owner = getAccountLocalOwner();
  const key = accountScopedKey(`qv.keptTyping.${id}`, owner);
  const forget = () => localStorage.removeItem(key);
  const store = (text: string) => {
    try {
      if (text.trim() === '') forget();
      else localStorage.setItem(key, text);
    } catch (failure) {
      reportError(`${CONTEXT}.store`, failure);
    }
  };

  const settle = async (unplaced: string) => {
    store(unplaced);
    if (unplaced.trim() === '') return;
    if (owner === null || !makeNote) {
      const message = translateNow('editor.lockedTyping.lost', { text: unplaced });
      useNotificationsStore.getState().push({ message, context: CONTEXT }, 'error');
      forget();
      return;
    }
    try {
      const noteId = await makeNote(unplaced, `kept-typing:${id}`, () => isAccountLocalOwner(owner));
      if (noteId) forget();
    } catch (failure) {
      reportError(CONTEXT, failure, { message: translateNow('editor.lockedTyping.lost', { text: unplaced }) });
    }
  };
  return { store, settle };
}
