/**
 * One note on screen, from opening to closing: the framework's editor, the journal that makes edits durable and the
 * emitter that tells the host about changes. The component above it only mounts it and hands it new properties.
 */
import {
  defaultValueCtx,
  Editor,
  editorViewCtx,
  editorViewOptionsCtx,
  rootCtx,
  serializerCtx,
} from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { createChangeEmitter } from './change-emitter';
import { createEditorHandle, type SessionHandle } from './handle/editor-handle';
import { armJournal } from './journal/arming';
import type { CrashJournalReplay, JournalHost } from './journal/contract';
import { createNoteJournal } from './journal/note-journal';
import { withMarkdownSerializeContext } from './markdown/empty-lines';
import { createNoteHead } from './note-head';

export interface NoteSessionProps extends JournalHost {
  /** The whole note text. */
  readonly content: string;
  readonly readOnly?: boolean;
  readonly crashJournalReplay?: CrashJournalReplay;
  /** The whole note text after a change, and its plain text. */
  readonly onChange?: (markdown: string, text: string) => void;
  /** Called once, when the note can be read and its journal is armed. */
  readonly onEditorReady?: (handle: SessionHandle) => void;
}

export interface NoteSession {
  /** Looks again at whether the note may be edited. */
  refreshEditable(): void;
  close(): void;
}

/** The editor's plugins, with the two that belong to one session at their places. */
export type PluginList = (own: { readonly changeEmitter: Plugin; readonly journalFilter: Plugin }) => MilkdownPlugin[];

export function openNoteSession(root: HTMLElement, props: () => NoteSessionProps, plugins: PluginList): NoteSession {
  const head = createNoteHead();
  const { body, isPlainText } = head.open(props().content);
  let view: EditorView | null = null;
  let isClosed = false;

  const liveDocument = () => view?.state.doc ?? null;
  const bodyOf = (document: Node) => withMarkdownSerializeContext(editor.ctx.get(serializerCtx), true)(document);
  const noteText = (document: Node) => head.compose(() => bodyOf(document));
  const isEditable = () => !props().readOnly && !head.isLocked() && journal.state.isArmed;
  const refreshEditable = () => view?.setProps({ editable: isEditable });

  const journal = createNoteJournal({ host: props, document: liveDocument, noteText });
  const emitter = createChangeEmitter({
    document: liveDocument,
    noteText,
    emit: (document, text) => {
      journal.compactChange(document, text);
      props().onChange?.(text, document.textContent);
    },
  });
  const journalFilter = new Plugin({
    key: new PluginKey('qv-crash-journal'),
    // A note that can only be read has nothing to journal: its text goes out as it came.
    filterTransaction: (transaction) => head.isLocked() || journal.admits(transaction),
  });

  const editor = Editor.make()
    .config((ctx) => {
      ctx.set(rootCtx, root);
      ctx.set(defaultValueCtx, isPlainText ? plainTextDocument(body) : body);
      ctx.update(editorViewOptionsCtx, (options) => ({ ...options, editable: isEditable }));
    })
    .use(plugins({ changeEmitter: emitter.plugin, journalFilter }));

  const start = async () => {
    await editor.create();
    if (isClosed) return;
    const opened = editor.ctx.get(editorViewCtx);
    view = opened;
    const replay = props().crashJournalReplay;
    const text = (at: EditorView) => noteText(at.state.doc);
    if (!(await armJournal({ journal, view: opened, host: props, noteText: text, replay })) || isClosed) return;

    emitter.accept(opened.state.doc, text(opened));
    refreshEditable();
    if (replay?.transactions.length) props().onChange?.(text(opened), opened.state.doc.textContent);
    const handle = createEditorHandle({
      ctx: editor.ctx,
      view: () => view,
      bodyOf,
      muteNextChange: () => undefined,
      prefs: { get: head.prefs, set: head.setPrefs },
      noteText: { parse: (given) => head.open(given).body, compose: head.compose },
    });
    const own = {
      flushPendingChange: () => null,
      isContentSyncPending: () => false,
      isSettling: () => false,
      flushCrashJournal: journal.flush,
    };
    props().onEditorReady?.(Object.defineProperties(handle, Object.getOwnPropertyDescriptors(own)) as SessionHandle);
  };

  const whenHidden = () => {
    if (document.visibilityState === 'hidden') journal.compactOnLifecycle();
  };
  root.addEventListener('focusout', journal.compactOnLifecycle);
  document.addEventListener('visibilitychange', whenHidden);
  const started = start();

  return {
    refreshEditable,
    close: () => {
      emitter.flush();
      journal.close();
      isClosed = true;
      view = null;
      root.removeEventListener('focusout', journal.compactOnLifecycle);
      document.removeEventListener('visibilitychange', whenHidden);
      void started.then(() => editor.destroy());
    },
  };
}

/** Each line a paragraph, nothing read into it. */
function plainTextDocument(text: string) {
  const content = text.split(/\r?\n|\r/).map((line) => ({
    type: 'paragraph',
    ...(line !== '' && { content: [{ type: 'text', text: line }] }),
  }));
  return { type: 'json' as const, value: { type: 'doc', content } };
}
