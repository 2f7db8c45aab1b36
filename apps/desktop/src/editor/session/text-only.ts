/**
 * Keeps a note to letters and lines where its file holds nothing else, whatever is typed, pasted, dropped or asked for. Only
 * the editor of a window has it: on the phone every note is Markdown.
 */
import {
  capabilitySupports,
  editorCapabilitiesForFormat,
  isPlainTextFormat,
  isTextOnlyFormat,
} from '@host-shared/document-editor-capabilities';
import { splitBlock } from '@milkdown/kit/prose/commands';
import { type Mark, Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { EXTERNAL_SYNC_META, TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/foundation/i18n/translate';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { applyAtCaret } from '../document/changes';
import { type NoteFormat, noteFormatOf } from '../document/note-format';
import { originOf } from '../document/edit-origin';

/** `isTextOnly` is the wish of the screen, whatever the file could hold. */
export function noteFormatFor(extension: string | undefined, isTextOnly: boolean): NoteFormat {
  const capabilities = editorCapabilitiesForFormat(extension);
  return {
    supports: (capability) =>
      capabilitySupports(capabilities, capability) && (!isTextOnly || capability === 'transform-case'),
    isTextOnly: isTextOnly || isTextOnlyFormat(extension),
    isPlainFile: isPlainTextFormat(extension),
  };
}

/** Stands before everybody else who takes pastes and drops. */
export function textOnlyPlugin(): Plugin {
  let view: EditorView | null = null;
  const isOn = () => view !== null && noteFormatOf(view).isTextOnly;
  const isPlainFile = () => view !== null && noteFormatOf(view).isPlainFile;
  return new Plugin({
    key: new PluginKey('qv-text-only'),
    view: (own) => {
      view = own;
      return { destroy: () => (view = null) };
    },
    filterTransaction: (transaction, state) => !transaction.docChanged || !isOn() || isAllowed(transaction, state),
    props: {
      // Such a file knows one kind of line.
      handleKeyDown: ({ state, dispatch }, { key, shiftKey }) =>
        key === 'Enter' && shiftKey && isPlainFile() && splitBlock(state, dispatch),
      handleDOMEvents: {
        paste: (own, event) => isOn() && takeText(own, event, event.clipboardData),
        drop: (own, event) => isOn() && !own.dragging && takeText(own, event, event.dataTransfer),
      },
    },
  });
}

/** Whether a change leaves a plain text file plain. Text from outside and undone changes always may come in. */
function isAllowed(transaction: Transaction, { selection, storedMarks }: EditorState): boolean {
  const origin = originOf(transaction);
  if (origin.getMeta(EXTERNAL_SYNC_META) || origin.getMeta(TRANSIENT_ANCHOR_META)) return true;
  if (isHistoryTransaction(origin)) return true;
  const marks = storedMarks ?? selection.$from.marks();
  return transaction.steps.every((step) => step instanceof ReplaceStep && isPlain(step.slice.content, marks));
}

/** Paragraphs, line breaks, and letters that are as those around them. */
function isPlain(content: Fragment, marks: readonly Mark[]): boolean {
  let isOnlyText = true;
  content.descendants((node) => {
    isOnlyText &&= isPlainNode(node, marks);
    return isOnlyText;
  });
  return isOnlyText;
}

function isPlainNode(node: Node, marks: readonly Mark[]): boolean {
  if (node.isText) return node.marks.every((mark) => mark.isInSet(marks));
  return isNode(node, 'hardbreak') || (isNode(node, 'paragraph') && node.hasMarkup(node.type));
}

/** Each line is a paragraph. Formats are left behind, and pictures, too, but not without a word. */
function takeText(view: EditorView, event: MouseEvent | ClipboardEvent, data: DataTransfer | null): boolean {
  if (!view.editable) return false;
  event.preventDefault();
  const text = data?.getData('text/plain') ?? '';
  const target = event instanceof MouseEvent ? view.posAtCoords({ left: event.clientX, top: event.clientY }) : null;
  if (text !== '') applyAtCaret(view, (state) => withText(state, text, target?.pos));
  const holdsMore =
    data !== null && (data.files.length > 0 || /<(?:img|video|audio)\b/i.test(data.getData('text/html')));
  if (holdsMore) useNotificationsStore.getState().push(translateNow('editor.textOnly.leftOut'), 'info');
  return true;
}

function withText({ schema, selection, storedMarks, tr }: EditorState, text: string, position?: number): Transaction {
  const { paragraph } = noteTypes({ schema });
  const marks = storedMarks ?? selection.$from.marks();
  const lines = text
    .split(/\r\n?|\n/)
    .map((line) => paragraph.create(null, line === '' ? null : schema.text(line, marks)));
  const slice = new Slice(Fragment.from(lines), 1, 1);
  const { from, to } = position === undefined ? selection : { from: position, to: position };
  return tr.replaceRange(from, to, slice).scrollIntoView();
}
