import { page, userEvent } from 'vitest/browser';
import { expect, test, vi } from 'vitest';
import { show } from '@dev/testing/show';
import { EditorFrame } from './EditorFrame';

test('a click on a place of the workspace offers to open it, and Ctrl opens it at once', async () => {
  const open = vi.fn();
  show(<EditorFrame content={'See [my beds](quenvarlis://ref/v1/folder/4)\n'} onOpenInternalReference={open} />);
  const link = page.getByRole('link', { name: 'my beds' });
  await link.click();
  const preview = page.getByRole('dialog', { name: 'Open: my beds' });
  await expect.element(preview).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(preview).not.toBeInTheDocument();
  expect(document.activeElement).toHaveClass('ProseMirror');

  await link.click();
  await preview.getByRole('button', { name: 'Open my beds' }).click();
  await link.click({ modifiers: ['Control'] });
  expect(preview.query()).toBeNull();
  expect(open.mock.calls).toEqual(Array(2).fill([{ kind: 'folder', id: '4' }]));
});
