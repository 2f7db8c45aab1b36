/** How the list of notes is shown, as the person chose it on another device. */
import { fieldsOf, oneOf } from '@/domain/unknown-value';
import { getAccountLocalGeneration } from '@/foundation/account/account-local';
import { readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { tryStorage } from '@/foundation/storage/try-storage';
import { NOTE_SORTS, type NoteSort } from './note-sort';

const MODE_KEY = 'quenvarlis-notes-view';
const SORT_KEY = 'quenvarlis-notes-sort';

/** Null stands for what was never chosen: this device's own choice stays. */
export interface NotesView {
  readonly mode: 'grid' | 'list' | null;
  readonly sort: NoteSort | null;
}

const NO_CHOICE: NotesView = { mode: null, sort: null };

/** Keeps the choice on this device, too. */
export async function rehydrateNotesView(): Promise<NotesView> {
  const generation = getAccountLocalGeneration();
  try {
    const chosen = fieldsOf((await readCloudPreferences())['notesView']);
    if (generation !== getAccountLocalGeneration()) return NO_CHOICE;
    const view: NotesView = {
      mode: oneOf(['grid', 'list', null], chosen['mode'], null),
      sort: oneOf([...NOTE_SORTS, null], chosen['sort'], null),
    };
    keep(MODE_KEY, view.mode);
    keep(SORT_KEY, view.sort);
    return view;
  } catch {
    // The choice of this device stays in use.
    return NO_CHOICE;
  }
}

function keep(key: string, choice: string | null): void {
  if (choice !== null) tryStorage(() => localStorage.setItem(key, choice));
}
