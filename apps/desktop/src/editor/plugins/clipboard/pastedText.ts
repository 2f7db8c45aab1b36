/**
 * Plain text as a note takes it. What was written as Markdown is read as such. In a letter, an address or a poem every line
 * stays a line, and no sign turns into a format; only addresses and links between notes come to life.
 */
import { Fragment, type Node, type Schema, Slice } from '@milkdown/kit/prose/model';
import { noteMarks, noteTypes } from '@/text/note-schema/note-types';
import { looksLikeMarkdown } from '@/text/note-text/looks-like-markdown';
import { findWikiLinks } from '@/text/note-text/wiki-links';
import type { NoteMarkdown } from '../../markdown/note-markdown';
import { exceedsParserLimits } from '../../markdown/parser-limits';

export function sliceOfText(text: string, schema: Schema, markdown: NoteMarkdown): Slice {
  const isMarkdown = looksLikeMarkdown(text) && !exceedsParserLimits(text);
  return Slice.maxOpen(isMarkdown ? markdown.read(text, 'insertion').content : contentOfLines(text, schema));
}

/**
 * Reads a long text piece by piece, so that the editor remembers how it was written: to write all of it anew would take
 * seconds. Definitions wouldn't come along with such a piece, so links that need one are written out before.
 */
export function pieceReader(text: string, schema: Schema, markdown: NoteMarkdown): (piece: string) => readonly Node[] {
  const isMarkdown = looksLikeMarkdown(text);
  const isReadAsItIs = isMarkdown && !/^ {0,3}\[[^\]\n]+\]:/m.test(text);
  const rewritten = (piece: string) => {
    const content = isMarkdown ? markdown.read(piece, 'insertion').content : contentOfLines(piece, schema);
    return markdown.writeAfresh(schema.topNodeType.create(null, content));
  };
  return (piece) => markdown.read(isReadAsItIs ? piece : rewritten(piece), 'note').children;
}

function contentOfLines(text: string, schema: Schema): Fragment {
  const { paragraph, hardbreak } = noteTypes({ schema });
  const paragraphs = text.replace(/^\n+|\n+$/g, '').split(/\n(?:[ \t]*\n)+/);
  const blocks = paragraphs.map((lines) => {
    const inline = lines.split('\n').flatMap((line) => [hardbreak.create(), ...nodesOfLine(line, schema)]);
    return paragraph.create(null, inline.slice(1));
  });
  return Fragment.from(blocks);
}

/** Up to what ends the sentence around it, or the bracket. */
const ADDRESS = /https?:\/\/(?:\([^\s()<>]*\)|[^\s()<>])+(?<![?!.,:;'"*_~])/gi;

function nodesOfLine(line: string, schema: Schema): Node[] {
  const { wiki_link: wikiLink } = noteTypes({ schema });
  const { link } = noteMarks({ schema });
  const links = [
    ...findWikiLinks(line).map(({ from, to, target, label }) => ({
      from,
      to,
      node: wikiLink.create({ source: line.slice(from, to), target, label }),
    })),
    ...Array.from(line.matchAll(ADDRESS), ({ 0: href, index }) => ({
      from: index,
      to: index + href.length,
      node: schema.text(href, [link.create({ href })]),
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
