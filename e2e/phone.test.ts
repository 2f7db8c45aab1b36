/*
 * Drives the note editor in a browser page the way a phone app and its user would, and checks what
 * becomes of the note. A test gets a hand of its own from phoneWithNote, gets the page through
 * open or show, then types, taps or sends commands, and closes the hand at the end, so no note
 * passes from one test to another. Typed text reaches hand.file() only after a pause, which is why
 * the file is polled and not read once. Where the file isn't the point, the tests read noteText
 * from the page or watch its requests.
 */
import { longNote } from '@dev/testing/long-note';
import { command, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';

test('what is typed stands in the file after a pause, and the rest of the file stays', async () => {
  // The front matter and the "+" bullets would show if the whole note were written anew in another
  // style; the expected file differs from this one in a single line.
  const note = '---\ntags: [a]\n---\n\n# Plan\n\n+ one\n+ two\n';
  const hand = await phoneWithNote(note);
  const page = await hand.open();
  await page.getByText('two').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and a half');
  await vi.waitFor(() => expect(hand.file()).toBe(note.replace('two', 'two and a half')), 3_000);
  await hand.close();
});

test('a tap anywhere under the last line leads into the note', async () => {
  const note = '| a |\n|---|\n| b |\n';
  const hand = await phoneWithNote(note);
  const page = await hand.open();
  // The note is one short table, so this point lies far below it. The typed word has to become a
  // paragraph of its own, a blank line after the table.
  await page.mouse.click(200, 600);
  await page.keyboard.type('after');
  await vi.waitFor(() => expect(hand.file()).toBe(`${note}\nafter\n`), 3_000);
  await hand.close();
});

test('a dragged word lands in the line where it is dropped', async () => {
  const hand = await phoneWithNote('one-two\n\nend\n');
  const page = await hand.open();
  await page.getByText('one').click();
  // From the end of the line this selects back to the hyphen, so "two" alone is dragged, and the
  // hover below puts the pointer on it.
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.getByText('one').hover({ position: { x: 45, y: 12 } });
  await page.mouse.down();
  const line = await page.getByText('end').boundingBox();
  // The target lies 200 pixels into the line, to the right of "end", so the word is dropped behind
  // it. Many small steps give the page the run of mouse moves that a real drag has.
  if (line) await page.mouse.move(line.x + 200, line.y + 12, { steps: 50 });
  await page.mouse.up();
  await vi.waitFor(() => expect(hand.file()).toBe('one-\n\nendtwo\n'), 3_000);
  await hand.close();
});

test('the app fetches pictures from the web, and the note keeps their address', async () => {
  const map = '![a map](https://example.org/a%20map.png)';
  const hand = await phoneWithNote(`See ${map} here\n`);
  const page = await hand.open();
  await vi.waitFor(async () => {
    // naturalWidth stays 0 until a picture has been loaded, so this waits for the picture itself
    // and not just for its element.
    expect(await page.getByAltText('a map').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(
      0,
    );
  }, 3_000);
  await page.getByText('See').click();
  await page.keyboard.press('End');
  await page.keyboard.type('!');
  // In the edited note the picture stands as a block of its own, with the text before and after it
  // in separate paragraphs; its address keeps the %20.
  await vi.waitFor(() => expect(hand.file()).toBe(`See!\n\n${map}\n\nhere\n`), 3_000);
  await hand.close();
});

test('neither a picture nor a link of a note reaches the app’s journal', async () => {
  const hand = await phoneWithNote(
    '![](/./journal/append?message=1) ![](own.png)\n\n[follow](/journal/append?message=2)\n',
  );
  const page = await hand.show('?editable=false');
  const asked: string[] = [];
  // Listening on the context also catches the tab that a middle click opens. Requests of type xhr
  // are passed over, so those of pictures and followed links are what is collected.
  page.context().on('request', (request) => {
    if (request.resourceType() !== 'xhr') asked.push(request.url());
  });
  await page.getByText('follow').click({ button: 'middle' });
  await page.getByText('follow').click();
  // Once the ordinary picture has been asked for, pictures are known to be fetched, and the empty
  // list below means something.
  await vi.waitFor(() => expect(asked.join()).toContain('/own.png'));
  expect(asked.filter((url) => url.includes('message'))).toEqual([]);
  await hand.close();
});

test.each(['', '?editable=false'])(
  'what is typed while a long note opens stands where it was tapped (%j)',
  async (search) => {
    const long = longNote(1_000_000);
    const hand = await phoneWithNote(`One\n\n<br />\n\n${long}`);
    const page = await hand.show(search);
    // The <br /> stands for an empty paragraph, the second in the note. It is tapped and filled,
    // so in the expected file the typed lines take its place.
    const line = page.locator('.ProseMirror > p').nth(1);
    await line.click();
    await page.keyboard.type('# Plan');
    await page.keyboard.press('Enter');
    await page.keyboard.type('uno');
    const editable = page.locator('.ProseMirror[contenteditable=true]');
    // Proves that the keys so far were typed before the editor was ready; without this a fast
    // start would pass and test nothing. " dos" is typed afterwards and has to join on to "uno".
    expect(await editable.count()).toBe(0);
    await editable.waitFor();
    await page.keyboard.type(' dos');
    await vi.waitFor(() => expect(hand.file()).toBe(`One\n\n# Plan\n\nuno dos\n\n${long}`), 20_000);
    await hand.close();
  },
);

test('a long note opens in a page that isn’t painted yet', async () => {
  const hand = await phoneWithNote(longNote(20_000));
  const page = await hand.show();
  await page.addInitScript(() => {
    // The callback isn't called, as in a page that gets no frames, so an opening that waits for
    // one would hang. The replacement takes effect with the reload.
    window.requestAnimationFrame = () => 0;
  });
  await page.reload();
  await page.locator('.ProseMirror[contenteditable=true]').waitFor();
  await hand.close();
});

test('a browser that is killed loses nothing that was typed', async () => {
  const hand = await phoneWithNote('Start\n');
  const page = await hand.open();
  hand.phone.setFaults({ receiptsMissing: true });
  const appends: string[] = [];
  page.on('response', (response) => {
    if (response.url().includes('/journal/append') && response.ok()) appends.push(response.url());
  });
  await page.getByText('Start').click();
  await page.keyboard.press('End');
  await page.keyboard.type('abc');
  // One successful append is awaited for each of the three letters, so the browser is killed only
  // when all of them have been handed over.
  await vi.waitFor(() => expect(appends).toHaveLength(3));
  await hand.kill();

  const reopened = await hand.open();
  expect(await reopened.locator('.ProseMirror').innerText()).toBe('Startabc');
  await hand.close();
});

async function showOnAndroid(hand: PhoneInHand): Promise<Page> {
  const page = await hand.show();
  await page.addInitScript(() => {
    // Set before the page's own scripts run, so code that looks for Android in the user agent
    // finds it from the start; that is why the page is reloaded.
    Object.defineProperty(navigator, 'userAgent', { value: `${navigator.userAgent} Android 14` });
  });
  await page.reload();
  return page;
}

test('a text that comes right behind a deletion lands in the note', async () => {
  const hand = await phoneWithNote('One\n');
  const page = await showOnAndroid(hand);
  await page.getByText('One').click();
  await page.keyboard.press('End');
  await page.evaluate(() => {
    const insert = () => window.__quenvarEditor?.command({ id: 'insert', deliveryId: 'a', text: 'Heard' });
    // The app's text is inserted from within the input event of the Backspace, while the deletion
    // is still being handled. "One" loses its last letter and the text follows after a space: "On
    // Heard".
    document.addEventListener('input', () => void insert(), { once: true });
  });
  await page.keyboard.press('Backspace');
  await vi.waitFor(async () => expect(await noteText(page)).toBe('On Heard\n'));
  await hand.close();
});

test('a pause in the middle of a composed word doubles no letter, and holds up no text of the app', async () => {
  const hand = await phoneWithNote('x **a**\n');
  const page = await showOnAndroid(hand);
  await page.locator('strong').click();
  await page.keyboard.press('End');
  const keyboard = await page.context().newCDPSession(page);
  const show = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await page.clock.install();
  await show('wo');
  await page.clock.runFor(20_000);
  await show('word');
  expect(await noteText(page)).toBe('x **aword**\n');

  // Not awaited at once, so that ten seconds of the page's time can pass while the command is
  // under way. The composition hasn't been ended, and the new text must get in all the same.
  const replaced = command(page, 'content', { value: 'Another text\n' });
  await page.clock.runFor(10_000);
  await replaced;
  expect(await noteText(page)).toContain('Another text');
  await hand.close();
});

test('the app brings in what others write while somebody types in the lines around it, and no word is lost', async () => {
  const hand = await phoneWithNote('one\n\ntwo\n\nthree\n');
  const page = await hand.open();
  const wordsOf = (name: string, count: number) =>
    Array.from({ length: count }, (_, index) => ` ${name}${index}`).join('');
  const rounds = 8;
  for (let round = 1; round <= rounds; round += 1) {
    for (const place of ['one', 'three']) {
      await page.getByText(place).click();
      await page.keyboard.press('End');
      await page.keyboard.type(` ${place.charAt(0)}${round - 1}`, { delay: 10 });
    }
    // The app adds to the text that it got last.
    await page.evaluate(
      (line) => {
        const told = messagesToApp.findLast(({ kind }) => kind === 'compact')?.payload['body'];
        const text = typeof told === 'string' ? told : 'one\n\ntwo\n\nthree\n';
        // Only the line with "two" is changed, for example to "two n0 n1" in the second round. The
        // other lines are as the app last got them and may lack words typed since, which the
        // editor must not lose.
        const value = text.replace(/^two.*$/m, line);
        void window.__quenvarEditor?.command({ id: 'content', value });
      },
      `two${wordsOf('n', round)}`,
    );
  }
  const [before, between, after] = ['o', 'n', 't'].map((name) => wordsOf(name, rounds));
  await vi.waitFor(() => expect(hand.file()).toBe(`one${before}\n\ntwo${between}\n\nthree${after}\n`), 3_000);
  expect(await noteText(page)).toBe(hand.file());
  await hand.close();
});

test('the app gets transcripts in the words of a note, and the editor reads them', async () => {
  const hand = await phoneWithNote('Before\n');
  const page = await hand.open();
  // At the start of a line "- " would make a list, so the turn's text has to be escaped, and the
  // file is expected to hold "\- yes!" after the typing.
  const turns = [{ name: 'Ana', text: '- yes', start: 65 }];
  const section = await page.evaluate(
    (given) => window.__quenvarEditor?.transcriptMarkdown.diarized({ label: 'Talk', turns: given }) ?? '',
    turns,
  );
  await command(page, 'content', { value: `Before\n\n${section}\n` });
  await page.getByText('- yes').click();
  await page.keyboard.press('End');
  await page.keyboard.type('!');
  await vi.waitFor(
    () => expect(hand.file()).toMatch(/ data-name="Ana" .* data-start="65" .*>\n\n\\- yes!\n\n<\/div>/),
    3_000,
  );
  await hand.close();
});
