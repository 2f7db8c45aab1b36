/**
 * Writes what was typed while the note couldn't be edited yet: at the places that were meant, and as if it were typed now, so
 * that "# " makes a heading and Enter goes on with a list.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Selection, TextSelection } from '@milkdown/kit/prose/state';
import { StepMap } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { sizeOfChildren } from '../../document/changed-ranges';
import { findDifference } from '../../document/replace-document';
import { pressKey } from './join-keys';

/** A place for text, in the document that was on screen then. */
export interface TypingPlace {
  readonly doc: Node;
  readonly pos: number;
}

export interface TypedText {
  /** Null where no text can stand. */
  readonly place: TypingPlace | null;
  readonly text: string;
}

/** Gives the texts that have no place any more, or that the note refused. */
export function writeTypedTexts(view: EditorView, texts: readonly TypedText[]): string[] {
  const left: string[] = [];
  const positions = texts.map(({ place }) => place && placeIn(view.state.doc, place));
  texts.forEach(({ text }, index) => {
    const position = positions[index] ?? null;
    const { doc, tr } = view.state;
    if (position === null || !doc.resolve(position).parent.inlineContent) {
      left.push(text);
      return;
    }
    view.dispatch(tr.setSelection(TextSelection.create(doc, position)));
    left.push(typeText(view, text));
    const change = findDifference(doc, view.state.doc);
    if (!change) return;
    const { from, to, end } = change;
    const map = new StepMap([from, to - from, end - from]);
    positions.forEach((later, other) => {
      if (later !== null && other > index) positions[other] = map.map(later);
    });
  });
  view.dispatch(view.state.tr.scrollIntoView());
  return left.filter((text) => text.trim() !== '');
}

/** Where the place is in a document that has changed since. Null when the text around it is gone. */
function placeIn(now: Node, { doc, pos }: TypingPlace): number | null {
  const change = findDifference(doc, now);
  if (!change || pos < change.from) return pos;
  if (pos > change.to) return pos + change.end - change.to;
  const $pos = doc.resolve(pos);
  const block = $pos.node(1);
  if (block.textContent === '') return null;
  // The line only went on behind the place.
  if (change.from === change.to) return pos;

  const index = $pos.index(0);
  const isSame = (other: Node) => other.textContent === block.textContent && other.type === block.type;
  const found = now.children.flatMap((other, at) => (isSame(other) ? [at] : []));
  const [nearest] = found.sort((one, other) => Math.abs(one - index) - Math.abs(other - index));
  if (nearest === undefined) return null;
  const start = sizeOfChildren(now, 0, nearest);
  const end = start + now.child(nearest).nodeSize;
  const place = start + pos - $pos.before(1);
  // With the same words a list can have fewer lines.
  if (place >= end) return null;
  const { from } = Selection.near(now.resolve(place));
  return from < end ? from : null;
}

/** Words are typed whole; every other letter may end a sign of Markdown. */
const TOKENS = /[\p{L}\p{M}\p{N}]+|./gsu;
/** Nobody types more than that before a note is open: it was pasted, and means what it says. */
const LONGEST_TYPED = 5_000;

/** Gives what the note refused. */
function typeText(view: EditorView, text: string): string {
  const tokens = text.length > LONGEST_TYPED ? text.split(/(\n)/) : (text.match(TOKENS) ?? []);
  for (const [index, token] of tokens.entries()) {
    const before = view.state.doc;
    try {
      if (token === '\n') breakLine(view);
      else if (token !== '') typeToken(view, token);
    } catch (failure) {
      logErrorOnly('editor.lockedTyping', failure);
    }
    if (token !== '' && view.state.doc === before) return tokens.slice(index).join('');
  }
  return '';
}

/**
 * Breaks the line. Escape comes first, so that Enter picks nothing from a list that opened unseen, such as behind "[[".
 */
function breakLine(view: EditorView): void {
  pressKey(view, 'Escape');
  pressKey(view, 'Enter');
}

function typeToken(view: EditorView, token: string): void {
  const { from, to } = view.state.selection;
  const plain = () => view.state.tr.insertText(token, from, to);
  if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, token, plain))) view.dispatch(plain());
}
