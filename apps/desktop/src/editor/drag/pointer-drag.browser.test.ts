/*
 * Runs pointer drags in a real browser and checks which callbacks they call, in which order. A
 * test first calls dragOn, which makes the grip start a drag when it is pressed, then moves the
 * mouse or a finger and compares the log in `told`. The grip, the log and the latest drag are
 * shared by the tests; the grip and the log are made anew before each one. After each test the
 * button is released and a drag that still runs is cancelled, because the page has one running
 * drag that would reach into the next test.
 */
import { mouse, touch } from '@dev/testing/pointers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { type PointerDrag, type PointerDragOptions, cancelPointerDrag, startPointerDrag } from './pointer-drag';

let grip: HTMLElement;
let drag: PointerDrag;
let told: string[];

beforeEach(async () => {
  await page.viewport(800, 600);
  grip = document.createElement('div');
  // The grip covers 50 to 70 on both axes, so a press at 60,60 hits its middle.
  grip.style.cssText = 'position: fixed; inset: 50px auto auto 50px; width: 20px; height: 20px; touch-action: none';
  document.body.append(grip);
  told = [];
});

afterEach(async () => {
  await mouse.release(5, 5);
  cancelPointerDrag();
  grip.remove();
});

function dragOn(press: 'pointerdown' | 'mousedown', options: PointerDragOptions = {}): void {
  const tell = (what: string) => () => void told.push(what);
  grip.addEventListener(press, (event) => {
    // A listener of the grip sets `drag`, so it holds this test's drag only after the first press.
    drag = startPointerDrag(event, {
      onStart: tell('start'),
      // The options are spread last: a test that brings its own onMove or onDrop replaces the one
      // that writes to the log.
      onMove: ({ dx, dy }) => told.push(`move ${dx},${dy}`),
      onDrop: ({ x, y }) => told.push(`drop ${x},${y}`),
      onCancel: tell('cancel'),
      onEnd: tell('end'),
      ...options,
    });
  });
}

test.each(['pointerdown', 'mousedown'] as const)('a drag from %s begins at its threshold and drops', async (press) => {
  dragOn(press, { threshold: 5, cursor: 'grabbing', capture: grip });
  // A value that the drag itself never sets, to show that the cursor from before comes back and
  // isn't just cleared.
  document.body.style.cursor = 'help';
  await mouse.press(60, 60);
  // Three pixels on both axes are about 4.24 in a straight line, still below the threshold of 5.
  // One more pixel down gives 3,4 and exactly 5, which is enough. The move that begins the drag is
  // also its first onMove.
  await mouse.move(63, 63);
  expect([told, drag.isActive(), document.body.style.cursor]).toEqual([[], false, 'help']);
  await mouse.move(63, 64);
  expect([drag.isActive(), document.body.style.cursor, document.body.style.userSelect]).toEqual([
    true,
    'grabbing',
    'none',
  ]);
  await mouse.release(63, 64);
  // Once the drag has ended its listeners are gone, so this move must leave no trace in the log.
  await mouse.move(90, 90);
  expect(told).toEqual(['start', 'move 3,4', 'drop 63,64', 'end']);
  expect([drag.isActive(), document.body.style.cursor, document.body.style.userSelect]).toEqual([false, 'help', '']);
  document.body.style.cursor = '';
});

test('a press that goes nowhere is a click; without a threshold it is a drag at once', async () => {
  dragOn('pointerdown', { threshold: 4 });
  await mouse.press(60, 60);
  await mouse.release(60, 60);
  // The splice reads the log and empties it for the second half.
  expect(told.splice(0)).toEqual(['end']);

  // A cloned node comes without the listeners of its original. On the old grip the next press
  // would start two drags, the second cancelling the first.
  grip.replaceWith((grip = grip.cloneNode() as HTMLElement));
  dragOn('pointerdown');
  await mouse.press(60, 60);
  await mouse.release(60, 60);
  // Beginning at the press calls onStart alone; onMove waits for a real move.
  expect(told).toEqual(['start', 'drop 60,60', 'end']);
});

// The other drag cancels this one just by starting. It has no callbacks, so whatever becomes of it
// adds nothing to the log.
test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['the window that loses the focus', () => window.dispatchEvent(new FocusEvent('blur'))],
  ['another drag', () => startPointerDrag(new MouseEvent('mousedown'), { threshold: 1 })],
  ['the editor', cancelPointerDrag],
] as const)('%s cancels a drag', async (_, cancel) => {
  dragOn('pointerdown');
  await mouse.press(60, 60);
  await cancel();
  expect(drag.isActive()).toBe(false);
  // Moving and letting go afterwards must neither wake the drag nor turn the cancel into a drop.
  await mouse.move(90, 90);
  await mouse.release(90, 90);
  expect(told).toEqual(['start', 'cancel', 'end']);
});

test('a mouse button that was let go unheard cancels at the next move', async () => {
  dragOn('mousedown');
  await mouse.press(60, 60);
  // No button is held according to this event, so the drag is cancelled before onMove could be
  // told.
  window.dispatchEvent(new MouseEvent('mousemove', { buttons: 0 }));
  expect(told).toEqual(['start', 'cancel', 'end']);
});

test('Escape is taken from the page only by a drag that runs and claims it', async () => {
  const taken: boolean[] = [];
  const listen = (event: KeyboardEvent) => void taken.push(event.defaultPrevented);
  // The drag listens in the capture phase and this listener in the bubbling one, so it sees
  // whether the default was already prevented.
  window.addEventListener('keydown', listen);
  dragOn('pointerdown', { claimEscape: true, threshold: 4 });
  // At 60 the pointer hasn't moved and the drag is only pressed: Escape ends it but stays with the
  // page. At 80 it has gone 20 pixels, past the threshold of 4, and Escape is claimed.
  for (const x of [60, 80]) {
    await mouse.press(60, 60);
    await mouse.move(x, 60);
    await userEvent.keyboard('{Escape}');
    await mouse.release(x, 60);
  }
  window.removeEventListener('keydown', listen);
  expect(taken).toEqual([false, true]);
});

test('a second finger changes nothing', async () => {
  dragOn('pointerdown', { capture: grip });
  const first = { x: 60, y: 60, id: 1 };
  await touch('touchStart', first);
  await touch('touchStart', first, { x: 200, y: 200, id: 2 });
  await touch('touchMove', first, { x: 220, y: 260, id: 2 });
  await touch('touchMove', first);
  // The drag began with the first finger's press, and the second one's way to 220,260 has the
  // wrong pointer id to count as a move.
  expect(told).toEqual(['start']);
  await touch('touchMove', { ...first, x: 70 });
  await touch('touchEnd');
  expect(told.slice(-2)).toEqual(['drop 70,60', 'end']);
});

test('what fails at the drop is told to the person, and the drag ends', async () => {
  dragOn('pointerdown', {
    onDrop: () => {
      throw new Error('The block is gone.');
    },
  });
  await mouse.press(60, 60);
  await mouse.release(60, 60);
  // The onDrop that throws stands in place of the logging one, so no drop is listed. onEnd is
  // still called, since it runs after the failure is caught.
  expect(told).toEqual(['start', 'end']);
  const { message, context } = useNotificationsStore.getState().items[0]!;
  expect([message, context]).toEqual(['The block is gone.', 'pointer-drag']);
});

test('a pointer that rests near an edge scrolls to the end, and the drag hears of each step', async () => {
  const pane = document.createElement('div');
  // The pane reaches from 100 to 300 in the window and shows 200 of its 400 pixels, so it can
  // scroll by 200 at most.
  pane.style.cssText = 'position: fixed; inset: 100px auto auto 0; width: 200px; height: 200px; overflow: auto;';
  pane.innerHTML = '<div style="height: 400px"></div>';
  document.body.append(pane);
  const places: number[] = [];
  // Selecting text would scroll, too.
  const cursor = 'grabbing';
  dragOn('pointerdown', { cursor, edgeScroll: { element: pane }, onMove: () => void places.push(pane.scrollTop) });
  await mouse.press(60, 60);
  // This is 100 pixels from both edges, beyond the default edge of 56: the frame that follows
  // scrolls nothing and tells nothing. At 290 the lower edge is 10 pixels away.
  await mouse.move(60, 200);
  await mouse.move(60, 290);
  await vi.waitFor(() => expect(places.at(-1)).toBe(200));
  // Both moves are told before their frame runs, hence two zeros. The 15 comes from the first
  // frame that scrolled, with the pointer at rest.
  expect(places.slice(0, 3)).toEqual([0, 0, 15]);
  // Now the upper edge is 10 pixels away, and the pane scrolls back until it can't move any
  // further.
  await mouse.move(60, 110);
  await vi.waitFor(() => expect(places.at(-1)).toBe(0));
  pane.remove();
});
