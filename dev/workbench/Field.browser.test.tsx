import { show } from '@dev/testing/show';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { flushAtOnce } from '@/foundation/storage/documents-flush';
import { Field } from './Field';

test('what is written in a field that goes away is saved once', async () => {
  const onSave = vi.fn<(text: string, basis?: string) => Promise<void>>(() => Promise.resolve());
  const { update } = show(<Field label="Company" value="Seeds" onSave={onSave} />);
  await page.getByLabelText('Company').fill('Roots');
  update(null);
  await vi.waitFor(() => expect(onSave).toHaveBeenCalledWith('Roots', 'Seeds'));

  update(<Field label="Phone" value="" onSave={onSave} />);
  await page.getByLabelText('Phone').fill('600');
  await userEvent.tab();
  update(null);
  await expect.element(page.getByLabelText('Phone')).not.toBeInTheDocument();
  expect(onSave.mock.calls).toEqual([
    ['Roots', 'Seeds'],
    ['600', ''],
  ]);
});

test('of two texts the other one isn’t written over by a window that hides before the person has chosen', async () => {
  const onSave = vi.fn<(text: string, basis?: string) => Promise<void>>(() => Promise.resolve());
  const { update } = show(<Field label="Company" value="Seeds" onSave={onSave} />);
  const field = page.getByLabelText('Company');
  await field.fill('Roots');
  update(<Field label="Company" value="Leaves" onSave={onSave} />);
  await userEvent.tab();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Another device wrote “Leaves”');
  flushAtOnce();
  expect(onSave.mock.lastCall).toEqual(['Roots', 'Seeds']);
  await field.click();
  await userEvent.tab();
  await vi.waitFor(() => expect(onSave.mock.lastCall).toEqual(['Roots', undefined]));
});
