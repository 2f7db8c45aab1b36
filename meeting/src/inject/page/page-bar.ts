/**
 * Hides the page's own control bar, because the app draws one of its own; the buttons stay in the document and are
 * pressed there. Google Meet gives its bar no stable name, so it is measured out from its buttons, and only while it
 * shows: a hidden box has no height, and the search would take half the page for a part of the bar.
 */
import { post } from '../../frame';
import { climb, isAside } from './boxes';
import { isMeet, MAP } from './control-maps';
import { countClickables, find, textOf } from './find-control';
import { hasStyle, removeStyle, setStyle } from './page-style';
import { MEET_CODE } from './word-tables';

const STYLE = '__qv_bar';
const MARK = 'data-qv-bar';
const OWN_BUTTONS = ['MUTE', 'VIDEO', 'LEAVE'] as const;
const FURTHER_BUTTONS = ['RAISE_HAND', 'REACTIONS', 'CAPTIONS'] as const;

/** What the app asked for; until it asks, the bar is hidden. */
let wanted = false;
let lastTold = '';

export function bar(show: boolean): void {
  wanted = show;
  if (show) showBar();
  else hideBar();
}

export function hideUnwantedBar(): void {
  if (!wanted && barVisible(find(MAP.controls.get('LEAVE')))) hideBar();
}

/** Judged by the control that leaves the meeting, which the caller has at hand. */
export function barVisible(leave: Element | undefined): boolean {
  if (!isMeet) return wanted || !hasStyle(STYLE);
  if (!leave) return false;
  const box = leave.closest(`[${MARK}]`);
  return !box || getComputedStyle(box).display !== 'none';
}

function showBar(): void {
  removeStyle(STYLE);
  if (!isMeet) return;
  mark([]);
  tell('shown');
}

function hideBar(): void {
  if (!isMeet) {
    setStyle(STYLE, `${MAP.bar.join(',')}{display:none!important}`);
    return;
  }
  const isMarked = document.querySelector(`[${MARK}]`) !== null;
  if (!isMarked || barVisible(find(MAP.controls.get('LEAVE')))) {
    const { names, boxes, strip } = barBoxes();
    mark(strip ? [...boxes, strip] : boxes);
    tell(`${names.join('+')} boxes=${boxes.length + (strip ? 1 : 0)} top=${strip ? 1 : 0}`);
  }
  setStyle(STYLE, `[${MARK}],[role="tooltip"]{display:none!important}`);
}

function mark(boxes: readonly Element[]): void {
  for (const marked of document.querySelectorAll(`[${MARK}]`)) {
    if (!boxes.includes(marked)) marked.removeAttribute(MARK);
  }
  for (const box of boxes) box.setAttribute(MARK, '1');
}

function tell(description: string): void {
  if (description === lastTold) return;
  lastTold = description;
  post({ k: 'chrome', v: description });
}

function barBoxes() {
  const limit = Math.max(160, window.innerHeight * 0.35);
  const own = OWN_BUTTONS.flatMap((name) => found(name));
  const further = FURTHER_BUTTONS.flatMap((name) => found(name));
  const whole =
    own.length > 1
      ? wholeBar(
          own.map(({ control }) => control),
          limit,
        )
      : undefined;
  const boxes = whole ? [whole] : [...new Set([...own, ...further].map(({ control }) => smallBox(control)))];
  return { names: own.map(({ name }) => name), boxes, strip: codeStrip(boxes, limit / 2) };
}

function found(name: string): readonly { name: string; control: Element }[] {
  const control = find(MAP.controls.get(name));
  return control ? [{ name, control }] : [];
}

function wholeBar(controls: readonly Element[], limit: number): Element | undefined {
  let shared: Element | null | undefined = controls[0];
  while (shared && !controls.every((control) => shared?.contains(control))) shared = shared.parentElement;
  const isBar = (box: Element) => isAside(box) && box.getBoundingClientRect().height <= limit;
  return shared && isBar(shared) ? climb(shared, isBar) : undefined;
}

/** A button that stands alone, with what little is around it. */
const smallBox = (control: Element) => climb(control, (box) => isAside(box) && countClickables(box) <= 2);

/** The strip that shows the meeting's code and the time. */
function codeStrip(boxes: readonly Element[], limit: number): Element | undefined {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  let text = texts.nextNode();
  while (text && !MEET_CODE.test(text.nodeValue ?? '')) text = texts.nextNode();
  if (!text?.parentElement) return undefined;
  const strip = climb(
    text.parentElement,
    (box) =>
      isAside(box) &&
      textOf(box).length < 80 &&
      box.getBoundingClientRect().height <= limit &&
      !boxes.some((other) => box.contains(other)),
  );
  const overlaps = boxes.some((box) => strip.contains(box) || box.contains(strip));
  return overlaps || !isAside(strip) ? undefined : strip;
}
