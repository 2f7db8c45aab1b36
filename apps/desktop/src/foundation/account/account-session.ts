/**
 * Who is signed in, and the one order in which everything follows a change of account. Stores and clients register what
 * they do at each step instead of watching the sign-in. All steps up to the emptied stores run at once, so no code meets
 * one account's data under another's name.
 */
import { reportError } from '@/foundation/failures/report-error';
import { getAccountLocalGeneration, setAccountLocalOwner } from './account-local';

export interface AccountSession {
  /** The owner that the token names. The account-local storage goes by the same id. */
  readonly ownerId: string;
  readonly token: string;
}

/** What one store or client does at a change of account. Owner and token are null when nobody is signed in. */
export interface AccountSteps {
  /** Takes each new token, also a renewed one of the same account. */
  readonly token?: (token: string | null) => void;
  /** Drops what belongs to the account before. */
  readonly reset?: (owner: string | null) => void;
  /** Reads what this device holds of the account now. Without a network it is all there is. */
  readonly recall?: (owner: string | null) => unknown;
  /** Reads what the cloud has of it. */
  readonly load?: (owner: string | null) => unknown;
  /** Begins a sync, once every load has ended, and gives the function that stops it. */
  readonly start?: (owner: string | null) => () => void;
  /** Sends what was left unsent, as the last step of a sign-in. */
  readonly retry?: (owner: string) => unknown;
}

const registered: AccountSteps[] = [];
const leavers = new Set<() => void>();
const stops: (() => void)[] = [];
/** Undefined until the sign-in is known for the first time. */
let current: AccountSession | null | undefined;
/** False while nobody but this device says who is signed in. */
let isConfirmed = false;
let recalling: Promise<void> = Promise.resolve();

/** For the sign-in alone: who is signed in, as soon as it is known, and again at every change and renewed token. */
export async function setAccountSession(session: AccountSession | null): Promise<void> {
  const wasConfirmed = isConfirmed;
  isConfirmed = true;
  const isSame = changeAccount(session);
  if (!isSame || !wasConfirmed) await loadAndStart([...registered], session?.ownerId ?? null, recalling);
}

/**
 * For the sign-in alone, at a start: the session that this device holds. The person sees and edits what lies here; loads and
 * syncs wait until the backend has confirmed the session.
 */
export function recallAccountSession(session: AccountSession): void {
  if (current === undefined) changeAccount(session);
}

/**
 * Calls the listener right before each change of account: what it saves at once still lands with the account that wrote it.
 * Gives the function that ends it.
 */
export function beforeAccountChange(listener: () => void): () => void {
  leavers.add(listener);
  return () => leavers.delete(listener);
}

/** False when it was another account before. */
function changeAccount(session: AccountSession | null): boolean {
  const before = current;
  const owner = session?.ownerId ?? null;
  const isSame = before !== undefined && (before?.ownerId ?? null) === owner;
  if (!isSame) void each([...leavers], (leave) => leave());
  current = session;

  if (!isSame) void each(stops.splice(0), (stop) => stop());
  if (before?.token !== session?.token) void each(registered, ({ token }) => token?.(session?.token ?? null));
  if (isSame) return true;
  void each([owner], setAccountLocalOwner);
  void each(registered, ({ reset }) => reset?.(owner));
  recalling = each(registered, ({ recall }) => recall?.(owner));
  return false;
}

/** A module that comes after the sign-in is known catches up with the others, as soon as it has loaded. */
export function registerAccountSteps(steps: AccountSteps): void {
  if (current === undefined) registered.push(steps);
  else queueMicrotask(() => void catchUp(steps));
}

async function catchUp(steps: AccountSteps): Promise<void> {
  registered.push(steps);
  const session = current;
  const owner = session?.ownerId ?? null;
  if (session) void each([steps], ({ token }) => token?.(session.token));
  const recalled = each([steps], ({ recall }) => recall?.(owner));
  if (isConfirmed) await loadAndStart([steps], owner, recalled);
}

async function loadAndStart(
  all: readonly AccountSteps[],
  owner: string | null,
  recalled: Promise<void>,
): Promise<void> {
  const generation = getAccountLocalGeneration();
  await Promise.all([recalled, each(all, ({ load }) => load?.(owner))]);
  if (generation !== getAccountLocalGeneration()) return;
  await each(all, ({ start }) => start && stops.push(start(owner)));
  if (owner !== null) await each(all, ({ retry }) => retry?.(owner));
}

/** Runs a step for all; what fails is reported and keeps nobody else at the account before. */
async function each<Item>(items: readonly Item[], step: (item: Item) => unknown): Promise<void> {
  await Promise.all(
    items.map(async (item) => {
      try {
        await step(item);
      } catch (error) {
        reportError('account.session', error);
      }
    }),
  );
}
