/** What of a note is read aloud: its sentences with their places, and the chunks in which they go to the voice. */
import type { Node } from '@milkdown/kit/prose/model';
import { splitSentences } from '@/domain/text-compare/text-diff';
import { type TextRange } from '@/domain/text-ranges';
import { attributesOf, isNode } from '@/text/note-schema/note-types';

export interface SpokenChunk {
  readonly text: string;
  /** Index of its first sentence. */
  readonly first: number;
  /** Where each of its sentences begins in the text. */
  readonly starts: readonly number[];
}

export interface ReadingPlan {
  readonly sentences: readonly TextRange[];
  readonly chunks: readonly SpokenChunk[];
}

const LONGEST_CHUNK = 450;

/** Begins with the sentence in which `from` stands. */
export function planReading(note: Node, from = 0): ReadingPlan {
  const sentences: TextRange[] = [];
  const chunks: { text: string; first: number; starts: number[] }[] = [];
  note.descendants((node, position, parent, index) => {
    if (parent && index === 1 && isHiddenOriginal(note, position, parent)) return false;
    if (!node.isTextblock) return position + node.nodeSize > from;
    if (position + node.nodeSize <= from) return false;
    let isFirstOfBlock = true;
    for (const { text, ...place } of sentencesIn(node, position + 1)) {
      if (place.to <= from) continue;
      const last = chunks.at(-1);
      const gap = isFirstOfBlock ? '\n' : ' ';
      isFirstOfBlock = false;
      if (last && last.text.length + gap.length + text.length <= LONGEST_CHUNK) {
        last.text += gap;
        last.starts.push(last.text.length);
        last.text += text;
      } else {
        chunks.push({ text, first: sentences.length, starts: [0] });
      }
      sentences.push(place);
    }
    return false;
  });
  return { sentences, chunks };
}

/** A translated turn holds what was said as its second paragraph, which its transcript may hide. */
function isHiddenOriginal(note: Node, position: number, turn: Node): boolean {
  if (!isNode(turn, 'transcript_turn') || !attributesOf(turn, 'transcript_turn').bilingual) return false;
  const place = note.resolve(position);
  const ancestors = Array.from({ length: place.depth }, (_, depth) => place.node(depth));
  const transcript = ancestors.findLast((node) => isNode(node, 'transcription_block'));
  const { bilingual, originalsHidden } = transcript?.attrs ?? {};
  return bilingual === true && originalsHidden === true;
}

/** The sentence that is heard when so much of a chunk has been, from 0 to 1. */
export function sentenceAt({ text, first, starts }: SpokenChunk, fraction: number): number {
  const heard = fraction * text.length;
  return (
    first +
    Math.max(
      0,
      starts.findLastIndex((start) => start <= heard),
    )
  );
}

function sentencesIn(block: Node, start: number): (TextRange & { readonly text: string })[] {
  const { text, placeOf } = spokenText(block, start);
  return splitSentences(text)
    .flatMap((sentence) => cutAtBlanks(sentence.text, sentence.start))
    .filter((piece) => /[\p{L}\p{N}]/u.test(piece.text))
    .map((piece) => {
      const from = piece.start + piece.text.search(/\S/);
      const words = piece.text.trim();
      return { text: words.replace(/\s+/g, ' '), from: placeOf(from), to: placeOf(from + words.length) };
    });
}

/** The text of a block to read out: the words of a link and not its address, and nothing of a picture. */
function spokenText(block: Node, start: number) {
  let text = '';
  const parts: { readonly at: number; readonly position: number; readonly size: number }[] = [];
  block.forEach((child, offset) => {
    parts.push({ at: text.length, position: start + offset, size: child.nodeSize });
    text += child.text ?? spokenLeaf(child);
  });
  const placeOf = (at: number) => {
    const part = parts.findLast((one) => one.at < at) ?? parts[0];
    return part ? part.position + Math.min(at - part.at, part.size) : start;
  };
  return { text, placeOf };
}

function spokenLeaf(node: Node): string {
  if (isNode(node, 'wiki_link')) return String(attributesOf(node, 'wiki_link').label);
  if (!isNode(node, 'hardbreak')) return '';
  return attributesOf(node, 'hardbreak').isInline ? ' ' : '\n';
}

/** A sentence without an end would be a chunk without an end. */
function cutAtBlanks(text: string, start: number): { readonly text: string; readonly start: number }[] {
  if (text.length <= LONGEST_CHUNK) return [{ text, start }];
  const blank = text.lastIndexOf(' ', LONGEST_CHUNK);
  const end = blank > 0 ? blank : LONGEST_CHUNK;
  return [{ text: text.slice(0, end), start }, ...cutAtBlanks(text.slice(end), start + end)];
}
