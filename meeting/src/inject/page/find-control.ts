/**
 * Finds the element that a rule of the control map means. While a report is built, one look at the page answers every
 * question from what it has already read; outside of it each search reads the page afresh, because a press waits for
 * changes.
 */
import { type ControlRule, MAP } from './control-maps';
import { findOthers } from './find-others';
import { readLabel } from './labels';

const CLICKABLE =
  'button,[role="button"],[role="menuitem"],[role="menuitemcheckbox"],[role="option"],li,a,[aria-label]';
const BUTTON = 'button,[role="button"]';
const HIDDEN = '[aria-hidden="true"],[hidden]';
const SHORT_TEXT = 60;
const LEAVE = MAP.controls.get('LEAVE');

interface PageElements {
  readonly clickables: readonly Element[];
  /** The boxes that hold what others write and say. */
  readonly others: readonly Element[];
}

interface Look extends PageElements {
  readonly labels: Map<Element, string>;
  readonly texts: Map<Element, string>;
  readonly found: Map<ControlRule, Element | undefined>;
}

let look: Look | undefined;

/** Builds something out of a single look at the page. It lasts only as long as `build` runs. */
export function duringLook<T>(build: (elements: readonly Element[]) => T): T {
  look = { ...readElements(), labels: new Map(), texts: new Map(), found: new Map() };
  try {
    return build(look.clickables);
  } finally {
    look = undefined;
  }
}

export function find(rule: ControlRule | undefined): Element | undefined {
  if (!rule) return undefined;
  if (!look) return search(rule);
  if (!look.found.has(rule)) look.found.set(rule, search(rule));
  return look.found.get(rule);
}

/** Found, or behind a menu that can be opened. */
export function reachable(rule: ControlRule | undefined): boolean {
  if (!rule) return false;
  return find(rule) !== undefined || (rule.via !== undefined && reachable(MAP.openers.get(rule.via)));
}

export function matches(element: Element, { a = [], t = [] }: ControlRule): boolean {
  const label = labelOf(element);
  if (label && (fits(label, a) || fits(label, t))) return true;
  if (t.length === 0) return false;
  const text = textOf(element);
  return text !== '' && text.length < SHORT_TEXT && fits(text, t);
}

/** Whether the element is such a control, by its words or the selector, even if `find` would prefer another. */
export function isControl(element: Element, rule: ControlRule | undefined): boolean {
  return rule !== undefined && (matches(element, rule) || (rule.q !== undefined && element.matches(rule.q)));
}

export const clickables = (): readonly Element[] => (look ?? readElements()).clickables;

export const othersBoxes = (): readonly Element[] => (look ?? readElements()).others;

/** The clickable element that a touch on `target` reaches. */
export function clickableAround(target: Element): Element | undefined {
  return target.closest(CLICKABLE) ?? undefined;
}

export function countClickables(box: Element): number {
  return box.querySelectorAll(CLICKABLE).length;
}

export function isHidden(element: Element): boolean {
  return element.closest(HIDDEN) !== null;
}

export function labelOf(element: Element): string {
  return remembered(look?.labels, element, readLabel);
}

export function textOf(element: Element): string {
  return remembered(look?.texts, element, readText);
}

/** How deep the smallest box around both sits: the deeper, the closer they are to each other. */
function sharedDepth(a: Element, b: Element): number {
  let box: Element | null = a;
  while (box && !box.contains(b)) box = box.parentElement;
  let depth = 0;
  for (; box; box = box.parentElement) depth += 1;
  return depth;
}

function search(rule: ControlRule): Element | undefined {
  const chosen = rule.q === undefined ? undefined : closestToLeave([...document.querySelectorAll(rule.q)]);
  if (chosen && !isHidden(chosen)) return chosen;
  return innermostMatch(rule, false) ?? chosen ?? (rule.covered && innermostMatch(rule, true));
}

/** A page can show several microphone buttons; the call's own stands beside the one that leaves it. */
function closestToLeave(candidates: readonly Element[]): Element | undefined {
  const visible = candidates.filter((element) => !isHidden(element));
  const eligible = visible.length > 0 ? visible : candidates;
  if (eligible.length < 2) return eligible[0];
  const reference = find(LEAVE);
  if (!reference) return eligible[0];
  const depths = eligible.map((element) => sharedDepth(element, reference));
  return eligible[depths.indexOf(Math.max(...depths))];
}

/** The innermost of matches that lie inside each other, because it carries the page's click handler. */
function innermostMatch(rule: ControlRule, hiddenToo: boolean): Element | undefined {
  let taken: Element | undefined;
  for (const element of clickables()) {
    if (!matches(element, rule) || (!hiddenToo && isHidden(element))) continue;
    if (taken && !taken.contains(element)) break;
    taken = element;
  }
  return taken;
}

const fits = (words: string, patterns: readonly RegExp[]) => patterns.some((pattern) => pattern.test(words));

/**
 * The page's clickable elements. Among what other people have written only buttons count: a text can have the words of
 * any control.
 */
function readElements(): PageElements {
  const elements = [...document.querySelectorAll(CLICKABLE)];
  const others = findOthers(elements.find((element) => isControl(element, LEAVE)));
  const isOfPage = (element: Element) => element.matches(BUTTON) || !others.some((box) => box.contains(element));
  return { clickables: others.length > 0 ? elements.filter(isOfPage) : elements, others };
}

const readText = (element: Element) => (element.textContent ?? '').replace(/\s+/g, ' ').trim();

function remembered(known: Map<Element, string> | undefined, element: Element, read: (element: Element) => string) {
  const before = known?.get(element);
  if (before !== undefined) return before;
  const now = read(element);
  known?.set(element, now);
  return now;
}
