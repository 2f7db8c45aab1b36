/** Sends the words that somebody teaches the app to the cloud. What hasn't arrived there is remembered, for each account, and sent again. */
import { fieldsOf, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { accountRecord } from '@/foundation/account/account-record';
import { isBackendDocumentsEnabled } from '@/foundation/cloud/backend/backend-areas';
import { backendMutation } from '@/foundation/cloud/backend/backend-client';
import { setDictionaryMirror, setDictionaryRemoveMirror } from '@/text/spellcheck/custom-dictionary';

/** By word. */
const record = accountRecord<UnknownRecord | null>({ key: 'qv-custom-dictionary:pending', read: fieldsOf });

type Change = 'added' | 'removed';

export const mirrorDictionaryWord = (word: string): void => change(word, 'added');
export const mirrorRemoveDictionaryWord = (word: string): void => change(word, 'removed');

setDictionaryMirror(mirrorDictionaryWord);
setDictionaryRemoveMirror(mirrorRemoveDictionaryWord);

function change(written: string, kind: Change): void {
  const word = written.trim();
  if (word === '' || !isBackendDocumentsEnabled()) return;
  writeUnsent(new Map(unsentWords()).set(word, kind));
  void sendUnsentWords();
}

let sending: Promise<void> = Promise.resolve();

/** One after another, so that a word that is added and removed at once is gone. It never fails. */
export function sendUnsentWords(): Promise<void> {
  sending = sending.then(async () => {
    const owner = getAccountLocalOwner();
    for (const [word, kind] of owner === null ? [] : unsentWords()) {
      const name = kind === 'added' ? 'addDictionaryWord' : 'removeDictionaryWord';
      const isTaken = await backendMutation(`userPreferences:${name}`, { word }).then(
        () => true,
        () => false,
      );
      // The rest waits for the next time, and for its own account.
      if (!isTaken || owner !== getAccountLocalOwner()) return;
      const unsent = new Map(unsentWords());
      if (unsent.get(word) === kind) unsent.delete(word);
      writeUnsent(unsent);
    }
  });
  return sending;
}

/** The words of the cloud, with the changes that it doesn't know yet. */
export function withUnsentWords(words: readonly string[]): readonly string[] {
  const unsent = unsentWords();
  const added = [...unsent].flatMap(([word, kind]) => (kind === 'added' ? word : []));
  return [...new Set([...words, ...added])].filter((word) => unsent.get(word) !== 'removed');
}

function unsentWords(): ReadonlyMap<string, Change> {
  const entries = Object.entries(record.get() ?? {});
  return new Map(entries.map(([word, kind]) => [word, oneOf(['added', 'removed'], kind, 'added')]));
}

function writeUnsent(changes: ReadonlyMap<string, Change>): void {
  record.set(changes.size === 0 ? null : Object.fromEntries(changes));
}
