/*
 * Moves the pointer over the links of one note and checks when the preview card appears, what it
 * says and what a click on it opens. The host is a recorder with answers set by the test; its list
 * of calls is emptied before each note is opened, so a test sees only its own.
 */
import { page, userEvent } from 'vitest/browser';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { type OpenNote, openNote } from '@dev/testing/editor';

const host = recordingHost();
let note: OpenNote;

beforeEach(async () => {
  Object.assign(window, { quenvarlis: host.bridge });
  host.calls.length = 0;
  note = await openNote(
    'One [first](https://www.example.org/a) and [second](https://example.net/b) and [place](quenvarlis://ref/v1/note/1)\n',
  );
});
afterEach(() => {
  note.close();
  delete window.quenvarlis;
});

const link = (words: string) => page.getByRole('link', { name: words });
const card = () => page.getByTestId('editor-link-preview');

test('a mouse that rests on a link shows its page, and only the last page that was asked for', async () => {
  // Becomes the promise's `resolve`, so the test can hold the first page back until the second is
  // drawn.
  let answerFirst = (_page: unknown) => {};
  host.answers.set('fetchLinkPreview', (url: string) => {
    if (url.includes('example.org')) return new Promise((resolve) => (answerFirst = resolve));
    return { title: 'Beans', siteName: 'Net', imagePending: true };
  });
  host.answers.set('fetchLinkPreviewImage', 'data:image/gif;base64,broken');
  await userEvent.hover(link('first'));
  await expect.element(card()).toHaveTextContent('example.orghttps://www.example.org/a');
  await userEvent.hover(link('second'));
  await expect.element(card()).toHaveTextContent('BeansNet');
  answerFirst({ title: 'Late' });
  // The host's picture can't be drawn.
  await expect.element(page.getByTestId('editor-link-preview-image')).not.toBeVisible();
  await expect.element(card()).toHaveTextContent('BeansNet');

  // Reaching the card calls off the hiding that began when the mouse left the link.
  await userEvent.hover(card());
  await userEvent.click(card());
  expect(host.calls.at(-1)).toEqual({ member: 'openExternal', input: ['https://example.net/b'] });
  await userEvent.hover(document.body);
  await expect.element(card()).not.toBeVisible();
});

test('a finger, a passing mouse and a place of the workspace show none', async () => {
  const comeOver = (name: string, pointerType: string) =>
    link(name)
      .element()
      .dispatchEvent(new PointerEvent('pointerover', { pointerType, bubbles: true }));
  comeOver('first', 'touch');
  // Longer than the 250 ms for which a mouse must rest, so a card that was wrongly started would
  // have asked by now.
  await new Promise((resolve) => setTimeout(resolve, 400));
  comeOver('second', 'mouse');
  // Moving on clears the timer of `second`, and an address without http or https starts none of
  // its own.
  comeOver('place', 'mouse');
  await userEvent.hover(link('place'));
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(host.calls.filter(({ member }) => member === 'fetchLinkPreview')).toEqual([]);
  // The card enters the page with the first link shown, so here it is absent and not just hidden.
  expect(card().query()).toBeNull();
});
