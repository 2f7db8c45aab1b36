/** Where the keyboard's focus goes when something opens above the page, and where it returns to. */
export const FOCUSABLE_SELECTOR =
  'a[href], :is(button, textarea, input, select):enabled, [tabindex]:not([tabindex="-1"])';

/** The elements that Tab reaches, in order. Of a group of radio buttons that is the chosen one. */
export function tabStops(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) => element.tabIndex >= 0 && element.checkVisibility() && !isPassedOver(element),
  );
}

function isPassedOver(element: Element): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || element.checked) return false;
  const group = element.form ?? element.ownerDocument;
  const radios = group.querySelectorAll<HTMLInputElement>(`input[type="radio"][name="${CSS.escape(element.name)}"]`);
  return [...radios].some((radio) => radio.checked);
}

/** The first of these elements, or the container itself. */
export function focusFirst(container: HTMLElement): void {
  const target = tabStops(container)[0] ?? container;
  target.focus({ preventScroll: true });
}

/** For a Tab that would lead out of a layer: leads round to its other end. */
export function keepTabInside(event: KeyboardEvent, layer: HTMLElement): void {
  const focused = focusedElement();
  // What floats above the layer keeps the focus; when nothing has it, the layer gets it back.
  if (focused && !layer.contains(focused)) return;
  const stops = event.shiftKey ? tabStops(layer).toReversed() : tabStops(layer);
  const last = stops.at(-1);
  const isAtEnd = !focused || !last || focused === last || (event.shiftKey && focused.contains(last));
  if (!isAtEnd) return;
  event.preventDefault();
  (stops[0] ?? layer).focus();
}

/** Where the arrow keys, Home and End lead from one of `count` things in a row; undefined for every other key. */
export function indexAfterKey(key: string, at: number, count: number): number | undefined {
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  if (key === 'ArrowDown') return (at + 1) % count;
  if (key === 'ArrowUp') return at > 0 ? at - 1 : count - 1;
  return undefined;
}

/** The same in a row, where left and right lead to the neighbours as well. */
export function indexInRowAfterKey(key: string, at: number, count: number): number | undefined {
  return indexAfterKey(SIDEWAYS.get(key) ?? key, at, count);
}

const SIDEWAYS = new Map([
  ['ArrowRight', 'ArrowDown'],
  ['ArrowLeft', 'ArrowUp'],
]);

/** Null when nothing in particular has the focus. */
export function focusedElement(): HTMLElement | null {
  const { activeElement, body } = document;
  return activeElement instanceof HTMLElement && activeElement !== body ? activeElement : null;
}

/** For a layer that closes: gives the focus back, unless it has moved on to something that stays. */
export function returnFocus(layer: Element, target: HTMLElement | null): void {
  const focused = focusedElement();
  if (!focused || layer.contains(focused) || focused.closest('[inert]')) target?.focus({ preventScroll: true });
}
