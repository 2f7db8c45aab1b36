/**
 * The boxes in which a call shows what others write and say: the chat, which has no stable name and is found by its
 * field, and the captions. Others can use any words there, so none of them is read as the page's own.
 */
import { climb, isAside } from './boxes';
import { MAP } from './control-maps';
import { namedChatField } from './fields';

/** Only inside a meeting, where the page has a control that leaves it. */
export function findOthers(leave: Element | undefined): readonly Element[] {
  if (!leave) return [];
  const field = namedChatField();
  const chat = field ? [climb(field, (box) => isAside(box) && !box.contains(leave))] : [];
  return [...chat, ...document.querySelectorAll(MAP.captions)];
}
