/**
 * Opens a note in our editor or in the framework's own, as the address says, and notes how long it takes until a person
 * sees the answer to a key: `?editor=framework&document=20,000 characters`. With `prose` it is prose of that length, and with
 * `host=quick` the host has stored the note at once.
 */
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { createRoot } from 'react-dom/client';
import { longNote } from '@dev/testing/long-note';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { type DocumentName, documents } from './documents';
import { openFrameworkEditor } from './framework/editor';

const shell = createRoot(document.getElementById('root') ?? document.body);

const editors = {
  ours: (text: string) =>
    new Promise<EditorView>((resolve) => {
      shell.render(
        <NoteEditor
          content={text}
          documentFormat={isPlainFile ? 'txt' : 'md'}
          hideToolbar
          onCrashJournalTransaction={storeEdit}
          onCrashJournalCompact={storeNote}
          onChange={keepText}
          onEditorReady={({ view }) => resolve(view)}
        />,
      );
    }),
  framework: (text: string) =>
    openFrameworkEditor(document.body.appendChild(document.createElement('div')), text, keepText),
};

/** Whoever opens a note has a window before their eyes, in which React has drawn the rest. */
async function openInWindow(editor: keyof typeof editors, text: string): Promise<void> {
  shell.render(<div />);
  await new Promise((resolve) => window.setTimeout(resolve, WINDOW_SHOWS_MS));
  const start = performance.now();
  watch(start);
  const view = await editors[editor](text);
  measured.canType = performance.now() - start;
  placeCaret(view);
}

const WINDOW_SHOWS_MS = 100;

/** A host answers an edit at once, after it has written it. */
function storeEdit(transaction: unknown): boolean {
  const start = performance.now();
  JSON.stringify(transaction);
  while (performance.now() < start + HOST_WRITES_EDIT_MS);
  return true;
}

/** The whole note travels as text, and the answer comes later. */
async function storeNote(compaction: unknown): Promise<boolean> {
  JSON.stringify(compaction);
  if (!isHostQuick) await new Promise((resolve) => window.setTimeout(resolve, HOST_WRITES_NOTE_MS));
  return true;
}

const HOST_WRITES_EDIT_MS = 1;
const HOST_WRITES_NOTE_MS = 50;

const measured = {
  /** Milliseconds from the first call of the editor to its first text on screen. */
  firstText: 0,
  /** Milliseconds until the note can be edited. */
  canType: 0,
  /** Milliseconds from each key to the end of the frame that shows it. */
  keys: [] as number[],
  /** Milliseconds of each timer that ended with the note's text being handed over. */
  pauses: [] as number[],
  longestTask: 0,
};

declare global {
  interface Window {
    measured: typeof measured;
    /** Resolves when the note can be edited; puts the caret into a paragraph in its middle. */
    ready: Promise<void>;
  }
}

let savedText = '';

function keepText(markdown: string): void {
  savedText = markdown;
}

/** Both editors wait for a pause with a timer, and do all that follows from it there. */
function watchTimers(): void {
  const { setTimeout } = window;
  const watched = (work: () => void, wait?: number) =>
    setTimeout(() => {
      const [start, before] = [performance.now(), savedText];
      work();
      if (savedText !== before) measured.pauses.push(performance.now() - start);
    }, wait);
  Object.assign(window, { setTimeout: watched });
}

function watch(start: number): void {
  let firstPaint = Infinity;
  new PerformanceObserver((list) => {
    firstPaint = list.getEntriesByName('first-contentful-paint')[0]?.startTime ?? firstPaint;
    measured.firstText = firstPaint - start;
  }).observe({ type: 'paint', buffered: true });
  new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries()) {
      if (startTime >= firstPaint) measured.longestTask = Math.max(measured.longestTask, duration);
    }
  }).observe({ type: 'longtask' });

  const afterFrame = new MessageChannel();
  let pressedAt = 0;
  afterFrame.port1.onmessage = () => measured.keys.push(performance.now() - pressedAt);
  const onKey = ({ timeStamp }: Event) => {
    pressedAt = timeStamp;
    requestAnimationFrame(() => afterFrame.port2.postMessage(null));
  };
  addEventListener('keydown', onKey, { capture: true });
}

/** Into a paragraph in the note's middle; of a note that is one list or table, into the middle of that. */
function placeCaret(view: EditorView): void {
  const { doc, tr } = view.state;
  const middle = doc.content.size / 2;
  let place = 0;
  doc.forEach((block, position) => {
    if (block.type.name === 'paragraph' && position < middle) place = position + Math.min(10, block.nodeSize - 1);
  });
  const $place = doc.resolve(place > middle / 2 ? place : Math.floor(middle));
  view.focus();
  view.dispatch(tr.setSelection(TextSelection.near($place)).scrollIntoView());
}

const wanted = new URLSearchParams(location.search);
const isHostQuick = wanted.get('host') === 'quick';
const unusual = documents[(wanted.get('document') ?? '20,000 characters') as DocumentName]();
const isPlainFile = !wanted.has('prose') && wanted.get('document')?.endsWith('plain text') === true;
const text = wanted.has('prose') ? longNote(unusual.length) : unusual;
window.measured = measured;
watchTimers();
window.ready = openInWindow(wanted.get('editor') === 'framework' ? 'framework' : 'ours', text);
