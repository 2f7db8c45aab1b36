/**
 * What the app found in the note's words, drawn where it stands. A mark moves with its words and is gone with the first letter
 * that changes in them, so it never covers what it wasn't made for.
 */
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { wordsStandThere } from '@/editor/document/words-in-place';
import { followWords } from '@/editor/plugins/word-marks';
import { sendEditorEvent } from '../bridge/events';

interface AppMark extends TextRange {
  /** All that the app said of it, which it gets back with a tap. */
  readonly given: UnknownRecord;
}

interface AppMarkKind {
  /** The event that tells of a tap. */
  readonly event: string;
  /** The field in which the app names the words below a mark. */
  readonly words: string;
  /** Of every such mark. */
  readonly className: string;
  readonly classOf?: (given: UnknownRecord) => string;
}

export interface AppMarks {
  readonly plugin: () => Plugin;
  /** In place of those shown before. Answers how many still stand on their words. */
  show(view: EditorView, marks: unknown): number;
  drop(view: EditorView, isMeant: (mark: AppMark) => boolean): void;
  /** Tells the app of a click on a mark. Answers whether it was one. */
  reportTap(view: EditorView, event: MouseEvent): boolean;
}

export function appMarks({ event: tapped, words, className, classOf = () => className }: AppMarkKind): AppMarks {
  const key = new PluginKey<DecorationSet>(`qv-android-${tapped}`);

  const wordsOf = (mark: Decoration) => markOf(mark).given[words];

  const marksIn = (state: EditorState, range?: TextRange) =>
    (key.getState(state) ?? DecorationSet.empty).find(range?.from, range?.to).map(markOf);

  const draw = (view: EditorView, marks: readonly AppMark[]) => {
    const drawn = marks.map(({ from, to, given }) => Decoration.inline(from, to, { class: classOf(given) }, { given }));
    const { doc, tr } = view.state;
    view.dispatch(tr.setMeta(key, DecorationSet.create(doc, drawn)).setMeta('addToHistory', false));
  };

  return {
    plugin: () =>
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply: (transaction, before) => {
            const given: DecorationSet | undefined = transaction.getMeta(key);
            return given ?? (transaction.docChanged ? followWords(before, transaction, wordsOf) : before);
          },
        },
        props: { decorations: (state) => key.getState(state) },
      }),
    show: (view, given) => {
      const marks = Array.isArray(given) ? given.map(fieldsOf).map(readMark) : [];
      const standing = marks.filter((mark) => wordsStandThere(view.state.doc, mark, mark.given[words]));
      draw(view, standing);
      return standing.length;
    },
    drop: (view, isMeant) => {
      draw(
        view,
        marksIn(view.state).filter((mark) => !isMeant(mark)),
      );
    },
    reportTap: (view, { target }) => {
      const drawn = target instanceof Element ? target.closest(`.${className}`) : null;
      const at = drawn ? view.posAtDOM(drawn, 0) : -1;
      const mark = marksIn(view.state).find(({ from, to }) => from <= at && at < to);
      if (!drawn || !mark) return false;
      const { from, to, given } = mark;
      const { top, bottom } = drawn.getBoundingClientRect();
      sendEditorEvent(tapped, { ...given, from, to, top, bottom });
      return true;
    },
  };
}

function readMark(given: UnknownRecord): AppMark {
  return { ...readRange(given), given };
}

/** The range that the app gives; −1 for an end that is missing. */
export function readRange({ from, to }: UnknownRecord): TextRange {
  return { from: numberFrom(from) ?? -1, to: numberFrom(to) ?? -1 };
}

function markOf({ from, to, spec }: Decoration): AppMark {
  return { from, to, given: fieldsOf(fieldsOf(spec)['given']) };
}
