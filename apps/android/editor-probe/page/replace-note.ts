/** Puts another text in the note's place, in one step for undo. */
import { flushDurableNote } from '../bridge/durability';
import { textForEditor } from './note-text';
import { page, readyHandle } from './state';

let replacements = 0;

/** Resolves when the app has stored the new text. A later replacement wins over one that still waits. */
export async function replaceNote(text: string): Promise<void> {
  replacements += 1;
  const own = replacements;
  const { sources } = page.blocks;
  const known = sources.length;
  const editorText = textForEditor(text);
  if (sources.length > known) {
    // The edit that shows the new blocks only names them. Were it stored first, a crash would cost the note their text.
    await flushDurableNote();
    if (own !== replacements) return;
  }

  readyHandle().setDocumentMarkdown(editorText);
  await flushDurableNote();
}
