/*
 * Checks that a fold means the same blocks on the phone as on the desktop, by comparing the whole
 * file after a change in the page. The heading is wrapped in an element that carries the number of
 * folded blocks, while the blocks themselves stay below it as they were. One test makes a fold on
 * the phone, and the other opens a ready one and writes behind it.
 */
import { phoneWithNote } from '@dev/testing/phone';
import { expect, test, vi } from 'vitest';

const TRANSCRIPT = `<section class="qv-transcription-block" data-quenvarlis-block="transcription">

<div class="qv-turn" data-quenvarlis-block="turn">

Good morning.

</div>

</section>`;

const NOTE = `# Plan

first

${TRANSCRIPT}

last

# Next

end
`;

/**
 * The number counts blocks after the heading: with 2, "first" and the transcript are hidden and
 * "last" is not.
 */
const folded = (size: number) =>
  NOTE.replace('# Plan', `<div data-qv-collapsed="true" data-qv-fold="${size}">\n\n# Plan\n\n</div>`);

test('a fold made on the phone counts the blocks that the desktop counts', async () => {
  const hand = await phoneWithNote(NOTE);
  const page = await hand.open();
  await page.getByText('Plan').hover();
  await page.getByRole('button', { name: 'Collapse' }).first().click();
  // The three are "first", the whole transcript as one block, and "last"; the next heading ends
  // the fold.
  await vi.waitFor(() => expect(hand.file()).toBe(folded(3)), 3_000);
  await hand.close();
});

test('a fold made on the desktop hides the same blocks on the phone, also when it grows there', async () => {
  const hand = await phoneWithNote(folded(2));
  const page = await hand.open();
  expect(await page.getByText('Good morning.').isVisible()).toBe(false);
  expect(await page.getByText('last').isVisible()).toBe(true);

  // What is written behind the fold stays in sight, and the transcript keeps every byte.
  await page.getByText('Plan').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('new');
  // The new paragraph lands after the two hidden blocks and not right below the heading, so the
  // number stays 2.
  await vi.waitFor(() => expect(hand.file()).toBe(folded(2).replace('last', 'new\n\nlast')), 3_000);
  await hand.close();
});
