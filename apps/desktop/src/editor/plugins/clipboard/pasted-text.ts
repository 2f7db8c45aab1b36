/**
 * Plain text as a note takes it. What was written as Markdown is read as such. In a letter, an address or a poem every line
 * stays a line, and no sign turns into a format; only addresses and links between notes come to life.
 */
import { Fragment, type Node, type ResolvedPos, type Schema, Slice } from '@milkdown/kit/prose/model';
import { isNode, noteMarks, noteTypes } from '@/text/note-schema/note-types';
import { looksLikeMarkdown } from '@/text/note-text/looks-like-markdown';
import { partSignature } from '@/text/note-text/mail-signature';
import { findWikiLinks } from '@/text/note-text/wiki-links';
import { depthAround } from '../../document/depth-around';
import { addressesIn } from '../../markdown/syntax/bare-addresses';
import { cutMarkdown } from '../../markdown/cutting/cut-markdown';
import type { NoteMarkdown } from '../../markdown/note-markdown';
import { exceedsParserLimits } from '@/text/note-text/parser-limits';

export function sliceOfText(text: string, $place: ResolvedPos, markdown: NoteMarkdown): Slice {
  const blocks = isMarkdown(text)
    ? markdown.read(partSignature(text), 'insertion').children
    : blocksOfLines(text, $place.doc.type.schema);
  return Slice.maxOpen(Fragment.from(speakingForNobody(blocks, $place)));
}

function isMarkdown(text: string): boolean {
  return looksLikeMarkdown(text) && !exceedsParserLimits(text);
}

interface Pieces {
  readonly pieces: readonly string[];
  readonly read: (piece: string) => readonly Node[];
}

const PIECE_CHARS = 5_000;
const DEFINITION = /^ {0,3}\[[^\]\r\n]+\]:/m;
/** Plain text is cut at an empty line if one is near, else at the end of a line. */
const PLAIN_PIECES = /[^]{5000,10000}?\n[ \t]*\n|[^]{5000,}?\n|[^]+$/g;

/**
 * A long text, to be read piece by piece. The editor remembers how each was written, for writing all of it anew would take
 * seconds. Definitions wouldn't come along with a piece, so links that need one are written out before.
 */
export function inPieces(text: string, $place: ResolvedPos, markdown: NoteMarkdown): Pieces {
  const { type } = $place.doc;
  const read = (piece: string) => speakingForNobody(markdown.read(piece, 'note').children, $place);
  const readAnew = (blocks: readonly Node[]) => read(markdown.writeAfresh(type.create(null, blocks)));
  if (!isMarkdown(text)) {
    return { pieces: text.match(PLAIN_PIECES) ?? [], read: (piece) => readAnew(blocksOfLines(piece, type.schema)) };
  }
  return {
    pieces: cutMarkdown(partSignature(text), PIECE_CHARS),
    read: (piece) => (DEFINITION.test(piece) ? readAnew(markdown.read(piece, 'insertion').children) : read(piece)),
  };
}

/**
 * The tags of a speaker turn in a text would put words into the mouth of somebody who never said them: in a transcript only
 * the words come in.
 */
function speakingForNobody(blocks: readonly Node[], $place: ResolvedPos): readonly Node[] {
  return depthAround($place, isSpeech) > 0 ? blocks.flatMap(wordsIn) : blocks;
}

/** The same block, and in place of a turn or a section its own blocks. */
function wordsIn(block: Node): readonly Node[] {
  if (block.isTextblock || block.isLeaf) return [block];
  const inner = block.children.flatMap(wordsIn);
  return isSpeech(block) ? inner : [block.copy(Fragment.from(inner))];
}

function isSpeech(node: Node): boolean {
  return isNode(node, 'transcription_block') || isNode(node, 'transcript_turn');
}

function blocksOfLines(text: string, schema: Schema): readonly Node[] {
  const { paragraph, hardbreak } = noteTypes({ schema });
  const paragraphs = text.replace(/^\n+|(?<!\n)\n+$/g, '').split(/\n(?:[ \t]*\n)+/);
  return paragraphs.map((lines) => {
    const inline = lines.split('\n').flatMap((line) => [hardbreak.create(), ...nodesOfLine(line, schema)]);
    return paragraph.create(null, inline.slice(1));
  });
}

function nodesOfLine(line: string, schema: Schema): Node[] {
  const { wiki_link: wikiLink } = noteTypes({ schema });
  const { link } = noteMarks({ schema });
  const links = [
    ...findWikiLinks(line).map(({ from, to, target, label }) => ({
      from,
      to,
      node: wikiLink.create({ source: line.slice(from, to), target, label }),
    })),
    ...addressesIn(line).map(({ from, to, href }) => ({
      from,
      to,
      node: schema.text(line.slice(from, to), [link.create({ href })]),
    })),
  ].toSorted((a, b) => a.from - b.from);

  const nodes: Node[] = [];
  let at = 0;
  for (const { from, to, node } of links) {
    if (from < at) continue;
    if (from > at) nodes.push(schema.text(line.slice(at, from)));
    nodes.push(node);
    at = to;
  }
  return at < line.length ? [...nodes, schema.text(line.slice(at))] : nodes;
}
