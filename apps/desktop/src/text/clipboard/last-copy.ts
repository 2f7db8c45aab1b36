/**
 * The last copy from a note, outside the page: other windows have it, too, and so has the page that is loaded next. It may hold
 * anything that people write, so it lies here for half an hour at most, and goes when the account that made it does.
 */
import { fieldsOf, numberFrom, textOrNull, textsOf } from '@/domain/unknown-value';
import { getOwnerInUse } from '@/foundation/account/account-local';
import { accountRecord } from '@/foundation/account/account-record';
import { beforeAccountChange, registerAccountSteps } from '@/foundation/account/account-session';
import { tryStorage } from '@/foundation/storage/try-storage';

export interface CopiedSlice {
  readonly copiedAt: number;
  readonly json: string;
  /** How a note that was copied whole is written. */
  readonly text?: string | undefined;
}

interface NamedCopy extends CopiedSlice {
  readonly id: string;
}

const KEY = 'quenvarlis-last-copy-v1';
const LIFETIME_MS = 30 * 60_000;

/** Browsers give a site some five million characters. Half of them stay free for words that wait to be sent. */
const ROOM_CHARS = 2_500_000;

const lastCopy = accountRecord<NamedCopy | null>({ key: KEY, read: readCopy });

/** The names of copies that were cut, until any window pastes them. */
const cuts = accountRecord<readonly string[] | null>({ key: KEY, part: 'cut', read: textsOf });
const MOST_CUTS = 32;

function readCopy(stored: unknown): NamedCopy | null {
  const fields = fieldsOf(stored);
  const [id, json] = [textOrNull(fields['id']), textOrNull(fields['json'])];
  const copiedAt = numberFrom(fields['copiedAt']);
  if (id === null || json === null || copiedAt === undefined) return null;
  return { id, copiedAt, json, text: textOrNull(fields['text']) ?? undefined };
}

/** Stores a copy for the other windows. If storage has no room for it, only this window can paste it as blocks. */
export function shareCopy(id: string, copy: CopiedSlice): void {
  dropSharedCopy();
  tryStorage(() => {
    const texts = [...Object.values<string>(localStorage), copy.json, copy.text ?? ''];
    const taken = texts.reduce((sum, text) => sum + text.length, 0);
    if (taken <= ROOM_CHARS) lastCopy.store({ ...copy, id });
  });
}

/** Another copy took its place on the clipboard. */
export function dropSharedCopy(): void {
  lastCopy.set(null);
}

export function sharedCopy(id: string): CopiedSlice | undefined {
  const copy = lastCopy.get();
  return copy?.id === id ? copy : undefined;
}

export function isExpired({ copiedAt }: CopiedSlice): boolean {
  return Date.now() - copiedAt > LIFETIME_MS;
}

export function isCut(id: string): boolean {
  return cuts.get()?.includes(id) === true;
}

export function setCut(id: string, isMoved: boolean): void {
  const others = (cuts.get() ?? []).filter((other) => other !== id);
  const all = isMoved ? [...others, id] : others;
  cuts.set(all.length > 0 ? all.slice(-MOST_CUTS) : null);
}

// Its end

let timer: ReturnType<typeof setTimeout> | undefined;

/** Forgets the last copy when its time is over. Each window sees to it: the one that copied may be closed by then. */
function forgetInTime(): void {
  clearTimeout(timer);
  const copy = lastCopy.get();
  if (!copy) return;
  if (isExpired(copy)) lastCopy.set(null);
  else timer = setTimeout(forgetInTime, copy.copiedAt + LIFETIME_MS - Date.now() + 1);
}

lastCopy.subscribe(forgetInTime);
forgetInTime();

let leaving: string | null = null;
beforeAccountChange(() => void (leaving = getOwnerInUse()));
registerAccountSteps({
  reset: (owner) => {
    // A window that starts learns who is signed in, too.
    if (leaving === owner) return;
    lastCopy.set(null, leaving);
    cuts.set(null, leaving);
  },
});
