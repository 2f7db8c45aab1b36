/*
 * Checks account records against real browser storage. Random sequences of sign-ins, storage
 * limits and writes run beside a plain map of what each person should find, and the records are
 * compared with it after each step. A second test lets two windows write under the same keys and
 * looks at what reads and listeners give. Refusal is simulated by replacing `setItem`, so mocks,
 * owner and stored items are reset between runs.
 */
import { openWindow } from '@dev/testing/window';
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { textOrNull } from '@/domain/unknown-value';
import { setAccountLocalOwner } from './account-local';
import { type AccountRecord, accountRecord, accountText } from './account-record';
import type * as Local from './account-local';
import type * as Records from './account-record';

/** The first is one of the shared keys. */
const KEYS = ['quenvarlis-vault-debate-v1', 'a-key-of-its-own'];
const PEOPLE = ['ana', 'ben', 'eve', null];

/** Storage takes no more than it holds now, or nothing at all. */
function fill(refusesAll: boolean): void {
  const { setItem } = Storage.prototype;
  const used = () => Object.entries(localStorage).join('').length;
  // No length is below 0, so with -1 even a write to empty storage is refused.
  const most = refusesAll ? -1 : used();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    const before = this.getItem(key);
    // The write goes through first, is measured, and is undone if it went over. With `ana 3`
    // stored at the limit, `ana 7` fits in its place, but `ana 12` is one character too long.
    setItem.call(this, key, value);
    if (used() <= most) return;
    // Giving null back to `setItem` would store the text "null" where nothing stood.
    if (before === null) this.removeItem(key);
    else setItem.call(this, key, before);
    throw new DOMException('full', 'QuotaExceededError');
  });
}

afterEach(() => {
  // Comes before the change of owner, which can throw while storage refuses writes.
  vi.restoreAllMocks();
  setAccountLocalOwner(null);
  localStorage.clear();
});

type Step =
  | { readonly person: string | null }
  | { readonly room: 'some' | 'none' | 'refused' }
  | { readonly record: number; readonly isForced: boolean };

const steps = fc.array(
  fc.oneof<fc.Arbitrary<Step>[]>(
    fc.record({ person: fc.constantFrom(...PEOPLE) }),
    fc.record({ room: fc.constantFrom('some', 'none', 'refused') }),
    fc.record({ record: fc.nat(KEYS.length - 1), isForced: fc.boolean() }),
  ),
  { maxLength: 30 },
);

test('whoever signs in, and whenever storage is full, each finds what they had, and nobody what is another’s', () => {
  const property = fc.property(steps, (taken) => {
    vi.restoreAllMocks();
    setAccountLocalOwner(null);
    localStorage.clear();
    // What was there before the very first account becomes that one's.
    for (const person of ['first', 'ana']) setAccountLocalOwner(person);
    const records = KEYS.map((key) => accountRecord({ key, read: textOrNull }));
    let here: string | null = 'ana';
    const had = new Map<string, string>();
    taken.forEach((step, index) => {
      if ('room' in step) {
        vi.restoreAllMocks();
        if (step.room !== 'some') fill(step.room === 'refused');
      } else if ('person' in step) {
        // Set outside the `try`: even when the sign-in throws, the checks expect the new person's
        // values.
        here = step.person;
        try {
          setAccountLocalOwner(here);
        } catch {
          // The account session reports it.
        }
      } else {
        const value = `${here} ${index}`;
        const record = records[step.record];
        // A forced value counts even when refused, since `set` holds it in this window. A refused
        // `store` changes nothing, so `had` keeps the older value.
        const isKept = step.isForced ? record?.set(value) : stores(record, value);
        if (isKept || step.isForced) had.set(`${here} ${step.record}`, value);
      }
      records.forEach((record, number) => {
        const value = record.get();
        // What somebody does without an account has no place while another's values can't be moved.
        if (here === null) expect(value ?? 'null').toMatch(/^null/);
        else expect(value).toBe(had.get(`${here} ${number}`) ?? null);
      });
    });
  });
  fc.assert(property, { seed: 38, numRuns: 500 });
});

function stores(record: AccountRecord<string | null> | undefined, value: string): boolean {
  try {
    record?.store(value);
    return true;
  } catch {
    return false;
  }
}

test('what another window writes for this account is in use here and heard, also in place of what storage refused', async () => {
  const other = await openWindow<{ records: typeof Records; local: typeof Local }>({
    records: 'apps/desktop/src/foundation/account/account-record.ts',
    local: 'apps/desktop/src/foundation/account/account-local.ts',
  });
  for (const { setAccountLocalOwner: signIn } of [{ setAccountLocalOwner }, other.local]) signIn('ana');
  for (const key of KEYS) {
    const [here, there] = [accountText, other.records.accountText].map((make) => make({ key, read: (text) => text }));
    const heard = vi.fn<(change: string) => void>();
    const stop = here?.subscribe(heard);
    fill(true);
    expect(here?.set('refused')).toBe(false);
    expect([here?.get(), there?.get()]).toEqual(['refused', null]);
    vi.restoreAllMocks();
    there?.set('of Ben', 'ben');
    there?.set('newer');
    // The refused text was held against an item that was null. Storage now has "newer", so the
    // held text gives way, without waiting for an event.
    expect(here?.get()).toBe('newer');
    // The refused `set` tells "here" and the other window's write "elsewhere", which arrives
    // later. Ben's item has another name, so it adds no call.
    await vi.waitFor(() => expect(heard.mock.calls).toEqual([['here'], ['elsewhere']]));
    stop?.();
  }
});
