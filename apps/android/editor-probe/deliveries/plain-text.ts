/** Puts plain text into the note as if it had been typed there: in the line, with the formats that go on. */
import { Fragment, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { isNode, noteTypes } from '@/text/note-schema/note-types';

/**
 * Null for a text without words. Paragraphs of the text become paragraphs of the note, of which the first and the last go on
 * in the line around the position, with a blank where words would touch.
 */
export function insertPlainText(state: EditorState, position: number, text: string): Transaction | null {
  const $position = state.doc.resolve(position);
  const { parent } = $position;
  if (parent.type.spec.code) return text.trim() === '' ? null : state.tr.insertText(text, position);

  const parts = paragraphsOf(text);
  if (parts.length === 0) return null;
  const { paragraph } = noteTypes(state);
  if (!parent.isTextblock) {
    const paragraphs = parts.map((part) => paragraph.create(null, state.schema.text(part)));
    return state.tr.replace(position, position, new Slice(Fragment.from(paragraphs), 0, 0));
  }

  const [before, after] = blanksAround($position);
  parts[0] = before + parts[0];
  parts.push(parts.pop() + after);
  const attributes = isNode(parent, 'paragraph') ? parent.attrs : null;
  const paragraphs = parts.map((part) => paragraph.create(attributes, state.schema.text(part, $position.marks())));
  return state.tr.replace(position, position, new Slice(Fragment.from(paragraphs), 1, 1));
}

function paragraphsOf(text: string): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .split(/\n\s*\n/)
    .map((part) => part.replace(/(?<!\s)\s*\n\s*/g, ' ').trim())
    .filter((part) => part !== '');
}

/** The blanks that a text needs before and behind it, so that it touches no word. */
function blanksAround({ parent, parentOffset }: ResolvedPos): [before: string, after: string] {
  const characters = [parentOffset - 1, parentOffset].map((at) => {
    return at < 0 || at >= parent.content.size ? '' : parent.textBetween(at, at + 1, '', ' ');
  });
  return characters.map((character) => (/\S/.test(character) ? ' ' : '')) as [string, string];
}
