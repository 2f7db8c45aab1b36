/*
 * Checks that edits still on their way into the drafts survive the end of their window. Windows
 * opened inside the test page write as Ana while the draft's lock is held, leave their edits in
 * local storage and are removed. The test's own window then signs in as one account after the
 * other and reads which edits arrived in the drafts. A second test makes local storage refuse
 * writes and looks at what leaving reports. The tests share browser storage and the signed-in
 * account, so the order of the steps within them matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openWindow } from '@dev/testing/window';
import { setAccountSession } from '@/foundation/account/account-session';
import type * as Account from '@/foundation/account/account-session';
import { draftKeyOf } from './draft-key';
import type * as Staging from './draft-staging';
import { readDraftRecord, withDraftLock } from './draft-storage';
import type * as Left from './left-edits';
import { leavePendingEdits, takeLeftEdits } from './left-edits';
import { stageEntityDraft } from './draft-staging';

const FOLDER = 'apps/desktop/src';
/**
 * The names here must match those in the type argument of `openWindow` below, which gives the
 * loaded modules their types.
 */
const MODULES = {
  account: `${FOLDER}/foundation/account/account-session.ts`,
  left: `${FOLDER}/workspace/entities/drafts/left-edits.ts`,
  staging: `${FOLDER}/workspace/entities/drafts/draft-staging.ts`,
};
/**
 * The type and id of this note and Ana's `ownerId` also stand in the lock name in the first test.
 * If one changes there or here alone, the lock no longer holds up the staging and nothing is left
 * to leave.
 */
const NOTE = { type: 'note', id: 'plans' };
const ANA = { ownerId: 'ana', token: 'token of ana' };
const BEN = { ownerId: 'ben', token: 'token of ben' };

/**
 * `before` is both the snapshot's content and the basis. Since the basis covers `content`, leaving
 * drops that field from the snapshot and keeps the title, so the base has to come from the basis.
 */
const edit = (content: string, before: string) => ({
  patch: { content },
  snapshot: { fields: { title: 'Plans', content: before }, revision: 1 },
  meta: [{}],
  basis: { content: [before] },
});

/** A window of Ana's that ends right after these texts were written, one out of the other. */
async function endWhileWriting(...texts: readonly string[]): Promise<void> {
  const { account, left, staging, page } = await openWindow<{
    account: typeof Account;
    left: typeof Left;
    staging: typeof Staging;
  }>(MODULES);
  // Neither this nor the staging is awaited: with the lock held, waiting for the staging would
  // never end. The account comes first because the drafts' keys contain its owner.
  void account.setAccountSession(ANA);
  // Each text starts from the one before it, and the first from nothing: “Peas” replaces “”, then
  // “Peas and beans” replaces “Peas”.
  for (const [index, text] of texts.entries()) {
    void staging.stageEntityDraft(NOTE, 'domain:note', edit(text, texts[index - 1] ?? ''));
  }
  // Leaving writes to local storage synchronously, so it's done before the frame goes. True means
  // that no write failed.
  expect(left.leavePendingEdits()).toBe(true);
  // Removing the frame ends its document, which frees the lock it held for its lifetime.
  // `takeLeftEdits` waits for that lock, and passes over a window that still has it after 500 ms.
  page.frameElement?.remove();
}

/** What is wanted in place of what. */
const textsOf = async () =>
  Object.values((await readDraftRecord(draftKeyOf(NOTE))).channels).map(
    ({ base, desired }) => `“${String(base['content'])}”: ${String(desired['content'])}`,
  );

// Without this, `setItem` would go on throwing in whatever runs after the second test.
afterEach(() => vi.restoreAllMocks());

test('what windows couldn’t store before they ended is in the drafts of its account with the next start', async () => {
  // With Ben signed in here, the storage events of Ana's items don't match this window's key
  // prefix, so nothing is taken ahead of time.
  await setAccountSession(BEN);
  // The drafts are busy with another window.
  await withDraftLock('draft:quenvarlis:entity-edits:ana:note:plans', async () => {
    await endWhileWriting('Peas', 'Peas and beans');
    await endWhileWriting('Leeks');
  });
  // Only items under the prefix of the current account are looked at, so Ana's stay where they are
  // while Ben is signed in.
  await takeLeftEdits();
  expect(await textsOf()).toEqual([]);

  // Signing in runs the `recall` step that `left-edits` registers, so no call of `takeLeftEdits`
  // is needed here.
  await setAccountSession(ANA);
  // The two edits of the first window become one, with the oldest base and the newest text.
  // “Leeks” stays apart, because each left edit carries the id of its window as its `sitting`.
  expect(await textsOf()).toEqual(['“”: Peas and beans', '“”: Leeks']);
  await stageEntityDraft(NOTE, 'domain:note', edit('Peas and beans and corn', 'Peas and beans'));
  // Taking removes the items, so a second round must neither add an edit twice nor put the older
  // text back over “corn”.
  await takeLeftEdits();
  expect(await textsOf()).toEqual(['“”: Peas and beans and corn', '“”: Leeks']);
});

test('a window whose last words have no room in storage says so', async () => {
  await setAccountSession(ANA);
  // The method lives on the prototype, so it's replaced there. The drafts themselves are in
  // IndexedDB and can still be written.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  // Kept as a promise, so that the edit is still pending when the next line tries to leave it.
  const staging = stageEntityDraft(NOTE, 'domain:note', edit('Peas!', 'Peas'));
  expect(leavePendingEdits()).toBe(false);
  await staging;
  // `setItem` still throws, but the edit is in the drafts by now. With nothing left to write,
  // leaving succeeds.
  expect(leavePendingEdits()).toBe(true);
});
