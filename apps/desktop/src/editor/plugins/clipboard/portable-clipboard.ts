/**
 * What a note gives to other programs when something is copied, cut or dragged out of it: ordinary HTML, plain text and RTF.
 * The HTML also carries the name under which this page keeps the blocks themselves; `keptBlocksPlugin` finds them by it.
 */
import { schemaCtx } from '@milkdown/kit/core';
import { DOMSerializer, Fragment, type Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { wrapRtfDocument } from '@/text/clipboard/clipboard-rtf';
import { clipboardHtmlToText } from '@/text/clipboard/clipboard-text';
import { type CopiedForms, isLongCopy, writeLongCopy } from '@/text/clipboard/long-copy';
import { serializeFragmentForClipboard } from '@/text/clipboard/portable-clipboard';
import {
  CLIPBOARD_SLICE_ATTR,
  markSliceCut,
  registerClipboardSlice,
  shareClipboardSlice,
  SLICE_ID_MIME,
} from '@/text/clipboard/slice-store';
import { noteFormatOf } from '../../document/note-format';
import { noteMarkdown } from '../../markdown/note-markdown';
import { sameObjects } from '../../markdown/source-record';

export const portableClipboardPlugin = $prose((ctx) => {
  const schema = ctx.get(schemaCtx);
  const markdown = noteMarkdown(ctx);
  /** The framework asks for the HTML of each copy first, and then for its text. */
  let container: HTMLElement = document.createElement('div');
  let editor: EditorView | undefined;
  const serializeFragment = (content: Fragment, options?: { readonly document?: Document }) => {
    const note = editor?.state.doc;
    const toElements = (blocks: Fragment) => serializeFragmentForClipboard(blocks, schema, { ...options, note });
    if (!note || !takesLongCopies || !isLongCopy(content)) return (container = toElements(content));
    container = toElements(Fragment.empty);
    longCopies.set(container, writeLongCopy(content, note, toElements));
    return container;
  };

  return new Plugin({
    key: new PluginKey('qv-portable-clipboard'),
    view: (view) => {
      editor = view;
      return {};
    },
    props: {
      clipboardSerializer: Object.assign(new DOMSerializer({}, {}), { serializeFragment }),
      clipboardTextSerializer: (slice, view) => {
        const { doc } = view.state;
        const { isPlainFile } = noteFormatOf(view);
        const isWhole = !isPlainFile && sameObjects(slice.content.content, doc.children);
        // Behind front matter a body begins with empty lines.
        const id = registerClipboardSlice(slice, isWhole ? markdown.write(doc).replace(/^\s*\n/, '') : undefined);
        if (id) container.setAttribute(CLIPBOARD_SLICE_ATTR, id);
        const { content } = slice;
        if (isPlainFile) return content.textBetween(0, content.size, '\n', '\n');
        return longCopies.get(container)?.text ?? clipboardHtmlToText(container);
      },
      handleDOMEvents: {
        copy: writePortableClipboard,
        cut: (view, event) => view.editable && writePortableClipboard(view, event),
      },
    },
  });
});

/** What belongs into an element that was left empty, as it takes long to fill one and to read it again. */
const longCopies = new WeakMap<Element, CopiedForms>();
/** A drag takes its elements from the framework. */
let takesLongCopies = false;

interface NamedForms extends CopiedForms {
  /** The name of the copy in this page; empty if it wasn't kept. */
  readonly id: string;
}

/** All that other programs get of a slice. */
export function serializeForOthers(view: EditorView, slice: Slice): NamedForms {
  takesLongCopies = true;
  try {
    const { dom, text } = view.serializeForClipboard(slice);
    const [container] = dom.children;
    const id = container?.getAttribute(CLIPBOARD_SLICE_ATTR) ?? '';
    const long = container && longCopies.get(container);
    if (!long) return { html: dom.innerHTML, text, rtf: container ? wrapRtfDocument(container) : '', id };
    const html = `${dom.innerHTML.slice(0, -'</div>'.length)}${long.html}</div>`;
    return { html, text, rtf: long.rtf, id };
  } finally {
    takesLongCopies = false;
  }
}

/** Copies or cuts the selection in every form. If the clipboard refuses all of them, nothing is cut. */
function writePortableClipboard(view: EditorView, event: ClipboardEvent): boolean {
  const { selection, tr } = view.state;
  const { clipboardData } = event;
  if (selection.empty || !clipboardData) return false;
  const { html, text, rtf, id } = serializeForOthers(view, selection.content());
  const forms = [
    ['text/plain', text],
    ['text/html', html],
    ['text/rtf', rtf],
  ] as const;

  event.preventDefault();
  const isCut = event.type === 'cut';
  const written = forms.filter(([type, form]) => write(clipboardData, type, form));
  if (written.length === 0) {
    const message = translateNow(isCut ? 'notes.cutError' : 'notes.copyError');
    reportError('editor.clipboard.write', new Error('Clipboard rejected every portable format'), { message });
    return true;
  }
  write(clipboardData, SLICE_ID_MIME, id);
  shareClipboardSlice(id);
  if (isCut) {
    view.dispatch(tr.deleteSelection().scrollIntoView().setMeta('uiEvent', 'cut'));
    markSliceCut(id);
  }
  return true;
}

function write(clipboard: DataTransfer, type: string, form: string): boolean {
  if (form === '') return false;
  try {
    clipboard.setData(type, form);
    return true;
  } catch {
    return false;
  }
}
