/*
 * Runs the floating layers in a real browser, because focus, scrolling, layout and touch are what
 * is tested. Each test draws a small page, opens a layer with real input and reads its box or the
 * focused element from the document. The helpers find the open layer by its `data-qv-floating`
 * attribute, so menu, select and popover share the same checks, while tooltips are found by their
 * role. Window size and touch emulation belong to the browser page and outlast a test, so they are
 * set back around each one.
 */
import { show } from '@dev/testing/show';
import { useRef, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Locator, cdp, page, userEvent } from 'vitest/browser';
import { Button } from '../Button';
import type { ContextMenuItem } from '../context-menu-items';
import { ContextMenu } from '../ContextMenu';
import { Select } from '../Select';
import { useContextMenu } from '../use-context-menu';
import { Popover } from './Popover';
import { Tooltip } from './Tooltip';

/**
 * For checks that something does not happen: polling would succeed at once, before the unwanted
 * change had time to come.
 */
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const days = Array.from({ length: 40 }, (_, index) => `Day ${index + 1}`);

// The expected numbers rest on this size: with a margin of 8, a layer may reach 792 to the right
// and 592 down.
beforeEach(() => page.viewport(800, 600));
afterEach(() => cdp().send('Emulation.setTouchEmulationEnabled', { enabled: false }));

/** A page that scrolls, with a select and a place for a menu in the window's lower right corner. */
function Corner() {
  const menu = useContextMenu();
  const items: ContextMenuItem[] = days.map((day) => ({ id: day, label: day, onSelect: () => undefined }));
  return (
    <div style={{ blockSize: 2000 }}>
      <div
        data-testid="corner"
        style={{ position: 'fixed', right: 0, bottom: 0, width: 300, height: 80 }}
        onContextMenu={menu.openAtEvent}
      >
        <Select
          aria-label="Day"
          options={days.map((day) => ({ value: day, label: day }))}
          value="Day 30"
          onChange={() => undefined}
        />
      </div>
      <ContextMenu items={items} position={menu.position} onClose={menu.close} />
    </div>
  );
}

/**
 * The box is 300 by 80, so this point lies 2 pixels from the window's corner, where a menu can't
 * open down or right without being moved.
 */
const openers = {
  'context menu': () => userEvent.click(page.getByTestId('corner'), { button: 'right', position: { x: 298, y: 78 } }),
  select: () => page.getByRole('button', { name: 'Day' }).click(),
};

/**
 * An inert layer counts as closed, even if it is still in the document.
 */
const layer = () => document.querySelector('[data-qv-floating]:not([inert])');
/**
 * Without a layer all edges are 0, which would satisfy an upper limit such as 792. An exact or
 * lower limit beside it is what proves that a layer is there.
 */
const edges = () => layer()?.getBoundingClientRect() ?? new DOMRect();
const isClosed = () => expect.poll(layer).toBeNull();

test.each(['context menu', 'select'] as const)(
  'a %s at the edge stays in the window and closes with the page',
  async (kind) => {
    show(<Corner />);
    // The box is only read once no animation runs on it. With no layer the poll gets undefined,
    // which isn't an empty list, so it also waits for the layer to appear.
    const open = async () => {
      await openers[kind]();
      // Its movement is over.
      await expect.poll(() => layer()?.getAnimations()).toEqual([]);
    };

    await open();
    const button = page.getByRole('button', { name: 'Day' }).element().getBoundingClientRect();
    // The select's list ends 4 pixels above its button, as there is no room below; the menu is
    // pushed up to 600 - 8 = 592.
    expect(edges().bottom).toBe(kind === 'select' ? button.top - 4 : 592);
    expect(edges().right).toBeLessThanOrEqual(792);
    expect(edges().top).toBeGreaterThanOrEqual(8);

    // Scrolling the list itself must not count as the page moving, so the layer is still expected
    // after the pause.
    await userEvent.wheel(page.getByRole('menu'), { delta: { y: 60 } });
    await expect.poll(() => layer()?.scrollTop).toBeGreaterThan(0);
    await wait(250);
    expect(layer()).not.toBeNull();
    window.scrollBy(0, 50);
    await isClosed();

    await open();
    // The width changes here, not only the height, so this is a true resize and no keyboard coming
    // up.
    await page.viewport(780, 600);
    await isClosed();
  },
);

test('the keyboard stays in a popover until Escape closes it', async () => {
  function Help() {
    const [open, setOpen] = useState(false);
    const anchor = useRef<HTMLButtonElement>(null);
    return (
      <>
        <Button ref={anchor} onClick={() => setOpen(true)}>
          Help
        </Button>
        <Popover open={open} onClose={() => setOpen(false)} anchorRef={anchor}>
          <a href="#first">First</a>
          <a href="#last">Last</a>
        </Popover>
      </>
    );
  }
  show(<Help />);
  await page.getByRole('button', { name: 'Help' }).click();
  // Opening moves the focus to the first link. The keys below must wait for that, or they would
  // start from the button.
  await expect.element(page.getByText('First')).toHaveFocus();
  const places = [];
  // From First, Tab leads to Last, the next Tab round to First, Shift and Tab back round to Last,
  // and Escape returns the focus to the button.
  for (const keys of ['{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}', '{Escape}']) {
    await userEvent.keyboard(keys);
    places.push(document.activeElement?.textContent);
  }
  expect(places).toEqual(['Last', 'First', 'Last', 'Help']);
  await isClosed();
});

test('a popover that is wider than its note stays in the window', async () => {
  await page.viewport(390, 600);
  show(<SecondNote />);
  await page.getByRole('button', { name: 'Colors' }).click();
  // The measured box includes transforms, so the full width may come only after the opening
  // movement.
  await expect.poll(() => edges().width).toBe(248);
  // The button starts near the middle, at about 195; 248 more would pass the limit of 390 - 8 =
  // 382, so the popover has to slide left.
  expect(edges().right).toBeLessThanOrEqual(382);
  await page.viewport(220, 600);
  await isClosed();
  await page.getByRole('button', { name: 'Colors' }).click();
  // Only 220 - 16 = 204 pixels are left, less than the 248 asked for: the popover shrinks and
  // fills the space between both margins.
  await expect.poll(() => [edges().left, edges().right]).toEqual([8, 212]);
});

/** The right one of two notes side by side. */
function SecondNote() {
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <div data-testid="note-content-surface" style={{ marginInlineStart: '50%' }}>
      <Button ref={button} onClick={() => setOpen(true)}>
        Colors
      </Button>
      <Popover open={isOpen} onClose={() => setOpen(false)} anchorRef={button} width={248}>
        <button type="button">Red</button>
      </Popover>
    </div>
  );
}

// The delays of 20 seconds make the difference visible: Cut can't show within the test's pause,
// and Paste can show within its timeout of 10 seconds only by skipping its delay.
test('a tooltip comes late, the next one at once, and none for a click', async () => {
  const tip = page.getByRole('tooltip');
  show(
    <>
      <Tooltip label="Cut it" delay={20_000}>
        <Button>Cut</Button>
      </Tooltip>
      <Tooltip label="Copy it" delay={0}>
        <Button aria-describedby="note">Copy</Button>
      </Tooltip>
      <Tooltip label="Paste it" delay={20_000}>
        <Button>Paste</Button>
      </Tooltip>
    </>,
  );
  const copy = page.getByRole('button', { name: 'Copy' });
  await page.getByRole('button', { name: 'Cut' }).hover();
  await wait(300);
  expect(tip.query()).toBeNull();
  await copy.hover();
  await expect.element(tip).toHaveTextContent('Copy it');
  // The button's own description stays, in front of the tooltip's id.
  expect(copy.element().getAttribute('aria-describedby')).toBe(`note ${tip.element().id}`);
  await page.getByRole('button', { name: 'Paste' }).hover();
  await expect.element(tip, { timeout: 10_000 }).toHaveTextContent('Paste it');

  // Pressing hides the tooltip, and the focus that the click gives must not bring it back, though
  // Copy has no delay.
  await copy.click();
  await wait(300);
  expect(tip.query()).toBeNull();
  // Tab leaves Copy for Paste and Shift with Tab returns, so this time the focus comes from the
  // keyboard.
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}');
  await expect.element(tip).toHaveTextContent('Copy it');
});

test('with a finger: a select stays while the keyboard comes, and a tap beside it only closes it', async () => {
  await cdp().send('Emulation.setTouchEmulationEnabled', { enabled: true });
  const onClick = vi.fn();
  show(
    // Away from where the mouse was left.
    <div style={{ paddingInlineStart: 300 }}>
      <Tooltip label="What is behind" delay={0}>
        <Button onClick={onClick}>Behind</Button>
      </Tooltip>
      <Corner />
    </div>,
  );
  await tap(page.getByRole('button', { name: 'Day' }));
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Only the height shrinks, as when a phone's keyboard opens. The list has to stay and find a new
  // place above 300.
  await page.viewport(800, 300);
  await expect.poll(() => edges().bottom).toBeLessThan(300);
  expect(edges().top).toBeGreaterThanOrEqual(8);

  const behind = page.getByText('Behind', { exact: true });
  // The first tap is used up by closing the list; the button behind it gets a click only from the
  // second.
  await tap(behind);
  await isClosed();
  expect(onClick).not.toHaveBeenCalled();
  await tap(behind);
  await expect.poll(() => onClick.mock.calls.length).toBe(1);
  await wait(300);
  expect(page.getByRole('tooltip').query()).toBeNull();
});

/**
 * Touch points count from the outer page, but an element's box counts from the frame that the test
 * runs in, so the frame's offset is added. A frame at 100 and an element at 300 that is 80 wide
 * give x = 100 + 300 + 40 = 440.
 */
async function tap(target: Locator): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? { left: 0, top: 0 };
  const element = await target.findElement();
  const { left, top, width, height } = element.getBoundingClientRect();
  const touchPoints = [{ x: frame.left + left + width / 2, y: frame.top + top + height / 2 }];
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}
