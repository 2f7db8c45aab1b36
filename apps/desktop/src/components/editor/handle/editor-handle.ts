/** The editor's command surface: the one way in which everything outside the editor reads and changes a note. */
import type { DocTextPrefs } from '@host-shared/document-text';
import type { Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';

/** What a session adds for the hosts that it hands the handle to. */
export interface SessionHandle extends EditorHandle {
  /** Tells the host at once about a change that still waits for a pause in typing; answers the note text as told. */
  flushPendingChange(): string | null;
  /** The host gave a text that isn't on screen yet. */
  isContentSyncPending(): boolean;
  /** Not everything on screen is known to the host, or the reverse. */
  isSettling(): boolean;
  /** Hands the host what it still lacks; resolves when every compaction is answered. */
  flushCrashJournal(): Promise<void>;
}

export interface EditorHandle {
  /** Throws once the editor is gone. */
  readonly view: EditorView;
  getBodyMarkdown(): string;
  /** The whole note text as it would be stored now. */
  getDocumentMarkdown(): string;
  getDocTextPrefs(): DocTextPrefs;
  getText(): string;
  focus(): void;
}

/** What the handle needs of the editor that it commands. */
export interface HandlePorts {
  /** The framework's services: parser, schema and commands. */
  readonly ctx: Ctx;
  /** Null once the editor is gone. */
  readonly view: () => EditorView | null;
  /** The body of a document as it would be stored. */
  readonly bodyOf: (document: Node) => string;
  /** The host isn't told about the next change. */
  readonly muteNextChange: () => void;
  readonly prefs: {
    get(): DocTextPrefs;
    /** Also tells the host about the changed note text. */
    set(prefs: DocTextPrefs): void;
  };
  readonly noteText: {
    /** Keeps the head of a whole note text, with its reading preferences, and answers its body. */
    parse(text: string): string;
    compose(body: () => string): string;
  };
}

export function createEditorHandle({ view: liveView, bodyOf, prefs, noteText }: HandlePorts): EditorHandle {
  const view = (): EditorView => {
    const live = liveView();
    if (!live) throw new Error('editor view unavailable');
    return live;
  };
  const getBodyMarkdown = () => {
    const live = liveView();
    return live ? bodyOf(live.state.doc) : '';
  };
  return {
    get view() {
      return view();
    },
    getBodyMarkdown,
    getDocumentMarkdown: () => noteText.compose(getBodyMarkdown),
    getDocTextPrefs: prefs.get,
    getText: () => liveView()?.state.doc.textContent ?? '',
    focus: () => view().focus(),
  };
}
