/*
 * Checks that `askMediaConsent` settles once, with the id of the chosen profile or with null. The
 * tests work through the dialog that it draws, so each must leave none behind.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { askMediaConsent } from './media-consent';

const profiles = [
  { id: 'a', label: 'Home' },
  { id: 'b', label: 'Work' },
];
const dialog = page.getByRole('dialog');
const choose = (name: string) => page.getByRole('button', { name });

// Waits until an earlier dialog is gone; otherwise its buttons could be taken for the new one's.
beforeEach(() => expect.element(dialog).not.toBeInTheDocument());

test('the first answer counts', async () => {
  const answer = askMediaConsent({ profiles, unreadable: [{ id: 'c', label: 'Guest', reason: 'It is locked.' }] });
  await expect.element(dialog).toHaveTextContent('Guest. It is locked.');
  // Both elements are fetched before either is clicked, since the first click may remove the
  // dialog. Work comes first, hence 'b'.
  const buttons = [choose('Work'), choose('Home')].map((button) => button.element() as HTMLElement);
  for (const button of buttons) button.click();
  expect(await answer).toBe('b');
  await expect.element(dialog).not.toBeInTheDocument();
});

test('no answer is a refusal', async () => {
  // A signal that is already aborted gives null without a dialog being left in the page.
  expect(await askMediaConsent({ profiles }, AbortSignal.abort())).toBeNull();
  expect(dialog.query()).toBeNull();

  const withoutProfile = askMediaConsent({ profiles: [], hint: 'Sign in first.' });
  await expect.element(dialog).toHaveTextContent('Sign in first.');
  await userEvent.keyboard('{Escape}');
  expect(await withoutProfile).toBeNull();

  const abort = new AbortController();
  const aborted = askMediaConsent({ profiles }, abort.signal);
  await expect.element(choose('Home')).toBeVisible();
  // What somebody was typing is no answer.
  await userEvent.keyboard('a {Enter}');
  abort.abort();
  expect(await aborted).toBeNull();
  await expect.element(dialog).not.toBeInTheDocument();
});
