/**
 * Cuts a piece of a note further, between the speaker turns of a transcript: to the parser thousands of them are one block.
 * Each piece but the first then begins with the rest of that transcript (`restLevels`).
 */
import { type FreeLine, freeLines } from '@/domain/markdown-blocks/split';
import { cutPiece } from './cut-markdown';
import { insideTranscript } from './own-text';

/** Each piece but the last has at least `minChars` characters. */
export function cutTranscripts(piece: string, minChars: number): string[] {
  if (!piece.includes('qv-transcription-block')) return [piece];
  const parts = cutPiece(piece, minChars, turnsToCutBefore);
  return parts.map((part, index) => insideTranscript(part, index > 0, index < parts.length - 1));
}

const OPENING = /^<section\b[^<>\n]*\bqv-transcription-block\b[^<>\n]*>[ \t]*\r?\n(?:[ \t]*\r?\n)+/gm;
const SECTION_TAG = /<\/?section\b/gi;
const CLOSING = /<\/section>[ \t]*(?:$|\r?\n[ \t]*(?:$|\r?\n))/y;
const TURN = /^<div\b[^<>]*\bqv-turn\b[^<>]*>$/;

/** Turns of transcripts that hold nothing else at their beginning, and in which every element ends where it began. */
function turnsToCutBefore(text: string): FreeLine[] {
  const { lines } = freeLines(text, 1);
  return Array.from(text.matchAll(OPENING)).flatMap(({ index, 0: opening }) => {
    const start = index + opening.length;
    SECTION_TAG.lastIndex = start;
    const end = SECTION_TAG.exec(text)?.index ?? text.length;
    CLOSING.lastIndex = end;
    const inside = lines.filter((line) => line.start >= start && line.start <= end);
    const turns = inside.filter(({ line }) => TURN.test(line));
    const isKnown = CLOSING.test(text) && turns[0]?.start === start && inside.at(-1)?.start === end;
    const areWhole = turns.every((turn, order) => {
      return holdsWholeElements(text.slice(turn.start, turns[order + 1]?.start ?? end));
    });
    return isKnown && areWhole ? turns.slice(1) : [];
  });
}

/** The elements that blocks are stored as. */
const TAG = /<(\/?)(div|details|aside)\b/gi;

function holdsWholeElements(text: string): boolean {
  const open = new Map<string, number>();
  for (const [, slash, name = ''] of text.matchAll(TAG)) {
    const key = name.toLowerCase();
    open.set(key, (open.get(key) ?? 0) + (slash ? -1 : 1));
  }
  return [...open.values()].every((count) => count === 0);
}
