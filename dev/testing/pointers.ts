/**
 * Mouse and fingers by hand, for gestures whose way matters. Places are in the test's own page; they arrive to the pixel
 * after `page.viewport(800, 600)`, for a taller page is shown smaller.
 */
import { cdp } from 'vitest/browser';

export const mouse = {
  move: (x: number, y: number, held?: HeldKey): Promise<void> => sendMouse('mouseMoved', x, y, held),
  press: async (x: number, y: number, held?: HeldKey): Promise<void> => {
    await sendMouse('mouseMoved', x, y, held);
    isHeld = true;
    await sendMouse('mousePressed', x, y, held);
  },
  release: async (x: number, y: number, held?: HeldKey): Promise<void> => {
    isHeld = false;
    await sendMouse('mouseReleased', x, y, held);
  },
};

export type HeldKey = keyof typeof HELD_KEYS;

/** As the browser counts them. */
const HELD_KEYS = { Control: 2, Shift: 8 } as const;

interface Finger {
  readonly x: number;
  readonly y: number;
  readonly id?: number;
}

/** All fingers that are on the screen from now on; one that is missing was lifted. */
export async function touch(type: 'touchStart' | 'touchMove' | 'touchEnd', ...fingers: Finger[]): Promise<void> {
  const touchPoints = fingers.map(({ x, y, id = 0 }) => ({ ...onScreen(x, y), id }));
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints });
}

let isHeld = false;

async function sendMouse(
  type: 'mouseMoved' | 'mousePressed' | 'mouseReleased',
  x: number,
  y: number,
  held?: HeldKey,
): Promise<void> {
  const button = type === 'mouseMoved' && !isHeld ? 'none' : 'left';
  const buttons = isHeld ? 1 : 0;
  const modifiers = held ? HELD_KEYS[held] : 0;
  await cdp().send('Input.dispatchMouseEvent', { type, ...onScreen(x, y), button, buttons, clickCount: 1, modifiers });
}

function onScreen(x: number, y: number): { x: number; y: number } {
  const frame = window.frameElement?.getBoundingClientRect();
  if (!frame) return { x, y };
  const scale = frame.width / window.innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}
