/** Sends a reaction by pressing its emoji on the page, which may first have to open the menu that holds it. */
import { post } from '../../frame';
import { MAP } from '../page/control-maps';
import { clickables, labelOf, textOf } from '../page/find-control';
import { click, closeMenu, reach, waitFor } from './press';

const MENU_MS = 1500;

export async function react(text: string): Promise<void> {
  const emoji = plain(text);
  const ok = emoji !== '' && (pressEmoji(emoji) || (await pressInMenu(emoji)));
  post({ k: 'tap', b: 'REACTIONS', ok });
}

async function pressInMenu(emoji: string): Promise<boolean> {
  const rule = MAP.openers.get('react');
  if (!rule) return false;
  const { element: menu, opener } = await reach(rule);
  if (menu) click(menu);
  const ok = menu !== undefined && (await waitFor(() => pressEmoji(emoji), MENU_MS));
  closeMenu(menu ?? opener);
  return ok;
}

/** The last one on the page: a menu that has just opened stands behind everything else. */
function pressEmoji(emoji: string): boolean {
  const button = clickables().findLast(
    (element) => plain(labelOf(element)) === emoji || plain(textOf(element)) === emoji,
  );
  if (button) click(button);
  return button !== undefined;
}

/** Without what only tells how it is drawn: pages and phones write the same emoji differently. */
const plain = (text: string) => text.replace(/[\uFE0F\u200D\s]/g, '');
