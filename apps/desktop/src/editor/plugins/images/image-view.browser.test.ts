/*
 * Drives a real note in a browser with mouse, touch and keys, and checks what a picture in it
 * does: resizing, cropping, framing, captions, typing beside it, copying, dragging and the large
 * view. Most tests go through open, which writes a note around one generated picture, waits until
 * it is decoded and brings the pointer near, because the controls load only then. Results are read
 * back in three ways: address gives the part after # in the note's text, geometry the pixels on
 * screen, and blocks the order of the paragraphs. All helpers work on the shared variable note, so
 * a test has to set it before it calls them.
 */
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { type HeldKey, mouse, touch } from '@dev/testing/pointers';
import { undoDepth } from '@milkdown/kit/prose/history';
import { NodeSelection } from '@milkdown/kit/prose/state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { applyBesideTyping } from '@/editor/document/changes';
import '@/ui/kit.css';

/** Red grows to the right and green downwards, so that a colour tells a place. */
const PICTURE = (() => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 200 });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No canvas.');
  // Squares of two pixels keep both colours within a byte: red is x / 2 and ends at 199, green is
  // y and ends at 198. The place x = 250, y = 120 is therefore painted rgb(125 120 0), which
  // placesIn turns back into 250 and 120.
  for (let x = 0; x < 400; x += 2) {
    for (let y = 0; y < 200; y += 2) {
      context.fillStyle = `rgb(${x / 2} ${y} 0)`;
      context.fillRect(x, y, 2, 2);
    }
  }
  // PNG is the default here and loses nothing, so the colours can be read back exactly, and no
  // test needs the network for its picture.
  return canvas.toDataURL();
})();

/** What is loaded on first use can take this long on a busy machine. */
const LOADING_MS = 10_000;

/**
 * Reopening gives a new object that must be assigned here again, or the helpers and the closing
 * after the test would work on the old note.
 */
let note: OpenNote;
beforeEach(() => page.viewport(800, 600));
afterEach(() => note.close());

/**
 * Both arguments are pasted into the Markdown as they are: address directly behind the data URL,
 * title with its own leading space and quotes. open('#w=300', ' "In June"') ends the link with
 * #w=300 "In June".
 */
async function open(address = '', title = ''): Promise<void> {
  note = await openNote(`Above\n\n![A hill](${PICTURE}${address}${title})\n\nBelow\n`);
  // Before it is decoded the picture may have no size yet, and the pointer would be sent to a
  // wrong middle.
  await picture().decode();
  await approach();
}

/** The controls are loaded when the pointer comes. */
async function approach(): Promise<void> {
  await mouse.move(...middleOf(picture()));
  // element throws while the button is missing, and waitFor tries again until it no longer does.
  await vi.waitFor(() => element('.qv-image-edit'), LOADING_MS);
}

const element = (selector: string): HTMLElement => {
  const found = note.view.dom.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`The note shows no ${selector}.`);
  return found;
};
/**
 * Looked up anew on each call, since a reopened note has other elements.
 */
const picture = () => element('.qv-image-frame img') as HTMLImageElement;
/**
 * Skips the data URL up to the # and takes what follows, up to a space or the closing bracket, so
 * a title is left out. Gives undefined when the picture has no such part.
 */
const address = () => /!\[A hill\]\([^)#]*(#[^) ]*)?/.exec(note.text())?.[1];

/** The size of the frame, and where the whole picture lies behind it. */
const geometry = () => {
  const [frame, whole] = [element('.qv-image-frame'), picture()].map((shown) => shown.getBoundingClientRect());
  if (!frame || !whole) return [];
  // Negative offsets are what the frame hides. A left of -75 means that 75 pixels of the picture
  // are cut off on that side.
  const place = [whole.left - frame.left, whole.top - frame.top, whole.width, whole.height];
  return [frame.width, frame.height, ...place].map(Math.round);
};

function middleOf(shown: Element): [number, number] {
  const { left, top, width, height } = shown.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}

async function pull(edge: string, dx: number, dy: number, held?: HeldKey): Promise<void> {
  // Controls belong to one view of the picture, so after a reopening they have to be loaded again
  // before a handle can be found.
  await approach();
  const [x, y] = middleOf(element(`.qv-image-handle--${edge}`));
  await mouse.press(x, y, held);
  // The stop halfway makes it a drag with more than one move, so a size that added up wrongly from
  // move to move would show.
  await mouse.move(x + dx / 2, y + dy / 2);
  await mouse.move(x + dx, y + dy);
  await mouse.release(x + dx, y + dy);
}

test('a pulled edge resizes, with Control it cuts; each is one step to undo, and shows the same when it is opened again', async () => {
  await open();
  await pull('right', -100, 0);
  // The picture is 400 wide by nature, and 100 less makes 300.
  expect(address()).toBe('#w=300');
  await pull('right', -60, 0, 'Control');
  await pull('top', 0, 30, 'Control');
  // w and h are the size of the whole picture, and c holds what is cut from left, top, right and
  // bottom in ten-thousandths. 60 of 300 pixels on the right and 30 of 150 at the top are a fifth
  // each, hence 2000.
  expect(address()).toBe('#w=300&h=150&c=0,2000,2000,0');

  const shown = geometry();
  note = await note.reopen();
  await picture().decode();
  expect(geometry()).toEqual(shown);
  await pull('left', -120, 0);
  // The frame was 240 wide, 300 less the fifth that is cut, and grows by 120 to 360. That is one
  // and a half times as much, so 300 by 150 becomes 450 by 225, while the cut shares stay as they
  // were.
  expect(address()).toBe('#w=450&h=225&c=0,2000,2000,0');
  await note.press('Control+z');
  expect(address()).toBe('#w=300&h=150&c=0,2000,2000,0');
  expect(geometry()).toEqual(shown);
});

test('a pull that is cancelled, or goes nowhere, leaves the note as it was', async () => {
  await open('#w=200');
  const before = note.text();
  // A press and release on the same spot must not write a size either, although the handle was
  // used.
  await pull('right', 0, 0);
  const [x, y] = middleOf(element('.qv-image-handle--right'));
  await mouse.press(x, y);
  await mouse.move(x + 80, y);
  // During the drag the picture itself already has the new width, 200 + 80, so Escape has
  // something to take back.
  expect(picture().getBoundingClientRect().width).toBe(280);
  await note.press('Escape');
  // The button comes up after the cancelling, and this late release must not write the size after
  // all.
  await mouse.release(x + 80, y);
  expect([picture().getBoundingClientRect().width, note.text()]).toEqual([200, before]);
});

test('arrow keys on a handle resize, once the person edits the picture', async () => {
  await open('#w=200');
  await press(element('.qv-image-edit'));
  const right = element('.qv-image-handle--right');
  // Handles can be reached with the Tab key only during editing; the end of this test finds -1
  // again.
  expect([right.tabIndex, right.ariaValueNow]).toEqual([0, '200']);
  right.focus();
  await note.press('ArrowLeft');
  await note.press('ArrowUp');
  await note.press('Control+ArrowLeft');
  // ArrowLeft takes 10 pixels off 200, and ArrowUp changes nothing on this handle. With Control
  // the next 10 are cut instead: 10 of 190 is 526 ten-thousandths.
  expect(address()).toBe('#w=190&h=95&c=0,0,526,0');
  await note.press('Escape');
  expect([right.tabIndex, document.activeElement]).toEqual([-1, element('.qv-image-edit')]);
});

test('the dialog shows the part that the note shows, also of a framing, and the note then shows what was chosen', async () => {
  // This is the other notation, a framing. It shows as a frame of 300 by 120 (ratio 2.5) with the
  // picture behind it at twice the width, 600 by 300. Of the 300 pixels hidden sideways a quarter,
  // 75, lies on the left; of the 180 hidden in height all lie above.
  await open('#w=300&cz=2&cx=0.25&cy=1&ca=2.5');
  await openFraming();
  const canvas = await vi.waitFor(dialogCanvas, LOADING_MS);
  // Half of the width and two fifths of the height, at the lower edge.
  expect(placesIn(canvas)).toEqual([
    [50, 120],
    [250, 200],
  ]);
  await confirmFraming();
  // Confirming without a change still rewrites the framing as a crop: 75 of 600 is 1250, 180 of
  // 300 is 6000, and the 225 left over on the right are 3750. The place on screen stays the same.
  expect(address()).toBe('#w=600&h=300&c=1250,6000,3750,0');
  expect(geometry()).toEqual([300, 120, -75, -180, 600, 300]);

  await openFraming();
  const [x, y] = middleOf(await vi.waitFor(dialogCanvas, LOADING_MS));
  await settled();
  // The ids tell the two fingers apart. They start 100 pixels from each other and end at 150, both
  // equally far from the middle, so the picture grows by half around the centre of the frame.
  await touch('touchStart', { x: x - 50, y, id: 1 }, { x: x + 50, y, id: 2 });
  await touch('touchMove', { x: x - 75, y, id: 1 }, { x: x + 75, y, id: 2 });
  await touch('touchEnd');
  await confirmFraming();
  // 600 by 300 becomes 900 by 450 behind an unchanged frame of 300 by 120. The centre stays at
  // 37.5 % of the width, so 337.5 - 150 = 187.5 pixels are hidden on the left, and 187.5 of 900 is
  // 2083.
  expect(address()).toBe('#w=900&h=450&c=2083,6667,4583,667');
});

test('a framing goes to its picture, wherever that is by the time', async () => {
  await open('#w=300');
  await openFraming();
  await vi.waitFor(dialogCanvas, LOADING_MS);
  const { view } = note;
  // Eight characters in the first paragraph push the picture eight positions on while the dialog
  // is open. A position remembered from its opening would now miss the picture.
  view.dispatch(view.state.tr.insertText('Further ', 1));
  await settled();
  const zoom = document.querySelector<HTMLElement>('[data-testid=image-crop] input[type=range]');
  zoom?.focus();
  await note.press('End');
  await confirmFraming();
  // End moves the slider to its maximum, here four times the 300 by 150 of the frame. A quarter
  // stays visible each way, and the other three quarters are split evenly: 3750 on every side.
  expect(address()).toBe('#w=1200&h=600&c=3750,3750,3750,3750');
});

async function press(button: Element): Promise<void> {
  const place = middleOf(button);
  await mouse.press(...place);
  await mouse.release(...place);
}

async function openFraming(): Promise<void> {
  await approach();
  // A picture that is still being edited, as may be after an earlier framing in the same test,
  // must not get a second press on the edit button.
  if (!note.view.dom.querySelector('.qv-image-wrapper--editing')) await press(element('.qv-image-edit'));
  await press(element('.qv-image-crop'));
}

function dialogCanvas(): HTMLCanvasElement {
  const found = document.querySelector<HTMLCanvasElement>('[data-testid=image-crop] canvas');
  // Throwing instead of giving null lets waitFor repeat the call until the dialog has its canvas.
  if (!found) throw new Error('The dialog is not open.');
  return found;
}

/** Which places of the picture stand in the upper left and the lower right corner, to the next five pixels. */
function placesIn(canvas: HTMLCanvasElement): number[][] {
  const context = canvas.getContext('2d');
  return [
    [0, 0],
    [canvas.width - 1, canvas.height - 1],
  ].map(([x = 0, y = 0]) => {
    const [red = 0, green = 0] = context?.getImageData(x, y, 1, 1).data ?? [];
    // Doubling red undoes the x / 2 of the painting, while green is y itself. Rounding to five
    // evens out the two-pixel squares and the last pixel lying just inside the edge: a red of 124
    // gives 248 and so 250.
    return [red * 2, green].map((place) => Math.round(place / 5) * 5);
  });
}

async function confirmFraming(): Promise<void> {
  await press(document.querySelector('[data-testid=image-crop] [type=submit]')!);
  // The backdrop covers the note until the dialog has gone, and a press that comes earlier would
  // not reach the picture.
  await vi.waitFor(() => expect(document.querySelector('[data-modal-backdrop]')).toBeNull());
}

test.each([
  ['typed', 'below', (text: string) => note.type(text)],
  ['composed', 'above', (text: string) => note.compose(text)],
  ['written in one piece', 'below', (text: string) => phoneKeyboard.take(text)],
] as const)('a word that is %s while the picture is selected stands %s it', async (_how, where, write) => {
  await open();
  await press(picture());
  expect(note.view.state.selection).toBeInstanceOf(NodeSelection);
  await write('word');
  // One more letter shows that the caret stands behind the word, and not before it or on the
  // picture.
  await note.type('!');
  expect(blocks()).toEqual(
    where === 'above' ? ['Above', 'word!', 'picture', 'Below'] : ['Above', 'picture', 'word!', 'Below'],
  );
  // How many steps the history makes of the word differs with the way of writing, so all are
  // undone. No empty line may remain from it.
  while (undoDepth(note.view.state) > 0) await note.press('Control+z');
  expect(blocks()).toEqual(['Above', 'picture', 'Below']);
});

test('keys beside a picture leave it alone until it is selected', async () => {
  await open();
  note.select('Below', 'before');
  await note.press('Backspace');
  // The first Backspace only selects the picture. Without this step a single key at the start of a
  // line would delete it unseen.
  expect([blocks(), note.view.state.selection.toJSON().type]).toEqual([['Above', 'picture', 'Below'], 'node']);
  await note.press('Enter');
  await note.type('new');
  expect(blocks()).toEqual(['Above', 'picture', 'new', 'Below']);
  note.select('Above', 'after');
  await note.press('Delete');
  await note.press('Delete');
  // The first Delete selects and the second removes, and the line of the picture stays behind
  // empty.
  expect(blocks()).toEqual(['Above', '', 'new', 'Below']);
});

test('letters typed right before or behind a picture become one paragraph', async () => {
  await open();
  // This character stands for the picture in select, as a picture has no letters of its own to
  // search for.
  note.select('\ufffc', 'before');
  await note.type('ab c');
  note.select('\ufffc', 'after');
  await note.type('de f');
  expect(blocks()).toEqual(['Above', 'ab c', 'picture', 'de f', 'Below']);
});

test.each([
  ['its controls', ''],
  ['a caption', ' "In June"'],
])('a word that is composed right before or behind a picture with %s doubles no letter', async (_what, title) => {
  await open('', title);
  note.select('\ufffc', 'before');
  // These are successive states of one composition, each replacing the last. If the editor redrew
  // the line in between, letters of an earlier state could be left over, such as aab.
  await note.compose('a', 'ab', 'abc');
  note.select('\ufffc', 'after');
  await note.compose('d', 'de', 'def');
  expect(blocks()).toEqual(['Above', 'abc', 'picture', 'def', 'Below']);
});

/**
 * A paragraph that begins with an image counts as a picture even when words follow it in the same
 * line, so words that go missing from the list may be hiding there. An empty line is an empty
 * string.
 */
const blocks = () =>
  note.view.state.doc.children.map(({ firstChild, textContent }) =>
    firstChild?.type.name === 'image' ? 'picture' : textContent,
  );

test('a text that arrives while a word begins beside a picture stands in the way of no undo', async () => {
  await open();
  note.select('\ufffc', 'after');
  await phoneKeyboard.show('c');
  // One before the end of the document is the inside of the last paragraph, so the words are added
  // to Below while the composition is still open.
  applyBesideTyping(note.view, ({ tr, doc }) => tr.insertText(' heard', doc.content.size - 1));
  await note.compose('cd');
  expect(blocks()).toEqual(['Above', 'picture', 'cd', 'Below heard']);
  // Three steps are enough to take back both the composed word and the text that arrived.
  for (let step = 0; step < 3; step += 1) await note.press('Control+z');
  expect(blocks()).toEqual(['Above', 'picture', 'Below']);
});

test('what a title says more than the alternative text stands below the picture, and its handles stay on it', async () => {
  const marker = 'quenvarlis-meeting-shot:rec:1500';
  const caption = () => element('.qv-image-wrapper').dataset['qvCaption'];
  // The marker is taken out before the caption is shown. What then remains is left out if the
  // alternative text contains it, whatever the case of the letters; that holds for "a hill" within
  // "A hill", and for nothing at all.
  for (const [title, shown] of [
    [`In June ${marker}`, 'In June'],
    ['a hill', undefined],
    [marker, undefined],
    ['', undefined],
  ] as const) {
    await open('#w=300', ` "${title}"`);
    expect(caption()).toBe(shown);
    const [frame, handle, whole] = ['.qv-image-frame', '.qv-image-handle--bottom', '.qv-image-wrapper'].map(
      (selector) => element(selector).getBoundingClientRect(),
    );
    // The handle is measured against the frame, since the wrapper also spans the caption and its
    // lower edge would be too low.
    expect(handle && handle.top + handle.height / 2).toBeCloseTo(frame?.bottom ?? 0, 0);
    expect((whole?.bottom ?? 0) - (frame?.bottom ?? 0) > 15).toBe(shown !== undefined);
    // A caption must not widen the picture beyond the 300 pixels it was given.
    expect(whole?.width).toBe(300);
    // open overwrites the shared variable, so each note is closed before the next turn. The last
    // one is closed once more after the test.
    note.close();
  }
});

test('a cropped picture is copied with its crop', async () => {
  const crop = '#w=300&h=150&c=0,2000,2000,0';
  await open(crop);
  await press(picture());
  await note.press('Control+c');
  note.select('Below', 'after');
  await note.press('Control+v');
  expect(blocks()).toEqual(['Above', 'picture', 'Below', 'picture', '']);
  // Splitting at a text that occurs twice gives three parts, so both pictures carry the crop.
  expect(note.text().split(crop)).toHaveLength(3);
});

test('a picture that is dragged to another place leaves no line behind', async () => {
  await open();
  await note.drag(picture(), element('p:last-of-type'));
  // Nothing is left between Above and Below. The empty string at the end is the line below the
  // picture in its new place.
  expect(blocks()).toEqual(['Above', 'Below', 'picture', '']);
});

test('pictures are shown large one after another, and the focus comes back', async () => {
  // Not opened through open, because these addresses hold no real image and decoding them would
  // fail.
  note = await openNote('![One](data:,1)\n\nText\n\n![Two](data:,2 "Second")\n');
  const [one] = note.view.dom.querySelectorAll<HTMLElement>('.qv-image-frame img');
  // Focus loads the controls just as the pointer does, so the large view can be reached by
  // keyboard alone.
  one?.focus();
  await vi.waitFor(() => element('.qv-image-edit'), LOADING_MS);
  await note.press('Enter');
  const caption = () => document.querySelector('[data-testid=image-viewer] footer p')?.textContent;
  // The counter and the words are separate elements, and textContent joins them without a space.
  // The first picture has no title and shows its alternative text; the second shows its title
  // instead of Two.
  await vi.waitFor(() => expect(caption()).toBe('1 of 2One'), LOADING_MS);
  await note.press('ArrowRight');
  expect(caption()).toBe('2 of 2Second');
  await note.press('ArrowRight');
  // Behind the last picture comes the first again.
  expect(caption()).toBe('1 of 2One');
  await note.press('Escape');
  await vi.waitFor(() => expect(document.activeElement).toBe(one));

  // The first one is still on its way out.
  await note.press('Enter');
  await vi.waitFor(() => expect(caption()).toBe('1 of 2One'), LOADING_MS);
  // Gives the closing of the earlier view time to finish, so that it would show if it took the new
  // one down with it.
  await settled();
  await note.press('ArrowRight');
  expect(caption()).toBe('2 of 2Second');
  await note.press('Escape');
  // Enter and the arrows were meant for the viewer, and none of them may have changed the note
  // behind it.
  expect(note.text()).toContain('![One](data:,1)\n\nText');
});
