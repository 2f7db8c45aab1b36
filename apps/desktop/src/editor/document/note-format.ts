/** What the file behind a note can hold. Whatever it can't would be gone when the note is saved. Markdown holds everything. */
import type { EditorCapability } from '@host-shared/document-editor-capabilities';
import type { EditorView } from '@milkdown/kit/prose/view';
import { perView } from './per-view';

export interface NoteFormat {
  readonly supports: (capability: EditorCapability) => boolean;
  /** The file holds letters and lines, and nothing else. */
  readonly isTextOnly: boolean;
  /** It is one of plain text, where a line is a paragraph and every sign is itself. */
  readonly isPlainFile: boolean;
}

const MARKDOWN: NoteFormat = { supports: () => true, isTextOnly: false, isPlainFile: false };
const formats = perView<NoteFormat>();

export function noteFormatOf(view: EditorView): NoteFormat {
  return formats.get(view) ?? MARKDOWN;
}

/** For the editor's component. */
export const setNoteFormat = formats.set;
