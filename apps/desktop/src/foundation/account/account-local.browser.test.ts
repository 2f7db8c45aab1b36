/*
 * Checks how the values of several accounts share one local storage: who finds which value after a
 * change, who is told of it, and what survives a damaged envelope, an unfinished swap or full
 * storage. The tests use the browser's real storage and look at it both through the module and by
 * its bare keys. The module also holds the current owner in memory, so a reset has to cover both.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  accountScopedKey,
  allAccountLocalCopies,
  getAccountLocalGeneration,
  getAccountLocalOwner,
  isAccountLocalOwner,
  readAccountLocal,
  setAccountLocalOwner,
  subscribeAccountLocalOwner,
  writeAccountLocal,
} from './account-local';

/**
 * This key and the next must be among `ACCOUNT_LOCAL_KEYS`, as a swap moves no others.
 */
const SETTINGS = 'quenvarlis-settings';
const CLIPBOARD = 'quenvarlis-clipboard-history-v1';
/**
 * Both prefixes repeat private constants of the module and have to change along with them.
 */
const ENVELOPE = 'quenvarlis-account-local-data-v1:';
const CORRUPT = 'quenvarlis-account-local-data-corrupt-v1:';
const corruptCopies = () => Object.keys(localStorage).filter((key) => key.startsWith(CORRUPT));

beforeEach(() => {
  // Signing out may write an envelope, which the clearing after it removes.
  setAccountLocalOwner(null);
  localStorage.clear();
});

test('the first account takes over what is there; later ones come and go with their own', () => {
  writeAccountLocal(SETTINGS, 'made before any account');
  // No envelope exists yet, so the plain values stay in place and merely get an owner.
  setAccountLocalOwner('ana');
  expect(readAccountLocal(SETTINGS)).toBe('made before any account');
  writeAccountLocal(CLIPBOARD, 'of Ana');

  setAccountLocalOwner(null);
  expect([SETTINGS, CLIPBOARD].map((key) => localStorage.getItem(key))).toEqual([null, null]);
  writeAccountLocal(SETTINGS, 'of nobody');

  // Ana's envelope exists by now, so this isn't the first sign-in: what nobody owned goes into the
  // signed-out envelope, and Ben starts empty.
  setAccountLocalOwner('ben');
  expect(readAccountLocal(SETTINGS)).toBeNull();
  writeAccountLocal(SETTINGS, 'of Ben');
  expect(readAccountLocal(CLIPBOARD, 'ana')).toBe('of Ana');
  writeAccountLocal(CLIPBOARD, 'sent to Ana', 'ana');
  // Compared as sets, since the order of keys in storage isn't fixed.
  expect(new Set(allAccountLocalCopies(SETTINGS))).toEqual(new Set(['made before any account', 'of Ben', 'of nobody']));

  setAccountLocalOwner('ana');
  expect([SETTINGS, CLIPBOARD].map((key) => localStorage.getItem(key))).toEqual([
    'made before any account',
    'sent to Ana',
  ]);
  setAccountLocalOwner(null);
  expect(localStorage.getItem(SETTINGS)).toBe('of nobody');
});

test('whoever works for an account learns that it changed', () => {
  // Notes the owner at the moment of the call, which shows that listeners run after the new one is
  // in place.
  const listener = vi.fn(() => getAccountLocalOwner());
  const stop = subscribeAccountLocalOwner(listener);
  const before = getAccountLocalGeneration();
  setAccountLocalOwner('ana');
  expect(getAccountLocalGeneration()).toBeGreaterThan(before);
  expect(listener.mock.results.map(({ value }) => value)).toEqual(['ana']);
  // A blank name counts as signed out, so it doesn't match Ana here but does match at the end.
  expect([isAccountLocalOwner('ana'), isAccountLocalOwner(' ')]).toEqual([true, false]);
  expect(accountScopedKey('qv-x', 'a b')).toBe('qv-x:a%20b');
  stop();
  setAccountLocalOwner(null);
  expect(listener).toHaveBeenCalledTimes(1);
  expect([isAccountLocalOwner(' '), accountScopedKey('qv-x')]).toEqual([true, 'qv-x:signed-out']);
});

test('until the sign-in is known, nobody reads or writes the last account’s values by accident', () => {
  // Written directly, as a former session would leave it: Ana owns the plain keys while the
  // current owner is still null.
  localStorage.setItem('quenvarlis-account-local-data-owner-v1', 'ana');
  localStorage.setItem(CLIPBOARD, 'of Ana');
  expect(readAccountLocal(CLIPBOARD)).toBeNull();
  expect(() => writeAccountLocal(CLIPBOARD, 'x')).toThrow('Account-local capture has no owner');
  setAccountLocalOwner('ana');
  expect(readAccountLocal(CLIPBOARD)).toBe('of Ana');
});

test('an envelope that cannot be read stands aside once, whatever is written next', () => {
  // Well-formed, but it names Eve under Ben's key, and that alone makes it unreadable for Ben.
  const foreign = JSON.stringify({ version: 1, ownerId: 'eve', values: { [SETTINGS]: 'of Eve' } });
  localStorage.setItem(`${ENVELOPE}ben`, foreign);
  for (let i = 0; i < 3; i++) expect(readAccountLocal(SETTINGS, 'ben')).toBeNull();
  expect(corruptCopies()).toEqual([`${CORRUPT}ben`]);

  localStorage.setItem(`${ENVELOPE}ben`, '{"version":');
  // Null is the missing plain value, undefined the broken envelope; the copy set aside isn't
  // counted.
  expect(allAccountLocalCopies(SETTINGS)).toEqual([null, undefined]);
  for (let i = 0; i < 3; i++) readAccountLocal(SETTINGS, 'ben');
  writeAccountLocal(SETTINGS, 'new', 'ben');
  expect(readAccountLocal(SETTINGS, 'ben')).toBe('new');
  const kept = corruptCopies().map((key) => localStorage.getItem(key));
  expect(new Set(kept)).toEqual(new Set(['{"version":', foreign]));
  // Repeated reads add no copy of a text already kept. The second text gets a key of its own, so
  // the first isn't overwritten.
  expect(kept).toHaveLength(2);
});

test('whatever another window sees of a change of account, each account keeps its values', () => {
  writeAccountLocal(SETTINGS, 'of Ana');
  setAccountLocalOwner('ana');
  const seen: (readonly [string, string][])[] = [];
  for (const step of ['setItem', 'removeItem'] as const) {
    const run = Storage.prototype[step];
    // Takes a picture of the whole storage after every single write or removal, which is what
    // another window could find in the middle of a swap.
    vi.spyOn(Storage.prototype, step).mockImplementation(function (this: Storage, ...args: [string, string]) {
      run.apply(this, args);
      seen.push(Object.entries(this));
    });
  }
  for (const owner of [null, 'ben', 'ana', null]) setAccountLocalOwner(owner);
  // Must come before the replay, whose own writes would otherwise add to `seen` while it is being
  // walked through.
  vi.restoreAllMocks();
  expect(seen.length).toBeGreaterThan(20);
  for (const entries of seen) {
    localStorage.clear();
    for (const [key, value] of entries) localStorage.setItem(key, value);
    // Reading first finishes a swap that the picture shows half done, so Ana's value is found at
    // any step and Ben never gets it.
    expect([readAccountLocal(SETTINGS, 'ana'), readAccountLocal(SETTINGS, 'ben')]).toEqual(['of Ana', null]);
  }
});

test('storage that is nearly full can still change hands, and a refused change loses nothing', () => {
  setAccountLocalOwner('ana');
  // Too long to be stored twice, so a swap succeeds only if the old places are emptied before the
  // new ones are filled.
  const long = 'x'.repeat(3_000_000);
  writeAccountLocal(CLIPBOARD, long);
  setAccountLocalOwner('ben');
  expect(readAccountLocal(CLIPBOARD)).toBeNull();
  setAccountLocalOwner('ana');
  // Compared outside `expect`, so a failure doesn't print millions of characters.
  expect(readAccountLocal(CLIPBOARD) === long).toBe(true);

  // Each quotation mark takes two characters in an envelope, so this one can't be written.
  const quotes = '"'.repeat(3_000_000);
  writeAccountLocal(CLIPBOARD, quotes);
  expect(() => setAccountLocalOwner('ben')).toThrow();
  expect(localStorage.getItem(CLIPBOARD) === quotes).toBe(true);
  // Ben is the current owner although the plain keys are still Ana's, so his value goes into his
  // envelope and the plain key stays empty.
  writeAccountLocal(SETTINGS, 'of Ben');
  expect([readAccountLocal(SETTINGS), localStorage.getItem(SETTINGS)]).toEqual(['of Ben', null]);
});
