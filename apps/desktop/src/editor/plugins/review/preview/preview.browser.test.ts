/*
 * Drives the kept selection and the focus of a preview in a real browser, on a small note built
 * anew before each test. The preview starts off the page, and each test puts it there itself. One
 * test sends drags and clicks and reads the kept text. The other gives sections and targets and
 * reads the attributes and classes set on the blocks. What they test is held for the whole page,
 * so sections and target are emptied after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { STORED_SRC_ATTR } from '../view/rendered-text';
import { refreshDocumentPreview, setPreviewFocus, setRearrangeSections } from './preview-focus';
import { registerDocumentPreview } from './preview-registry';
import { installKeptSelectionHandlers, keptSelectionText } from './preview-selection';

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

let preview: HTMLElement;

beforeEach(() => {
  preview = document.createElement('section');
  preview.className = 'qv-diff-document-preview';
  // The lone "a" stands before "Ends at six" and occurs in its short text too. Were blocks under
  // four letters matched inside longer needles, it would take the mark meant for the last block.
  preview.append(
    paragraph('Opens at ', strong('nine'), ' each day'),
    paragraph('Dogs are welcome'),
    paragraph(picture()),
    paragraph('a'),
    paragraph('Ends at six'),
  );
  installKeptSelectionHandlers(preview);
});

afterEach(() => {
  // Off the page first, so the two calls below reset the state and find no preview to draw on.
  preview.remove();
  setRearrangeSections([]);
  setPreviewFocus(null);
});

function paragraph(...content: (Node | string)[]): HTMLElement {
  const element = document.createElement('p');
  element.append(...content);
  return element;
}

function strong(text: string): HTMLElement {
  const element = document.createElement('strong');
  element.append(text);
  return element;
}

function picture(): HTMLElement {
  const element = document.createElement('img');
  Object.assign(element, { src: PICTURE, alt: 'A dog', width: 40, height: 40 });
  element.setAttribute(STORED_SRC_ATTR, 'dog.png');
  return element;
}

type Place = readonly [block: number, offset: number];

/** As a drag does it, in the first words of two blocks. */
function drag([from, start]: Place, [to, end]: Place, ctrlKey = false): void {
  const options = { bubbles: true, ctrlKey };
  preview.dispatchEvent(new MouseEvent('mousedown', options));
  // Set only after the mousedown: without Ctrl that press clears the selection and unwraps old
  // marks, which makes the first child one whole text again.
  getSelection()?.setBaseAndExtent(wordsOf(from), start, wordsOf(to), end);
  preview.dispatchEvent(new MouseEvent('mouseup', options));
  preview.dispatchEvent(new MouseEvent('click', options));
}

const block = (index: number) => preview.children[index] as HTMLElement;
const wordsOf = (index: number) => block(index).firstChild as Text;

test('a person keeps passages, blocks and pictures of a preview, several with Ctrl', async () => {
  document.body.append(preview);
  // "at ", "nine" and " each day" get three marks, as the bold word parts the text, yet they are
  // read as one line.
  drag([0, 6], [1, 4]);
  expect(keptSelectionText()).toBe('at nine each day\nDogs');
  drag([4, 0], [4, 4], true);
  expect(keptSelectionText()).toBe('at nine each day\nDogs\nEnds');
  drag([4, 8], [4, 11]);
  expect(keptSelectionText()).toBe('six');

  await userEvent.click(block(1));
  expect(keptSelectionText()).toBe('Dogs are welcome');
  const image = block(2).firstElementChild as Element;
  await userEvent.click(image, { modifiers: ['Control'] });
  expect(keptSelectionText()).toBe('Dogs are welcome\n![A dog](dog.png#w=40)');
  // A second press with Ctrl releases the picture and also the paragraph that was marked because
  // it holds nothing else.
  await userEvent.click(image, { modifiers: ['Control'] });
  await userEvent.click(block(1), { modifiers: ['Control'] });
  expect([keptSelectionText(), preview.querySelector('mark, .qv-review-kept-selection')]).toEqual(['', null]);
});

test('blocks of a rearranged proposal are marked once the preview is on the page, and what a panel speaks of flashes', async () => {
  const items = [
    { blockId: 'dogs', preview: 'DOGS are   welcome' },
    { blockId: 'picture', preview: '', imageSrcs: ['dog.png'] },
    { blockId: 'end', preview: 'Ends at six o’clock' },
  ];
  registerDocumentPreview(preview);
  setRearrangeSections([{ id: 'first', items }]);
  refreshDocumentPreview(preview);
  // Two frames late, within the sixteen for which the refresh waits.
  requestAnimationFrame(() => requestAnimationFrame(() => document.body.append(preview)));
  const marked = () => [...preview.children].map((each) => each.getAttribute('data-rearrange-block-id'));
  await vi.waitFor(() => expect(marked()).toEqual([null, 'dogs', 'picture', null, 'end']));

  const flashing = () => [...preview.children].filter((each) => each.matches('.qv-review-preview-flash'));
  // Five blocks are one more than can be focused, so not even "dogs" flashes.
  setPreviewFocus({ blockIds: ['a', 'b', 'c', 'd', 'dogs'] });
  expect(flashing()).toEqual([]);
  setPreviewFocus({ blockIds: ['dogs', 'picture'] });
  expect(flashing()).toEqual([block(1), block(2)]);
  setPreviewFocus({ query: 'opens at nine' });
  expect(flashing()).toEqual([block(0)]);
});
