/** What fingers do on the note's page: the app hears what was meant, and the note stays as it is. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote, select, tap } from '@dev/testing/phone';
import type { Locator, Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

/**
 * Kept outside the tests so that afterEach can close it even when an expectation fails.
 */
let hand: PhoneInHand;
afterEach(() => hand.close());

/**
 * The title of the picture is what makes it a drawing in the menu's message further down.
 */
const NOTE = `Plain text with [a link](https://example.org/a) and [[quenvarlis:note:a|Plan]]

![A hut](/media/hut.png "quenvarlis-drawing:7")

| Item | Price |
| ---- | ----- |
| b    | 2     |
`;

/** What the page has told the app since the last question, without what it says of the selection by itself. */
async function heard(page: Page): Promise<object[]> {
  // Two taps within a third of a second would be a double tap.
  await page.waitForTimeout(350);
  const messages = await messagesOf(page);
  // Empties the page's own array in place, so that the next question gets only what came after
  // this one.
  await page.evaluate(() => void (messagesToApp.length = 0));
  return messages
    .map(({ payload }) => payload)
    .filter(({ type }) => !['range', 'selection', 'saved', 'spellCheck', undefined].includes(type as string));
}

async function tapOn(page: Page, element: Locator): Promise<void> {
  // The tap goes to the middle of the element as it lies on the screen. Nothing scrolls to it
  // here, and an element without a box would be tapped for at the top left corner.
  const { x = 0, y = 0, width = 0, height = 0 } = (await element.boundingBox()) ?? {};
  await tap(page, { x: x + width / 2, y: y + height / 2 });
}

/**
 * Gives the attribute's text, "true" or "false", and not a boolean.
 */
const isEditable = (page: Page) => page.locator('.ProseMirror').getAttribute('contenteditable');

test('a tap on a picture or a link is for the app, and one on the text begins to write there', async () => {
  // Four spaces make the last line a code block, and the copied text comes without them.
  hand = await phoneWithNote(`${NOTE}\n    let code;\n`);
  const page = await hand.show('?editable=false');
  await page.getByText('Plan').waitFor();
  // Throws away what the page said while it loaded, so that the next answer belongs to the tap
  // alone.
  await heard(page);
  await tapOn(page, page.getByAltText('A hut'));
  expect(await heard(page)).toEqual([{ type: 'context', kind: 'image' }]);
  await tapOn(page, page.getByText('Plan'));
  // The target is what stands before the bar in the link, not the label "Plan" that is tapped.
  expect(await heard(page)).toEqual([{ type: 'wikilink', target: 'quenvarlis:note:a' }]);
  await tapOn(page, page.getByText('a link'));
  // "Plain text with " has 16 characters and the paragraph's text begins at 1, so the link starts
  // at 17 and its six letters end at 23.
  expect(await heard(page)).toEqual([
    expect.objectContaining({ type: 'link', href: 'https://example.org/a', title: 'a link', from: 17, to: 23 }),
  ]);
  await tapOn(page, page.locator('.qv-code-block-copy'));
  expect(await heard(page)).toEqual([{ type: 'clipboard', text: 'let code;', html: '' }]);
  // None of the taps so far may have opened the note for writing; only the one on plain text does.
  expect(await isEditable(page)).toBe('false');

  await tapOn(page, page.getByText('Price'));
  expect(await heard(page)).toEqual([{ type: 'editAt' }]);
  await page.keyboard.type('X');
  // The tap hits the middle of the word, and the exact letter depends on the font, so the X may
  // stand anywhere after the P, as in "PriXce".
  expect(await noteText(page)).toMatch(/\| P\w*X\w* *\|/);
});

test.each([false, true])('a long press asks for the menu of what is pressed (editable: %s)', async (editable) => {
  hand = await phoneWithNote(NOTE);
  const page = await hand.show(editable ? '' : '?editable=false');
  await page.getByText('Plan').waitFor();
  await heard(page);
  const press = async (element: Locator) => {
    // A right click raises the same contextmenu event as a long press.
    await element.click({ button: 'right' });
    return heard(page);
  };
  // The two heights depend on the layout, so they only have to be numbers.
  const menu = { type: 'context', top: expect.any(Number), bottom: expect.any(Number) };
  expect(await press(page.getByAltText('A hut'))).toEqual([
    expect.objectContaining({ ...menu, kind: 'image', node: 'paragraph', drawing: true }),
  ]);
  expect(await press(page.getByText('Price'))).toEqual([
    expect.objectContaining({ ...menu, kind: 'table', node: 'table' }),
  ]);
  // A long press on a link to a note has a type of its own, while a tap on it sends "wikilink".
  expect(await press(page.getByText('Plan'))).toEqual([{ type: 'wikilinkBeside', target: 'quenvarlis:note:a' }]);
  // For plain words and for links to the web the app hears nothing.
  expect(await press(page.getByText('Plain'))).toEqual([]);
  expect(await press(page.getByText('a link'))).toEqual([]);
  // A press leaves the mode as it was, also where a tap would begin to write.
  expect(await isEditable(page)).toBe(String(editable));
});

/**
 * The time is put together for a start below ten: 7 gives "0:07".
 */
const turn = (start: number, text: string) =>
  `<div class="qv-turn" data-speaker="1" data-name="Ana" data-time="0:0${start}" data-start="${start}">\n\n${text}\n\n</div>`;
const provenance = JSON.stringify({
  schema_version: 1,
  source_type: 'url',
  captured_at: '2025-03-01',
  original_url: 'https://example.org/talk',
});
/**
 * The JSON stands in an attribute with double quotes, so its own quotes have to be escaped or the
 * attribute would end at the first one.
 */
const TRANSCRIPT = `<section class="qv-transcription-block" data-block-id="tx-1" data-provenance="${provenance.replaceAll('"', '&quot;')}">

${turn(0, 'Hello')}

${turn(7, 'Good morning')}

</section>`;

test('the controls of a transcript are for the app, also in a note that is only read', async () => {
  hand = await phoneWithNote(`Above\n\n${TRANSCRIPT}\n\nBelow\n`);
  const page = await hand.show('?editable=false');
  await page.getByText('Good morning').waitFor();
  await heard(page);
  const controls = page.locator('.qv-transcription-block');
  await tapOn(page, controls.locator('.qv-turn-play').last());
  // The last button belongs to the turn that starts at 7, and that start is what the app gets as
  // seconds.
  expect(await heard(page)).toEqual([
    expect.objectContaining({ type: 'transcriptAudio', blockId: 'tx-1', seconds: 7, toggle: false }),
  ]);
  await controls.locator('.qv-turn-rename').first().press('Enter');
  await tapOn(page, controls.locator('.qv-transcript-source'));
  // In the order of the presses: first the renaming, by key, then the source, by finger.
  expect(await heard(page)).toEqual([
    { type: 'nativeAction', id: 'AND-834' },
    { type: 'nativeAction', id: 'AND-840' },
  ]);
  // The source comes from the provenance and the id from the section, so both ways to the menu
  // have to send the same values.
  const status = { source: 'https://example.org/talk', blockId: 'tx-1', ordinal: 0, audioDeleted: false };
  await tapOn(page, controls.locator('.qv-transcript-more'));
  await controls.getByText('Good').click({ button: 'right' });
  const menu = expect.objectContaining({ type: 'context', kind: 'transcription', ...status });
  expect(await heard(page)).toEqual([menu, menu]);
  await page.getByText('Below').click({ button: 'right' });
  // Text outside the transcript doesn't ask for its menu.
  expect(await heard(page)).toEqual([]);
  expect(await isEditable(page)).toBe('false');
});

test('what is cut leaves the note once the app has it', async () => {
  hand = await phoneWithNote('One two three\n');
  const page = await hand.open();
  await select(page, 'two ');
  await heard(page);
  await page.keyboard.press('Control+x');
  const [cut, ...others] = await heard(page);
  // "One " takes the positions 1 to 4, so "two " goes from 5 to 9. Nothing else may be sent with
  // it.
  expect([cut, others]).toEqual([
    { type: 'clipboard', text: 'two ', html: expect.stringContaining('two'), cut: true, from: 5, to: 9 },
    [],
  ]);
  // The words stay until the app confirms, so a cut that never reached the clipboard loses
  // nothing.
  expect(await noteText(page)).toBe('One two three\n');
  await command(page, 'cutCommitted', { from: 5, to: 9 });
  expect(await noteText(page)).toBe('One three\n');
});

test('the buttons of an attached file are for the app, with a finger and with keys', async () => {
  const file = (name: string, url: string) =>
    `<div class="qv-attachment" data-quenvarlis-block="attachment" data-name="${name}" data-size="" data-mime="image/png" data-source="upload" data-url="${url}" data-storage-id="" data-artifact-id=""></div>`;
  // The first file has a full address that can be handed to the app, the second only a bare name.
  const [web, local] = [file('a.png', 'https://example.org/a.png'), file('b.png', 'b.png')];
  hand = await phoneWithNote(`One\n\n${web}\n\n${local}\n`);
  const page = await hand.open();
  const button = (name: string) => page.getByRole('button', { name });
  await button('Download').first().waitFor();
  await heard(page);
  await tapOn(page, button('Download').first());
  await button('View image').first().press('Enter');
  await tapOn(page, button('Download').last());
  const attachment = { type: 'attachment', url: 'https://example.org/a.png', name: 'a.png', mime: 'image/png' };
  // Downloading and viewing differ only in the flag. The bare name gives an error in place of an
  // attachment message.
  expect(await heard(page)).toEqual([
    { ...attachment, view: false },
    { ...attachment, view: true },
    { type: 'error', durability: false, message: 'This file is not available on this phone.' },
  ]);
  await button('Move up').last().click();
  // The two blocks change places, and each keeps its text to the letter.
  expect(await noteText(page)).toBe(`One\n\n${local}\n\n${web}\n`);
});
