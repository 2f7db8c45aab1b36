/**
 * Marks the sentence that is heard while a note is read aloud, and leads to it. The browser colours the text as it stands: neither
 * the note nor its undo knows of it.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { readAlong, remapReadAlongAfterEdit, useReadAlongStore } from '@/recordings/reading/read-along-store';
import { NOTE_READING_FROM_EVENT } from '@/recordings/reading/reader-registry';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';

export const noteReadingPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-note-reading'),
      // The mark is moved only by the subscription to the store. An edit goes to
      // `remapReadAlongAfterEdit` together with the old document, as the sentence positions still
      // refer to that one.
      view(editor) {
        const mark = sentenceMark(editor);
        const unfollow = useReadAlongStore.subscribe(({ current, layout }, before) => {
          if (current !== before.current || layout !== before.layout) mark.move();
        });
        editor.dom.addEventListener(NOTE_READING_FROM_EVENT, readFrom);
        return {
          update(_, before) {
            if (before.doc !== editor.state.doc) remapReadAlongAfterEdit(editor, before.doc);
          },
          destroy() {
            // Without this the store would go on calling `move` for an editor that no longer
            // exists, and the colour would stay registered.
            unfollow();
            mark.clear();
            editor.dom.removeEventListener(NOTE_READING_FROM_EVENT, readFrom);
          },
        };

        function readFrom(event: Event): void {
          // An event without a usable `pos` reads from position 0, the start of the note.
          const from = numberFrom(fieldsOf((event as CustomEvent<unknown>).detail)['pos']) ?? 0;
          // The voice loads with its first word.
          import('@/recordings/reading/session')
            .then(({ readNoteAloud }) => readNoteAloud(editor, from))
            .catch((failure: unknown) => reportError('tts.startReading', failure));
        }
      },
    }),
);

function sentenceMark(editor: EditorView) {
  let marked: Range | null = null;
  let highlight: Highlight | undefined;
  const clear = () => {
    highlight?.clear();
    marked = null;
  };
  return {
    clear,
    move(): void {
      const { sentences, current } = useReadAlongStore.getState();
      // The store is shared by all editors, so one that isn't being read gets no sentence and just
      // loses its mark.
      const sentence = readAlong.view === editor ? sentences[current] : undefined;
      // This has to be measured before `marked` is replaced. With no mark yet it counts as seen,
      // so the first sentence is scrolled to as well.
      const wasSeen = !marked || isOnScreen(marked);
      // The colour setting may have changed since the last move, so the old highlight is emptied
      // before another name is looked up.
      highlight?.clear();
      marked = sentence && sentence.from < sentence.to ? rangeOf(editor, sentence) : null;
      if (!marked) return;
      const { signal, color, follow } = useSettingsStore.getState().noteReading;
      if (signal !== 'none') {
        highlight = highlightNamed(`qv-reading-${color}`);
        highlight.add(marked);
      }
      // Who has scrolled away is reading something else.
      const element = marked.startContainer.parentElement;
      if (follow && wasSeen && !isOnScreen(marked) && element) {
        scrollIntoViewFolded(element, { block: 'center', behavior: 'smooth' });
      }
    },
  };
}

function rangeOf(editor: EditorView, { from, to }: TextRange): Range {
  // The sides make both ends lean inwards: the start looks for the content after `from`, the end
  // for the content before `to`.
  const [start, end] = [editor.domAtPos(from, 1), editor.domAtPos(to, -1)];
  const range = document.createRange();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return range;
}

function isOnScreen(range: Range): boolean {
  // A partly visible sentence counts: in a window 800 high, one from 790 to 815 is on screen, one
  // that starts at 800 is not.
  const { top, bottom } = range.getBoundingClientRect();
  return bottom > 0 && top < innerHeight;
}

function highlightNamed(name: string): Highlight {
  // The registry belongs to the page and holds one highlight for a name, so an existing one is
  // used again.
  const highlight = CSS.highlights.get(name) ?? new Highlight();
  CSS.highlights.set(name, highlight);
  return highlight;
}
