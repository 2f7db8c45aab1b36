/**
 * Between the note as it is stored and the note as the editor has it. The desktop's own blocks are set aside on the way in
 * and put back on the way out; all that goes to the app passes here.
 */
import { documentBodyText, replaceDocumentBody } from '@host-shared/document-text';
import type { EditorDocument } from '@/editor/journal/contract';
import { editorDocumentOf } from '@/editor/journal/document-json';
import type { StoredBlockSource } from '../product-blocks';
import { page, readyHandle } from './state';

export interface StoredNote {
  /** The whole note text. */
  readonly text: string;
  readonly editorDocument: EditorDocument & { readonly androidBlockSources: readonly StoredBlockSource[] };
}

/** `editorDocument` is the one that the journal's replay begins with. */
export function textForEditor(text: string, editorDocument?: EditorDocument): string {
  return withBody(text, page.blocks.prepare(documentBodyText(text), editorDocument));
}

/** The text and the document are the editor's, of the same moment. */
export function storedNote(text: string, editorDocument: EditorDocument): StoredNote {
  const { body, androidBlockSources } = page.blocks.compact(documentBodyText(text), editorDocument.document);
  return { text: withBody(text, body), editorDocument: { ...editorDocument, androidBlockSources } };
}

/** The note on screen, as it would be stored now. */
export function currentNote(): StoredNote {
  const handle = readyHandle();
  return storedNote(handle.getDocumentMarkdown(), editorDocumentOf(handle.view.state.doc));
}

/** Replaces the note's body. If it is the same, the text stays as it is, byte for byte. */
function withBody(text: string, body: string): string {
  return body === documentBodyText(text) ? text : replaceDocumentBody(text, body);
}
