/** The editor's command surface: the one way in which everything outside the editor reads and changes a note. */
import type { DocTextPrefs } from '@host-shared/document-text';
import type { EditorView } from '@milkdown/kit/prose/view';

export interface EditorHandle {
  readonly view: EditorView;
  getBodyMarkdown(): string;
  /** The whole note text as it would be stored now. */
  getDocumentMarkdown(): string;
  getDocTextPrefs(): DocTextPrefs;
  getText(): string;
  focus(): void;
  /** Hands the host what it still lacks; resolves when every compaction is answered. */
  flushCrashJournal(): Promise<void>;
}
