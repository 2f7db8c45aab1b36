/** The editor as the judge: it must read the picture by itself, and all else as before. */
import type { Node } from '@milkdown/kit/prose/model';
import { noteMarkdown } from '@dev/testing/markdown';
import { mixedNotes } from '@dev/testing/mixed-notes';
import { expect, test } from 'vitest';
import { readNote } from '@/editor/document/note-head';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { findNoteBlockRanges } from '@/text/note-text/note-blocks';
import { insertImageAtAnchor, insertionOnlyAdds, resolveNoteImageAnchor } from './image-anchor';
import { AssistantNoteImageError } from './image-error';

/** By hand, VITE_NOTES=10000 finds what a few hundred notes don't show. */
const NOTES = Number(import.meta.env['VITE_NOTES'] ?? 150);
const SEED = Number(import.meta.env['VITE_SEED'] ?? 1);

const { parse } = await noteMarkdown();

test('behind whichever block a picture goes, the note reads as before', () => {
  let placed = 0;
  for (const { text: given, from } of mixedNotes(NOTES, SEED)) {
    const text = normalizeIncomingBody(readNote(given).body);
    const anchor = { afterBlock: 1 + (from % Math.max(1, findNoteBlockRanges(text).length)) };
    try {
      const { at } = resolveNoteImageAnchor(text, anchor);
      const inserted = insertImageAtAnchor(text, at, '![bean](bean.png)');
      expect(insertionOnlyAdds(text, inserted.next, inserted)).toBe(true);
      const [before, after] = [text, inserted.next].map((markdown) => textsOf(parse(markdown)));
      expect(
        after?.filter((each) => each !== 'image'),
        inserted.next,
      ).toEqual(before);
      expect(after, inserted.next).toContain('image');
      placed += 1;
    } catch (failure) {
      if (!(failure instanceof AssistantNoteImageError)) throw failure;
    }
  }
  expect(placed).toBeGreaterThan(NOTES * 0.7);
});

/** Each text with all that it stands in. The picture stands in nothing. */
function textsOf(document: Node): string[] {
  const texts: string[] = [];
  const walk = (node: Node, within: string) => {
    const isPicture = within === 'doc' && node.childCount === 1 && node.firstChild?.type.name === 'image';
    if (isPicture) texts.push('image');
    // An empty note has a line to write in.
    else if (node.type.name === 'paragraph' && node.childCount === 0) return;
    else if (node.isTextblock || node.isAtom) texts.push(`${within} ${node.type.name}: ${node.textContent}`);
    else node.forEach((child) => walk(child, within === '' ? node.type.name : `${within} ${node.type.name}`));
  };
  walk(document, '');
  return texts;
}
