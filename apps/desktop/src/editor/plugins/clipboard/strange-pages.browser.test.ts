/*
 * Pastes HTML of the kind that web pages put on the clipboard, and checks what stays out of the
 * note: unseen bulk, pastes over the limit, and requests to other hosts. Each test begins with a
 * fresh note and the caret behind "Soup", so the first pasted words join that line.
 */
import { type OpenNote, openNote, pasteData, settled } from '@dev/testing/editor';
import { listenToStrangers, STRANGER } from '@dev/testing/strangers';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { isTooLargeToPaste } from './paste-limit';

let note: OpenNote;
beforeEach(async () => {
  note = await openNote('Soup\n');
  note.select('Soup', 'after');
  onTestFinished(note.close);
});

test('a table that nobody sees comes along with a recipe, and the note stays small', async () => {
  // A thousand rows that span 1,000 columns each would come to a million cells if the table were
  // filled up.
  const rows = '<tr><td colspan="1000"></td></tr>'.repeat(1_000);
  const unseen = `<table style="position: absolute; left: -9999px">${rows}</table>`;
  pasteData(note, { 'text/html': `<p>Boil <b>water</b>.</p>${unseen}<p>Add salt.</p>`, 'text/plain': 'Boil water.' });
  expect(note.text().length).toBeLessThan(100);
  const again = await note.reopen();
  expect(again.text()).toMatch(/^SoupBoil \*\*water\*\*\.\n[^]*\nAdd salt\.\n$/);
  again.close();
});

test('more than a note takes in at once is refused, and the person hears of it', async () => {
  const tooMuch = 'word '.repeat(250_000);
  // The first text has 5 × 250,000 = 1,250,000 characters. In the second case the plain text is a
  // single letter, so the refusal has to come from the HTML.
  for (const [text, html] of [
    [tooMuch, ''],
    ['x', '<i>x</i>'.repeat(1_300_000)],
  ] as const) {
    useNotificationsStore.setState({ items: [] });
    pasteData(note, { 'text/plain': text, 'text/html': html });
    expect(note.text()).toBe('Soup\n');
    expect(useNotificationsStore.getState().items[0]?.message).toContain('1,000,000 characters fit');
  }
  // This HTML is longer than the one refused above, but nearly all of it is the data of one
  // picture, which may be pasted.
  expect(isTooLargeToPaste('x', `<img src="data:image/png;base64,${'A'.repeat(11_000_000)}">`)).toBe(false);
});

test('what a paste leaves out is asked of nobody, and no pixel comes along that tells who opens the note', async () => {
  const asked = await listenToStrangers();
  const left = [
    '<link rel="stylesheet" href="*"><link rel="icon" href="*"><link rel="preload" as="image" href="*">',
    '<style>@import "*"; p { background: url(*) }</style>',
    '<script src="*"></script><iframe src="*"></iframe><object data="*"></object><embed src="*">',
    '<video src="*" poster="*"></video><audio src="*" autoplay></audio><svg><image href="*" /></svg>',
    '<p style="background: url(*)">Boil</p><table background="*"><tr><td style="background: url(*)">x</table>',
    '<input type="image" src="*"><img srcset="* 2x"><picture><source srcset="*"></picture>',
    '<img src="*" width="1" height="1"><img src="*" style="width: 1px"><img src="*" hidden><img src="*" height="0">',
    '<div style="display: none"><img src="*"> and words that nobody saw</div>',
  ];
  for (const [index, html] of left.entries()) {
    // The index becomes the path, so a request that does get out names the markup that caused it.
    const page = html.replaceAll('*', `${STRANGER}/${index}`);
    pasteData(note, { 'text/html': `<p>Words</p>${page}<p>End</p>`, 'text/plain': 'Words' });
  }
  pasteData(note, { 'text/html': `<p>Seen</p><img src="${STRANGER}/seen">`, 'text/plain': 'Seen' });
  // A visible picture may load. Waiting for its request proves that the listener hears requests,
  // without which an otherwise empty list would mean nothing.
  await expect.poll(() => asked).toContain('/seen');
  await settled();
  expect(asked).toEqual(['/seen']);
  expect(note.text()).not.toContain('nobody saw');
});
