/** The page's text fields: where a guest writes a name, and where the chat is written. */
import { MAP } from './control-maps';
import { readLabel } from './labels';
import { CHAT_FIELD, NAME } from './word-tables';

const NAME_ID = 'input-for-name';
const NAME_FIELDS = `#${NAME_ID},input[autocomplete="name"],input[type="text"],input:not([type])`;
const CHAT_FIELDS = 'textarea,[contenteditable]:not([contenteditable="false"]),input[type="text"],input:not([type])';

export function nameField(): HTMLInputElement | undefined {
  return [...document.querySelectorAll(NAME_FIELDS)]
    .filter((field) => field instanceof HTMLInputElement)
    .find((field) => field.id === NAME_ID || field.autocomplete === 'name' || NAME.test(wordsOf(field)));
}

/** The field of the chat. In a side panel any field will do, in the whole page only one that says what it is for. */
export function chatField(): Element | undefined {
  const panel = MAP.panel === undefined ? null : document.querySelector(MAP.panel);
  return namedChatField(panel ?? document) ?? panel?.querySelector(CHAT_FIELDS) ?? undefined;
}

/** A field whose own words say that it is for the chat. */
export function namedChatField(within: ParentNode = document): Element | undefined {
  return [...within.querySelectorAll(CHAT_FIELDS)].find((field) => CHAT_FIELD.test(wordsOf(field)));
}

export const valueOf = (field: Element): string =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement ? field.value : (field.textContent ?? '');

/** Writes as a person would, so that the page's framework notices. */
export function setValue(field: Element, text: string): void {
  if (field instanceof HTMLElement) field.focus();
  const setter = engineSetter(field);
  if (setter) setter.call(field, text);
  else field.textContent = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  if (setter) field.dispatchEvent(new Event('change', { bubbles: true }));
}

/** The engine's own: a framework puts a setter on the element and takes what passes through it for its own doing. */
function engineSetter(field: Element): ((value: string) => void) | undefined {
  if (field instanceof HTMLInputElement) return setterOf(HTMLInputElement.prototype);
  if (field instanceof HTMLTextAreaElement) return setterOf(HTMLTextAreaElement.prototype);
  return undefined;
}

const setterOf = (prototype: object) => Reflect.getOwnPropertyDescriptor(prototype, 'value')?.set;

const wordsOf = (field: Element) =>
  [readLabel(field), field.getAttribute('placeholder'), field.getAttribute('name'), field.id].join(' ');
