/**
 * The words of a speaker turn, with the places where the turn may be cut before them. All positions count from the start
 * of the turn's content.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { wordTokens } from '@/domain/sound/speaker-alignment';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { SpeakersUncertainError } from './speaker-words';

export interface TurnWord {
  readonly word: string;
  /** Where a cut before the word goes: what opens a quote or a question stays with it. */
  readonly at: number;
  /** Where the sentence begins that begins with this word. */
  readonly sentence: number | null;
}

/** A turn with a translation holds the translation first, and what was said second. */
export function isTranslated(turn: Node): boolean {
  return attributesOf(turn, 'transcript_turn').bilingual === true;
}

/** Words of what was said. Throws `SpeakersUncertainError` for a turn that holds more than paragraphs. */
export function turnWords(turn: Node): TurnWord[] {
  const words: TurnWord[] = [];
  turn.forEach((paragraph, position, index) => {
    if (!isNode(paragraph, 'paragraph')) throw new SpeakersUncertainError();
    if (index > 0 || !isTranslated(turn)) words.push(...wordsOfParagraph(paragraph, position));
  });
  return words;
}

const OPENING_SIGNS = /(?<![\p{Ps}\p{Pi}¿¡—–"])[\p{Ps}\p{Pi}¿¡—–"]+$/u;

function wordsOfParagraph(paragraph: Node, position: number): TurnWord[] {
  const text = plainTextOf(paragraph);
  const starts = sentenceStarts(text);
  let nextSentence = 0;
  let previousEnd = 0;
  return wordTokens(text).map(({ word, at, end }, index) => {
    const opening = OPENING_SIGNS.exec(text.slice(previousEnd, at))?.[0].length ?? 0;
    const offset = at - opening;
    let sentence = index === 0 ? position : null;
    for (; (starts[nextSentence] ?? Infinity) <= at; nextSentence += 1) {
      const start = starts[nextSentence] ?? 0;
      if (index > 0 && start >= previousEnd) sentence = position + 1 + start;
    }
    previousEnd = end;
    return { word, at: offset === 0 ? position : position + 1 + offset, sentence };
  });
}

/** The text, in which an image or a line break counts as one sign: offsets are the same as in the document. */
function plainTextOf(paragraph: Node): string {
  return paragraph.textBetween(0, paragraph.content.size, '', '\ufffc');
}

const SENTENCE_END = /(?<![.!?…])[.!?…]+["'»”’)\]]*\s+|\n+/g;

function sentenceStarts(text: string): number[] {
  const ends = Array.from(text.matchAll(SENTENCE_END), ({ index, 0: end }) => index + end.length);
  return [0, ...ends].flatMap((start, index) => {
    const indent = text.slice(start, ends[index]).search(/\S/);
    return indent < 0 ? [] : [start + indent];
  });
}

/**
 * Cuts the content of a turn at these positions, the first of which is its start. A translation is cut at the same
 * sentences; null when it doesn't have them.
 */
export function splitTurnContent(turn: Node, cuts: readonly number[]): Fragment[] | null {
  if (!isTranslated(turn)) return pieces(turn, cuts);
  const [translation, spoken] = turn.children;
  if (!translation || !spoken || turn.childCount !== 2) return null;
  const [translated, said] = [translation, spoken].map((paragraph) => sentenceStarts(plainTextOf(paragraph)));
  const offsets = cuts.slice(1).map((cut) => cut - translation.nodeSize - 1);
  const sentences = offsets.map((offset) => said?.indexOf(offset) ?? -1);
  if (!translated || translated.length !== said?.length || sentences.includes(-1)) return null;

  const translatedPieces = pieces(translation, [0, ...sentences.map((index) => translated[index] ?? 0)]);
  const spokenPieces = pieces(spoken, [0, ...offsets]);
  return translatedPieces.map((piece, index) =>
    Fragment.from([translation.copy(piece), spoken.copy(spokenPieces[index])]),
  );
}

function pieces(node: Node, cuts: readonly number[]): Fragment[] {
  return cuts.map((from, index) => {
    const to = cuts[index + 1];
    return node.content.cut(from, to === undefined ? node.content.size : beforeBlanks(node, to));
  });
}

/** The blanks before a cut would end a paragraph. */
function beforeBlanks(node: Node, cut: number): number {
  const { parent, parentOffset } = node.resolve(cut);
  const before = parent.inlineContent ? parent.textBetween(0, parentOffset, '', '\ufffc') : '';
  return cut - (before.length - before.trimEnd().length);
}
