/**
 * Some addresses are found only when all is read, such as those in brackets: the library then cuts the text around them, and
 * the pieces don't say where they stand in the source. Here they get their places back, so that what was escaped stays so.
 */
import type { Extension } from 'mdast-util-from-markdown';
import { sourcePlaces } from './convention-text';
import { type SyntaxNode, textOf } from './syntax-tree';

interface CutTexts {
  /** For the parser, before the extension that looks for addresses. */
  readonly extension: Extension;
  /** To be called with what was parsed last. */
  readonly place: (source: string) => void;
}

interface WholeTexts {
  readonly parent: SyntaxNode;
  readonly children: readonly SyntaxNode[];
}

export function createCutTexts(): CutTexts {
  let whole: WholeTexts[] = [];
  const remember = (parent: SyntaxNode): void => {
    const { children = [] } = parent;
    if (children.some(isEscaped)) whole.push({ parent, children: [...children] });
    children.forEach(remember);
  };
  return {
    extension: {
      transforms: [
        (tree) => {
          whole = [];
          remember(tree as SyntaxNode);
        },
      ],
    },
    place: (source) => {
      for (const texts of whole) placePieces(texts, source);
      whole = [];
    },
  };
}

function isEscaped({ type, value, position }: SyntaxNode): boolean {
  if (type !== 'text' || typeof value !== 'string' || !position) return false;
  return (position.end.offset ?? 0) - (position.start.offset ?? 0) !== value.length;
}

function placePieces({ parent, children }: WholeTexts, source: string): void {
  const pieces = (parent.children ?? []).values();
  for (const text of children) {
    let piece = pieces.next().value;
    const { start, end } = text.position ?? {};
    if (piece === text || !start || !end) continue;
    const places = sourcePlaces(source.slice(start.offset, end.offset), textOf(text));
    const placeAt = (at: number) => (start.offset ?? 0) + (places[at] ?? 0);
    for (let at = 0; piece; piece = at < textOf(text).length ? pieces.next().value : undefined) {
      const from = at;
      at += (piece.children?.map(textOf).join('') ?? textOf(piece)).length;
      // A link stays without a place: its address was unescaped with the text.
      if (piece.type !== 'text') continue;
      piece.position = { start: { ...start, offset: placeAt(from) }, end: { ...end, offset: placeAt(at) } };
    }
  }
}
