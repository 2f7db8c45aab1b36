/*
 * Mounts real dialogs in a browser and drives them with real keys, clicks and drags, so focus,
 * stacking, scrolling and animation are checked as a person would meet them. Each test shows a
 * scene, acts on it, and reads the document: which element has the focus, how many layers are
 * there, how often a callback ran. Some checks are polled because a dialog leaves with an
 * animation, others deliberately aren't, because the result has to be there at once. The tests
 * share the settings store, whose motion level decides whether there is a fade to observe.
 */
import { show } from '@dev/testing/show';
import { AnimatePresence } from 'motion/react';
import { createRef, useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Button } from './Button';
import { ConfirmDialog } from './ConfirmDialog';
import { Tooltip } from './floating/Tooltip';
import { Modal } from './Modal';
import { Select } from './Select';

/**
 * The text includes that of icons and extras: a chosen menu item reads "Once?check", which is its
 * label, the tooltip's "?" and the icon's text.
 */
const focused = () => document.activeElement?.textContent;
const press = (keys: string) => userEvent.keyboard(keys);
const backdrop = () => page.getByTestId('backdrop');
// The motion test leaves its own level in the store. With "off" left over, the last test would
// find no fading panel to catch.
afterEach(() => useSettingsStore.setState({ appearanceMotion: 'full' }));

/**
 * Builds the deepest stack the Escape test needs: a dialog, a question above it, the menu of a
 * select inside the question, and a tooltip inside each menu item.
 */
function Room() {
  const [open, setOpen] = useState(false);
  const [asking, setAsking] = useState(false);
  const options = ['Once', 'Every day'].map((label) => ({
    value: label,
    label,
    meta: (
      <Tooltip label="The usual choice" delay={0}>
        <span>?</span>
      </Tooltip>
    ),
  }));
  return (
    <>
      <Button onClick={() => setOpen(true)}>Open</Button>
      <Modal open={open} onClose={() => setOpen(false)} ariaLabel="Reminder">
        <input aria-label="Title" />
        <Button onClick={() => setAsking(true)}>Delete</Button>
      </Modal>
      <ConfirmDialog
        open={asking}
        title="Delete it?"
        message="It is gone then."
        confirmLabel="Delete"
        cancelLabel="Keep"
        focusCancel
        onConfirm={() => setAsking(false)}
        onCancel={() => setAsking(false)}
      >
        <Select aria-label="Which" options={options} value="Once" onChange={() => undefined} />
      </ConfirmDialog>
    </>
  );
}

test('Escape closes one layer at a time, and the focus returns to where it came from', async () => {
  show(<Room />);
  await page.getByRole('button', { name: 'Open' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Title' })).toHaveFocus();
  // Tab goes from the field to Delete, and Enter opens the question. With `focusCancel` the focus
  // must land on Keep, not on the button that deletes.
  await press('{Tab}{Enter}');
  await expect.element(page.getByRole('button', { name: 'Keep' })).toHaveFocus();
  // Going back from Keep reaches the select, and the arrow opens its menu at the chosen value.
  await press('{Shift>}{Tab}{/Shift}{ArrowDown}');
  await expect.element(page.getByRole('menuitemradio', { name: 'Once' })).toHaveFocus();
  await page.getByText('?', { exact: true }).first().hover();
  await expect.element(page.getByRole('tooltip')).toBeVisible();

  // Counts tooltips, menus and dialogs that are neither inert nor inside something inert, so an
  // inert element that is still in the document doesn't count. Both dialogs count while the menu
  // is open: [1, 1, 2].
  const layers = () =>
    ['tooltip', 'menu', 'dialog'].map(
      (role) => document.querySelectorAll(`[role=${role}]:not([inert], [inert] *)`).length,
    );
  expect(layers()).toEqual([1, 1, 2]);
  await press('{Escape}');
  // Read right after the key, without polling: the layer and the focus must have changed by the
  // time the press is over. Only the tooltip goes here, so the focus stays on the menu item.
  expect([layers(), focused()]).toEqual([[0, 1, 2], 'Once?check']);
  await press('{Escape}');
  expect([layers(), focused()]).toEqual([[0, 0, 2], 'Onceexpand_more']);
  await press('{Escape}');
  expect([layers(), focused()]).toEqual([[0, 0, 1], 'Delete']);
  await press('{Escape}');
  expect([layers(), focused()]).toEqual([[0, 0, 0], 'Open']);
});

test('an Enter that is held asks the question and leaves the answer to the next one', async () => {
  const onAnswer = vi.fn();
  function Question() {
    const [open, setOpen] = useState(false);
    // Confirm and cancel share one answer, so the test counts presses whichever button has the
    // focus.
    const answer = () => {
      onAnswer();
      setOpen(false);
    };
    return (
      <>
        <Button onClick={() => setOpen(true)}>Delete</Button>
        <ConfirmDialog
          open={open}
          title="Delete it?"
          message=""
          confirmLabel="Delete"
          cancelLabel="Keep"
          onConfirm={answer}
          onCancel={answer}
        />
      </>
    );
  }
  show(<Question />);
  // Nine keydowns and one release. The first is no repeat and opens the question; the other eight
  // are repeats, and by the rule in one-press.ts they are stopped, because a button isn't written
  // in.
  await press('{Tab}{Enter>9/}');
  await expect.element(page.getByRole('dialog')).toBeVisible();
  expect(onAnswer).not.toHaveBeenCalled();
  // A new press after the release counts again, but its eight repeats don't: one call, not nine.
  await press('{Enter>9/}');
  expect(onAnswer).toHaveBeenCalledOnce();
});

// `beside` and `escape` are the calls of `onClose` expected from a click on the backdrop and from
// Escape.
test.each([
  ['backdrop+esc', { beside: 1, escape: 1 }],
  ['esc', { beside: 0, escape: 1 }],
  ['explicit', { beside: 0, escape: 0 }],
] as const)('a dialog with the dismissal "%s"', async (dismiss, expected) => {
  const onClose = vi.fn();
  show(
    <Modal open onClose={onClose} dismiss={dismiss} backdropTestId="backdrop" ariaLabel="Notes">
      <input aria-label="Title" defaultValue="A long title" />
    </Modal>,
  );
  await page.getByRole('textbox').click();
  // Selecting a text may end beside the dialog.
  await userEvent.dragAndDrop(page.getByRole('textbox'), backdrop(), { targetPosition: { x: 5, y: 5 } });
  // A drag that begins in the field and ends on the backdrop mustn't close the dialog, even where
  // a click there would.
  expect(onClose).not.toHaveBeenCalled();
  await backdrop().click({ position: { x: 5, y: 5 } });
  expect(onClose).toHaveBeenCalledTimes(expected.beside);
  // `open` stays true whatever `onClose` hears, so the dialog is still there, and the click beside
  // it must not have taken the focus from the field.
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Starts the count anew; otherwise "backdrop+esc" would show 2 after Escape instead of 1.
  onClose.mockClear();
  await press('{Escape}');
  expect(onClose).toHaveBeenCalledTimes(expected.escape);
});

test('a dialog with much text opens at its beginning, unless a field further down is asked for', async () => {
  // 25 characters 500 times, 12,500 in all, so that what follows the text lies far below the
  // visible part.
  const text = 'A sentence of the terms. '.repeat(500);
  const field = createRef<HTMLInputElement>();
  const onClose = () => undefined;
  const scrolled = async (name: string) => {
    const dialog = page.getByRole('dialog', { name });
    await expect.element(dialog).toBeVisible();
    // Two frames give the scrolling that follows a change of focus time to show before the
    // position is read.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    return dialog.element().querySelector('[data-modal-body]')?.scrollTop !== 0;
  };

  // Each scene has its own key, so React mounts a new dialog each time and the opening focus is
  // decided afresh.
  const { update } = show(
    <Modal key="terms" open onClose={onClose} ariaLabel="Terms">
      {text}
      <Button>Agree</Button>
    </Modal>,
  );
  // The focus is on the dialog itself. Had it gone to Agree, the only button, the browser would
  // have scrolled past the text to show it.
  expect([await scrolled('Terms'), document.activeElement?.ariaLabel]).toEqual([false, 'Terms']);
  await press('{Tab}');
  expect([await scrolled('Terms'), focused()]).toEqual([true, 'Agree']);

  const answers = { confirmLabel: 'Agree', cancelLabel: 'Keep', onConfirm: onClose, onCancel: onClose };
  update(<ConfirmDialog key="question" open focusCancel title="Question" message={text} {...answers} />);
  // Here a button does have the focus, and yet the text must still stand at its beginning.
  expect([await scrolled('Question'), focused()]).toEqual([false, 'Keep']);

  update(
    <Modal key="form" open onClose={onClose} ariaLabel="Form" initialFocus={field}>
      {text}
      <input ref={field} />
    </Modal>,
  );
  expect(await scrolled('Form')).toBe(true);
});

// Radios of one name are a single stop for Tab, at the checked one, and the hidden button is none.
// That leaves Daily and Done, and Tab goes round between them in both directions.
test('Tab stays in the dialog', async () => {
  const { update } = show(
    <Modal open onClose={() => undefined} ariaLabel="Repeat">
      <input type="radio" name="when" aria-label="Once" />
      <input type="radio" name="when" aria-label="Daily" defaultChecked />
      <button type="button">Done</button>
      <button type="button" hidden>
        Undo
      </button>
    </Modal>,
  );
  // The radios have no text and are known by their label; Done has no label and is known by its
  // text.
  const name = () => document.activeElement?.ariaLabel ?? focused();
  const stops = [];
  for (const keys of ['{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}', '{Shift>}{Tab}{/Shift}']) {
    await press(keys);
    stops.push(name());
  }
  expect(stops).toEqual(['Done', 'Daily', 'Done', 'Daily']);

  update(
    <Modal open onClose={() => undefined} ariaLabel="Please wait">
      It won’t be long.
    </Modal>,
  );
  await expect.element(page.getByRole('dialog', { name: 'Please wait' })).toBeVisible();
  await press('{Tab}');
  // With nothing inside to go to, Tab must leave the focus on the dialog instead of letting it out
  // to the page.
  expect(document.activeElement?.ariaLabel).toBe('Please wait');
});

test.each(['full', 'reduce', 'off'] as const)('motion "%s": what waits for the end hears of it', async (motion) => {
  useSettingsStore.setState({ appearanceMotion: motion });
  for (const surface of ['dialog', 'sheet-bottom', 'drawer-right', 'drawer-left'] as const) {
    const onExitComplete = vi.fn();
    const modal = (open: boolean) => (
      <Modal open={open} surface={surface} onClose={() => undefined} onExitComplete={onExitComplete} testId="panel">
        {surface}
      </Modal>
    );
    // Has to start before the dialog is shown, or the first frames of its way in would be missed.
    const places = watchPlaces('[data-modal-panel]');
    const { update } = show(modal(true));
    // Waits until the dialog has fully arrived, so that the way out starts from rest.
    await expect.element(page.getByTestId('panel')).toHaveStyle({ opacity: '1' });
    update(modal(false));
    await expect.poll(() => onExitComplete.mock.calls.length).toBe(1);
    await expect.poll(() => document.querySelector('[data-modal-panel]')).toBeNull();
    // Only full motion may show the panel in more than one place; "reduce" may fade it, but where
    // it stands. `surface` names the failing case in the message.
    expect(places().size > 1, surface).toBe(motion === 'full');
  }
});

/** Every place at which the element can be seen from now on. */
function watchPlaces(selector: string): () => Set<string> {
  // Places are kept as joined text, such as "0,100,400", because a set would take two arrays with
  // equal numbers for different entries.
  const places = new Set<string>();
  const look = () => {
    const element = document.querySelector(selector);
    const { left, top, width } = element?.getBoundingClientRect() ?? {};
    // A place where the element is still fully transparent doesn't count, since nobody sees it
    // jump from there.
    if (element && Number(getComputedStyle(element).opacity) > 0) places.add([left, top, width].join());
    frame = requestAnimationFrame(look);
  };
  let frame = requestAnimationFrame(look);
  // Ends the watching as well as giving the result. `frame` holds the latest request, so the one
  // cancelled is the one still waiting.
  return () => {
    cancelAnimationFrame(frame);
    return places;
  };
}

test('a dialog that its owner takes away still fades out, and its focus goes back at once', async () => {
  const onExitComplete = vi.fn();
  // `open` never turns false here; the whole Modal is taken out, and `AnimatePresence` keeps it in
  // the document until its exit is over.
  const room = (shown: boolean) => (
    <>
      <Button>Behind</Button>
      <AnimatePresence>
        {shown && (
          <Modal open onClose={() => undefined} onExitComplete={onExitComplete} ariaLabel="Title">
            <input autoFocus />
          </Modal>
        )}
      </AnimatePresence>
    </>
  );
  const { update } = show(room(false));
  // The click gives Behind the focus, which makes it the place to return to.
  await page.getByRole('button', { name: 'Behind' }).click();
  update(room(true));
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  update(room(false));
  await expect.poll(focused).toBe('Behind');
  // Checked as soon as the focus is back: the panel is still there, so the focus didn't wait for
  // the fade.
  expect(document.querySelector('[data-modal-panel]')).not.toBeNull();
  await expect.poll(() => onExitComplete.mock.calls.length).toBe(1);
  await expect.poll(() => document.querySelector('[data-modal-panel]')).toBeNull();
});
