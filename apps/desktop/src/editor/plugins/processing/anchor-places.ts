/**
 * Tells where the results of running processes belong in the note's Markdown: while the note is open, by the blocks that stand in
 * it, and once it has closed, by the text that was around them.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { EditorState, PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import {
  type AnchorResolver,
  setProcessingAnchorResolver,
  type TextAround,
  useBackgroundProcessingStore,
} from '@/recordings/inline-processing/background-store';
import { isNode, noteTypes } from '@/text/note-schema/note-types';

/** Texts that were made from the open note one after another, while the editor still shows the first. */
const MOST_DOCUMENTS = 8;
const CONTEXT_CHARS = 300;
/** Letters alone, which no Markdown changes. */
const PLACE_MARK = 'QvPlaceOfTheResultQv';

interface PlacePorts {
  readonly read: (markdown: string) => Node;
  readonly write: (document: Node) => string;
  readonly anchorsOf: (state: EditorState) => readonly ProcessPlace[];
}

interface ProcessPlace {
  readonly processId: string;
  readonly pos: number;
}

export function followPlaces(editor: EditorView, { read, write, anchorsOf }: PlacePorts): PluginView {
  /** The note on screen, and before it those with results that it hasn't got yet. */
  let documents: readonly Node[] = [editor.state.doc];
  let registered: ReadonlySet<string> = new Set();

  const resolverOf =
    (processId: string): AnchorResolver =>
    (noteBody, result) => {
      const shown = documents.find((document) => write(document).trim() === noteBody.trim());
      const next = shown && withResult(shown, processId, read(result).content);
      if (!next) return null;
      documents = [next, ...documents].slice(0, MOST_DOCUMENTS);
      return write(next);
    };

  const register = (anchors: readonly ProcessPlace[]) => {
    const ids = new Set(anchors.map(({ processId }) => processId));
    for (const id of registered) if (!ids.has(id)) setProcessingAnchorResolver(id, null);
    for (const id of ids) if (!registered.has(id)) setProcessingAnchorResolver(id, resolverOf(id));
    registered = ids;
  };

  /** Remembers where running work stands, before the editor shows another note or none. */
  const rememberPlaces = (state: EditorState) => {
    const { entries, update } = useBackgroundProcessingStore.getState();
    for (const { processId, pos } of anchorsOf(state)) {
      if (!entries.has(processId)) continue;
      const { paragraph } = noteTypes(state);
      const mark = paragraph.create(null, state.schema.text(PLACE_MARK));
      const marked = withResult(state.doc, processId, Fragment.from(mark));
      update(processId, { anchorPos: pos, ...(marked && { context: textAround(write(marked)) }) });
    }
  };

  register(anchorsOf(editor.state));
  let { state } = editor;
  return {
    update: (_view, before) => {
      ({ state } = editor);
      if (state.doc === before.doc) return;
      documents = [state.doc];
      const [now, old] = [anchorsOf(state), anchorsOf(before)];
      if (now.length + old.length === 0) return;
      register(now);
    },
    destroy: () => {
      rememberPlaces(state);
      register([]);
    },
  };
}

function withResult(document: Node, processId: string, result: Fragment): Node | null {
  let next: Node | null = null;
  document.descendants((node, pos) => {
    if (isNode(node, 'processing_block') && node.attrs.processId === processId) {
      next = document.replace(pos, pos + node.nodeSize, new Slice(result, 0, 0));
    }
    return !next && !node.isTextblock;
  });
  return next;
}

function textAround(marked: string): TextAround {
  const [before = '', after = ''] = marked.split(PLACE_MARK);
  return { before: before.trimEnd().slice(-CONTEXT_CHARS), after: after.trimStart().slice(0, CONTEXT_CHARS) };
}
