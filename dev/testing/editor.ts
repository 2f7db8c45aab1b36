/**
 * Opens a note in the real editor, in real Chromium, and does what a person does there. Keys, pointers and compositions
 * travel through the browser, not through the editor's own functions; `text` is what would be saved.
 */
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import { cdp, commands, userEvent } from 'vitest/browser';
import type { TextRange } from '@/domain/text-ranges';
import { NoteEditor, type NoteEditorProps } from '@/editor/session/NoteEditor';
import type { SessionHandle } from '@/editor/session/session-handle';

export interface OpenNote {
  readonly handle: SessionHandle;
  readonly view: EditorView;
  /** The whole note as it would be saved now. */
  text(): string;
  /** Puts the caret behind the first place that holds these words, or selects them. */
  select(words: string, how?: 'all' | 'before' | 'after'): void;
  /** Selects from the first words to the last ones, over all that stands between. */
  selectThrough(first: string, last: string): void;
  /** Types letter by letter. Braces are letters here; keys are `press`'s. */
  type(letters: string): Promise<void>;
  /** One key, with its modifiers: `press('Enter')`, `press('Control+b')`. */
  press(key: string): Promise<void>;
  /** Writes a word as a phone keyboard does: each step replaces the one before, then the last one is taken. */
  compose(...steps: string[]): Promise<void>;
  /** Lets a second pass for the history: what is typed next is a step of its own. */
  pause(): void;
  /** Drags with the mouse from one element to a place in another. */
  drag(from: Element, to: Element, options?: { readonly at?: 'top' | 'bottom' }): Promise<void>;
  /** What the host gives from now on: another text, another note, a lock. */
  give(props: Partial<Omit<NoteEditorProps, 'onEditorReady'>>): Promise<void>;
  /** Closes the note and opens it again from its saved text. */
  reopen(): Promise<OpenNote>;
  close(): void;
}

type Options = Partial<Omit<NoteEditorProps, 'content' | 'onEditorReady'>>;

export async function openNote(content: string, options: Options = {}): Promise<OpenNote> {
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  let props: NoteEditorProps = { hideToolbar: true, ...options, content };
  const handle = await new Promise<SessionHandle>((resolve) => {
    props = { ...props, onEditorReady: resolve };
    root.render(createElement(NoteEditor, props));
  });
  const { view } = handle;
  const pause = holdTime(view);
  const close = () => {
    root.unmount();
    element.remove();
  };

  return {
    handle,
    view,
    close,
    pause,
    text: () => handle.getDocumentMarkdown(),
    select: (words, how = 'all') => {
      const { from, to } = rangeOf(view, words);
      const [anchor, head] = { all: [from, to], before: [from, from], after: [to, to] }[how] as [number, number];
      selectRange(view, anchor, head);
    },
    selectThrough: (first, last) => selectRange(view, rangeOf(view, first).from, rangeOf(view, last).to),
    type: (letters) => userEvent.keyboard(letters.replace(/[{[]/g, '$&$&')),
    press: (key) => pressKey(key),
    compose: async (...steps) => {
      for (const text of steps) await phoneKeyboard.show(text);
      await phoneKeyboard.take(steps.at(-1) ?? '');
      await settled();
    },
    drag: async (from, to, { at = 'top' } = {}) => {
      const { width, height } = to.getBoundingClientRect();
      const targetPosition = { x: width / 2, y: at === 'top' ? 1 : height - 1 };
      await userEvent.dragAndDrop(from, to, { targetPosition });
    },
    give: async (given) => {
      props = { ...props, ...given };
      root.render(createElement(NoteEditor, props));
      await settled();
    },
    reopen: () => {
      const saved = handle.getDocumentMarkdown();
      close();
      return openNote(saved, options);
    },
  };
}

/** Opens the note with the caret at "|", presses the keys one after another, and answers the text after each. */
export async function textsAfter(
  marked: string,
  keys: readonly string[],
  press = (note: OpenNote, key: string) => note.press(key),
): Promise<string[]> {
  const note = await openNote(marked.replace('|', '§'));
  note.select('§');
  await note.press('Delete');
  const texts: string[] = [];
  for (const key of keys) {
    await press(note, key);
    texts.push(note.text());
  }
  note.close();
  return texts;
}

/** Pastes what stands on a clipboard, by its types: `{ 'text/html': '<b>x</b>', 'text/plain': 'x' }`. */
export function pasteData({ view }: OpenNote, data: Readonly<Record<string, string>>): void {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text);
  view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

/** What a phone keyboard does to a note; `compose` shows and takes one word. */
export const phoneKeyboard = {
  /** Shows a word that isn't taken yet, in place of the one shown before or of a range of the note's plain text. */
  show: async (text: string, over?: TextRange): Promise<void> => {
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
      ...(over && { replacementStart: over.from, replacementEnd: over.to }),
    });
  },
  /** Writes a text for good, in place of the word shown. */
  take: async (text: string): Promise<void> => {
    await cdp().send('Input.insertText', { text });
  },
  /** Asks to delete what stands before the caret; no key is pressed. */
  erase: () => askBrowser('deleteBackward'),
  /** Asks for a new line; no key is pressed. */
  breakLine: () => askBrowser('insertNewline'),
};

/** Resolves when the editor has taken in what the browser just did to the page. */
export function settled(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 100));
}

/**
 * The history begins a new step after half a second without a letter, and on a busy machine two keys lie that far apart.
 * So time stands still for it between the pauses that a test makes.
 */
function holdTime(view: EditorView): () => void {
  const { dispatch } = view;
  let now = Date.now();
  view.dispatch = (transaction) => dispatch(transaction.setTime(now));
  return () => void (now += 1_000);
}

async function askBrowser(command: string): Promise<void> {
  const key = { key: 'Unidentified', windowsVirtualKeyCode: 229 };
  await cdp().send('Input.dispatchKeyEvent', { ...key, type: 'rawKeyDown', commands: [command] });
  await cdp().send('Input.dispatchKeyEvent', { ...key, type: 'keyUp' });
  await settled();
}

let hasClipboard = false;

/** Until the test ends no other one copies anything. */
async function holdClipboard(): Promise<void> {
  if (hasClipboard) return;
  const holder = crypto.randomUUID();
  await commands.holdClipboard(holder);
  hasClipboard = true;
  onTestFinished(async () => {
    hasClipboard = false;
    await commands.freeClipboard(holder);
  });
}

async function pressKey(key: string): Promise<void> {
  if (key === 'Control+c' || key === 'Control+x') await holdClipboard();
  const names = key.split('+');
  const last = names.pop() || '+';
  const held = names.map((name) => `{${name}>}`).join('');
  const released = names.map((name) => `{/${name}}`).join('');
  await userEvent.keyboard(`${held}{${last}}${released}`);
}

function rangeOf({ state: { doc } }: EditorView, words: string): TextRange {
  let from = -1;
  doc.descendants((node, position) => {
    if (from < 0 && node.isTextblock) {
      const at = node.textBetween(0, node.content.size, undefined, '\ufffc').indexOf(words);
      if (at >= 0) from = position + 1 + at;
    }
    return from < 0;
  });
  if (from < 0) throw new Error(`The note doesn't hold "${words}".`);
  return { from, to: from + words.length };
}

function selectRange(view: EditorView, anchor: number, head: number): void {
  const { doc, tr } = view.state;
  view.focus();
  view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, head)).scrollIntoView());
}
