/**
 * Texts of vault notes that aren't in their files yet: they are on their way there, or their whole vault is out of reach, such as
 * one on a disk that was taken out. Then they are written as soon as it is there again, whatever note is open by then. What a file
 * couldn't take, such as one on a full disk, is tried again when its note is opened. Where the window ends before, another one
 * writes them, at the latest after the next start.
 */
import { isRecord, listOf, parseRecord, textsOf } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { holdLock } from '@/foundation/storage/held-lock';
import { onDocumentIdAlias } from '../notes/document-id-alias';
import { vaultFileOf, vaultSourceOf } from './mounted-sources';
import { isVaultReadOnly, useVaultStore } from './vault-store';

export interface UnwrittenText {
  /** Under which the note goes now. */
  id: string;
  readonly content: string;
  /** The file holds one of these, unless somebody else has written there. The text grew out of the last one. */
  readonly bases: readonly string[];
  state: 'on-its-way' | 'waits-for-vault' | 'failed';
}

let unwritten: readonly UnwrittenText[] = [];

/** How many texts before it are known of one. The oldest stays: a vault may have been out of reach for long. */
const MOST_BASES = 4;

/**
 * Notes a text that is being written. `basis` is the text out of which it grew; if that isn't written yet, this one
 * takes its place.
 */
export function beginWriting(id: string, content: string, basis: string | undefined): UnwrittenText {
  const before = unwritten.find((text) => text.id === id && text.content === basis);
  const all = [...(before?.bases ?? []), ...(basis === undefined ? [] : [basis])];
  const bases = all.length > MOST_BASES ? [...all.slice(0, 1), ...all.slice(1 - MOST_BASES)] : all;
  const text: UnwrittenText = { id, content, bases, state: 'on-its-way' };
  change([...unwritten.filter((other) => other !== before), text]);
  return text;
}

/** Forgets a text that is in a file now, or that nobody wants any more. */
export function endWriting(text: UnwrittenText): void {
  change(unwritten.filter((other) => other !== text));
}

/** Notes why a text isn't in its file. From now on it is stored on this device, too. */
export function setAside(text: UnwrittenText, state: 'waits-for-vault' | 'failed'): void {
  text.state = state;
  change(unwritten);
}

/** The last text of a note that the file couldn't take. */
export function failedTextOf(id: string): UnwrittenText | undefined {
  return unwritten.findLast((text) => text.id === id && text.state === 'failed');
}

export function forgetUnwritten(id: string): void {
  change(unwritten.filter((text) => text.id !== id));
}

onDocumentIdAlias((oldId, newId) => {
  for (const text of unwritten) if (text.id === oldId) text.id = newId;
});

let write: (text: UnwrittenText) => Promise<unknown> = () => Promise.resolve();

/** To be called once, with what writes a text into its file. Gives the function that ends it. */
export function writeTextsOnceBack(writeText: typeof write): () => void {
  write = writeText;
  const listening = new AbortController();
  const { signal } = listening;
  // For as long as the window lives: the others wait for it.
  signal.addEventListener('abort', holdLock(OWN_ITEM));
  window.addEventListener('storage', ({ key, newValue }) => key && newValue !== null && takeOnceGone(key), { signal });
  const stopWatching = useVaultStore.subscribe(writeWaiting);
  taking = Promise.race([Promise.all(Object.keys(localStorage).map(takeOnceGone)), delay(TAKEN_WITHIN_MS)]);
  return () => {
    listening.abort();
    stopWatching();
  };
}

/** Writes the texts whose vaults are there. */
export function writeWaiting(): void {
  for (const text of unwritten) {
    const { vaultId } = vaultFileOf(text.id);
    const isLoading = vaultId !== undefined && useVaultStore.getState().byVault.get(vaultId)?.loading;
    if (text.state !== 'waits-for-vault' || !vaultSourceOf(vaultId) || isLoading || isVaultReadOnly(vaultId)) continue;
    text.state = 'on-its-way';
    write(text).catch((failure: unknown) => reportError('vault.writeAgain', failure));
  }
}

// What outlives the window

const PREFIX = 'quenvarlis:unwritten-vault-texts:';
/** In local storage, and the name of a lock. */
const OWN_ITEM = PREFIX + crypto.randomUUID();

let hasLeft = false;

/** To be called last when the window hides or ends. False when storage has no room: nobody but this window has a text then. */
export function leaveUnwrittenTexts(): boolean {
  try {
    if (unwritten.length > 0) localStorage.setItem(OWN_ITEM, JSON.stringify({ left: unwritten }));
    else if (hasLeft) localStorage.removeItem(OWN_ITEM);
    hasLeft = unwritten.length > 0;
    return true;
  } catch (failure) {
    logErrorOnly('vault.leaveTexts', failure);
    return false;
  }
}

function change(texts: readonly UnwrittenText[]): void {
  unwritten = texts;
  // An old text must never come back over the one that was written since.
  if (hasLeft || texts.some(({ state }) => state !== 'on-its-way')) leaveUnwrittenTexts();
}

/** Nobody waits longer for a note to open. */
const TAKEN_WITHIN_MS = 500;

let taking: Promise<unknown> = Promise.resolve();

/** Ends when the texts that were left before this window's start are on their way to their files. */
export async function whenLeftTextsTaken(): Promise<void> {
  await taking;
}

const delay = (ms: number) => new Promise((ended) => setTimeout(ended, ms));

/** Takes over what a window has left, as soon as that window is gone. */
async function takeOnceGone(item: string): Promise<void> {
  if (!item.startsWith(PREFIX) || item === OWN_ITEM) return;
  await navigator.locks.request(item, () => {
    const texts = listOf(parseRecord(localStorage.getItem(item) ?? '')?.['left']).flatMap((text): UnwrittenText[] => {
      if (!isRecord(text) || typeof text['id'] !== 'string' || typeof text['content'] !== 'string') return [];
      return [{ id: text['id'], content: text['content'], bases: textsOf(text['bases']), state: 'waits-for-vault' }];
    });
    if (texts.length > 0) change([...unwritten, ...texts]);
    localStorage.removeItem(item);
  });
  writeWaiting();
}
