/** Tells the app what is typed behind "[[", so that it can offer notes to link to. In code these are only brackets. */
import { Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isInCode } from '@/editor/document/selected-blocks';
import { isMark } from '@/text/note-schema/note-types';
import { sendEditorEvent } from '../bridge/events';

const MOST_LETTERS = 60;
const QUERY = /\[\[([^[\]|\n]*)$/;

/** Where the query began and how it read when the app last heard of it; empty while there is none. */
let reported = '';

export const wikiQueryPlugin = () =>
  new Plugin({ key: new PluginKey('qv-android-wiki-query'), view: () => ({ update: reportQuery }) });

/** The app made nothing of the query, so it hears of it again as soon as it is typed on. */
export function closeWikiQuery(): void {
  reported = '';
  sendEditorEvent('wiki', { open: false });
}

function reportQuery(view: EditorView): void {
  const found = queryAtCaret(view);
  const now = found ? `${found.from}:${found.query}` : '';
  if (now === reported) return;
  reported = now;
  if (!found) {
    sendEditorEvent('wiki', { open: false });
    return;
  }
  const to = view.state.selection.head;
  const { top, bottom, left } = view.coordsAtPos(to);
  sendEditorEvent('wiki', { open: true, ...found, to, top, bottom, left });
}

function queryAtCaret({ editable, state: { selection } }: EditorView): { query: string; from: number } | null {
  const { $head, empty } = selection;
  const isCode = isInCode(selection) || $head.marks().some((mark) => isMark(mark, 'inlineCode'));
  if (!editable || !empty || !(selection instanceof TextSelection) || isCode) return null;
  const { parent, parentOffset, pos } = $head;
  const typed = parent.textBetween(Math.max(0, parentOffset - MOST_LETTERS - 2), parentOffset, '', '\n');
  const [found, query = ''] = QUERY.exec(typed) ?? [];
  return found === undefined ? null : { query, from: pos - found.length };
}
