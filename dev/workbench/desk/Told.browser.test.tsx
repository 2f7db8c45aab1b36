/*
 * Checks that an info notice appears only if it was pushed after Told was mounted, that equal
 * notices show as one entry, and that closing it does not silence the same words later.
 */
import { show } from '@dev/testing/show';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { Told } from './Told';

test('the desk tells what the inbox counts as read from the start, each time it happens', async () => {
  const { push } = useNotificationsStore.getState();
  push('Told before the desk was there', 'info');
  show(<Told />);
  const list = page.getByRole('list', { name: 'Notices', exact: true });
  await expect.element(list).toBeInTheDocument();
  const notices = list.getByRole('listitem');
  // The second round pushes the words that the first one closed, so it fails if closing hides a
  // message for good.
  for (let time = 0; time < 2; time += 1) {
    push('There is nothing to copy', 'info');
    push('There is nothing to copy', 'info');
    await expect.element(notices).toHaveTextContent('There is nothing to copy');
    await notices.getByRole('button', { name: 'Close' }).click();
    await expect.element(notices).not.toBeInTheDocument();
  }
});
