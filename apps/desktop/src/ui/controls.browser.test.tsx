/*
 * Tries the kit's buttons, choices, segments, select, slider and number field in a real browser,
 * for focus, forced colours and input events need one. Most tests put a piece on an emptied page,
 * work it by mouse or keyboard, and read the DOM or the calls its owner got. Where an owner keeps
 * no state, the test shows what the control does without an answer.
 */
import { show } from '@dev/testing/show';
import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Button, type ButtonProps } from './Button';
import { Checkbox, Radio } from './Choice';
import { NumberField } from './NumberField';
import { SegmentedControl } from './SegmentedControl';
import { Select } from './Select';
import { Slider, sliderFillPercent } from './Slider';

const INPUTS = ['Desk', 'Headset'].map((value) => ({ value, label: value }));

/**
 * Empties the page first, so that `querySelector` can't find the piece shown before. `flushSync`
 * has React finish within the call, which lets a test read the DOM on the next line without
 * waiting.
 */
function showNow(piece: ReactNode): void {
  document.body.replaceChildren();
  flushSync(() => show(piece));
}
/**
 * Looked up at each call, since `showNow` replaces the button between two checks.
 */
const button = () => document.querySelector('button');
/** What stands in the button, in its order; a spinner as its label. */
const content = () => [...(button()?.childNodes ?? [])].map(({ textContent }) => textContent);

test('a busy button can’t be pressed and shows a spinner in place of its first icon', () => {
  const props: ButtonProps = { children: 'Save', leftIcon: 'check', rightIcon: 'expand_more' };
  showNow(<Button {...props} />);
  expect([content(), button()?.disabled, button()?.ariaBusy]).toEqual([['check', 'Save', 'expand_more'], false, null]);
  showNow(<Button {...props} loading />);
  expect([content(), button()?.disabled, button()?.ariaBusy]).toEqual([
    ['Loading', 'Save', 'expand_more'],
    true,
    'true',
  ]);
});

test('who presses a button that then works for a while stands on it again, and so behind a choice', async () => {
  // Each press puts the function here that ends its own work, so the test decides how long the
  // button stays disabled.
  let end = () => {};
  function Working() {
    const [isBusy, setBusy] = useState(false);
    const work = () => {
      setBusy(true);
      end = () => setBusy(false);
    };
    return (
      <>
        <Button disabled={isBusy} onClick={work}>
          Try
        </Button>
        <Select aria-label="Input" disabled={isBusy} options={INPUTS} value="Desk" onChange={work} />
      </>
    );
  }
  showNow(<Working />);
  const stands = async (at: number) => {
    // Found once and kept, so the last check asks for the focus on the very element that was
    // pressed, not on a successor. Being disabled is awaited before `end` is called; otherwise the
    // work might be over before it was seen.
    const pressed = document.querySelectorAll('button')[at];
    await expect.poll(() => pressed?.disabled).toBe(true);
    end();
    await expect.poll(() => [pressed?.disabled, document.activeElement === pressed]).toEqual([false, true]);
  };
  await userEvent.keyboard('{Tab}{Enter}');
  await stands(0);
  // Starts from Try, which has the focus again after the first round, so Tab reaches the select.
  // Enter opens its list, and the next line chooses from it.
  await userEvent.keyboard('{Tab}{Enter}');
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await stands(1);
});

test('a button with only an icon is named by its title, and one without a name is reported', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const nameOf = (props: ButtonProps) => {
    showNow(<Button size="icon" leftIcon="close" {...props} />);
    return button()?.ariaLabel;
  };
  expect(nameOf({ title: 'Close' })).toBe('Close');
  expect(nameOf({ title: 'Close', children: false })).toBe('Close');
  expect(nameOf({ title: 'Close', 'aria-label': 'Close the note' })).toBe('Close the note');
  // Visible text already names the button, so the title isn't copied into `aria-label`. The
  // `false` above counts as no content.
  expect(nameOf({ title: 'Close', children: 'x' })).toBeNull();
  expect(warn).not.toHaveBeenCalled();
  // Comes last, because the check before it demands that no named button has warned.
  nameOf({});
  expect(warn).toHaveBeenCalledWith(
    '[Button] icon-only button (leftIcon="close") has no accessible name — pass aria-label or title.',
  );
  warn.mockRestore();
});

test('a checkbox for several things shows that only some are checked', async () => {
  function Tasks() {
    // One of two done makes `all` false and `some` true, hence the partial mark. The click then
    // reports true, which sets both.
    const [done, setDone] = useState([true, false]);
    const all = done.every(Boolean);
    return (
      <Checkbox
        label="All"
        checked={all}
        indeterminate={!all && done.some(Boolean)}
        onChange={(checked) => setDone([checked, checked])}
      />
    );
  }
  showNow(<Tasks />);
  const box = page.getByRole('checkbox', { name: 'All' });
  await expect.element(box).toBePartiallyChecked();
  // The words belong to the box.
  await page.getByText('All').click();
  await expect.element(box).toBeChecked();
  await expect.element(box).not.toBePartiallyChecked();
});

test('a radio button says that it was chosen, and its owner decides', async () => {
  const chosen = vi.fn();
  showNow(<Radio label="Today" checked={false} onChange={chosen} />);
  await page.getByText('Today').click();
  // One call with no arguments: the radio says only that it was chosen. It stays unchecked because
  // its owner still passes false.
  expect(chosen.mock.calls).toEqual([[]]);
  await expect.element(page.getByRole('radio')).not.toBeChecked();
});

test('one Tab reaches a row of segments, and the arrow keys those that can be chosen', async () => {
  const onChange = vi.fn();
  const items = [
    { value: 'list', label: 'List', icon: 'list' },
    { value: 'board', label: 'Board', disabled: true },
    { value: 'image', label: 'Pictures', icon: 'image' },
  ] as const;
  showNow(<SegmentedControl label="Show as" items={items} value="list" onChange={onChange} />);
  const named = (name: string) => page.getByRole('button', { name, exact: true });
  await userEvent.keyboard('{Tab}');
  await expect.element(named('List')).toHaveFocus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(named('Pictures')).toHaveFocus();
  // Enter chooses Pictures, the arrow goes round from the last segment to List, and Enter there
  // reports nothing, as the owner's value is still "list". So just one call remains.
  await userEvent.keyboard('{Enter}{ArrowRight}{Enter}');
  await expect.element(named('List')).toHaveFocus();
  expect(onChange.mock.calls).toEqual([['image']]);
});

// The first row gives (2.5 - 1) / (4 - 1) = 0.5. A range without length gives 0%, 12 of 10 is held
// at 100%, and a missing value counts as the middle, 4 of 8.
test.each([
  [{ min: 1, max: 4, value: 2.5 }, '50%'],
  [{ min: 1, max: 1, value: 1 }, '0%'],
  [{ min: 0, max: 10, value: 12 }, '100%'],
  [{ min: 0, max: 8, value: undefined }, '50%'],
])('a slider with %j is coloured to %s', ({ min, max, value }, filled) => {
  expect(sliderFillPercent(value, min, max)).toBe(filled);
});

test('where the system forces its colours, what is chosen still looks chosen', async () => {
  const force = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
  await force('active');
  // The emulation belongs to the page and would outlast this test, so it is taken back even when a
  // check fails.
  onTestFinished(async () => {
    await force('none');
  });
  showNow(
    <>
      <mark style={{ background: 'Highlight' }} />
      {[true, false].map((isOn) => (
        <Button key={`${isOn}`} variant="ghost" active={isOn}>
          Bold
        </Button>
      ))}
      <SegmentedControl
        label="View"
        appearance="track"
        items={['List', 'Board'].map((value) => ({ value, label: value }))}
        value="List"
        onChange={() => undefined}
      />
    </>,
  );
  const groundOf = (each: Element) => getComputedStyle(each).backgroundColor;
  // The `mark` stands first in the document and gives the system's highlight colour to compare
  // with. After it come the two buttons and the two segments, in each pair the chosen one first.
  const [highlight, ...grounds] = [...document.querySelectorAll('mark, button')].map(groundOf);
  expect(grounds.map((ground) => ground === highlight)).toEqual([true, false, true, false]);
});

test('a slider follows the hand, however slow its owner is', async () => {
  showNow(<Slider aria-label="Zoom" min={0} max={4} value={1} onChange={() => undefined} />);
  const slider = page.getByRole('slider');
  const filled: string[] = [];
  // This listener sits on the input itself and runs before React's, which hears the event at its
  // root. The microtask puts off the reading until `Slider` has set its colour.
  slider.element().addEventListener('input', ({ target }) => {
    queueMicrotask(() => filled.push((target as HTMLElement).style.getPropertyValue('--qv-slider-fill')));
  });
  await slider.fill('3');
  // 3 on a track from 0 to 4, although the owner still says 1.
  expect(filled).toEqual(['75%']);
});

test('a number is read in the words of its language, moves by steps, and is brought into form at the end', async () => {
  const told = vi.fn();
  function Litres() {
    const [litres, setLitres] = useState<number | null>(0.1);
    // Called at each render, so its last call holds the value the owner has now.
    told(litres);
    return <NumberField label="Litres" min={0} max={10} step={0.1} value={litres} onChange={setLitres} />;
  }
  showNow(<Litres />);
  const field = page.getByRole('spinbutton', { name: 'Litres' });
  await field.click();
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  // Two steps of 0.1 from 0.1 would be 0.30000000000000004 in plain floating point; the field must
  // show a clean number, with a decimal comma.
  await expect.element(field).toHaveValue('0,3');
  // While typing, the text stays as it was typed, and even 25 reaches the owner although the
  // maximum is 10. Only leaving the field brings it down to 10.
  for (const [typed, number] of [
    ['2,', 2],
    ['2,x', 2],
    ['', null],
    ['25', 25],
  ] as const) {
    await userEvent.fill(field, typed);
    await expect.element(field).toHaveValue(typed);
    expect(told).toHaveBeenLastCalledWith(number);
  }
  await userEvent.tab();
  await expect.element(field).toHaveValue('10');
  expect(told).toHaveBeenLastCalledWith(10);
});
