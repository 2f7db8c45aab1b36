/** Spelling: the app checks the words after a pause in typing, and says which ones to mark. */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { sendEditorEvent } from '../bridge/events';
import { page } from '../page/state';
import { appMarks } from './app-marks';
import { checkedBlocks } from './checked-text';

const PAUSE_MS = 1_200;
const MOST_CHARACTERS = 20_000;

export const spellingMarks = appMarks({ event: 'spelling', words: 'word', className: 'qv-spell' });

/** What the app was last asked about. An answer about anything else comes too late. */
let asked: { readonly seq: number; readonly doc: Node | null } = { seq: 0, doc: null };
let pause: ReturnType<typeof setTimeout> | undefined;

export function scheduleSpellCheck(view: EditorView): void {
  clearTimeout(pause);
  pause = setTimeout(() => {
    const { doc } = view.state;
    asked = { seq: asked.seq + 1, doc };
    const blocks = checkedBlocks(doc, { from: 0, to: doc.content.size }, MOST_CHARACTERS);
    sendEditorEvent('spellCheck', { seq: asked.seq, blocks });
  }, PAUSE_MS);
}

export function showSpelling(
  view: EditorView,
  { seq, marks }: { readonly seq?: unknown; readonly marks?: unknown },
): void {
  if (seq === asked.seq && view.state.doc === asked.doc) spellingMarks.show(view, marks);
}

/** Asks the app after each change, from when the page is ready. */
export const spellCheckPlugin = () =>
  new Plugin({
    key: new PluginKey('qv-android-spell-check'),
    view: () => ({
      update: (view, before) => {
        if (page.handle && view.state.doc !== before.doc) scheduleSpellCheck(view);
      },
    }),
  });
