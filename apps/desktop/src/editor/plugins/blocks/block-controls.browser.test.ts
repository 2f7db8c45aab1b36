/*
 * Checks that the controls on a note's blocks can be reached and used by keyboard alone. Alt+Enter
 * leads from the caret's block to its controls, arrows go from one to the next, and Escape leads
 * back to the text. The helpers walk that way with real key presses and look at the focused
 * element and the selection to know where they are. Each test opens its own `note`, which is
 * closed after it.
 */
import everyBlock from '@dev/phone/sample-notes/Every block.md?raw';
import { spoken } from '@dev/testing/accessibility';
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { mouse } from '@dev/testing/pointers';
import { MotionGlobalConfig } from 'motion/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import '@/ui/kit.css';
import { setTextAssetResolver } from '../attachments/download-attachment';
import { setDefaultImageDisplayResolver } from '../images/image-services';

/**
 * Every picture in a note resolves to this one, so nothing is loaded from elsewhere and the
 * proportions are known: 640 to 400, or 1.6.
 */
const PICTURE = Object.assign(document.createElement('canvas'), { width: 640, height: 400 }).toDataURL();

let note: OpenNote;
beforeEach(async () => {
  await page.viewport(800, 600);
  // Menus and dialogs come and go at once, so that no check meets them halfway.
  MotionGlobalConfig.skipAnimations = true;
  setDefaultImageDisplayResolver(() => PICTURE);
});
// The resolvers are shared by the whole module, so they are set back here, as are the spies on
// clipboard and links.
afterEach(() => {
  note.close();
  setDefaultImageDisplayResolver(null);
  setTextAssetResolver(() => Promise.resolve(null));
  vi.restoreAllMocks();
});

const focused = () => document.activeElement as HTMLElement;
const isInText = () => focused() === note.view.dom;

/** The selected block, or the one that the caret stands in. */
function blockInHand(): string {
  // With the caret in text this is the block around it, otherwise what is selected, such as a
  // picture. As JSON it holds the attributes too, so a block can also be found by words that
  // aren't in its text.
  const { selection } = note.view.state;
  const { parent } = selection.$from;
  return JSON.stringify(parent.inlineContent ? parent : selection.content().content);
}

/** The browser moves the caret, and the editor hears of it a moment later. */
async function goDown(): Promise<void> {
  await note.press('ArrowDown');
  for (let frames = 0; frames < 2; frames += 1) await new Promise(requestAnimationFrame);
}

/** Goes down with the arrow key until this block is in hand. */
async function goDownTo(words: string): Promise<void> {
  // Looks before it presses, so a block already in hand costs no key. The limit turns a way that
  // leads nowhere into an error that names the block.
  for (let presses = 0; !blockInHand().includes(words); presses += 1) {
    if (presses > 80) throw new Error(`The arrow never came to "${words}".`);
    await goDown();
  }
}

/** The arrow that a control leaves to the way through all of them. */
const nextKey = () => (focused().ariaOrientation === 'vertical' ? 'ArrowDown' : 'ArrowRight');

async function goToControl(name: string): Promise<void> {
  // From a control it goes on to the next ones; Alt+Enter is pressed just when the focus is in the
  // text.
  if (isInText()) await note.press('Alt+Enter');
  // The start of the label is enough, since some say more than the name.
  for (let presses = 0; !focused().ariaLabel?.startsWith(name); presses += 1) {
    if (presses > 12) throw new Error(`No key led to "${name}".`);
    await note.press(nextKey());
    // The controls of a picture are loaded when somebody comes near it.
    await settled();
  }
}

async function backToText(): Promise<void> {
  // One Escape need not be enough to come back to the text, so up to three are pressed.
  for (let presses = 0; !isInText() && presses < 3; presses += 1) await note.press('Escape');
  expect(isInText()).toBe(true);
}

test('from the top of a note to its end, keys alone lead to each control that it shows', async () => {
  note = await openNote(everyBlock);
  note.select('Every block', 'before');
  const reached = new Set<Element>();
  for (let before = ''; !blockInHand().includes('The end.'); await goDown()) {
    // An arrow press may stay within the same block, which needs no second round. The `continue`
    // still runs `goDown`.
    if (blockInHand() === before) continue;
    before = blockInHand();
    await note.press('Alt+Enter');
    // The round ends at a control that was met before, in this block or an earlier one. It doesn't
    // start when the block has none and the focus stays in the text.
    while (!isInText() && !reached.has(focused())) {
      reached.add(focused());
      await note.press(nextKey());
    }
    await backToText();
  }
  const shown = [...note.view.dom.querySelectorAll<HTMLElement>('button, select, [tabindex]')];
  // What counts as missed is visible and can take the focus, yet was never reached.
  const missed = shown.filter((control) => {
    return control.tabIndex >= 0 && control.checkVisibility({ visibilityProperty: true }) && !reached.has(control);
  });
  // Compared as HTML, so that a failure shows which controls were missed.
  expect(missed.map(({ outerHTML }) => outerHTML)).toEqual([]);
  // Walking past everything must not change the note.
  expect(note.text()).toBe(everyBlock);
});

test('each control does its work by keyboard, and the next key goes on from there', async () => {
  note = await openNote(everyBlock);
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Keeps a download from really starting, and counts that it was asked for.
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  setTextAssetResolver(() => Promise.resolve('data:,x'));
  // These give back functions, as each condition is checked twice: before the key and after it.
  // `says` reads the Markdown, `shows` and `hides` what can be seen on the page.
  const says = (text: string) => () => note.text().includes(text);
  const shows = (text: string) => () => note.view.dom.innerText.includes(text);
  const hides = (text: string) => () => !note.view.dom.innerText.includes(text);
  const isBefore = (first: string, second: string) => () => note.text().indexOf(first) < note.text().indexOf(second);
  const dialog = () => document.querySelector('[role="dialog"]') !== null;

  note.select('Every block', 'before');
  // All steps work on one note, each on what the last one left: a block must be collapsed before
  // it can be expanded. `goDownTo` just goes down, so the blocks stand in the order of the note.
  // The widths build on each other as well: 460 wide is 287.5 high at 1.6 to 1, and 10 less in
  // height makes 277.5, which is 444 wide. The step with Control keeps that width and writes the
  // height as 278.
  const steps: [block: string, control: string, key: string, isDone: () => boolean][] = [
    ['Boxes', 'Collapse', 'Enter', hides('An ordinary quote')],
    ['Boxes', 'Expand', 'Enter', shows('An ordinary quote')],
    ['Check', 'Callout', 'Enter', says('[!info]- Check')],
    ['Check', 'Expand', 'Enter', shows('The ferry')],
    ['What we pack', 'Collapse', 'Enter', hides('tent')],
    ['A folded heading', 'Expand', 'Enter', shows('This paragraph is hidden')],
    ['How far we walk', 'Language', 'ArrowDown', says('```xml')],
    ['How far we walk', 'Copy', 'Enter', () => copied.mock.calls.length > 0],
    ['The hut', 'Edit', 'Enter', () => focused().ariaLabel === 'Done'],
    ['The hut', 'View image', 'Enter', dialog],
    ['The hut', 'Adjust framing', 'Enter', dialog],
    ['The hut', 'Resize image from left', 'ArrowRight', says('#w=470')],
    ['The hut', 'Resize image from right', 'ArrowLeft', says('#w=460')],
    ['The hut', 'Resize image from top', 'ArrowDown', says('#w=444')],
    ['The hut', 'Resize image from bottom', 'Control+ArrowUp', says('#w=444&h=278&c=0,0,0,')],
    ['The hut', 'Move down', 'Enter', isBefore('![Its roof', '![The hut')],
    ['Timetable', 'Move down', 'Enter', isBefore('Costs.xlsx', 'Timetable')],
    ['Timetable', 'Move up', 'Enter', isBefore('Timetable', 'Costs.xlsx')],
    ['Timetable', 'Download', 'Enter', () => saved.mock.calls.length > 0],
    ['lake.jpg', 'View image', 'Enter', dialog],
  ];
  for (const [block, control, key, isDone] of steps) {
    // Stays on the control when the next step is for the same block, which tests that the keys go
    // on from there.
    if (!blockInHand().includes(block)) await backToText();
    await goDownTo(block);
    await goToControl(control);
    // Must not hold yet, or the step would pass without its key doing anything.
    expect(isDone(), control).toBe(false);
    await note.press(key);
    await vi.waitFor(() => expect(isDone(), `${control} of ${block}`).toBe(true));
    if (dialog()) await note.press('Escape');
    // The work may redraw the block and its controls, so the focus has to end up somewhere in the
    // note, not on the page around it.
    await vi.waitFor(() => expect(note.view.dom.contains(focused()), `The focus after ${control}`).toBe(true));
  }
});

test('by keyboard the menu is that of the caret’s block, wherever the mouse rests', async () => {
  note = await openNote('One\n\nTwo\n\nThree\n\nFour\n');
  // Expects the focus on the block's handle. Enter opens the menu, Tab leads to its delete entry,
  // and afterwards the caret must be back in the text.
  const deleteBlock = async () => {
    await note.press('Enter');
    await expect.element(page.getByTestId('editor-block-menu')).toBeVisible();
    for (let presses = 0; focused().dataset['testid'] !== 'editor-block-delete' && presses < 9; presses += 1)
      await note.press('Tab');
    await note.press('Enter');
    await vi.waitFor(() => expect(isInText()).toBe(true));
  };
  note.select('Two', 'after');
  // A plain paragraph has no controls of its own, so this leads straight to the handle.
  await note.press('Alt+Enter');
  expect(focused().ariaDescription).toContain('Alt+Enter');
  await deleteBlock();
  expect(note.text()).toBe('One\n\nThree\n\nFour\n');

  note.select('One', 'after');
  // Makes room beside the note for the handle.
  document.body.style.paddingInline = '40px';
  const { left = 0, top = 0 } = note.view.dom.lastElementChild?.getBoundingClientRect() ?? {};
  // Rests the mouse on the last block while the caret stays in `One`. That `One` is deleted below
  // shows that the caret decides.
  await mouse.move(left + 10, top + 5);
  await vi.waitFor(() => expect(document.querySelector('.qv-block-handle--visible')).not.toBeNull());
  // The way out of the note comes past the handle.
  await note.press('Escape');
  await note.press('Tab');
  await deleteBlock();
  expect(note.text()).toBe('Three\n\nFour\n');
  document.body.style.paddingInline = '';
});

test('what a screen reader says of the note follows the language and the keys that are chosen', async () => {
  note = await openNote('One\n');
  const { uiLanguage, hotkeys } = useSettingsStore.getState();
  // Put back even if the test fails, as the settings outlive the note.
  onTestFinished(() => useSettingsStore.setState({ uiLanguage, hotkeys }));
  useSettingsStore.setState({ uiLanguage: 'es', hotkeys: { ...hotkeys, 'editor.blockControls': 'Alt+B' } });
  await vi.waitFor(() => expect(note.view.dom.ariaLabel).toBe('Nota'));
  expect(note.view.dom.ariaDescription).toContain('Alt+B lleva');
  useSettingsStore.setState({ hotkeys });
  // No waiting here: a change of the keys renews the description within the same call.
  expect(note.view.dom.ariaDescription).toContain('Alt+Enter lleva');
});

test('a callout, a folded heading and the menu of a block say what they are, in the language that is chosen', async () => {
  onTestFinished(() => useSettingsStore.setState({ uiLanguage: 'en' }));
  note = await openNote('> [!WARNING]\n> Text\n\n<div data-qv-collapsed="true">\n\n## Trips\n\n</div>\n\nHidden\n');
  // Asks for the name that assistive technology gets, not for an attribute, so it covers names
  // that come from the text.
  const nameOf = async (selector: string) => (await spoken(document.querySelector(selector)!)).name;
  const names = async () => [await nameOf('.qv-callout'), await nameOf('h2'), await nameOf('[role="menu"]')];
  note.select('Text');
  await note.press('Alt+Enter');
  // The handle is the last control of a block, so End leads to it from wherever the row starts.
  await note.press('End');
  await note.press('Enter');
  await expect.element(page.getByTestId('editor-block-menu')).toBeVisible();
  expect(await names()).toEqual(['Warning', 'Trips', 'Block options']);
  useSettingsStore.setState({ uiLanguage: 'es' });
  // The heading is named by its own text, so `Trips` stays while the two names around it are
  // translated. The menu stays open during the change, so what is already drawn has to follow.
  await vi.waitFor(async () => expect(await names()).toEqual(['Advertencia', 'Trips', 'Opciones del bloque']));
});
