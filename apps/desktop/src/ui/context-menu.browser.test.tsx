/*
 * Opens a context menu by its button and by the right mouse button, and follows where the focus
 * and the browser's own menu go. Both tests show the same small owner, which joins the menu to a
 * dialog through its state.
 */
import { show } from '@dev/testing/show';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button } from './Button';
import { ConfirmDialog } from './ConfirmDialog';
import { ContextMenu } from './ContextMenu';
import { useContextMenu } from './use-context-menu';

const onSelect = vi.fn();
const button = page.getByRole('button', { name: 'More' });
const menu = page.getByRole('menu');

function Recording() {
  const { openAtAnchor, openAtEvent, close, position } = useContextMenu();
  const [asking, setAsking] = useState(false);
  const answer = () => setAsking(false);
  return (
    <div onContextMenu={openAtEvent}>
      <Button onClick={({ currentTarget }) => openAtAnchor(currentTarget)}>More</Button>
      <p>Forty minutes of talk</p>
      <input aria-label="Title" />
      <ContextMenu
        position={position}
        onClose={close}
        items={[
          { id: 'record', label: 'Record', disabled: true, reason: 'No microphone', onSelect },
          { id: 'delete', label: 'Delete', onSelect: () => setAsking(true) },
        ]}
      />
      <ConfirmDialog
        open={asking}
        title="Delete it?"
        message="It is gone then."
        confirmLabel="Delete"
        cancelLabel="Keep"
        onConfirm={answer}
        onCancel={answer}
      />
    </div>
  );
}

test('a dialog that a menu opened gives the focus back to the menu’s button', async () => {
  show(<Recording />);
  await button.click();
  await expect.element(menu).toHaveFocus();
  // Tab passes over the disabled Record to Delete, whose `onSelect` opens the dialog.
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(page.getByRole('button', { name: 'Keep' })).toHaveFocus();
  // Escape cancels the dialog. By then the menu item that opened it is gone, so the focus has to
  // go further back, to More.
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
});

test('the right button opens the menu, but over a field the browser’s own', async () => {
  show(<Recording />);
  // On the window the event arrives after React's handlers, so `defaultPrevented` holds their
  // final answer. Without any event the optional chain gives undefined, and the check for false
  // fails as well.
  const contextMenu = vi.fn<(event: Event) => void>();
  window.addEventListener('contextmenu', contextMenu);
  await page.getByRole('textbox').click({ button: 'right' });
  window.removeEventListener('contextmenu', contextMenu);
  expect(contextMenu.mock.lastCall?.[0].defaultPrevented).toBe(false);
  expect(menu.query()).toBeNull();

  await page.getByText('Forty minutes').click({ button: 'right' });
  const record = page.getByRole('menuitem', { name: 'Record' });
  await expect.element(record).toHaveTextContent('No microphone');
  // Without `force` the click would wait for the disabled item to become enabled. Only Record
  // carries this `onSelect`, so the mock counts its calls alone.
  await record.click({ force: true });
  expect(onSelect).not.toHaveBeenCalled();
  await expect.element(menu).toBeVisible();
  // The menu was opened at the middle of the text, where a click goes by default, so this one aims
  // at the corner.
  await page.getByText('Forty minutes').click({ position: { x: 3, y: 3 } });
  await expect.element(menu).not.toBeInTheDocument();
});
